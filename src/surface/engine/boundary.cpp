#include "surface/engine/boundary.h"

#include "surface/engine/predicates.h"
#include "surface/engine/spatialorder.h"

namespace {

constexpr int maxSplitDepth = 30;

int chordCrossing(const BoundaryVertex &start, const BoundaryVertex &end, const PntXYZ &point)
{
    const bool goesUp = start.y <= point.y && point.y < end.y;
    if (!goesUp && !(end.y <= point.y && point.y < start.y))
        return NoCrossing;
    const double side = orientation({start.x, start.y}, {end.x, end.y}, point);
    if (goesUp)
        return side < 0 ? UpLeft : UpRight;
    return side > 0 ? DownLeft : DownRight;
}

int arcCrossing(const BoundaryVertex &start, const BoundaryVertex &end, const PntXYZ &point, int depth)
{
    const double bulge = start.bulge, dx = end.x - start.x, dy = end.y - start.y;
    // No point of an arc of less than half a circle is farther from its chord than the middle is.
    const double sagitta = std::abs(bulge) * std::hypot(dx, dy) / 2;
    const bool isNear = point.y > std::min(start.y, end.y) - sagitta && point.y < std::max(start.y, end.y) + sagitta;
    if (!(sagitta > 0) || depth >= maxSplitDepth || (std::abs(bulge) < 1 && !isNear))
        return chordCrossing(start, end, point);
    const double halfBulge = bulge / (std::sqrt(1 + bulge * bulge) + 1);
    const BoundaryVertex middle{start.x + (dx + bulge * dy) / 2, start.y + (dy - bulge * dx) / 2, halfBulge};
    // Pieces that cross the same way on the same side cancel out, as whole edges do.
    return arcCrossing({start.x, start.y, halfBulge}, middle, point, depth + 1)
        ^ arcCrossing(middle, end, point, depth + 1);
}

bool liesOn(const PntXYZ &from, const PntXYZ &to, const PntXYZ &point)
{
    return orientation(from, to, point) == 0
        && PlanBox::around(std::array{from, to}).meets(PlanBox::around(std::array{point}));
}

bool cross(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c, const PntXYZ &d)
{
    return haveOppositeSigns(orientation(a, b, c), orientation(a, b, d))
        && haveOppositeSigns(orientation(c, d, a), orientation(c, d, b));
}

} // namespace

int nv_crossing_test(const BoundaryVertex &start, const BoundaryVertex &end, const PntXYZ &point)
{
    return start.bulge == 0 ? chordCrossing(start, end, point) : arcCrossing(start, end, point, 0);
}

bool nv_point_in_polygon(std::span<const BoundaryVertex> boundary, const PntXYZ &point, bool exitsEarly)
{
    int crossings = NoCrossing;
    for (std::size_t i = 0; i < boundary.size(); ++i) {
        crossings ^= nv_crossing_test(i == 0 ? boundary.back() : boundary[i - 1], boundary[i], point);
        if (exitsEarly && (crossings & (UpLeft | DownRight)))
            return false;
        if (exitsEarly && (crossings & DownLeft) && (crossings & UpRight))
            return true;
    }
    return bool(crossings & UpLeft) != bool(crossings & DownLeft);
}

bool nv_inside_boundary(std::span<const BoundaryVertex> boundary, Clipping clipping, std::span<const PntXYZ> points)
{
    const auto isInside = [&](const PntXYZ &point) { return nv_point_in_polygon(boundary, point); };
    if (clipping == Clipping::Off)
        return true;
    if (clipping == Clipping::AnyVertex)
        return std::ranges::any_of(points, isInside);
    if (clipping == Clipping::AllVertices)
        return std::ranges::all_of(points, isInside);
    PntXYZ sum{0, 0};
    for (const PntXYZ &point : points)
        sum = {sum.x + point.x, sum.y + point.y};
    return isInside({sum.x / double(points.size()), sum.y / double(points.size())});
}

bool crossesItself(std::span<const PntXYZ> ring)
{
    const auto after = [&](std::size_t i) { return (i + 1) % ring.size(); };
    std::vector<PlanBox> boxes;
    for (std::size_t i = 0; i < ring.size(); ++i)
        boxes.push_back(PlanBox::around(std::array{ring[i], ring[after(i)]}));
    const BoxIndex index(boxes);
    std::vector<TinIndex> near;
    for (std::size_t i = 0; i < ring.size(); ++i) {
        index.find(boxes[i], near);
        for (const std::size_t other : near) {
            const bool isOwnCorner = other == i || other == after(i);
            if (cross(ring[i], ring[after(i)], ring[other], ring[after(other)])
                || (!isOwnCorner && liesOn(ring[i], ring[after(i)], ring[other])))
                return true;
        }
    }
    return false;
}
