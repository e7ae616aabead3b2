#include "exchange/points/coordinateimport.h"

#include "datamodel/points/pointorigin.h"
#include "foundation/text.h"
#include "job/points/pointfieldsize.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/replay/rawreplay.h"
#include "project/recomputed.h"
#include "text_job.h"
#include "text_job_ui.h"

#include <QScopedValueRollback>

#include <future>
#include <vector>

namespace {

/// Remembers names by their hashes to save memory. Names with equal hashes would count as one, which is good enough for
/// a forecast: the point store compares the names themselves.
class SeenNames {
public:
    /// Returns false if the name was added before.
    bool add(const QString &name)
    {
        if (++m_count * 2 > m_slots.size())
            grow();
        return enter(std::max<std::size_t>(qHash(name), 1));
    }

private:
    bool enter(std::size_t hash)
    {
        std::size_t slot = hash & (m_slots.size() - 1);
        while (m_slots[slot] && m_slots[slot] != hash)
            slot = (slot + 1) & (m_slots.size() - 1);
        return std::exchange(m_slots[slot], hash) == 0;
    }
    void grow()
    {
        const std::vector<std::size_t> before
            = std::exchange(m_slots, std::vector<std::size_t>(std::max<std::size_t>(m_slots.size() * 4, 1024)));
        for (const std::size_t hash : before) {
            if (hash)
                enter(hash);
        }
    }

    std::vector<std::size_t> m_slots;
    std::size_t m_count = 0;
};

/// Reads the next lines of a file on another thread while the caller works on the present ones.
class LineReadAhead {
public:
    LineReadAhead(CoordinateFile &file, const CoordinateLayout &layout) : m_file(file)
    {
        m_file.begin(layout);
        readOn();
    }
    ~LineReadAhead() { m_coming.wait(); }
    LineReadAhead(const LineReadAhead &) = delete;
    LineReadAhead &operator=(const LineReadAhead &) = delete;

    /// Returns the next line, valid until the next call; nullptr after the last one.
    CoordinateLine *next()
    {
        if (m_at == m_lines.lines.size()) {
            m_lines = m_coming.get();
            m_at = 0;
            readOn();
        }
        return m_lines.lines.empty() ? nullptr : &m_lines.lines[m_at++];
    }
    /// Returns true after the last line of each group, which is often enough to report the progress.
    bool isGroupDone() const { return m_at == m_lines.lines.size(); }
    int progress() const { return m_lines.progress; }

private:
    struct Group {
        std::vector<CoordinateLine> lines;
        int progress = 0;
    };
    void readOn()
    {
        m_coming = std::async(std::launch::async, [&file = m_file] {
            Group group;
            group.lines.reserve(groupSize);
            for (CoordinateLine line; group.lines.size() < groupSize && file.next(line);)
                group.lines.push_back(std::move(line));
            group.progress = file.progress();
            return group;
        });
    }

    static constexpr std::size_t groupSize = 10000;
    CoordinateFile &m_file;
    Group m_lines;
    std::size_t m_at = 0;
    std::future<Group> m_coming;
};

/// Takes the code, note and coordinates that the line lacks from the stored point. A list without them, such as one
/// from a map, does not mean that they are to be deleted.
void keepMissingValues(const CgPointQM &before, CoordinateLine &line)
{
    if (line.point.code.isEmpty())
        line.point.code = before.getCode();
    if (line.point.note.isEmpty())
        line.point.note = before.getNote();
    const Pnt known = before.NewPnt();
    for (double PntXYZ::*coordinate : {&PntXYZ::x, &PntXYZ::y, &PntXYZ::z})
        if (!isDefined(line.point.*coordinate))
            line.point.*coordinate = known.*coordinate;
}

/// Replaces the coordinates of the line by the stored ones if they differ only by rounding, so that a list that comes
/// back from the office moves nothing. `lengthFactor` is that from the unit of the list, in which it is rounded.
void ignoreRounding(const CgPointQM &before, CoordinateLine &line, double lengthFactor)
{
    const double rounding = 0.00051 * lengthFactor; // lists have three decimals
    const Pnt known = before.NewPnt();
    if (std::abs(known.x - line.point.x) <= rounding && std::abs(known.y - line.point.y) <= rounding) {
        line.point.x = known.x;
        line.point.y = known.y;
    }
    if (std::abs(known.z - line.point.z) <= rounding)
        line.point.z = known.z;
}

bool wasMeasuredInField(const CgPointQM &point) { return PointOrigin::isFieldRole(point.getRole()); }

/// Returns an empty text if `text` fits into `room` bytes of UTF-8, where many letters take two or three bytes;
/// otherwise a message with the number of letters that fit.
QString tooLong(const QString &text, qsizetype room)
{
    if (text.size() * 3 <= room || text.toUtf8().size() <= room)
        return {};
    qsizetype fitting = std::min(text.size(), room);
    while (text.left(fitting).toUtf8().size() > room)
        --fitting;
    return CLoadStr(text::PointTextTooLong).arg(text.left(40)).arg(fitting);
}

} // namespace

