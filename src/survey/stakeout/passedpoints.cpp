#include "survey/stakeout/passedpoints.h"

#include "coding/figures.h"
#include "datamodel/samecode.h"
#include "foundation/geometry/cogocalc.h"
#include "foundation/pointnames.h"
#include "job/points/pointstore.h"
#include "survey/stakeout/stakereport.h"
#include "units/surveyutility.h"

#include <cmath>

namespace {

using Place = PassedPoints::Place;

double distanceTo(const PntXYZ &place, const PntXYZ &from, const PntXYZ &to)
{
    const StationOffset beside = stacalc_lineDistOff(from, to, place);
    const double beyond = std::max({0.0, -beside.station, beside.station - dist(from, to)});
    return std::hypot(beyond, beside.offset);
}

/// The neighbours on its line between which the stake stands; nothing where one is missing.
std::optional<std::pair<Pnt, Pnt>> neighboursOf(const LastStake &stake, const CSvPnts &points)
{
    std::optional<std::pair<Pnt, Pnt>> nearest;
    for (qsizetype i = 1; i < stake.linePoints.size(); ++i) {
        const auto from = points.pointRecord(stake.linePoints[i - 1]), to = points.pointRecord(stake.linePoints[i]);
        const auto away = [&](const Pnt &a, const Pnt &b) { return distanceTo(*stake.besideStraight, a, b); };
        if (from && to && dist(*from, *to) > 0
            && (!nearest || away(*from, *to) < away(nearest->first, nearest->second)))
            nearest = {*from, *to};
    }
    return nearest;
}

/// K3a, or K4 between K3 and K5.
bool isNamedBetween(const QString &name, const QString &from, const QString &to)
{
    const auto hasIndexBehind = [&name](const QString &neighbour) {
        return name.size() > neighbour.size() && name.startsWith(neighbour) && !name[neighbour.size()].isDigit();
    };
    return hasIndexBehind(from) || hasIndexBehind(to) || CPntNames().IsNameInRange(name, from, to);
}

/// The kerb's other edge has points beside those of the line. That, inner walls and columns run along with it, and have
/// several as far aside. Another thing may stand beside a wall alone; the next boundary mark is hardly off the line.
bool isOtherThing(const Place &each, const std::vector<Place> &added, const Pnt &from, const Pnt &to, double centimetre)
{
    constexpr double hardly = 0.02; // of the way to the nearer neighbour
    const double length = dist(from, to), aside = std::abs(each.aside),
                 toEnd = std::min(std::abs(each.along), std::abs(length - each.along));
    if (toEnd <= std::max(aside, centimetre))
        return true;
    if (each.along < 0 || each.along > length || aside <= centimetre)
        return false;
    const auto isAsFarAside = [&](const Place &other) { return std::abs(other.aside - each.aside) < centimetre; };
    return std::ranges::count_if(added, isAsFarAside) > 1
        || (aside > std::max(5 * centimetre, hardly * toEnd) && !isNamedBetween(each.name, from.name, to.name));
}

/// From one neighbour to the other. The line may run against the list.
void putInOrder(std::vector<Place> &line, double centimetre)
{
    const auto isBefore = [centimetre](const Place &a, const Place &b) { return a.along < b.along - centimetre; };
    if (!std::ranges::is_sorted(line, isBefore))
        std::ranges::reverse(line);
    if (!std::ranges::is_sorted(line, isBefore))
        std::ranges::sort(line, {}, &Place::along);
}

/// By more than lists round.
bool isElsewhere(double aside, double up, const CSurveyUtility &units)
{
    return std::abs(aside) > leastRevised(units) || std::abs(up) > leastMarked(units);
}

} // namespace

void PassedPoints::note(const std::vector<PointNews> &news, const CSvPnts &points)
{
    const auto isOfList = [](const PointNews &point) { return !point.isTyped && !point.isUndo && point.step == 0; };
    const auto isAgain = [&](const PointNews &point) { return point.kind == PointNews::Changed && isOfList(point); };
    if (std::ranges::none_of(news, isAgain))
        return;
    for (const PointNews &each : news) {
        const bool isOfDesign = PointOrigin::isGiven(each.role) || each.role == EnumSurveyRoleType::toStakeOut;
        const bool isNew = each.kind == PointNews::Added && isOfDesign && isOfList(each);
        if (const auto point = isNew ? points.pointRecord(each.name) : std::nullopt)
            m_added[codeKey(point->code)].push_back(*point);
    }
    for (const PointNews &each : news) {
        if (const CgPointQM *point = m_added.isEmpty() || !isAgain(each) ? nullptr : points.FindPoint(each.name);
            point && m_added.contains(codeKey(point->getCode())))
            m_again << each.name;
    }
}

