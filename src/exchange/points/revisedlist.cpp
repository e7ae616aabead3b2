#include "exchange/points/revisedlist.h"

#include "datamodel/samecode.h"
#include "exchange/pointcells.h"
#include "foundation/pointnames.h"
#include "job/notes/replaynote.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/raw/rawwriter.h"
#include "job/replay/designednotes.h"
#include "units/surveyutility.h"

#include <map>
#include <span>

namespace {

const PntXYZ &farthestFromFirst(const std::vector<PntXYZ> &places)
{
    return *std::ranges::max_element(places, {}, [&](const PntXYZ &each) { return dist(places.front(), each); });
}

bool isRow(const std::vector<PntXYZ> &places)
{
    const PntXYZ &first = places.front(), &last = farthestFromFirst(places);
    const double x = last.x - first.x, y = last.y - first.y;
    return std::ranges::all_of(places, [&](const PntXYZ &each) {
        return 10 * std::abs((each.x - first.x) * y - (each.y - first.y) * x) <= x * x + y * y;
    });
}

/// A kerb's front edge, or a fence: another row beside it is mostly its back edge, or the next fence.
bool isRowBeside(const std::vector<PntXYZ> &places, const PntXYZ &by)
{
    const PntXYZ &first = places.front(), &last = farthestFromFirst(places);
    const double x = last.x - first.x, y = last.y - first.y, roughlySquare = 0.3; // 17 degrees
    const bool isSquare = std::abs(by.x * x + by.y * y) <= roughlySquare * std::hypot(by.x, by.y) * std::hypot(x, y);
    return isSquare && isRow(places);
}

constexpr double farthestPile = 0.1, farthestAsBuilt = 0.05, leastMoved = 0.01; // in metres

/// One house's piles, or tomorrow's points, are no next version of all. Nor is a point or two a list.
constexpr std::size_t fewestInList = 3;
bool isMost(std::size_t points, std::size_t count) { return count >= fewestInList && 3 * points >= 2 * count; }

/// All that came with one earlier list.
struct EarlierList {
    std::size_t count = 0;
    std::size_t known = 0; // in the new list, under their names or others
    std::size_t beside = 0; // where that has others of the same code about a metre aside, or less
    bool hasMoved = false; // any of them

    /// Then the new one takes its place, and says something of what it lacks, too.
    bool isThere() const { return isMost(known, count); }
    /// Then a row of posts has moved and got other names, or a kerb's back edge came instead of its front edge.
    bool isThereButForRows() const { return isMost(known, count - beside); }
};

/// Those of one series, such as its lamps.
struct EarlierPoints {
    EarlierList *list = nullptr;
    std::size_t count = 0;
    std::size_t there = 0; // in the new list, under their names
    std::size_t renamed = 0, renamedInPlace = 0;
    std::vector<const CgPointQM *> missing = {};
    using Pairs = std::vector<std::pair<const CgPointQM *, const CgPointQM *>>; // missing ones; the nearest first
    Pairs besideNew = {}, besideOthers = {};

