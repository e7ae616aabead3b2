#include "survey/cogo/boundary/areapartition.h"

#include "foundation/geometry/intersections.h"
#include "survey/cogo/boundary/side.h"

#include <algorithm>
#include <functional>

namespace {

constexpr double areaTolerance = 0.5;
constexpr double maxStation = 1e6;
constexpr double stationTolerance = 1e-7;
constexpr int evenSteps = 360;
constexpr int halvings = 60;

/// A trial cut. Its area is negative if the figure has turned inside out, and undefined if there is no cut.
struct Attempt {
    AreaCut cut = {};
    double moved = undefined; // distance along the sides from the present corners
    Path figure = {}; // the figure that remains
    bool exists() const { return isDefined(cut.area); }
};
using CutAt = std::function<Attempt(double station)>;

std::optional<Side> lastSideOf(const Path &figure)
{
    const auto sides = sidesOf(figure);
    return sides.empty() ? std::nullopt : std::optional(sides.back());
}

/// Returns the figure with the end of its last side moved to `place`.
Path endingAt(Path figure, const Side &side, const PntXYZ &place)
{
    figure.vertices.resize(side.first + 1);
    if (side.isArc())
        figure.vertices.push_back(side.centreBetween(figure.vertices.back().point, place));
    figure.vertices.push_back({Pnt(place), Straight});
    return figure;
}

/// Computes the areas of changed figures. An area is positive if the figure runs in the same sense as the present one.
class AreaGauge {
public:
    AreaGauge(const Path &present, double scale) : m_present(present.area(scale)), m_scale(scale) { }

    double of(const Path &changed) const
    {
        const FigureArea::Result result = changed.area(m_scale);
        const bool hasSense = m_present.area > 1e-6;
        return hasSense && result.clockwise != m_present.clockwise ? -result.area : result.area;
    }

private:
    FigureArea::Result m_present;
    double m_scale;
};

/// Returns the stations at which cuts are tried: close together along the side and just beyond it, wider apart further
/// on. An arc is followed to the full circle.
std::vector<double> stationsAlong(const Side &side)
{
    const double reach = side.isArc() ? degToRad(359.99) * side.radius() : 2 * side.length();
    std::vector<double> stations{side.length()};
    for (int step = 0; step <= evenSteps; ++step)
        stations.push_back(std::max(reach * step / evenSteps, 0.0001));
    for (double station = reach; !side.isArc() && station < maxStation;)
        stations.push_back(station *= 1.05);
    std::ranges::sort(stations);
    return stations;
}

/// Returns the last station on the way from `inside` to `outside` at which the condition holds, found by bisection.
double lastWhere(double inside, double outside, const std::function<bool(double)> &holds)
{
    for (int i = 0; i < halvings; ++i) {
        const double middle = (inside + outside) / 2;
        (holds(middle) ? inside : outside) = middle;
    }
    return inside;
}

bool crossEachOther(const PntXYZ &a1, const PntXYZ &a2, const PntXYZ &b1, const PntXYZ &b2)
{
    const auto parts = [](const PntXYZ &from, const PntXYZ &to, const PntXYZ &p, const PntXYZ &q) {
        const double one = stacalc_lineDistOff(from, to, p).offset, other = stacalc_lineDistOff(from, to, q).offset;
        return std::min(one, other) < -stationTolerance && std::max(one, other) > stationTolerance;
    };
    return parts(a1, a2, b1, b2) && parts(b1, b2, a1, a2);
}

class CutSearch {
public:
    explicit CutSearch(double target) : m_target(target) { }

    void along(const Side &side, const CutAt &cutAt)
    {
        const std::vector<double> stations = stationsAlong(side);
        for (std::size_t i = 1; i < stations.size(); ++i)
            between(stations[i - 1], stations[i], cutAt);
    }
    std::optional<AreaCut> result() const
    {
        const Attempt &best = m_best.exists() ? m_best : m_bestWithinTolerance;
        return m_target > 0 && best.exists() ? std::optional(best.cut) : std::nullopt;
    }

private:
    double miss(const Attempt &attempt) const { return std::abs(attempt.cut.area - m_target); }