/// Those that may be of one line with both, up to so far beside the straight between them. Some plans have one code for
/// all.
std::vector<PassedPoints::Place> PassedPoints::addedBeside(const Pnt &from, const Pnt &to, double farthest) const
{
    const auto added = m_added.constFind(codeKey(from.code));
    const auto digits = std::ranges::find_if(from.name, [](QChar c) { return c.isDigit(); });
    const QString series = from.name.first(digits - from.name.begin());
    if (added == m_added.cend() || !isSameCode(from.code, to.code) || !m_again.contains(from.name)
        || !m_again.contains(to.name) || (from.code.isEmpty() && series.isEmpty()))
        return {};
    std::vector<Place> places;
    for (const Pnt &each : *added) {
        const auto [along, aside] = stacalc_lineDistOff(from, to, each);
        if (std::abs(aside) <= farthest && each.name.startsWith(series))
            places.push_back({each.name, along, aside, each.z - std::lerp(from.z, to.z, along / dist(from, to))});
    }
    return places;
}

/// In the order of the line. None where they are of another one.
std::vector<PassedPoints::Place> PassedPoints::addedBetween(
    const Pnt &from, const Pnt &to, const CSurveyUtility &units) const
{
    const double length = dist(from, to), centimetre = centimetreIn(units);
    std::vector<Place> line = addedBeside(from, to, 100 * centimetre);
    if (std::ranges::any_of(line, [&](const Place &each) { return isOtherThing(each, line, from, to, centimetre); }))
        return {};
    std::erase_if(line, [length](const Place &each) { return each.along < 0 || each.along > length; });
    putInOrder(line, centimetre);
    // A boundary mark lies on the ground, and a lintel above its wall.
    if (std::ranges::any_of(line, [&](const Place &each) { return std::abs(each.up) > 30 * centimetre; }))
        for (Place &each : line)
            each.up = 0;
    return line;
}

std::optional<PassedPoints::Change> PassedPoints::changeAt(
    const LastStake &stake, const CSvPnts &points, const CSurveyUtility &units) const
{
    const auto neighbours = stake.besideStraight ? neighboursOf(stake, points) : std::nullopt;
    if (!neighbours)
        return std::nullopt;
    const auto &[from, to] = *neighbours;
    std::vector<Place> line = addedBetween(from, to, units);
    Change change;
    for (const Place &each : line)
        change.passed << each.name;
    line.insert(line.begin(), {from.name, 0, 0, 0});
    line.push_back({to.name, dist(from, to), 0, 0});
    const double station = stacalc_lineDistOff(from, to, *stake.besideStraight).station;
    const auto next = std::ranges::find_if(line, [station](const Place &each) { return each.along > station; });
    if (next == line.begin() || next == line.end())
        return std::nullopt;
    const Place &before = *std::prev(next);
    const double share = (station - before.along) / (next->along - before.along);
    change.aside = std::lerp(before.aside, next->aside, share);
    change.up = std::lerp(before.up, next->up, share);
    return isElsewhere(change.aside, change.up, units) ? std::optional(change) : std::nullopt;
}

QStringList PassedPoints::besideLines(const CFigures &figures, const CSurveyUtility &units) const
{
    QStringList passed;
    for (const auto &figure : figures.figures()) {
        const std::vector<PathVertex> &vertices = figure->vertices;
        for (std::size_t i = 1; i < vertices.size(); ++i) {
            const Pnt &from = vertices[i - 1].point, &to = vertices[i].point;
            if (vertices[i].kind != Straight || isAboutCentre(vertices[i - 1].kind) || !(dist(from, to) > 0))
                continue;
            const std::vector<Place> added = addedBetween(from, to, units);
            if (std::ranges::any_of(added, [&](const Place &each) { return isElsewhere(each.aside, each.up, units); }))
                for (const Place &each : added)
                    passed << each.name;
        }
    }
    passed.removeIf([&figures](const QString &name) { return !figures.linesThrough(name).empty(); });
    passed.removeDuplicates();
    return passed;
}