    void add(const CgPointQM &point, bool isThere, bool hasMoved)
    {
        ++count;
        there += isThere;
        ++list->count;
        list->known += isThere;
        list->hasMoved |= hasMoved;
        if (!isThere)
            missing.push_back(&point);
    }
    bool isMost(std::size_t points) const { return ::isMost(points, count); }
    bool mayBeRevisedBy(std::size_t added) const
    {
        return !missing.empty() && (isMost(there + added) || ::isMost(list->known + added, list->count));
    }
    bool isRevised() const
    {
        const bool isKnownByPlaces = 2 * (there + renamedInPlace) > count;
        return list->isThere()
            || ((list->hasMoved || renamed > 0) && isMost(there + renamed) && (isMost(there) || isKnownByPlaces));
    }
    enum Likely : std::uint8_t { OtherThings, NextRow, Revised };
    /// Whoever numbers a house anew and moves it a little has all its corners beside the earlier ones. Some stay where
    /// it only becomes wider. A footing that adjoins another one has them, too, but its others lie beyond its width.
    Likely newOnesBeside(const Pairs &former, double metre, const RevisedList::SamePlace &isSamePlace) const
    {
        if (!isMost(former.size()))
            return OtherThings;
        const auto isShifted = [&isSamePlace](const auto &each, const PntXYZ &by, int roundings) {
            const PntXYZ before = each.first->NewPnt();
            PntXYZ from{before.x + by.x, before.y + by.y, before.z + by.z}, to = each.second->NewPnt();
            if (!isDefined(from.z) || !isDefined(to.z)) // a first list may have no heights yet
                from.z = to.z = undefined;
            return isSamePlace(from, to, roundings);
        };
        const auto findShifted = [&](const PntXYZ &by, int roundings) {
            std::vector<PntXYZ> places;
            for (const auto &each : former)
                if (isShifted(each, by, roundings))
                    places.push_back(each.first->NewPnt());
            return places;
        };
        const std::size_t staying = findShifted({0, 0, 0}, 1).size();
        if (staying == former.size())
            return OtherThings;
        const auto &[farthest, itsNext] = former.back();
        const PntXYZ moved = farthest->NewPnt();
        const double by = dist(moved, itsNext->NewPnt()), asBuilt = farthestAsBuilt * metre;
        if (staying >= 2)
            return by > asBuilt && by < dist(moved, former.front().first->NewPnt()) ? Revised : OtherThings;
        const auto &[before, after] = former[former.size() / 2];
        const PntXYZ one = before->NewPnt(), other = after->NewPnt();
        const int ofBothShifts = 4;
        const PntXYZ shift{other.x - one.x, other.y - one.y, other.z - one.z};
        const std::vector<PntXYZ> shifted = findShifted(shift, ofBothShifts);
        // Piles between others lie half their distance beside them.
        const bool isBetween = std::ranges::any_of(shifted, [&](const PntXYZ &each) {
            const double away = dist(one, each);
            return away > 0 && away < 3 * dist(one, other);
        });
        const bool isMoved = !(std::max(dist(one, other), std::abs(shift.z)) <= leastMoved * metre),
                   isShiftedOver = isMost(shifted.size()) && !isBetween && isMoved;
        if (isShiftedOver && !isRowBeside(shifted, shift))
            return Revised;
        // It has become wider, and is higher or lower. The next step of a stair is as wide as this one.
        const std::vector<PntXYZ> above = findShifted({0, 0, undefined}, 1);
        const auto isWider = [&](const PntXYZ &each) { return by < dist(moved, each); };
        return above.size() >= 2 && by > asBuilt && std::ranges::all_of(above, isWider) ? Revised
            : isShiftedOver                                                             ? NextRow
                                                                                        : OtherThings;
    }
};

std::optional<qulonglong> numberOf(const QString &name)
{
    bool isNumber = false;
    const qulonglong number = name.sliced(seriesOf(name).size()).toULongLong(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

/// Whoever names his lamps anew keeps their numbers: L3 becomes LP-03.
bool haveSameNumber(const QString &before, const QString &now)
{
    const auto number = numberOf(before);
    return number && number == numberOf(now);
}

bool haveAlikeLetters(const QString &before, const QString &now)
{
    const auto lettersOf = [](QString text) { return text.removeIf([](QChar c) { return !c.isLetter(); }); };
    const QString one = lettersOf(seriesOf(before)), another = lettersOf(seriesOf(now));
    return one.startsWith(another, Qt::CaseInsensitive) || another.startsWith(one, Qt::CaseInsensitive);
}

/// What B1a is called in the next revision: B1b. Empty for names without an index.
QString withNextIndex(QString name)
{
    const qsizetype last = name.size() - 1;
    if (last < 1 || !name[last].isLetter() || !name[last - 1].isDigit())
        return {};
    name[last] = QChar(name[last].unicode() + 1);
    return name;
}

/// B1 has become B1a, or that B1b.
bool hasIndexBehind(const QString &before, const QString &now)
{
    return now == withNextIndex(before)
        || (now.size() > before.size() && now.startsWith(before) && !now[before.size()].isDigit());
}

/// One that the new list lacks, and to whose earlier list it belongs.
struct MissingPoint {
    const CgPointQM *point;
    EarlierPoints *list;
};

struct Successor {
    MissingPoint former;
    const CgPointQM *now;
    bool isAlike; // by its code or its name
    bool isInPlace; // or of one code and number, and only a little aside, lower or higher
    bool isBeside; // of all that may be known
    bool isOtherBeside; // of which neither code nor letters are known from the former one
    double away;
    bool hasLetters; // of the former one's name
    bool hasIndex; // behind that, and about its height

    bool isKnown() const { return isAlike || isInPlace; }
};

/// Several new points around an earlier one, such as the anchor bolts of a column, are no next version of it.
void leaveThoseAround(std::vector<Successor> &found, bool Successor::*isBeside)
{
    constexpr double justAsFar = 1.1;
    QHash<const CgPointQM *, double> nearest;
    for (const Successor &each : found)
        if (each.*isBeside)
            nearest[each.former.point] = std::min(each.away, nearest.value(each.former.point, each.away));
    QHash<const CgPointQM *, int> around;
    for (const Successor &each : found)
        around[each.former.point] += each.*isBeside && each.away <= justAsFar * nearest.value(each.former.point);
    for (Successor &each : found)
        each.*isBeside = each.*isBeside && around.value(each.former.point) == 1;
}

/// How far the new point lies beside the earlier line to a neighbour; undefined where it has rather moved along that.
double besideLine(const Successor &each, const Successor &neighbour)
{
    const PntXYZ from = each.former.point->NewPnt(), to = neighbour.former.point->NewPnt(), now = each.now->NewPnt();
    const double beside = ((now.x - from.x) * (to.y - from.y) - (now.y - from.y) * (to.x - from.x)) / dist(from, to);
    constexpr double atCorner = 1.5; // a right angle's is 1.41 times as far away
    return each.away <= atCorner * std::abs(beside) ? beside : undefined;
}

PntXYZ shiftOf(const Successor &each)
{
    const PntXYZ from = each.former.point->NewPnt(), to = each.now->NewPnt();
    return {to.x - from.x, to.y - from.y};
}

std::vector<PntXYZ> formerPlaces(std::span<const Successor *const> part)
{
    std::vector<PntXYZ> places;
    for (const Successor *each : part)
        places.push_back(each->former.point->NewPnt());
    return places;
}

bool haveMovedAlike(std::span<const Successor *const> row, const RevisedList::SamePlace &isSamePlace)
{
    const PntXYZ by = shiftOf(*row.front());
    return std::ranges::all_of(row, [&](const Successor *each) { return isSamePlace(by, shiftOf(*each), 4); });
}

/// A house, or a row that wasn't pushed square to itself: no edge lies so beside another one.
bool hasMovedAsWhole(std::span<const Successor *const> row, const RevisedList::SamePlace &isSamePlace)
{
    return haveMovedAlike(row, isSamePlace) && !isRowBeside(formerPlaces(row), shiftOf(*row.front()));
}

/// It was moved, maybe turned: its points are as far apart as before.
bool keepsItsShape(std::span<const Successor *const> row, const RevisedList::SamePlace &isSamePlace)
{
    const auto isAsFarFrom = [&](const Successor *one, const Successor *other) {
        const auto away = [](const CgPointQM *from, const CgPointQM *to) { return dist(from->NewPnt(), to->NewPnt()); };
        return isSamePlace({away(one->former.point, other->former.point), 0}, {away(one->now, other->now), 0}, 4);
    };
    return std::ranges::all_of(
        row, [&](const Successor *each) { return isAsFarFrom(row.front(), each) && isAsFarFrom(row.back(), each); });
}

/// Opposite corners have gone opposite ways, and it's no larger. The next edge round an island is.
bool hasTurnedOnSpot(std::span<const Successor *const> row, const RevisedList::SamePlace &isSamePlace)
{
    const PntXYZ first = shiftOf(*row.front());
    const auto isOpposite = [&first](const Successor *each) {
        const PntXYZ by = shiftOf(*each);
        return by.x * first.x + by.y * first.y < 0;
    };
    const auto isRounded = [&](const Successor *each) { return isSamePlace({0, 0}, {each->away, 0}, 4); };
    return std::ranges::any_of(row, isOpposite) && std::ranges::none_of(row, isRounded)
        && keepsItsShape(row, isSamePlace);
}

/// A kerb's back edge comes after its front edge with the same code, and its numbers begin anew, too. All its points
/// lie equally far aside; or each runs parallel with a neighbour, round corners and where the stones get another width.
/// Both edges may share an end. Of a revised list more are still in their places, or have their letters.
bool isNextEdge(std::span<const Successor *const> row, const RevisedList::SamePlace &isSamePlace)
{
    const auto stays = [&](const Successor *each) { return isSamePlace({0, 0}, {each->away, 0}, 1); };
    const auto areSame = [&](double one, double other) { return isSamePlace({one, 0}, {other, 0}, 4); };
    const bool sharesEnd = row.size() > 2 && (stays(row.front()) || stays(row.back()));
    if (row.front()->former.list->there > 0 || std::ranges::any_of(row, &Successor::hasLetters)
        || std::ranges::count_if(row, stays) > int(sharesEnd) || hasMovedAsWhole(row, isSamePlace)
        || hasTurnedOnSpot(row, isSamePlace))
        return false;
    if (!sharesEnd
        && std::ranges::all_of(row, [&](const Successor *each) { return areSame(row.front()->away, each->away); }))
        return true;
    const auto areParallel = [&](const Successor *one, const Successor *other) {
        const double first = besideLine(*one, *other), second = besideLine(*other, *one);
        return stays(one)  ? isDefined(second)
            : stays(other) ? isDefined(first)
                           : isDefined(first) && areSame(first, -second);
    };
    bool isWithFormer = false;
    for (std::size_t i = 0; i < row.size(); ++i) {
        const bool isWithNext = i + 1 < row.size() && areParallel(row[i], row[i + 1]);
        if (!isWithFormer && !isWithNext)
            return false;
        isWithFormer = isWithNext;
    }
    return true;
}

/// Piles and columns are measured once they stand, with the numbers of the design. Each lies a little aside, in its own
/// direction; a design has stayed at many places, or moved as a whole.
bool isAsBuilt(std::span<const Successor *const> row, double metre, const RevisedList::SamePlace &isSamePlace)
{
    const double farthest = std::ranges::max(row, {}, &Successor::away)->away;
    const auto stays = [&](const Successor *each) { return isSamePlace({0, 0}, {each->away, 0}, 1); };
    return farthest <= farthestPile * metre && 2 * std::size_t(std::ranges::count_if(row, stays)) < row.size()
        && !(farthest > leastMoved * metre && keepsItsShape(row, isSamePlace))
        && std::ranges::none_of(row, &Successor::hasLetters);
}

void leaveOthersInPlace(std::vector<Successor> &found, double metre, const RevisedList::SamePlace &isSamePlace)
{
    QHash<const EarlierPoints *, std::vector<Successor *>> rows;
    for (Successor &each : found)
        if (each.isInPlace)
            rows[each.former.list].push_back(&each);
    for (std::vector<Successor *> &row : rows) {
        std::ranges::sort(row, {}, [](const Successor *each) { return numberOf(each->former.point->getName()); });
        if (isNextEdge(row, isSamePlace) || isAsBuilt(row, metre, isSamePlace))
            for (Successor *each : row)
                each->isInPlace = false;
    }
}

/// Another one of the same shape adjoins it, or lies farther off.
bool liesPartlyWhereItWas(std::span<const Successor *const> part)
{
    const PntXYZ by = shiftOf(*part.front());
    const auto along = [&by](const PntXYZ &place) { return place.x * by.x + place.y * by.y; };
    const auto [first, last] = std::ranges::minmax(formerPlaces(part), {}, along);
    return along(by) <= 0.9 * (along(last) - along(first));
}

/// Neither a row, where the next one may be staggered, nor piles of which others came in the middle. A metre aside, the
/// place alone tells of it.
bool isMovedHouse(std::span<const Successor *const> part, double metre, const RevisedList::SamePlace &isSamePlace)
{
    const std::vector<PntXYZ> places = formerPlaces(part);
    const auto isInMiddle = [&](const Successor *each) {
        const PntXYZ from = each->former.point->NewPnt(), by = shiftOf(*each);
        const PntXYZ next{from.x + 2 * by.x, from.y + 2 * by.y};
        return std::ranges::any_of(places, [&](const PntXYZ &other) { return 2 * dist(next, other) < each->away; });
    };
    return std::ranges::max(part, {}, &Successor::away)->away > metre && !isRow(places)
        && 2 * std::size_t(std::ranges::count_if(part, isInMiddle)) < part.size() && keepsItsShape(part, isSamePlace);
}

/// A house was moved, and its points got an index. Others came as they were, or it is most of the list by itself.
void takePartsWithIndex(std::vector<Successor> &found, double metre, const RevisedList::SamePlace &isSamePlace)
{
    QHash<const EarlierPoints *, std::vector<Successor *>> parts;
    for (Successor &each : found)
        if (each.hasIndex)
            parts[each.former.list].push_back(&each);
    parts.removeIf([](const auto &part) {
        return !part.key()->isMost(part->size()) || part->size() != part.key()->missing.size()
            || !liesPartlyWhereItWas(*part);
    });
    QHash<const EarlierList *, std::size_t> withIndex;
    for (const auto &[series, part] : parts.asKeyValueRange())
        withIndex[series->list] += part.size();
    for (const auto &[series, part] : parts.asKeyValueRange()) {
        const EarlierList &list = *series->list;
        if ((2 * list.known >= list.count && hasMovedAsWhole(part, isSamePlace))
            || (2 * (list.known + withIndex[&list]) > list.count && isMovedHouse(part, metre, isSamePlace)))
            for (Successor *each : part)
                each->isAlike = each->isInPlace = true;
    }
}

/// The new points that lie beside missing ones, and are the same things for all that is known of them.
std::vector<Successor> findSuccessors(const PointCells<MissingPoint> &missing,
    const std::vector<const CgPointQM *> &added, const RevisedList::SamePlace &isSamePlace, double metre)
{
    const double roundly = 1.02 * metre, little = 0.3 * roundly; // each coordinate is rounded by itself
    std::vector<Successor> found;
    for (const CgPointQM *now : added) {
        missing.eachNear(now->NewPnt(), [&](const MissingPoint &former, double away) {
            const QString before = former.point->getName(), after = now->getName();
            const bool hasCode = !now->getCode().isEmpty(), hasNumber = haveSameNumber(before, after);
            const bool hasLetters = haveAlikeLetters(before, after);
            const double higher = std::abs(former.point->getElevation() - now->getElevation());
            const bool isThere = isSamePlace(former.point->NewPnt(), now->NewPnt(), 1);
            const bool isAlike = hasCode || (hasLetters && (hasNumber || (isThere && isDefined(higher))));
            const bool isInPlace = isThere || (hasCode && hasNumber && away <= little && higher <= little);
            const bool isNear = away <= roundly && !(higher > little), isOther = !hasCode && !hasLetters;
            const bool hasIndex = hasIndexBehind(before, after) && !(higher > little);
            if (isSameCode(former.point->getCode(), now->getCode()) && (isAlike || isInPlace || isNear || hasIndex))
                found.push_back({former, now, isAlike, isInPlace, isNear && !isOther, isNear && isOther && !isInPlace,
                    away, hasLetters, hasIndex});
        });
    }
    leaveThoseAround(found, &Successor::isBeside);
    leaveThoseAround(found, &Successor::isOtherBeside);
    takePartsWithIndex(found, roundly, isSamePlace);
    std::ranges::sort(found, {}, [](const Successor &each) {
        return std::tuple(!each.isInPlace, !each.isAlike, !each.isKnown() && !each.isBeside, each.away);
    });
    QSet<const CgPointQM *> taken;
    std::erase_if(found, [&taken](const Successor &each) {
        if (taken.contains(each.former.point) || taken.contains(each.now))
            return true;
        taken << each.former.point << each.now;
        return false;
    });
    leaveOthersInPlace(found, metre, isSamePlace);
    return found;
}

DesignNote noteOf(const CgPointQM &point, const QString &now, bool isBeside = false)
{
    return {point.getName(), point.NewPnt(), PointRecipe{inRecord(now), isBeside}.text()};
}

/// A list that only rounds its place has not moved it.
DesignNote noteOfRenamed(const CgPointQM &point, const CgPointQM &now, const RevisedList::SamePlace &isSamePlace)
{
    DesignNote note = noteOf(point, now.getName());
    if (isSamePlace(point.NewPnt(), now.NewPnt(), 1))
        note.place = now.NewPnt();
    return note;
}

} // namespace

RevisedList::RevisedList(CSvPnts &points, const QStringList &come) : m_points(points), m_haveCome(!come.isEmpty())
{
    QSet<const CgPoint *> added;
    QSet<QString> times; // of their own list, of which a part may still lie in the plan
    for (const QString &name : come) {
        const CgPointQM *point = points.FindPoint(name);
        added << point;
        times << point->getTimeStamp();
    }
    for (const CgPoint *point : points.collection()->points()) {
        if (!added.contains(point))
            m_former.push_back({point, times.contains(point->getTimeStamp()) ? There : Missing});
    }
    std::ranges::sort(m_former, std::less(), &Former::point);
}

RevisedList::Former *RevisedList::find(const CgPoint *point)
{
    const auto found = std::ranges::lower_bound(m_former, point, std::less(), &Former::point);
    return found != m_former.end() && found->point == point ? &*found : nullptr;
}

void RevisedList::take(const CgPoint &point, bool hasMoved)
{
    if (Former *former = find(&point))
        former->state = hasMoved ? Moved : std::max(former->state, There);
}

/// A spreadsheet makes 1 of 01. Null where the new point is no such one.
const CgPointQM *RevisedList::takeWithOtherZeros(const CgPointQM &now, double near)
{
    for (const QString &other : withOtherZeros(now.getName())) {
        const CgPointQM *point = m_points.FindPoint(other);
        Former *former = point ? find(point) : nullptr;
        if (!former || former->state != Missing || !mayBeOfDesign(point->getRole())
            || !(dist(point->NewPnt(), now.NewPnt()) < near))
            continue;
        former->state = There;
        return point;
    }
    return nullptr;
}

/// A list that had most of an earlier one's points was its next version: what it brought belongs to it, what it lacked
/// no longer does.
void RevisedList::takeVersion(std::vector<Former *> &version)
{
    std::ranges::sort(version);
    const auto repeated = std::ranges::unique(version);
    version.erase(repeated.begin(), repeated.end());
    QHash<int, std::size_t> lists;
    for (const Former *each : version)
        ++lists[each->list];
    lists.removeIf([this](const auto &list) {
        const std::size_t size = m_sizes[std::size_t(list.key())];
        return list.value() < size && !isMost(list.value(), size);
    });
    const int next = int(m_sizes.size());
    m_sizes.push_back(0);
    for (Former *each : version) {
        if (!lists.contains(each->list))
            continue;
        --m_sizes[std::size_t(each->list)];
        ++m_sizes.back();
        each->list = next;
    }
    version.clear();
}

/// Points that were stored at one time came together. Later versions are in the records.
void RevisedList::findLists()
{
    QHash<QString, int> times;
    bool isAnyThere = false;
    for (Former &each : m_former) {
        const int role = static_cast<const CgPointQM *>(each.point)->getRole();
        if (!mayBeOfDesign(role) || role == EnumSurveyRoleType::controlPoint)
            continue;
        const QString time = each.point->getTimeStamp();
        const auto known = times.constFind(time);
        each.list = known == times.cend() ? *times.insert(time, int(times.size())) : *known;
        m_sizes.resize(std::size_t(times.size()));
        ++m_sizes[std::size_t(each.list)];
        isAnyThere |= each.state != Missing;
    }
    if (!isAnyThere || m_haveCome) // whose own list is in the records, too
        return;
    std::vector<std::vector<int>> versions; // by the numbers of their points
    QHash<QString, int> numbers; // by the names that the points have at that record
    int count = 0;
    const auto numberOf = [&](const QString &name) {
        const auto known = numbers.constFind(name);
        return known == numbers.cend() ? *numbers.insert(name, count++) : *known;
    };
    bool isList = false;
    const auto read = [&](qint64, QByteArrayView record, bool isDamaged) {
        if (record.startsWith("--")) {
            const auto renamed = record.startsWith("--QM:Rename") ? ReplayNote::read(record) : std::nullopt;
            if (renamed) {
                const int number = numberOf(renamed->name);
                numbers.remove(renamed->name);
                numbers.insert(inRecord(renamed->text), number);
            }
            const bool isNext = record.startsWith("--Import Coordinate File");
            if (isNext)
                versions.emplace_back();
            isList = isNext || (isList && !renamed && !record.startsWith("--Next,"));
            return;
        }
        if (!isList || isDamaged)
            return;
        const RawFields fields(record);
        QString name;
        if (fields.text(1, "PN", name) || fields.text(2, "FP", name))
            versions.back().push_back(numberOf(name.trimmed()));
    };
    if (m_points.raw().readRecords(read))
        return;
    std::vector<Former *> numbered(std::size_t(count), nullptr);
    for (const auto &[name, number] : numbers.asKeyValueRange()) {
        const CgPointQM *point = m_points.FindPoint(m_points.nameInRecords(name));
        if (Former *former = point ? find(point) : nullptr; former && former->list != none)
            numbered[std::size_t(number)] = former;
    }
    for (const std::vector<int> &numbersOfVersion : versions) {
        std::vector<Former *> version;
        for (const int number : numbersOfVersion)
            if (Former *former = numbered[std::size_t(number)])
                version.push_back(former);
        takeVersion(version);
    }
}

QHash<QString, int> RevisedList::earlierLists()
{
    findLists();
    QHash<QString, int> lists;
    for (const auto &[point, state, list] : m_former)
        if (state != Missing && list != none && m_sizes[std::size_t(list)] >= fewestInList)
            lists.insert(point->getName(), list);
    return lists;
}

/// Those that an earlier list had lacked, or had under another name.
std::vector<DesignNote> RevisedList::noteReturned()
{
    std::vector<DesignNote> returned;
    QHash<QString, DesignNote> designs;
    if (readDesigns(m_points, designs))
        return returned;
    for (const auto &[name, design] : designs.asKeyValueRange()) {
        const CgPointQM *point = PointRecipe::read(design.recipe) ? m_points.FindPoint(name) : nullptr;
        const Former *former = point ? find(point) : nullptr;
        if (former && former->state != Missing)
            returned.push_back({name, point->NewPnt(), {}});
    }
    return returned;
}

std::vector<DesignNote> RevisedList::compare(const CSurveyUtility &units, const SamePlace &isSamePlace)
{
    const double metre = units.ConvertDistance(1, unit::Metre, unit::Display);
    std::vector<DesignNote> notes = noteReturned();
    std::vector<const CgPointQM *> added;
    for (const CgPoint *each : m_points.collection()->points()) {
        const auto *point = static_cast<const CgPointQM *>(each);
        if (find(point) || !mayBeOfDesign(point->getRole()))
            continue;
        if (const CgPointQM *former = takeWithOtherZeros(*point, metre))
            notes.push_back(noteOf(*former, point->getName()));
        else
            added.push_back(point);
    }

    const auto seriesIn = [&](const QString &name) {
        const CgPointQM *next = m_points.FindPoint(withNextIndex(name));
        return next && !find(next) ? seriesOf(name.chopped(1)) + u'0' + name.back() : seriesOf(name);
    };
    findLists();
    std::vector<EarlierList> wholeLists(m_sizes.size());
    std::map<std::pair<int, QString>, EarlierPoints> lists; // and by series
    for (const auto &[each, state, list] : m_former) {
        if (list == none)
            continue;
        const auto *point = static_cast<const CgPointQM *>(each);
        EarlierPoints &series = lists[{list, seriesIn(point->getName())}];
        series.list = &wholeLists[std::size_t(list)];
        series.add(*point, state != Missing, state == Moved);
    }
    std::erase_if(lists, [&added](const auto &list) { return !list.second.mayBeRevisedBy(added.size()); });

    PointCells<MissingPoint> missing(3 * metre);
    for (auto &[key, list] : lists)
        for (const CgPointQM *point : list.missing)
            missing.add(point->NewPnt(), {point, &list});
    QHash<const CgPointQM *, const CgPointQM *> renamed;
    for (const Successor &each : findSuccessors(missing, added, isSamePlace, metre)) {
        EarlierPoints &list = *each.former.list;
        const bool isThere = each.isAlike && each.isInPlace;
        if (each.isBeside || each.isOtherBeside) {
            (each.isBeside ? list.besideNew : list.besideOthers).emplace_back(each.former.point, each.now);
            list.list->beside += !isThere;
        }
        if (!each.isKnown())
            continue;
        ++list.renamed;
        list.renamedInPlace += isThere;
        list.list->known += isThere;
        renamed.insert(each.former.point, each.now);
    }
    for (const auto &[key, list] : lists) {
        const auto likely
            = [&](const EarlierPoints::Pairs &former) { return list.newOnesBeside(former, metre, isSamePlace); };
        if (list.isRevised()) {
            for (const CgPointQM *point : list.missing)
                notes.push_back(
                    renamed.contains(point) ? noteOfRenamed(*point, *renamed[point], isSamePlace) : noteOf(*point, {}));
        } else if (likely(list.besideNew) == EarlierPoints::Revised) {
            for (const auto &[before, after] : list.besideNew)
                notes.push_back(noteOf(*before, after->getName(), true));
        } else if (list.list->isThereButForRows()) {
            for (const EarlierPoints::Pairs &former : {list.besideNew, list.besideOthers})
                if (likely(former) != EarlierPoints::OtherThings)
                    for (const auto &[before, after] : former)
                        notes.push_back(noteOf(*before, {}));
        }
    }
    return notes;
}