    void between(double from, double to, const CutAt &cutAt)
    {
        const auto exists = [&](double station) { return cutAt(station).exists(); };
        Attempt low = cutAt(from), high = cutAt(to);
        if (!low.exists() && !high.exists())
            return;
        if (!low.exists())
            low = cutAt(from = lastWhere(to, from, exists));
        if (!high.exists())
            high = cutAt(to = lastWhere(from, to, exists));
        for (const Attempt &end : {low, high}) {
            if (miss(end) <= areaTolerance && !(miss(end) >= miss(m_bestWithinTolerance)) && !crossesItself(end.figure))
                m_bestWithinTolerance = end;
        }
        const bool isBelow = low.cut.area < m_target;
        if (isBelow == (high.cut.area < m_target))
            return;
        const Attempt found
            = cutAt(lastWhere(from, to, [&](double at) { return (cutAt(at).cut.area < m_target) == isBelow; }));
        if (miss(found) <= areaTolerance && !(found.moved >= m_best.moved) && !crossesItself(found.figure))
            m_best = found;
    }

    double m_target;
    Attempt m_best;
    Attempt m_bestWithinTolerance; // used if the figure just fails to reach the target area
};

/// Returns the station at which the line through `place` meets the side. A circle is met twice; `isSecond` selects the
/// second point. Returns NaN if the line misses the side, or meets it before its start or beyond the end of an arc.
double stationOfCut(const Side &side, const PntXYZ &place, double azimuth, bool isSecond)
{
    // A distant second point keeps the direction exact despite coordinates in the millions.
    const PntXYZ ahead = traversed(place, azimuth, maxStation);
    std::optional<PntXYZ> met;
    if (!side.isArc())
        met = crossingOfLines(side.pointAt(0), side.pointAt(side.length()), place, ahead);
    else if (const auto both = crossingsWithCircle(place, ahead, side.centre(), side.radius()))
        met = isSecond ? both->second : both->first;
    const double station = side.calc.stacalc_staoff(met.value_or(PntXYZ())).value_or(StationOffset()).station;
    const double limit = side.isArc() ? side.length() + stationTolerance : maxStation;
    return station > 0 && station <= limit ? station : undefined;
}

} // namespace

bool crossesItself(const Path &figure)
{
    std::vector<PntXYZ> ring = chordedLine(figure);
    ring.push_back(ring.front());
    std::vector<std::pair<PntXYZ, PntXYZ>> edges;
    for (std::size_t i = 1; i < ring.size(); ++i)
        edges.push_back(std::minmax(ring[i - 1], ring[i], [](const PntXYZ &a, const PntXYZ &b) { return a.x < b.x; }));
    // Sorted from west to east, so that each edge is compared only with those that begin before it ends.
    std::ranges::sort(edges, {}, [](const auto &edge) { return edge.first.x; });
    for (auto edge = edges.begin(); edge != edges.end(); ++edge)
        for (auto other = edge + 1; other != edges.end() && other->first.x < edge->second.x; ++other)
            if (crossEachOther(edge->first, edge->second, other->first, other->second))
                return true;
    return false;
}

std::optional<AreaCut> PartitionByHinge(const Path &figure, Hinge hinge, double target, double scale)
{
    const Path fromHinge = hinge == Hinge::FirstPoint ? figure : figure.reversed();
    const auto side = lastSideOf(fromHinge);
    if (!side)
        return std::nullopt;
    const AreaGauge gauge(fromHinge, scale);
    CutSearch search(target);
    search.along(*side, [&](double station) {
        const PntXYZ place = side->pointAt(station);
        const Path left = endingAt(fromHinge, *side, place);
        return Attempt{{place, left.vertices.front().point, gauge.of(left)}, std::abs(station - side->length()), left};
    });
    return search.result();
}

std::optional<AreaCut> PartitionByDirection(const Path &figure, double azimuth, double target, double scale)
{
    if (sidesOf(figure).size() < 2)
        return std::nullopt;
    const Path backwards = figure.reversed();
    const Side firstSide = *lastSideOf(backwards), lastSide = *lastSideOf(figure);
    const AreaGauge gauge(figure, scale);
    const auto cutAt = [&](bool isSecond, double station) {
        const PntXYZ first = firstSide.pointAt(station);
        const double otherStation = stationOfCut(lastSide, first, azimuth, isSecond);
        const PntXYZ second = lastSide.pointAt(otherStation);
        const Path begun = endingAt(backwards, firstSide, first).reversed();
        const auto end = lastSideOf(begun);
        if (!isDefined(otherStation) || !end)
            return Attempt();
        const Path left = endingAt(begun, *end, second);
        return Attempt{{first, second, gauge.of(left)},
            std::abs(station - firstSide.length()) + std::abs(otherStation - lastSide.length()), left};
    };
    CutSearch search(target);
    search.along(firstSide, std::bind_front(cutAt, false));
    if (lastSide.isArc())
        search.along(firstSide, std::bind_front(cutAt, true));
    return search.result();
}
