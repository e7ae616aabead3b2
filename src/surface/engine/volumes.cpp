#include "surface/engine/volumes.h"

#include "surface/engine/boundary.h"
#include "surface/engine/predicates.h"
#include "surface/engine/spatialorder.h"
#include "surface/engine/triangulation.h"

#include <numeric>

namespace {

/// Because of rounding, surfaces that only touch along an edge can share an area of up to this size.
constexpr double minArea = 1e-6;

using Triangle = std::array<PntXYZ, 3>;
/// A convex counter-clockwise part of a top triangle, measured from that triangle's first corner.
using Piece = std::vector<PntXYZ>;

double doubleArea(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c)
{
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

/// Returns the part above 0 of the volume of a prism whose corner heights have both signs. The corner that is alone on
/// its side of 0 is the tip of a tetrahedron.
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

/// Calls `use` with the corners of each shown triangle. Returns false if cancelled.
template <typename Use> bool forShownTriangles(const Tin &tin, const KeepGoing &keepGoing, Use use)
{
    constexpr TinIndex batch = 4096, lookAhead = 48;
    for (TinIndex first = 0; first < tin.triangleCount(); first += batch) {
        if (isCancelled(keepGoing, first, tin.triangleCount()))
            return false;
        for (TinIndex t = first, end = std::min(first + batch, tin.triangleCount()); t < end; ++t) {
            // The corners of triangles made early lie far apart in memory. Without prefetching, waiting for them would
            // take longer than the arithmetic.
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
    // Rounding could make a weight negative, and give a very narrow triangle an elevation outside its range.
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

/// Returns the ring at elevation 0, without repeated corners and without those that have no coordinates.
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
    return sum.area > minArea ? VolumeResult(sum) : VolumeProblem::NoOverlap;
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
