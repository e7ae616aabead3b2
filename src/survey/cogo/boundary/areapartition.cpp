#include "survey/cogo/boundary/areapartition.h"

#include "foundation/geometry/intersections.h"
#include "survey/cogo/boundary/areafigure.h"
#include "survey/cogo/boundary/side.h"

#include <algorithm>
#include <functional>

namespace {

constexpr double areaTolerance = 0.5;
constexpr double farthestStation = 1e6;
constexpr double stationTolerance = 1e-7;
constexpr int evenSteps = 360;
constexpr int halvings = 60;

/// A cut that is being tried. Its area is negative where the figure has turned inside out, and missing without a cut.
struct Attempt {
    AreaCut cut = {};
    double moved = undefined; // how far the corners lie from the present ones
    Path figure = {}; // that it leaves
    bool exists() const { return isDefined(cut.area); }
};
using CutAt = std::function<Attempt(double station)>;

std::optional<Side> lastSideOf(const Path &figure)
{
    const auto sides = sidesOf(figure);
    return sides.empty() ? std::nullopt : std::optional(sides.back());
}

/// The figure with its last side ending at another place.
Path endingAt(Path figure, const Side &side, const PntXYZ &place)
{
    figure.vertices.resize(side.first + 1);
    if (side.isArc())
        figure.vertices.push_back(side.centreBetween(figure.vertices.back().point, place));
    figure.vertices.push_back({Pnt(place), Straight});
    return figure;
}

/// Tells the areas of changed figures, positive while they run round as the present one does.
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

/// A side of an outline is lengthened only while all its corners are there: beyond them lies other land.
enum class Reach { AlongSide, Beyond };

/// Close together along the side and near it, wider apart far beyond. An arc goes on to the full circle.
std::vector<double> stationsAlong(const Side &side, Reach farthest)
{
    const bool isLengthened = farthest == Reach::Beyond;
    const double reach = !isLengthened ? side.length()
        : side.isArc()                 ? degToRad(359.99) * side.radius()
                                       : 2 * side.length();
    std::vector<double> stations{side.length()};
    for (int step = 0; step <= evenSteps; ++step)
        stations.push_back(std::max(reach * step / evenSteps, 0.0001));
    for (double station = reach; isLengthened && !side.isArc() && station < farthestStation;)
        stations.push_back(station *= 1.05);
    std::ranges::sort(stations);
    return stations;
}

/// The last station on the way from `inside` to `outside` at which the condition holds.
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

    void along(const Side &side, Reach farthest, const CutAt &cutAt)
    {
        const std::vector<double> stations = stationsAlong(side, farthest);
        for (std::size_t i = 1; i < stations.size(); ++i)
            between(stations[i - 1], stations[i], cutAt);
    }
    std::optional<AreaCut> result() const
    {
        const Attempt &best = m_exact.exists() ? m_exact : m_nearly;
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
            if (miss(end) <= areaTolerance && !(miss(end) >= miss(m_nearly)) && !crossesItself(end.figure))
                m_nearly = end;
        }
        const bool isBelow = low.cut.area < m_target;
        if (isBelow == (high.cut.area < m_target))
            return;
        const Attempt found
            = cutAt(lastWhere(from, to, [&](double at) { return (cutAt(at).cut.area < m_target) == isBelow; }));
        if (miss(found) <= areaTolerance && !(found.moved >= m_exact.moved) && !crossesItself(found.figure))
            m_exact = found;
    }

    double m_target;
    Attempt m_exact;
    Attempt m_nearly; // for a target just beyond what the figure can give
};

/// The station at which the line through a place meets the side; a circle is met twice. Missing where the line passes
/// it, before the side's start, and beyond the end of an arc.
double stationOfCut(const Side &side, Reach farthest, const PntXYZ &place, double azimuth, bool isSecond)
{
    // A long base keeps the direction exact among coordinates in the millions.
    const PntXYZ ahead = traversed(place, azimuth, farthestStation);
    std::optional<PntXYZ> met;
    if (!side.isArc())
        met = crossingOfLines(side.pointAt(0), side.pointAt(side.length()), place, ahead);
    else if (const auto both = crossingsWithCircle(place, ahead, side.centre(), side.radius()))
        met = isSecond ? both->second : both->first;
    const double station = side.calc.stacalc_staoff(met.value_or(PntXYZ())).value_or(StationOffset()).station;
    const bool isLengthened = farthest == Reach::Beyond && !side.isArc();
    const double limit = isLengthened ? farthestStation : side.length() + stationTolerance;
    return station > 0 && station <= limit ? station : undefined;
}

