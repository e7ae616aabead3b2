#include "survey/stakeout/designedpoints.h"

#include "job/footing/consequences.h"
#include "job/notes/computednote.h"
#include "job/notes/designnote.h"
#include "job/points/pointstore.h"
#include "job/raw/projectfiles.h"
#include "job/raw/rawfields.h"
#include "job/replay/recordedpoints.h"
#include "survey/stakeout/linestation.h"
#include "survey/stakeout/recordedstake.h"
#include "survey/stakeout/stakereader.h"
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

/// Where each computed point lay when that was done, and those that it was computed from.
class ComputedPoints {
public:
    void read(const RawFields &fields, QByteArrayView record);
    /// Those that are still there, though one of the others lies farther than this from where it lay then.
    std::vector<LeftPoint> leftBehind(const CSvPnts &points, double least) const;

private:
    using Value = RecordedPoints::Value;
    struct Base {
        Value point;
        PntXYZ place;
    };
    struct Computed {
        PntXYZ place;
        std::vector<Base> bases;
    };

    RecordedPoints m_recorded;
    QHash<QString, std::vector<Base>> m_next; // by the names of points whose records come next
    QHash<Value, Computed> m_computed;
    QHash<Value, Value> m_successors; // which have the names of points that were corrected or replaced
    QHash<QString, Value> m_deleted; // by names that none has now
};

void ComputedPoints::read(const RawFields &fields, QByteArrayView record)
{
    if (const auto note = ComputedNote::read(record)) {
        for (const auto &[name, place] : note->places.asKeyValueRange()) {
            const bool isInPlan = note->backsights.contains(name);
            m_next[note->point].push_back({m_recorded.use(name), {place.x, place.y, isInPlan ? undefined : place.z}});
        }
    }
    if (QString name; fields.is("DP") && fields.text(1, "PN", name)) // maybe to be typed anew
        if (const Value point = m_recorded.named().find(name.trimmed()); point != 0)
            m_deleted.insert(name.trimmed(), point);
    const auto told = m_recorded.read(fields, record);
    if (!told)
        return;
    const Value deleted = m_deleted.take(told->name), before = told->before != 0 ? told->before : deleted;
    if (before == 0 && !m_next.contains(told->name)) // as most of a large job
        return;
    const Value now = m_recorded.use(told->name);
    if (before != 0 && now != before)
        m_successors.insert(before, now);
    if (const auto bases = m_next.take(told->name); !bases.empty())
        m_computed.insert(now,
            {{recordedNumber(fields, 3, "E "), recordedNumber(fields, 2, "N "), recordedNumber(fields, 4, "EL")},
                bases});
}

std::vector<LeftPoint> ComputedPoints::leftBehind(const CSvPnts &points, double least) const
{
    QHash<Value, QString> names;
    for (const auto &[name, value] : m_recorded.named().present().asKeyValueRange())
        names.insert(value, points.nameInRecords(name));
    const auto hasMoved = [&](const Base &base) {
        Value now = base.point;
        while (!names.contains(now) && m_successors.contains(now))
            now = m_successors[now];
        const auto present = points.pointRecord(names.value(now));
        return present && (dist(*present, base.place) > least || std::abs(present->z - base.place.z) > least);
    };
    std::vector<LeftPoint> left;
    for (const auto &[value, computed] : m_computed.asKeyValueRange()) {
        const auto point = points.pointRecord(names.value(value));
        if (point && isThere(*point, computed.place) && std::ranges::any_of(computed.bases, hasMoved))
            left.push_back({point->name});
    }
    return left;
}

} // namespace

std::optional<Failure> readLeftBehind(CSvPnts &points, const CSurveyUtility &units, std::vector<LeftPoint> &left)
{
    ComputedPoints computed;
    const auto read = [&](qint64, QByteArrayView record, bool isDamaged) {
        const QByteArrayView known = isDamaged ? QByteArrayView() : record;
        computed.read(RawFields(known), known);
    };
    if (auto failure = readAllFiles(points.raw(), read))
        return failure;
    left = computed.leftBehind(points, leastRevised(units));
    auto failure = addComputed(points, left);
    std::ranges::sort(left, {}, &LeftPoint::name);
    return failure;
}

using DesignNotes = QHash<NamedPoints::Value, DesignNote>;

/// With `followsMoves`, a point that was moved has the note of its former place until it gets another.
static std::optional<Failure> readDesigns(
    CSvPnts &points, RecordedPoints &recorded, DesignNotes &designs, bool followsMoves)
{
    return readAllFiles(points.raw(), [&](qint64, QByteArrayView record, bool isDamaged) {
        const RawFields fields(isDamaged ? QByteArrayView() : record);
        const auto told = recorded.read(fields, record);
        if (const auto former = told && followsMoves ? designs.constFind(told->before) : designs.cend();
            former != designs.cend())
            designs.insert(recorded.use(told->name), DesignNote(*former));
        if (const auto note = isDamaged ? std::nullopt : DesignNote::read(record))
            designs.insert(recorded.use(note->point), *note);
    });
}

/// Empty where the point does not lie by the present design as it did by the one before.
static QString recipeAgain(const StakeSources &project, const DesignNote &before, const PntXYZ &now)
{
    if (CornerRecipe::read(before.recipe)) // a point that comes to lie on a corner is noted at once
        return {};
    auto sides = SidesRecipe::read(before.recipe);
    if (!sides) {
        const PresentDesign present = project.designOf(before.recipe, before.place);
        if (present.target && isThere(present.target->design, now))
            return before.recipe;
        if (const auto onLine = LineStation::read(before.recipe); onLine && !onLine->drawn.empty())
            sides = SidesRecipe{{onLine->drawn}};
    }
    return sides && project.besideAgain ? project.besideAgain(*sides, before.place, now) : QString();
}

std::optional<Failure> notePointsFollowing(
    CSvPnts &points, const StakeSources &project, const QHash<QString, PntXYZ> &formerPlaces)
{
    RecordedPoints recorded;
    DesignNotes designs;
    if (formerPlaces.isEmpty())
        return std::nullopt;
    if (auto failure = readDesigns(points, recorded, designs, true))
        return failure;
    RawRecords records = points.raw().records();
    bool isAny = false;
    for (const auto &[name, former] : formerPlaces.asKeyValueRange()) {
        const auto point = points.pointRecord(name);
        const auto before = designs.constFind(recorded.named().find(inRecord(name)));
        const bool isOfPoint = point && before != designs.cend() && isThere(former, before->place);
        const QString recipe = isOfPoint ? recipeAgain(project, *before, *point) : QString();
        if (recipe.isEmpty())
            continue;
        records.WriteComment(DesignNote{name, *point, recipe}.comment());
        isAny = true;
    }
    return isAny ? points.raw().Append(records) : std::nullopt;
}

std::optional<Failure> readLeftPoints(CSvPnts &points, const StakeSources &project, std::vector<LeftPoint> &left)
{
    RecordedPoints recorded;
    DesignNotes designs;
    if (auto failure = readDesigns(points, recorded, designs, false))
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
        LeftPoint &found = left.emplace_back(LeftPoint{.name = point->name, .raisedBy = now.z - point->z});
        if (const double aside = dist(now, *point); aside > stakeRounding)
            std::tie(found.by, found.towards) = std::pair(aside, azm(*point, now));
        else
            std::tie(found.by, found.elevation) = std::pair(std::abs(found.raisedBy), now.z);
    }
    if (auto failure = addComputed(points, left))
        return failure;
    std::ranges::sort(left, {}, &LeftPoint::name);
    return std::nullopt;
}