CoordinateLayout CoordinateImport::likelyLayout() const
{
    CoordinateLayout layout = m_file.likelyLayout();
    layout.isNorthingFirst = m_file.isNorthingFirst().value_or(m_job.units.coordinateOrder == NorthingFirst);
    return layout;
}

/// Computes the coordinates of a line that has only a GNSS position. Returns false if that is not possible.
bool CoordinateImport::convert(CoordinateLine &line) const
{
    if (crds_xyDefined(line.point) || !line.hasPosition() || !m_positions)
        return true;
    const double metres = m_job.units.toMetres(line.position.height);
    const auto place = m_positions->toProject(line.position.latitude, line.position.longitude, metres);
    if (place)
        static_cast<PntXYZ &>(line.point) = *place;
    return place.has_value();
}

/// Notes what the import changes in an existing point. If a name occurs twice, its last line counts.
void CoordinateImport::noteReplaced(const CgPointQM &before, const Pnt &point, ImportPlan &plan) const
{
    const Pnt known = before.NewPnt();
    const bool wasMoved = plan.moved.remove(known.name), isMoved = !isAtPlace(known, point);
    if (wasMeasuredInField(before))
        plan.measured += int(isMoved) - int(wasMoved);
    if (!isMoved)
        return;
    Pnt there = known;
    static_cast<PntXYZ &>(there) = point;
    const double inPlan = dist(known, point), lifted = std::abs(point.z - known.z);
    plan.moved.insert(known.name,
        {there, isDefined(lifted) ? std::max(inPlan, lifted) : inPlan,
            before.getRole() == EnumSurveyRoleType::stakedOut});
}

/// Marks the moved points that the raw data file lists as staked out: their stakes are at the old places.
static void markStaked(const CTDSRaw &raw, QHash<QString, ImportPlan::Moved> &moved)
{
    std::ignore = raw.readRecords([&moved](qint64, QByteArrayView record, bool) {
        QString name;
        if (const RawFields fields(record); fields.is("DE") && fields.text(1, "PN", name))
            if (const auto staked = moved.find(name.trimmed()); staked != moved.end())
                staked->isStaked = true;
    });
}

QString CoordinateImport::problemOf(const CoordinateLine &line, bool isExisting, const ImportOptions &options) const
{
    if (!line.problem.isEmpty())
        return line.problem;
    const Pnt &point = line.point;
    if (isExisting && !options.replaces)
        return CLoadStr(text::CoordinateLineNameTaken).arg(point.name);
    if (const auto failure = isExisting ? std::nullopt : m_points.CheckPointName(point.name))
        return failure->text;
    for (const auto &[text, room] : {std::pair(&point.name, pointfieldsize::name), {&point.code, pointfieldsize::code},
             {&point.note, pointfieldsize::note}})
        if (const QString problem = tooLong(*text, room); !problem.isEmpty())
            return problem;
    return {};
}

ImportPlan CoordinateImport::plan(const ImportOptions &options, const PercentCallback &progress)
{
    ImportPlan plan;
    if (const auto failure = reopen()) {
        plan.problem = {0, failure->text};
        return plan;
    }
    m_lastLines.reset();
    QHash<QString, qint64> lastLines;
    QHash<QString, bool> lastHasElevation; // of repeated names
    QSet<QString> onlyRefused;
    SeenNames names;
    LineReadAhead lines(m_file, options.layout);
    while (CoordinateLine *next = lines.next()) {
        CoordinateLine &line = *next;
        if (options.upToLine && line.number >= options.upToLine)
            break;
        if (lines.isGroupDone() && progress && !progress(lines.progress())) {
            plan.isCancelled = true;
            break;
        }
        const bool isRepeated = line.problem.isEmpty() && !names.add(line.point.name);
        const CgPointQM *before = line.problem.isEmpty() ? m_points.FindPoint(line.point.name) : nullptr;
        plan.existing += before && !isRepeated;
        const bool isConverted = !line.problem.isEmpty() || convert(line);
        QString problem = problemOf(line, before, options);
        if (before && isConverted && (problem.isEmpty() || !options.replaces)) {
            keepMissingValues(*before, line);
            ignoreRounding(*before, line, options.layout.lengthFactor);
            noteReplaced(*before, line.point, plan);
        }
        if (problem.isEmpty() && isRepeated && !options.replaces)
            problem = CLoadStr(text::CoordinateLineNameRepeated).arg(line.point.name);
        if (problem.isEmpty() && !isConverted)
            problem = CLoadStr(text::CoordinateLineNotConverted).arg(line.point.name);
        if (problem.isEmpty()) {
            if (isRepeated) {
                lastLines.insert(line.point.name, line.number);
                lastHasElevation.insert(line.point.name, isDefined(line.point.z));
            }
            const bool isStoredOnce = !isRepeated || onlyRefused.remove(line.point.name);
            if (isStoredOnce && plan.points++ == 0)
                plan.firstPoint = line.point;
            if (isStoredOnce && !isDefined(line.point.z))
                plan.withoutElevation << line.point.name;
            continue;
        }
        ++plan.refused;
        if (options.replaces && !isRepeated && line.problem.isEmpty())
            onlyRefused.insert(line.point.name);
        if (!plan.problem)
            plan.problem = {line.number, problem};
    }
    plan.withoutElevation.removeIf([&](const QString &name) { return lastHasElevation.contains(name); });
    plan.withoutElevation << lastHasElevation.keys(false);
    if (!plan.moved.isEmpty())
        markStaked(m_points.raw(), plan.moved);
    if (options.replaces && !plan.isCancelled) {
        m_lastLines = std::move(lastLines);
        m_moved = plan.moved;
        // A point that was measured from moved ones would follow them, although the file has it at its present place.
        QHash<QString, ::Moved> corrected;
        for (const QString &name : m_moved.keys())
            corrected.insert(name, ::Moved::InPlan);
        for (const QString &name : corrected.isEmpty() ? QStringList() : pointsRestingOn(corrected, m_points))
            if (!names.add(name) && !onlyRefused.contains(name))
                plan.moved.insert(name, {*m_points.pointRecord(name)});
    }
    return plan;
}