/// With its arcs in chords, and the first corner again at the end.
std::vector<PntXYZ> ringOf(const Path &figure)
{
    std::vector<PntXYZ> ring = chordedLine(figure);
    ring.push_back(ring.front());
    return ring;
}

/// A cut through a notch would take in land beside the plot.
bool runsInside(const Path &outline, const AreaCut &cut)
{
    constexpr double end = 0.01; // on an arc it lies outside its chord
    const auto along = [&](double share) {
        return PntXYZ{
            cut.first.x + (cut.second.x - cut.first.x) * share, cut.first.y + (cut.second.y - cut.first.y) * share};
    };
    const PntXYZ first = along(end), last = along(1 - end);
    const std::vector<PntXYZ> ring = ringOf(outline);
    for (std::size_t i = 1; i < ring.size(); ++i)
        if (crossEachOther(first, last, ring[i - 1], ring[i]))
            return false;
    Path closed = outline;
    closed.vertices.push_back({outline.vertices.front().point});
    return encloses(closed, along(0.5));
}

/// The edge of the ring on which a new corner lies.
std::size_t edgeAt(const std::vector<PntXYZ> &ring, const PntXYZ &place)
{
    std::size_t nearest = 0;
    double least = std::numeric_limits<double>::infinity();
    for (std::size_t i = 1; i < ring.size(); ++i) {
        const double detour = dist(ring[i - 1], place) + dist(place, ring[i]) - dist(ring[i - 1], ring[i]);
        if (detour < least) {
            least = detour;
            nearest = i - 1;
        }
    }
    return nearest;
}

} // namespace

static bool isCorner(const std::vector<PntXYZ> &piece, const PntXYZ &corner)
{
    return std::ranges::any_of(piece, [&](const PntXYZ &each) { return dist(each, corner) < stationTolerance; });
}

std::vector<PntXYZ> pieceOf(const Path &outline, const AreaCut &cut, double scale)
{
    const std::vector<PntXYZ> ring = ringOf(outline);
    if (!runsInside(outline, cut))
        return {};
    const std::size_t from = edgeAt(ring, cut.first), to = edgeAt(ring, cut.second), edges = ring.size() - 1;
    const auto between = [&](const PntXYZ &start, std::size_t first, const PntXYZ &end, std::size_t last) {
        std::vector<PntXYZ> piece{start};
        for (std::size_t edge = first; edge != last; edge = (edge + 1) % edges)
            piece.push_back(ring[edge + 1]);
        piece.push_back(end);
        return piece;
    };
    const auto miss = [&](const std::vector<PntXYZ> &piece) {
        Path round;
        for (const PntXYZ &corner : piece)
            round.vertices.push_back({Pnt(corner)});
        return std::abs(round.area(scale).area - cut.area);
    };
    std::vector<PntXYZ> one = between(cut.first, from, cut.second, to),
                        other = between(cut.second, to, cut.first, from);
    // Where the two pieces are equal, it is the one away from the side that moved.
    const auto &corners = outline.vertices;
    const bool isHingeLast = corners.back().point.x == cut.second.x && corners.back().point.y == cut.second.y;
    if (!isCorner(one, corners[isHingeLast ? corners.size() - 2 : 1].point))
        one.swap(other);
    constexpr double ofArcs = 0.01, equal = 0.001; // chords leave out less than the one
    if (miss(other) < miss(one) - equal)
        one.swap(other);
    return miss(one) < ofArcs * cut.area + areaTolerance ? one : std::vector<PntXYZ>();
}

PntXYZ middleOfPiece(const Path &outline, const AreaCut &cut, double scale)
{
    const std::vector<PntXYZ> piece = pieceOf(outline, cut, scale);
    if (piece.empty())
        return {undefined, undefined, undefined};
    PntXYZ middle{0, 0, undefined};
    for (const PntXYZ &corner : piece) {
        middle.x += corner.x / double(piece.size());
        middle.y += corner.y / double(piece.size());
    }
    return middle;
}

