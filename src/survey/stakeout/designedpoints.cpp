#include "survey/stakeout/designedpoints.h"

#include "datamodel/samecode.h"
#include "job/notes/computednote.h"
#include "job/notes/sitemove.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/replay/designednotes.h"
#include "job/replay/recordedpoints.h"
#include "survey/stakeout/recordedstake.h"
#include "survey/stakeout/stakereader.h"
#include "survey/stakeout/staketarget.h"

namespace {

bool isThere(const PntXYZ &one, const PntXYZ &other)
{
    return dist(one, other) <= stakeRounding && !(std::abs(one.z - other.z) > stakeRounding);
}

/// Where each computed point lay when that was done, and those that it was computed from.
class ComputedPoints {
public:
    void read(const RawFields &fields, QByteArrayView record);
    /// Those that are still there, though one of the others lies farther than this from where it lay then.
    std::vector<LeftPoint> leftBehind(const CSvPnts &points, double least);

private:
    using Value = RecordedPoints::Value;
    struct Base {
        Value point;
        PntXYZ place; // without an elevation where only that in plan counts
        bool isOnlyHeight = false; // or where only the elevation does
    };
    struct Computed {
        PntXYZ place;
        std::vector<Base> bases;
        std::vector<PntXYZ> former = {}; // where it lay before it was moved alone
    };
    static bool isBesideAsBefore(const Computed &computed, const Base &base, const PntXYZ &now);

    /// Many points are moved together, such as a whole plan.
    struct Step {
        QString text;
        QString next; // the point whose record comes
        QHash<Value, Value> moved; // with those that they were before
        QSet<Value> onto; // of them, those that were moved onto others
    };

    void follow(Value now, const PntXYZ &place, const Computed &before);
    void readMove(const ReplayNote &note);
    void takeMoved(const RecordedPoints::Told &told);
    void finishStep();
    void keepHeights(Value now, const Computed &before, const Step &step, const SiteMove &move);
    /// Which of these has the name of one that was corrected or replaced.
    template <typename Points> Value among(const Points &points, Value point) const
    {
        while (!points.contains(point) && m_successors.contains(point))
            point = m_successors[point];
        return point;
    }