PointToStore CoordinateImport::pointOf(
    const CoordinateLine &line, const CgPointQM *before, const ImportOptions &options) const
{
    // The caller of the import may have moved the point already, so `m_moved` is checked, too.
    const bool isSame = before && isAtPlace(before->NewPnt(), line.point) && !m_moved.contains(line.point.name);
    // A measured point keeps its role if the list does not move it and the surveyor chose no special role.
    const bool keepsRole
        = isSame && wasMeasuredInField(*before) && options.role == EnumSurveyRoleType::userEnteredPoint;
    PointToStore point{.record = line.point,
        .origin = PointOrigin::imported(keepsRole ? int(EnumSurveyRoleType::null) : options.role),
        .replace = options.replaces};
    if (line.hasPosition())
        point.position = line.position;
    return point;
}

void CoordinateImport::writeRecords(const CoordinateLine &line, RawRecords &records) const
{
    if (line.hasPosition()) {
        records.WritePosition(line.position);
        records.WriteGnssPoint(line.point);
    } else {
        records.WriteStorePoint(line.point);
    }
}

std::optional<Failure> CoordinateImport::run(
    const ImportOptions &options, Result &result, const PercentCallback &progress)
{
    // The import gets one time stamp, not one for each point.
    const bool hasStamp = m_job.timeStamp;
    const QScopedValueRollback stamp(m_job.timeStamp, false);
    bool hasHeader = false;
    if (const auto failure = reopen())
        return failure;
    if (options.replaces && !m_lastLines)
        plan(options);
    const QHash<QString, qint64> lastLines
        = options.replaces ? m_lastLines.value_or(QHash<QString, qint64>()) : QHash<QString, qint64>();
    std::optional<LineReadAhead> lines(std::in_place, m_file, options.layout);
    const auto next = [&](RawRecords &records) -> std::optional<PointToStore> {
        while (CoordinateLine *read = lines->next()) {
            CoordinateLine &line = *read;
            if (lines->isGroupDone() && progress && !progress(lines->progress())) {
                result.isCancelled = true;
                return std::nullopt;
            }
            if (options.upToLine && line.number >= options.upToLine)
                return std::nullopt;
            if (line.number < lastLines.value(line.point.name))
                continue;
            const CgPointQM *before = m_points.FindPoint(line.point.name);
            if (!problemOf(line, before, options).isEmpty() || !convert(line))
                continue;
            if (before) {
                keepMissingValues(*before, line);
                ignoreRounding(*before, line, options.layout.lengthFactor);
            }
            // A replaced point always needs a record. Otherwise a recomputation would take its coordinates from older
            // records.
            if (options.writesRecords || before) {
                if (!std::exchange(hasHeader, true)) {
                    records.WriteLine(QStringLiteral("Import Coordinate File: ") + m_file.path());
                    if (hasStamp)
                        records.WriteJob(false);
                }
                writeRecords(line, records);
            }
            PointToStore point = pointOf(line, before, options);
            result.lastName = point.record.name;
            ++result.stored;
            return point;
        }
        // Frees the memory of the file before the point store completes the step, which needs it.
        lines.reset();
        m_file.close();
        return std::nullopt;
    };
    const auto failure = m_points.StorePoints(next, m_file.likelyPoints());
    if (failure)
        result.stored = 0;
    return failure;
}