bool crossesItself(const Path &figure)
{
    const std::vector<PntXYZ> ring = ringOf(figure);
    std::vector<std::pair<PntXYZ, PntXYZ>> edges;
    for (std::size_t i = 1; i < ring.size(); ++i)
        edges.push_back(std::minmax(ring[i - 1], ring[i], [](const PntXYZ &a, const PntXYZ &b) { return a.x < b.x; }));
    // From west to east, so that each edge meets only those that begin before it ends.
    std::ranges::sort(edges, {}, [](const auto &edge) { return edge.first.x; });
    for (auto edge = edges.begin(); edge != edges.end(); ++edge)
        for (auto other = edge + 1; other != edges.end() && other->first.x < edge->second.x; ++other)
            if (crossEachOther(edge->first, edge->second, other->first, other->second))
                return true;
    return false;
}

Path withOpenEdge(Path outline)
{
    if (outline.vertices.size() <= 3
        || !(dist(outline.vertices.front().point, outline.vertices.back().point) < stationTolerance))
        return outline;
    Path open = outline;
    open.vertices.pop_back();
    const std::vector<std::size_t> sides = movableSides(open);
    return sides.empty() ? outline : beginningAt(open, sides.front());
}

std::vector<std::size_t> movableSides(const Path &outline)
{
    const std::vector<PathVertex> &corners = outline.vertices;
    std::vector<std::size_t> sides;
    for (std::size_t i = 0; i < corners.size(); ++i)
        if (!isArcKind(corners[i].kind) && !isArcKind(corners[(i + corners.size() - 1) % corners.size()].kind))
            sides.push_back(i);
    return sides;
}

Path beginningAt(const Path &outline, std::size_t corner)
{
    Path turned = outline;
    std::ranges::rotate(turned.vertices, turned.vertices.begin() + std::ptrdiff_t(corner));
    turned.vertices.front().kind = Straight;
    return turned;
}

static std::optional<AreaCut> cutFromFirst(const Path &figure, Reach farthest, const AreaGauge &gauge, double target)
{
    const auto side = lastSideOf(figure);
    if (!side)
        return std::nullopt;
    CutSearch search(target);
    search.along(*side, farthest, [&](double station) {
        const PntXYZ place = side->pointAt(station);
        const Path left = endingAt(figure, *side, place);
        return Attempt{{place, left.vertices.front().point, gauge.of(left)}, std::abs(station - side->length()), left};
    });
    return search.result();
}

std::optional<AreaCut> PartitionByHinge(const Path &figure, Hinge hinge, double target, double scale)
{
    const Path whole = hinge == Hinge::FirstPoint ? figure : figure.reversed();
    const AreaGauge gauge(whole, scale);
    for (Path left = whole; sidesOf(left).size() > 1; left.vertices.resize(lastSideOf(left)->first + 1))
        if (const auto cut = cutFromFirst(left, Reach::AlongSide, gauge, target); cut && runsInside(whole, *cut))
            return cut;
    return target < whole.area(scale).area ? std::nullopt : cutFromFirst(whole, Reach::Beyond, gauge, target);
}

