#include "job/points/pointwording.h"

#include "datamodel/points/points.h"
#include "job/raw/valuesbypoint.h"

#include <QHash>

namespace {

bool bringsPosition(const RawFields &fields) { return fields.is("GS") || fields.is("GK"); }

int roleStatedBy(const RawFields &fields)
{
    return fields.is("SP") ? EnumSurveyRoleType::userEnteredPoint
        : fields.is("AP")  ? EnumSurveyRoleType::calculated
                           : EnumSurveyRoleType::measured;
}

void writeRole(RawRecords &records, const PointChange &change, int toldRole)
{
    const bool isKept = change.keepsPlace && change.keepsPosition;
    const auto note = ReplayNote::ofRole(change.role);
    if (note && change.role != (isKept ? change.formerRole : toldRole))
        records.WriteNote({*note, change.point.name});
}

void writeNote(RawRecords &records, const PointChange &change, bool recordBringsPosition)
{
    const bool isCarried = !recordBringsPosition && change.keepsPosition;
    const auto kind = isCarried && change.keepsPlace ? ReplayNote::Keep
        : isCarried && change.position               ? ReplayNote::Move
                                                     : ReplayNote::Replace;
    records.WriteNote({kind, change.point.name});
}

void writeWholePoint(RawRecords &records, const PointChange &change)
{
    const bool needsPosition = change.position && !change.keepsPosition;
    if (needsPosition)
        records.WritePosition(*change.position);
    if (!change.isNew)
        writeNote(records, change, needsPosition);
    if (needsPosition)
        records.WriteGnssPoint(change.point);
    else
        records.WriteStorePoint(change.point);
    writeRole(records, change, needsPosition ? EnumSurveyRoleType::measured : EnumSurveyRoleType::userEnteredPoint);
}

} // namespace

PointTraits traitsOf(const CgPoint &point)
{
    using Role = EnumSurveyRoleType;
    const int attribute = point.getDTMAttribute();
    int role = point.getRole();
    if (role == Role::stakedOut)
        role = Role::toStakeOut;
    else if (role != Role::toStakeOut && role != Role::controlPoint && role != Role::storedDuringStakeOut)
        role = 0;
    return {role, attribute == EnumDTMAttributeType::determinebyfeature ? 0 : attribute, point.getNote(),
        point.getPntSurv(), point.getZoneNumber()};
}

void completeRecords(RawRecords &records, qsizetype from, std::span<const PointChange> changes, Progress::Part *work)
{
    const QList<QByteArray> lines = records.takeLines(from);
    QHash<QString, QList<std::size_t>> waiting; // changes that wait for their records, by name
    for (std::size_t i = 0; i < changes.size() && !lines.isEmpty(); ++i)
        waiting[asRecordText(changes[i].point.name)] << i;
    std::vector<bool> isGiven(changes.size());
    std::vector<int> statedRoles(changes.size());
    for (const QByteArray &line : lines) {
        const RawFields fields(line);
        const auto named = waiting.find(pointOfRecord(fields));
        if (named != waiting.end() && !named->isEmpty()) {
            const std::size_t i = named->takeFirst();
            const bool isStakeShot = fields.is("SK");
            if (!changes[i].isNew || fields.is("GK") || isStakeShot)
                writeNote(records, changes[i], bringsPosition(fields));
            isGiven[i] = bringsPosition(fields) || !changes[i].position || changes[i].keepsPosition;
            statedRoles[i] = roleStatedBy(fields);
            records.putLine(line);
            // Other programs do not read the shot of a stake as a point, so an SP follows.
            if (isStakeShot) {
                records.WriteNote({ReplayNote::Keep, changes[i].point.name});
                records.WriteStorePoint(changes[i].point);
            }
            continue;
        }
        records.putLine(line);
    }
    for (std::size_t i = 0; i < changes.size(); ++i) {
        if (work)
            work->step(i, changes.size());
        const Pnt &point = changes[i].point;
        if (isGiven[i])
            writeRole(records, changes[i], statedRoles[i]);
        else
            writeWholePoint(records, changes[i]);
        if (point.code.contains(QLatin1Char(',')))
            records.WriteNote({ReplayNote::Code, point.name, point.code});
        if (changes[i].traits != PointTraits() || changes[i].formerTraits != PointTraits())
            records.WriteNote({ReplayNote::Traits, point.name, changes[i].traits.text()});
    }
}

void writeRename(RawRecords &records, const QString &oldName, const Pnt &renamed)
{
    records.WriteNote({ReplayNote::Rename, oldName, renamed.name});
    records.WriteDeletePoint(oldName);
    const PointChange change{.point = renamed};
    completeRecords(records, records.lines().size(), {&change, 1});
}
