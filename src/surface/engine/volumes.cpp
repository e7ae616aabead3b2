#include "surface/engine/volumes.h"

#include "surface/engine/boundary.h"
#include "surface/engine/predicates.h"
#include "surface/engine/spatialorder.h"
#include "surface/engine/triangulation.h"

#include <numeric>

namespace {

/// Surfaces that only touch along an edge share this much by rounding, at most.
constexpr double smallestArea = 1e-6;

using Triangle = std::array<PntXYZ, 3>;
/// A convex counter-clockwise part of a top triangle, measured from that triangle's first corner.
using Piece = std::vector<PntXYZ>;

double doubleArea(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c)
{
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

/// The part above 0 of a prism with heights of both signs. The corner that is alone on its side carries a tetrahedron.
double partAboveZero(double area, std::array<double, 3> heights)
{
    std::ranges::sort(heights);
    const auto [low, middle, high] = heights;
    const double lone = middle < 0 ? high : low, far = middle < 0 ? low : high;
    const double tip = area * lone * lone * lone / (3 * (lone - middle) * (lone - far));
    return lone > 0 ? tip : area * (low + middle + high) / 3 - tip;
}

[[gnu::always_inline]] inline void addPrism(
    Volumes &sum, const PntXYZ &a, const PntXYZ &b, const PntXYZ &c, double base)
{
    constexpr double third = 1.0 / 3;
    const double area = doubleArea(a, b, c) / 2, ha = a.z - base, hb = b.z - base, hc = c.z - base;
    const double whole = area * (ha + hb + hc) * third;
    double above = 0;
    if (ha >= 0 && hb >= 0 && hc >= 0)
        above = whole;
    else if (ha > 0 || hb > 0 || hc > 0)
        above = partAboveZero(area, {ha, hb, hc});
    sum = {sum.positive + above, sum.negative + (whole - above), sum.area + area};
}

/// Calls `use` with the corners of each shown triangle; false when cancelled.
template <typename Use> bool forShownTriangles(const Tin &tin, const KeepGoing &keepGoing, Use use)
{
    constexpr TinIndex batch = 4096, lookAhead = 48;
    for (TinIndex first = 0; first < tin.triangleCount(); first += batch) {
        if (isCancelled(keepGoing, first, tin.triangleCount()))
            return false;
        for (TinIndex t = first, end = std::min(first + batch, tin.triangleCount()); t < end; ++t) {
            // The early triangles lie far apart, and waiting for their corners takes longer than the arithmetic.
            const TinIndex ahead = 3 * std::min(t + lookAhead, end - 1);
            __builtin_prefetch(&tin.start(ahead));
            __builtin_prefetch(&tin.start(ahead + 1));
            if (!tin.hidden[t])
                use(tin.start(3 * t), tin.start(3 * t + 1), tin.start(3 * t + 2));
        }
    }
    return true;
}

Triangle measuredFrom(const PntXYZ &origin, Triangle triangle)
{
    for (PntXYZ &corner : triangle)
        corner = {corner.x - origin.x, corner.y - origin.y, corner.z};
    return triangle;
}

double elevationIn(const Triangle &triangle, const PntXYZ &place)
{
    // Weights that cannot be negative keep a sliver from throwing the elevation out of its range.
    const auto &[a, b, c] = triangle;
    const double wa = std::max(0.0, doubleArea(place, b, c)), wb = std::max(0.0, doubleArea(place, c, a));
    const double wc = std::max(0.0, doubleArea(place, a, b)), total = wa + wb + wc;
    return total > 0 ? a.z + (wb * (b.z - a.z) + wc * (c.z - a.z)) / total : a.z;
}

/// Cuts pieces by the shown triangles of a TIN.
class Cutter {
public:
    explicit Cutter(const Tin &tin) : m_tin(tin), m_index(shownBoxes()) { }

    /// Calls `use` with each part of the piece and the triangle that it lies in, both measured from the origin.
    template <typename Use> void cut(const Piece &piece, const PntXYZ &origin, Use use)
    {
        const PlanBox box = PlanBox::around(piece);
        m_index.find({box.west + origin.x, box.south + origin.y, box.east + origin.x, box.north + origin.y}, m_found);
        for (const TinIndex found : m_found) {
            const Triangle triangle = measuredFrom(origin, m_tin.triangle(m_shown[found]));
            m_part = piece;
            for (int i = 0; i < 3 && m_part.size() >= 3; ++i)
                keepLeftOf(triangle[i], triangle[(i + 1) % 3]);
            if (m_part.size() >= 3)
                use(m_part, triangle);
        }
    }

private:
    std::vector<PlanBox> shownBoxes()
    {
        std::vector<PlanBox> boxes;
        for (TinIndex t = 0; t < m_tin.triangleCount(); ++t) {
            if (!m_tin.hidden[t]) {
                m_shown.push_back(t);
                boxes.push_back(PlanBox::around(m_tin.triangle(t)));
            }
        }
        return boxes;
    }

    void keepLeftOf(const PntXYZ &from, const PntXYZ &to)
    {
        m_kept.clear();
        const PntXYZ *before = &m_part.back();
        double sideBefore = doubleArea(from, to, *before);
        for (const PntXYZ &corner : m_part) {
            const double side = doubleArea(from, to, corner);
            if (haveOppositeSigns(sideBefore, side))
                m_kept.push_back(pointBetween(*before, corner, sideBefore / (sideBefore - side)));
            if (side >= 0)
                m_kept.push_back(corner);
            before = &corner;
            sideBefore = side;
        }
        m_part.swap(m_kept);
    }

    const Tin &m_tin;
    std::vector<TinIndex> m_shown;
    BoxIndex m_index;
    std::vector<TinIndex> m_found;
    Piece m_part, m_kept;
};

class VolumeSum {
public:
    VolumeSum(const VolumeInput &input, const Tin *site) : m_elevation(input.base ? 0 : input.elevation)
    {
        if (site)
            m_site.emplace(*site);
        if (input.base)
            m_base.emplace(*input.base);
    }

    void add(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c)
    {
        const Triangle local = measuredFrom(a, {a, b, c});
        m_whole.assign(local.begin(), local.end());
        if (m_site)
            m_site->cut(m_whole, a, [&](const Piece &part, const Triangle &) { addWithinSite(part, a); });
        else
            addWithinSite(m_whole, a);
    }

    const Volumes &sum() const { return m_sum; }

private:
    void addWithinSite(const Piece &piece, const PntXYZ &origin)
    {
        if (!m_base)
            return addPrisms(piece);
        m_base->cut(piece, origin, [&](Piece &part, const Triangle &below) {
            for (PntXYZ &corner : part)
                corner.z -= elevationIn(below, corner);
            addPrisms(part);
        });
    }

    void addPrisms(const Piece &piece)
    {
        for (std::size_t i = 2; i < piece.size(); ++i)
            addPrism(m_sum, piece[0], piece[i - 1], piece[i], m_elevation);
    }

    double m_elevation;
    std::optional<Cutter> m_site, m_base;
    Piece m_whole;
    Volumes m_sum;
};

/// The ring without repeated corners, level at 0.
std::vector<PntXYZ> plainRing(std::span<const PntXYZ> boundary)
{
    std::vector<PntXYZ> ring;
    for (const PntXYZ &corner : boundary) {
        if (isDefined(corner.x) && isDefined(corner.y) && (ring.empty() || !isSamePlace(ring.back(), corner)))
            ring.push_back({corner.x, corner.y, 0});
    }
    if (ring.size() > 1 && isSamePlace(ring.front(), ring.back()))
        ring.pop_back();
    return ring;
}

Tin trianglesInside(const std::vector<PntXYZ> &ring)
{
    std::vector<TinIndex> line(ring.size() + 1);
    std::iota(line.begin(), line.end() - 1, 0);
    const TinIndex start = 0;
    Tin tin = triangulate({.points = ring, .breakVertices = line, .breakLineStarts = {&start, 1}})->tin;
    std::vector<BoundaryVertex> boundary;
    for (const PntXYZ &corner : ring)
        boundary.push_back({corner.x, corner.y});
    for (TinIndex t = 0; t < tin.triangleCount(); ++t)
        tin.hidden[t] = !nv_inside_boundary(boundary, Clipping::Centroid, tin.triangle(t));
    return tin;
}

VolumeResult resultOf(bool isFinished, Volumes sum)
{
    if (!isFinished)
        return VolumeProblem::Cancelled;
    return sum.area > smallestArea ? VolumeResult(sum) : VolumeProblem::NoOverlap;
}

VolumeResult volumesToPlane(const VolumeInput &input, const KeepGoing &keepGoing)
{
    Volumes sum;
    const bool isFinished = forShownTriangles(input.top, keepGoing,
        [&](const PntXYZ &a, const PntXYZ &b, const PntXYZ &c) { addPrism(sum, a, b, c, input.elevation); });
    return resultOf(isFinished, sum);
}

VolumeResult clippedVolumes(const VolumeInput &input, const Tin *site, const KeepGoing &keepGoing)
{
    VolumeSum volumes(input, site);
    const bool isFinished = forShownTriangles(
        input.top, keepGoing, [&](const PntXYZ &a, const PntXYZ &b, const PntXYZ &c) { volumes.add(a, b, c); });
    return resultOf(isFinished, volumes.sum());
}

} // namespace

VolumeResult volumesOf(const VolumeInput &input, const KeepGoing &keepGoing)
{
    if (!input.base && !isDefined(input.elevation))
        return VolumeProblem::NoElevation;
    std::optional<Tin> site;
    if (!input.boundary.empty()) {
        const std::vector<PntXYZ> ring = plainRing(input.boundary);
        if (ring.size() < 3)
            return VolumeProblem::TooFewCorners;
        if (crossesItself(ring))
            return VolumeProblem::BoundaryCrossesItself;
        site = trianglesInside(ring);
    }
    return site || input.base ? clippedVolumes(input, site ? &*site : nullptr, keepGoing)
                              : volumesToPlane(input, keepGoing);
}

double longTrianglesArea(const Tin &tin, std::span<const PntXYZ> boundary)
{
    Tin left = tin;
    for (std::uint8_t &hidden : left.hidden)
        hidden = hidden != Tin::tooLong;
    const VolumeResult result = volumesOf({.top = left, .boundary = boundary});
    const auto volumes = std::get_if<Volumes>(&result);
    return volumes ? volumes->area : 0;
}

namespace {

double sideOf(const Tin &tin, TinIndex edge)
{
    const PntXYZ &from = tin.start(edge), &to = tin.start(nextEdge(edge));
    return std::hypot(to.x - from.x, to.y - from.y);
}

} // namespace

double longestSide(const Tin &tin)
{
    constexpr double manyTimes = 3;
    std::vector<double> sides;
    for (TinIndex edge = 0; edge < tin.corners.size(); ++edge)
        if (!tin.hidden[edge / 3])
            sides.push_back(sideOf(tin, edge));
    const auto middle = sides.begin() + std::ptrdiff_t(sides.size() / 2);
    std::nth_element(sides.begin(), middle, sides.end());
    return sides.empty() ? 0 : manyTimes * *middle;
}

std::vector<TinIndex> outlineOf(const Tin &tin)
{
    std::vector<TinIndex> outline;
    for (TinIndex edge = 0; edge < tin.corners.size(); ++edge)
        if (!tin.hidden[edge / 3] && (tin.twins[edge] == noTinIndex || tin.hidden[tin.twins[edge] / 3]))
            outline.push_back(edge);
    return outline;
}

namespace {

/// What lines part a surface into.
class LinedParts {
public:
    LinedParts(const Tin &tin, const BreakPieces &lines) : m_tin(tin), m_lines(lines), m_partOf(tin.triangleCount())
    {
        for (TinIndex triangle = 0; triangle < tin.triangleCount(); ++triangle)
            if (!tin.hidden[triangle] && m_partOf[triangle] == 0)
                add(triangle);
    }
    /// Whoever measures an L by its closed line tells nothing of the ground in its corner: a part without any point,
    /// open on one side of the outline, and otherwise shut off from ground that has lines all around.
    std::vector<TinIndex> baysOfClosedLines() const
    {
        constexpr double notable = 0.01; // of the surface; a side is never measured quite straight
        double area = 0;
        for (const Part &part : m_parts)
            area += part.area;
        std::vector<bool> isBay;
        for (const Part &part : m_parts)
            isBay.push_back(part.open == 1 && part.triangles + 2 == part.sides && part.area > notable * area);
        for (TinIndex edge = 0; edge < m_tin.corners.size(); ++edge)
            if (const TinIndex part = m_partOf[edge / 3]; part != 0 && isBay[part - 1] && isLine(edge))
                isBay[part - 1] = !isOutline(edge) && m_parts[m_partOf[m_tin.twins[edge] / 3] - 1].open == 0;
        std::vector<TinIndex> triangles;
        for (TinIndex triangle = 0; triangle < m_tin.triangleCount(); ++triangle)
            if (m_partOf[triangle] != 0 && isBay[m_partOf[triangle] - 1])
                triangles.push_back(triangle);
        return triangles;
    }

private:
    struct Part {
        TinIndex triangles = 0, sides = 0;
        TinIndex open = 0; // sides on the outline that are no lines
        double area = 0;
    };