    RecordedPoints m_recorded;
    Step m_step;
    QHash<QString, std::vector<Base>> m_next; // by the names of points whose records come next
    QHash<Value, Computed> m_computed;
    QHash<Value, PntXYZ> m_places; // of points that have taken the place of others
    QHash<Value, Value> m_successors; // which have the names of points that were corrected or replaced
    QHash<QString, Value> m_deleted; // by names that none has now
};

static constexpr double sameWay = 2 * stakeRounding;

/// The record of the other point was corrected, which looks as if it had always lain there, and this one was moved
/// along.
bool ComputedPoints::isBesideAsBefore(const Computed &computed, const Base &base, const PntXYZ &now)
{
    return std::ranges::any_of(computed.former, [&](const PntXYZ &former) {
        const PntXYZ &here = computed.place, &there = base.place;
        return std::abs(here.x - now.x - former.x + there.x) <= sameWay
            && std::abs(here.y - now.y - former.y + there.y) <= sameWay
            && !(std::abs(here.z - now.z - former.z + there.z) > sameWay);
    });
}

/// Whoever hears that the others have moved may move the point along. It lies beside them as before then.
void ComputedPoints::follow(Value now, const PntXYZ &place, const Computed &before)
{
    const auto isAlike = [](double one, double other) { return !(std::abs(one - other) > sameWay); };
    Computed computed{place, before.bases};
    for (Base &base : computed.bases) {
        const PntXYZ former = base.place;
        const Value last = among(QSet<Value>(), base.point);
        base.place = m_places.value(last, former);
        if (!isDefined(former.z)) // only its place in plan counts
            base.place.z = undefined;
        const bool isShifted = isAlike(place.x - base.place.x, before.place.x - former.x)
            && isAlike(place.y - base.place.y, before.place.y - former.y),
                   isTurned = computed.bases.size() > 1 && isAlike(dist(place, base.place), dist(before.place, former));
        if (!(isShifted || isTurned) || !isAlike(place.z - base.place.z, before.place.z - former.z))
            return;
    }
    m_computed.insert(now, computed);
}

void ComputedPoints::readMove(const ReplayNote &note)
{
    if (note.text != m_step.text)
        finishStep();
    m_step.text = note.text;
    m_step.next = note.name;
}

void ComputedPoints::takeMoved(const RecordedPoints::Told &told)
{
    if (told.name != std::exchange(m_step.next, {}))
        return finishStep();
    const Value now = m_recorded.named().find(told.name), before = told.before != 0 ? told.before : now;
    if (m_step.moved.contains(before)) // all are moved once more
        finishStep();
    if (now != 0)
        m_step.moved.insert(now, before);
}

/// What was only turned about a point, say, still has its elevation from those that it was computed from.
void ComputedPoints::keepHeights(Value now, const Computed &before, const Step &step, const SiteMove &move)
{
    Computed &turned = m_computed[now];
    if (std::ranges::any_of(turned.bases, [](const Base &base) { return isDefined(base.place.z); }))
        return;
    for (const Base &base : before.bases) {
        const bool isMoved = step.moved.contains(among(step.moved, base.point));
        if (isDefined(base.place.z))
            turned.bases.push_back({base.point, isMoved ? move.placeAfter(base.place) : base.place, true});
    }
}

/// A point that was moved together with those that it was computed from lies beside them as before. Others belong to
/// the same places as before, wherever the surveyor has moved them from there.
void ComputedPoints::finishStep()
{
    const Step step = std::exchange(m_step, {.text = m_step.text});
    const auto move = step.moved.isEmpty() ? std::nullopt : SiteMove::fromText(step.text);
    if (!move || !crds_xyDefined(move->from))
        return;
    for (const auto &[now, before] : step.moved.asKeyValueRange()) {
        if (!m_computed.contains(before))
            continue;
        Computed computed = m_computed[before];
        if (step.onto.contains(now)) {
            keepHeights(now, computed, step, *move);
            continue;
        }
        const auto isMoved = [&](const Base &base) { return step.moved.contains(among(step.moved, base.point)); };
        const auto stays = [&](const Base &base) {
            return !isMoved(base) && isThere(m_places.value(among(QSet<Value>(), base.point), base.place), base.place);
        };
        if (!std::ranges::all_of(computed.bases, [&](const Base &base) { return isMoved(base) || stays(base); }))
            continue;
        if (std::ranges::any_of(computed.bases, stays))
            computed.former.push_back(computed.place);
        computed.place = move->placeAfter(computed.place);
        for (Base &base : computed.bases)
            base.place = stays(base) ? base.place : move->placeAfter(base.place);
        m_computed.insert(now, computed);
    }
}

void ComputedPoints::read(const RawFields &fields, QByteArrayView record)
{
    if (const auto note = record.startsWith("--QM:Remember") ? ReplayNote::read(record) : std::nullopt)
        readMove(*note);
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
    takeMoved(*told);
    const Value deleted = m_deleted.take(told->name), before = told->before != 0 ? told->before : deleted;
    if (before == 0 && !m_next.contains(told->name)) // as most of a large job
        return;
    const Value now = m_recorded.use(told->name);
    if (before != 0 && now != before)
        m_successors.insert(before, now);
    const PntXYZ place{
        recordedNumber(fields, 3, "E "), recordedNumber(fields, 2, "N "), recordedNumber(fields, 4, "EL")};
    if (crds_xyDefined(place))
        m_places.insert(now, place);
    if (const auto bases = m_next.take(told->name); !bases.empty()) {
        m_computed.insert(now, {place, bases});
        m_step.onto.insert(now);
    } else if (m_computed.contains(before) && now != before) {
        follow(now, place, Computed(m_computed[before]));
    }
}

std::vector<LeftPoint> ComputedPoints::leftBehind(const CSvPnts &points, double least)
{
    finishStep();
    QHash<Value, QString> names;
    for (const auto &[name, value] : m_recorded.named().present().asKeyValueRange())
        names.insert(value, points.nameInRecords(name));
    QHash<Value, bool> areLeft; // one may be computed from another
    std::function<bool(Value)> isLeft;
    const auto hasMoved = [&](const Computed &computed, const Base &base) {
        const Value now = among(names, base.point);
        const auto present = points.pointRecord(names.value(now));
        const bool isElsewhere = present
            && ((!base.isOnlyHeight && dist(*present, base.place) > least)
                || std::abs(present->z - base.place.z) > least)
            && !isBesideAsBefore(computed, base, *present);
        return isElsewhere || (present && isLeft(now));
    };
    isLeft = [&](Value value) {
        const auto computed = m_computed.constFind(value);
        if (computed == m_computed.cend() || areLeft.contains(value))
            return areLeft.value(value);
        areLeft.insert(value, false);
        const auto point = points.pointRecord(names.value(value));
        const bool isLeft = point && isThere(*point, computed->place)
            && std::ranges::any_of(computed->bases, [&](const Base &base) { return hasMoved(*computed, base); });
        areLeft.insert(value, isLeft);
        return isLeft;
    };
    std::vector<LeftPoint> left;
    for (const Value value : m_computed.keys())
        if (isLeft(value))
            left.push_back({names.value(value)});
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
    if (auto failure = points.raw().readRecords(read))
        return failure;
    left = computed.leftBehind(points, leastRevised(units));
    std::ranges::sort(left, {}, &LeftPoint::name);
    return std::nullopt;
}

static PresentDesign presentDesign(const CSvPnts &points, const StakeSources &project, const DesignNote &before)
{
    const auto other = PointRecipe::read(before.recipe);
    if (!other)
        return project.designOf(before.recipe, before.place);
    const auto point = points.pointRecord(points.nameInRecords(other->point));
    return {point ? std::make_shared<StakeTarget>(StakeTarget::ofPoint(*point)) : nullptr, other->isLeftOut()};
}

static bool hasChanged(const PresentDesign &present, const DesignNote &before)
{
    return present.isGone || (present.target && !isThere(present.target->design, before.place));
}

static bool isOfDrawing(const DesignNote &note)
{
    return CornerRecipe::read(note.recipe) || SidesRecipe::read(note.recipe);
}

/// Whether a point only got another height, though its design went elsewhere.
static bool isLeftThere(const DesignNote &before, const PresentDesign &present, const PntXYZ &point)
{
    const bool hasGone = present.target // drawings are searched in plan
        ? dist(present.target->design, before.place) > stakeRounding
        : isOfDrawing(before);
    return hasGone && dist(point, before.place) <= stakeRounding;
}

namespace {

/// A point that was moved, and whether the surveyor had heard of it.
struct MovedPoint {
    Pnt now;
    PntXYZ before = {}; ///< where it lay until then
    bool isTold = false;
    bool isWithPlan = false; ///< others of the drawing, which are right, were moved with it
    double farAway = 0; ///< no point of a drawing that has the site's coordinates lies so far beside its design
};

/// A plan with coordinates of its own is laid onto the site, and its drawing stays where it is.
struct PlaceInDrawing {
    PntXYZ before, now;
    PntXYZ onSite; ///< of the former one
};

} // namespace

/// Nothing for a point that lay beside its design.
static std::optional<PlaceInDrawing> placeInDrawing(const DesignNote &before, const MovedPoint &point)
{
    const auto corner = CornerRecipe::read(before.recipe);
    const PntXYZ there = corner ? corner->corner : before.place;
    // It may have come here in several steps.
    const PntXYZ onSite = dist(there, before.place) > point.farAway ? before.place : point.before;
    if (!isOfDrawing(before) || !(dist(there, onSite) > point.farAway))
        return std::nullopt;
    SiteMove back = before.laid.reversed();
    back.from = onSite;
    back.to = there;
    back.rise = there.z - onSite.z;
    return PlaceInDrawing{there, back.placeAfter(point.now), onSite};
}

/// Of a point that was moved. Nothing for one that the surveyor has yet to hear of, or that is left there.
static std::optional<DesignNote> noteAgain(
    const StakeSources &project, const DesignNote &before, const PresentDesign &present, const MovedPoint &moved)
{
    const Pnt &point = moved.now;
    const auto recipeFrom = [&](const PntXYZ &former, const PntXYZ &place, bool isNear) {
        return project.recipeAgain ? project.recipeAgain(before.recipe, former, place, isNear) : QString();
    };
    const auto recipeAt = [&](const PntXYZ &place, bool isNear) { return recipeFrom(before.place, place, isNear); };
    if (const QString again = recipeAt(point, false); !again.isEmpty())
        return DesignNote{point.name, point, again};
    if (present.target && isThere(present.target->design, point))
        return DesignNote{point.name, point, before.recipe};
    const auto other = PointRecipe::read(before.recipe);
    if (!moved.isTold || isLeftThere(before, present, point)
        || (other && other->isLeftOut())) // which its list lacks, wherever it lies
        return std::nullopt;
    if (const auto drawn = present.target ? std::nullopt : placeInDrawing(before, moved)) {
        QString again = recipeFrom(drawn->before, drawn->now, false);
        if (again.isEmpty() && !moved.isWithPlan)
            again = recipeFrom(drawn->before, drawn->now, true);
        if (!again.isEmpty())
            return DesignNote{point.name, drawn->now, again};
        const PntXYZ &left = moved.isWithPlan ? point : drawn->onSite;
        return CornerRecipe::read(before.recipe) ? std::optional(DesignNote{point.name, left, before.recipe})
                                                 : std::nullopt;
    }
    if (!present.target)
        return DesignNote{point.name, point, recipeAt(point, true)};
    const QString now = recipeAt(present.target->design, false);
    return DesignNote{point.name, present.target->design, now.isEmpty() ? before.recipe : now};
}

std::optional<Failure> noteMovedPoints(CSvPnts &points, const CSurveyUtility &units, const StakeSources &project,
    QSet<QString> &told, const std::function<PntXYZ(const QString &name)> &formerPlace)
{
    const QSet<QString> moved = std::exchange(told, {});
    QHash<QString, DesignNote> designs;
    if (auto failure = readDesigns(points, designs))
        return failure;
    const bool isWithPlan = !moved.isEmpty() && std::ranges::any_of(designs.asKeyValueRange(), [&](const auto &design) {
        return !moved.contains(design.first) && crds_xyDefined(formerPlace(design.first)) && isOfDrawing(design.second);
    });
    RawRecords records = points.raw().records();
    bool isAny = false;
    for (const auto &[name, before] : designs.asKeyValueRange()) {
        const Pnt point = points.pointRecord(name).value_or(Pnt());
        const bool isMoved = moved.contains(name), isBack = isThere(point, before.place);
        const PresentDesign present = isBack && !isMoved ? PresentDesign() : presentDesign(points, project, before);
        if (!hasChanged(present, before))
            continue;
        const auto note = isBack ? std::nullopt
                                 : noteAgain(project, before, present,
                                     {point, formerPlace(name), isMoved, isWithPlan, 100 * centimetreIn(units)});
        const bool isLeft = !note || (isOfDrawing(before) && present.isGone && note->recipe == before.recipe);
        if (isLeft && isMoved)
            told << name;
        if (!note)
            continue;
        records.WriteComment(note->comment());
        isAny = true;
    }
    return isAny ? points.raw().Append(records) : std::nullopt;
}

/// The surveyor may have put it elsewhere since. What counts is where it lies by now, and only that which the design
/// has changed: the rest is his.
static std::optional<LeftPoint> leftBy(const PntXYZ &design, const PntXYZ &former, const Pnt &point)
{
    LeftPoint left{.name = point.name, .raisedBy = design.z - point.z};
    if (dist(design, former) > stakeRounding && dist(design, point) > stakeRounding)
        std::tie(left.by, left.towards) = std::pair(dist(design, point), azm(point, design));
    else if (std::abs(design.z - former.z) > stakeRounding && std::abs(left.raisedBy) > stakeRounding)
        std::tie(left.by, left.elevation) = std::pair(std::abs(left.raisedBy), design.z);
    else
        return std::nullopt;
    return left;
}

std::optional<Failure> readLeftPoints(CSvPnts &points, const StakeSources &project, std::vector<LeftPoint> &left)
{
    QHash<QString, DesignNote> designs;
    if (auto failure = readDesigns(points, designs))
        return failure;
    for (const auto &[name, before] : designs.asKeyValueRange()) {
        const PresentDesign present = presentDesign(points, project, before);
        if (!hasChanged(present, before))
            continue;
        const Pnt point = points.pointRecord(name).value_or(Pnt());
        const auto other = PointRecipe::read(before.recipe);
        const bool isBesideNew = other && other->isBeside;
        if (isBesideNew && !isSameCode(present.target->design.code, point.code)) // another point has its name by now
            continue;
        auto found = present.isGone ? LeftPoint{.name = name, .isLeftOut = other && other->isLeftOut()}
                                    : leftBy(present.target->design, before.place, point);
        if (!found)
            continue;
        found->isBesideNew = isBesideNew;
        left.push_back(*found);
    }
    std::ranges::sort(left, {}, &LeftPoint::name);
    return std::nullopt;
}

std::vector<LeftPoint> takeOut(std::vector<LeftPoint> &left, bool LeftPoint::*kind)
{
    const auto ofKind = std::ranges::stable_partition(left, std::logical_not(), kind);
    std::vector<LeftPoint> taken(ofKind.begin(), ofKind.end());
    left.erase(ofKind.begin(), ofKind.end());
    return taken;
}
