#include "job/replay/designednotes.h"

#include "datamodel/xml/enumerations.h"
#include "job/notes/replaynote.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/replay/recordedpoints.h"

bool mayBeOfDesign(int role)
{
    return role != EnumSurveyRoleType::measured && role != EnumSurveyRoleType::storedDuringStakeOut;
}

std::optional<Failure> readDesigns(CSvPnts &points, QHash<QString, DesignNote> &designs)
{
    RecordedPoints recorded;
    QHash<NamedPoints::Value, DesignNote> notes;
    std::optional<ReplayNote> moving; // by the next record
    const auto read = [&](qint64, QByteArrayView record, bool isDamaged) {
        const RawFields fields(isDamaged ? QByteArrayView() : record);
        const auto told = recorded.read(fields, record);
        const bool isMoved
            = told && (told->beginning == RecordedPoints::MovedPoint || told->beginning == RecordedPoints::OtherPoint);
        if (const auto former = isMoved ? notes.constFind(told->before) : notes.cend(); former != notes.cend()) {
            DesignNote now = *former;
            if (moving && moving->name == told->name)
                now.laid = now.laid.followedBy(SiteMove::fromText(moving->text).value_or(SiteMove()));
            notes.insert(recorded.use(told->name), now);
        }
        if (told)
            moving.reset();
        if (!isDamaged && record.startsWith("--QM:Remember"))
            moving = ReplayNote::read(record);
        auto note = isDamaged ? std::nullopt : DesignNote::read(record);
        if (!note)
            return;
        const NamedPoints::Value point = recorded.use(note->point);
        note->laid = notes.value(point).laid;
        if (note->recipe.isEmpty())
            notes.remove(point);
        else
            notes.insert(point, *note);
    };
    if (auto failure = points.raw().readRecords(read))
        return failure;
    for (const auto &[recordedName, value] : recorded.named().present().asKeyValueRange()) {
        const auto note = notes.constFind(value);
        if (note == notes.cend())
            continue;
        const CgPointQM *point = points.FindPoint(points.nameInRecords(recordedName));
        if (point && mayBeOfDesign(point->getRole()))
            designs.insert(point->getName(), *note);
    }
    return std::nullopt;
}