    bool isLine(TinIndex edge) const { return m_lines.contains(m_tin.corners[edge], m_tin.corners[nextEdge(edge)]); }
    bool isOutline(TinIndex edge) const
    {
        return m_tin.twins[edge] == noTinIndex || m_tin.hidden[m_tin.twins[edge] / 3];
    }
    void add(TinIndex first)
    {
        Part part;
        const auto number = TinIndex(m_parts.size() + 1);
        std::vector<TinIndex> open{first};
        m_partOf[first] = number;
        while (!open.empty()) {
            const TinIndex triangle = open.back();
            open.pop_back();
            ++part.triangles;
            part.area
                += doubleArea(m_tin.start(3 * triangle), m_tin.start(3 * triangle + 1), m_tin.start(3 * triangle + 2));
            for (TinIndex edge = 3 * triangle; edge < 3 * triangle + 3; ++edge) {
                const bool isOfLine = isLine(edge), isOfOutline = isOutline(edge);
                part.sides += isOfLine || isOfOutline;
                part.open += isOfOutline && !isOfLine;
                if (isOfLine || isOfOutline || m_partOf[m_tin.twins[edge] / 3] != 0)
                    continue;
                m_partOf[m_tin.twins[edge] / 3] = number;
                open.push_back(m_tin.twins[edge] / 3);
            }
        }
        m_parts.push_back(part);
    }