static std::optional<AreaCut> cutInDirection(
    const Path &figure, Reach farthest, double azimuth, const AreaGauge &gauge, double target)
{
    const Path backwards = figure.reversed();
    const Side firstSide = *lastSideOf(backwards), lastSide = *lastSideOf(figure);
    const auto cutAt = [&](bool isSecond, double station) {
        const PntXYZ first = firstSide.pointAt(station);
        const double otherStation = stationOfCut(lastSide, farthest, first, azimuth, isSecond);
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
    search.along(firstSide, farthest, std::bind_front(cutAt, false));
    if (lastSide.isArc())
        search.along(firstSide, farthest, std::bind_front(cutAt, true));
    return search.result();
}

std::optional<AreaCut> PartitionByDirection(
    const Path &figure, double azimuth, double target, double scale, bool mayLengthen)
{
    const std::vector<Side> sides = sidesOf(figure);
    if (sides.size() < 2)
        return std::nullopt;
    const AreaGauge gauge(figure, scale);
    // The line goes on over the corners at either end.
    for (std::size_t gone = 0; gone + 2 <= sides.size(); ++gone)
        for (std::size_t atStart = 0; atStart <= gone; ++atStart) {
            const auto from = figure.vertices.begin() + std::ptrdiff_t(sides[atStart].first);
            const auto to = figure.vertices.begin() + std::ptrdiff_t(sides[sides.size() - 1 - (gone - atStart)].last);
            if (const auto cut = cutInDirection(Path{{from, to + 1}}, Reach::AlongSide, azimuth, gauge, target))
                return cut;
        }
    return mayLengthen ? cutInDirection(figure, Reach::Beyond, azimuth, gauge, target) : std::nullopt;
}

std::pair<std::size_t, std::size_t> cornersFacing(std::size_t moved, std::size_t corners)
{
    const std::size_t next = moved + 1, others = std::max<std::size_t>(corners, 3) - 2;
    return {(next + (others - 1) / 2) % corners, (next + others / 2) % corners};
}

/// By which the piece away from this side is known.
static std::vector<PntXYZ> cornersAwayFrom(const Path &outline, std::size_t side)
{
    std::vector<PntXYZ> corners;
    std::size_t moved = 0;
    for (std::size_t i = 0; i < outline.vertices.size(); ++i) {
        if (i == side)
            moved = corners.size();
        if (!isArcKind(outline.vertices[i].kind))
            corners.push_back(outline.vertices[i].point);
    }
    const auto [one, other] = cornersFacing(moved, corners.size());
    return {corners[one], corners[other]};
}

std::optional<DirectedCut> divideInDirection(
    const Path &outline, std::size_t side, double azimuth, double target, double scale)
{
    const double whole = outline.area(scale).area;
    if (!(target < whole)) {
        const auto cut = PartitionByDirection(beginningAt(outline, side), azimuth, target, scale);
        return cut ? std::optional(DirectedCut{*cut, side}) : std::nullopt;
    }
    std::vector<std::size_t> sides = movableSides(outline);
    std::ranges::rotate(sides, std::ranges::find(sides, side));
    struct Found : DirectedCut {
        std::vector<PntXYZ> piece;
    };
    // A line that cuts off a corner leaves no whole side there to be moved: it is found from the other piece, whose
    // side at that corner moves.
    const auto find = [&](std::size_t moved, std::size_t away, bool isOtherPiece) -> std::optional<Found> {
        auto cut = PartitionByDirection(
            beginningAt(outline, moved), azimuth, isOtherPiece ? whole - target : target, scale, false);
        if (!cut)
            return std::nullopt;
        cut->area = isOtherPiece ? whole - cut->area : cut->area;
        std::vector<PntXYZ> piece = pieceOf(outline, *cut, scale);
        return piece.empty() ? std::nullopt : std::optional(Found{{*cut, away}, std::move(piece)});
    };
    const std::vector<PntXYZ> wanted = cornersAwayFrom(outline, side);
    const auto isWanted = [&wanted](const Found &found) {
        return std::ranges::all_of(wanted, [&](const PntXYZ &corner) { return isCorner(found.piece, corner); });
    };
    std::optional<Found> first;
    for (const bool isOtherPiece : {false, true})
        for (std::size_t i = 0; !first && i < sides.size(); ++i)
            first = find(sides[(i + (isOtherPiece ? sides.size() / 2 : 0)) % sides.size()], sides[i], isOtherPiece);
    if (!first)
        return std::nullopt;
    if (isWanted(*first))
        return DirectedCut{first->cut, side};
    // The same area lies at the other end of the plot, too: away from the sides of this piece.
    for (const bool isOtherPiece : {false, true})
        for (const std::size_t moved : sides) {
            const auto &corners = outline.vertices;
            if (!isCorner(first->piece, corners[moved].point)
                && !isCorner(first->piece, corners[(moved + corners.size() - 1) % corners.size()].point))
                continue;
            const auto second = find(moved, moved, isOtherPiece);
            if (second && isWanted(*second))
                return DirectedCut{second->cut, side};
            if (second && dist(second->cut.first, first->cut.first) > 0.001)
                return *first;
        }
    return *first;
}
