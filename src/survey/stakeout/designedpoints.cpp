#include "survey/stakeout/designedpoints.h"

#include "job/footing/consequences.h"
#include "job/notes/designnote.h"
#include "job/points/pointstore.h"
#include "job/raw/projectfiles.h"
#include "job/raw/rawfields.h"
#include "job/replay/recordedpoints.h"
#include "survey/stakeout/recordedstake.h"
#include "survey/stakeout/staketarget.h"

namespace {

bool isThere(const PntXYZ &one, const PntXYZ &other)
{
    return dist(one, other) <= stakeRounding && !(std::abs(one.z - other.z) > stakeRounding);
}

/// What was computed from them stays, too. What was measured has its own way to their new places: their correction.
std::optional<Failure> addComputed(CSvPnts &points, std::vector<LeftPoint> &left)
{
    QStringList all, lifted;
    double most = undefined;
    for (const LeftPoint &point : left) {
        all << point.name;
        most = isDefined(most) ? std::max(most, point.by) : point.by;
        if (isDefined(point.elevation))
            lifted << point.name;
    }
    Consequences found;
    if (auto failure = left.empty() ? std::nullopt : findConsequences(points.raw(), all, found, std::nullopt, lifted))
        return failure;
    for (const QString &name : std::as_const(found.behind)) {
        const CgPointQM *point = points.FindPoint(name);
        const int role = point ? point->getRole() : EnumSurveyRoleType::measured;
        if (role != EnumSurveyRoleType::measured && role != EnumSurveyRoleType::storedDuringStakeOut)
            left.push_back({.name = name, .by = most, .isComputed = true});
    }
    return std::nullopt;
}

} // namespace

std::optional<Failure> readLeftPoints(CSvPnts &points, const StakeSources &project, std::vector<LeftPoint> &left)
{
    RecordedPoints recorded;
    QHash<NamedPoints::Value, DesignNote> designs;
    const auto read = [&](qint64, QByteArrayView record, bool isDamaged) {
        const RawFields fields(isDamaged ? QByteArrayView() : record);
        recorded.read(fields, record);
        if (const auto note = isDamaged ? std::nullopt : DesignNote::read(record))
            designs.insert(recorded.use(note->point), *note);
    };
    if (auto failure = readAllFiles(points.raw(), read))
        return failure;
    for (const auto &[name, value] : recorded.named().present().asKeyValueRange()) {
        const auto design = designs.constFind(value);
        const auto point = design != designs.cend() ? points.pointRecord(points.nameInRecords(name)) : std::nullopt;
        if (!point || !isThere(*point, design->place))
            continue;
        const PresentDesign present = project.designOf(design->recipe, design->place);
        if (present.isGone)
            left.push_back({point->name});
        if (!present.target || isThere(present.target->design, *point))
            continue;
        const PntXYZ &now = present.target->design;
        if (const double aside = dist(now, *point); aside > stakeRounding)
            left.push_back({point->name, aside});
        else
            left.push_back({point->name, std::abs(now.z - point->z), now.z});
    }
    if (auto failure = addComputed(points, left))
        return failure;
    std::ranges::sort(left, {}, &LeftPoint::name);
    return std::nullopt;
}