    const Tin &m_tin;
    const BreakPieces &m_lines;
    std::vector<TinIndex> m_partOf; // for each triangle, counted from 1
    std::vector<Part> m_parts;
};

} // namespace

Tin withoutBridges(const Tin &tin, const BreakPieces &lines) { return withoutBridges(tin, lines, longestSide(tin)); }

Tin withoutBridges(const Tin &tin, const BreakPieces &lines, double longest)
{
    const auto isMeasured = [&](TinIndex edge) {
        const double side = sideOf(tin, edge);
        const auto [from, to, apex]
            = std::array{tin.start(edge), tin.start(nextEdge(edge)), tin.start(previousEdge(edge))};
        return side <= longest
            || (orientation(from, to, apex) <= longest * side
                && lines.contains(tin.corners[edge], tin.corners[nextEdge(edge)]));
    };
    Tin bare = tin;
    if (!lines.isEmpty())
        for (const TinIndex triangle : LinedParts(tin, lines).baysOfClosedLines())
            bare.hidden[triangle] = Tin::tooLong;
    std::vector<TinIndex> open = outlineOf(bare);
    while (!open.empty()) {
        const TinIndex edge = open.back();
        open.pop_back();
        if (bare.hidden[edge / 3] || isMeasured(edge))
            continue;
        bare.hidden[edge / 3] = Tin::tooLong;
        for (const TinIndex inner : {bare.twins[nextEdge(edge)], bare.twins[previousEdge(edge)]})
            if (inner != noTinIndex)
                open.push_back(inner);
    }
    return bare;
}

Tin withoutLongSides(const Tin &tin)
{
    const double longest = longestSide(tin);
    Tin bare = tin;
    for (TinIndex edge = 0; edge < tin.corners.size(); ++edge)
        if (sideOf(tin, edge) > longest)
            bare.hidden[edge / 3] = Tin::tooLong;
    return bare;
}
