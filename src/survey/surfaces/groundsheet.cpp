#include "survey/surfaces/groundsheet.h"

#include "foundation/geometry/segmentdistance.h"
#include "surface/engine/predicates.h"
#include "surface/engine/volumes.h"

#include <algorithm>
#include <numbers>
#include <unordered_map>

double planeAt(const Corners &corners, const PntXYZ &place)
{
    double z = 0;
    for (std::size_t i = 0; i < corners.size(); ++i)
        z += corners[i].z * orientation(place, corners[(i + 1) % 3], corners[(i + 2) % 3]);
    return z / orientation(corners[0], corners[1], corners[2]);
}

std::pair<double, double> slopeOf(const Corners &corners)
{
    const PntXYZ &a = corners[0];
    return {planeAt(corners, {a.x + 1, a.y}) - a.z, planeAt(corners, {a.x, a.y + 1}) - a.z};
}

bool areLayers(const Corners &one, const Corners &other, double apart, double layer)
{
    constexpr double steepest = 0.35, alike = 0.1;
    const auto [east, north] = slopeOf(one);
    const auto [otherEast, otherNorth] = slopeOf(other);
    return (apart < layer || std::hypot(east, north) < steepest)
        && std::hypot(east - otherEast, north - otherNorth) < alike;
}

GroundSheet::GroundSheet(const std::vector<PresentGround> &points, const LinePieces &pieces, const KeepGoing &keepGoing)
{
    nv_surface surface;
    std::unordered_map<std::size_t, TinIndex> onLines;
    for (const PresentGround &point : points) {
        if (pieces.contains(point.number))
            onLines.emplace(point.number, TinIndex(surface.points.size()));
        surface.points.push_back(point.place);
    }
    for (const auto &[number, start] : onLines) {
        const auto [from, to] = pieces.equal_range(number);
        for (auto piece = from; piece != to; ++piece)
            if (const auto end = onLines.find(piece->second); end != onLines.end() && number < piece->second) {
                surface.break_line_starts.push_back(TinIndex(surface.break_vertices.size()));
                surface.break_vertices.insert(surface.break_vertices.end(), {start, end->second});
            }
    }
    nv_tin_build(surface, {}, keepGoing);
    if (!surface.tin())
        return;
    m_lines = surface.breakPieces();
    m_tin = withoutBridges(*surface.tin(), m_lines, std::numeric_limits<double>::infinity());
    m_outline = outlineOf(*m_tin);
}

void GroundSheet::leaveOutBridges()
{
    if (m_tin)
        m_tin = withoutBridges(*m_tin, m_lines);
}

double GroundSheet::at(const PntXYZ &place)
{
    return m_tin ? m_walker.elevationAt(*m_tin, place.x, place.y) : undefined;
}

std::optional<Corners> GroundSheet::cornersAround(const PntXYZ &place)
{
    return isDefined(at(place)) ? std::optional(corners(m_walker.triangle())) : std::nullopt;
}

std::optional<Corners> GroundSheet::cornersTowards(const Corners &other, const PntXYZ &point)
{
    constexpr double step = 0.01;
    PntXYZ middle{0, 0, 0};
    for (const PntXYZ &corner : other)
        middle = {middle.x + corner.x / 3, middle.y + corner.y / 3, 0};
    return cornersAround(pointBetween(point, middle, step));
}

GroundSheet::Stand GroundSheet::standOf(const PntXYZ &place)
{
    const double z = at(place);
    return {place.z - z, m_walker.triangle()};
}

std::optional<GroundSheet::Stand> GroundSheet::standAtEdge(const PntXYZ &place, double far)
{
    std::optional<Stand> closest;
    const auto compare = [&](double z, TinIndex triangle) {
        if (!closest || std::abs(place.z - z) < std::abs(closest->above))
            closest = Stand{place.z - z, triangle};
    };
    for (const TinIndex edge : m_outline) {
        const PntXYZ &from = m_tin->start(edge), &to = m_tin->start(nextEdge(edge));
        if (distanceToSegment(place, from, to) > far)
            continue;
        const double along = (place.x - from.x) * (to.x - from.x) + (place.y - from.y) * (to.y - from.y);
        compare(pointBetween(from, to, std::clamp(along / planDistanceSquared(from, to), 0., 1.)).z, edge / 3);
    }
    for (int east = -1; east <= 1; ++east)
        for (int north = -1; north <= 1; ++north) {
            const double away = east && north ? far * std::numbers::sqrt2 / 2 : far;
            if (const double z = at({place.x + east * away, place.y + north * away}); isDefined(z))
                compare(z, m_walker.triangle());
        }
    return closest;
}

std::vector<std::size_t> GroundSheet::regions(
    const std::vector<TinIndex> &begins, const std::function<bool(const PntXYZ &)> &hasChanged) const
{
    const Tin &tin = *m_tin;
    const double tooLong = 4 * usualSideSquared();
    std::vector<std::size_t> regions(tin.triangleCount(), noRegion);
    for (std::size_t region = 0; region < begins.size(); ++region) {
        std::vector<TinIndex> reached;
        const auto reach = [&](TinIndex triangle) {
            if (regions[triangle] == noRegion)
                reached.push_back(triangle);
            regions[triangle] = std::min(regions[triangle], region);
        };
        reach(begins[region]);
        for (std::size_t i = 0; i < reached.size(); ++i)
            for (TinIndex edge = 3 * reached[i]; edge < 3 * reached[i] + 3; ++edge)
                if (const TinIndex twin = tin.twins[edge]; twin != noTinIndex && longestSideSquared(twin / 3) < tooLong
                    && (hasChanged(tin.start(edge)) || hasChanged(tin.start(twin))))
                    reach(twin / 3);
    }
    return regions;
}

double GroundSheet::longestSideSquared(TinIndex triangle) const
{
    const auto [a, b, c] = corners(triangle);
    return std::max({planDistanceSquared(a, b), planDistanceSquared(b, c), planDistanceSquared(c, a)});
}

double GroundSheet::usualSideSquared() const
{
    std::vector<double> sides;
    for (TinIndex triangle = 0; triangle < m_tin->triangleCount(); ++triangle)
        sides.push_back(longestSideSquared(triangle));
    const auto middle = sides.begin() + std::ptrdiff_t(sides.size() / 2);
    std::ranges::nth_element(sides, middle);
    return *middle;
}

GroundOutline::GroundOutline(std::vector<PresentGround> points)
{
    std::ranges::sort(points, {}, [](const PresentGround &point) { return std::pair(point.place.x, point.place.y); });
    for (const bool isBack : {false, true}) { // along the south, then back along the north
        const std::size_t fewest = m_corners.size() + 2;
        for (const PresentGround &point : points) {
            while (m_corners.size() >= fewest
                && !(orientation(m_corners[m_corners.size() - 2], m_corners.back(), point.place) > 0))
                m_corners.pop_back();
            m_corners.push_back(point.place);
        }
        if (!isBack)
            std::ranges::reverse(points);
    }
}

bool GroundOutline::reachesAround(const PntXYZ &place, double far) const
{
    return std::ranges::adjacent_find(m_corners, [&](const PntXYZ &from, const PntXYZ &to) {
        return !isSamePlace(from, to)
            && !(orientation(from, to, place) > far * std::sqrt(planDistanceSquared(from, to)));
    }) == m_corners.end();
}

bool GroundOutline::isNarrowerThan(double width) const
{
    return std::ranges::adjacent_find(m_corners, [&](const PntXYZ &from, const PntXYZ &to) {
        const double farthest = width * std::sqrt(planDistanceSquared(from, to));
        return std::ranges::all_of(
            m_corners, [&](const PntXYZ &corner) { return orientation(from, to, corner) < farthest; });
    }) != m_corners.end();
}

std::array<PntXYZ, 2> GroundOutline::nearestSide(const PntXYZ &place) const
{
    double least = std::numeric_limits<double>::infinity();
    std::array<PntXYZ, 2> nearest{place, place};
    for (std::size_t i = 1; i < m_corners.size(); ++i) {
        const PntXYZ &from = m_corners[i - 1], &to = m_corners[i];
        const double inside = orientation(from, to, place) / std::sqrt(planDistanceSquared(from, to));
        if (inside < least) {
            least = inside;
            nearest = {from, to};
        }
    }
    return nearest;
}

PntXYZ GroundOutline::farther(const PntXYZ &place, double far) const
{
    const auto [from, to] = nearestSide(place);
    const double side = std::sqrt(planDistanceSquared(from, to));
    return side > 0 ? PntXYZ{place.x + far * (to.y - from.y) / side, place.y - far * (to.x - from.x) / side, place.z}
                    : place;
}

std::optional<std::pair<double, double>> GroundOutline::partInside(
    const PntXYZ &from, const PntXYZ &to, double far) const
{
    double begin = 0, end = 1;
    for (std::size_t i = 1; i < m_corners.size(); ++i) {
        const PntXYZ &corner = m_corners[i - 1], &next = m_corners[i];
        if (isSamePlace(corner, next))
            continue;
        const double least = far * std::sqrt(planDistanceSquared(corner, next));
        const double first = orientation(corner, next, from) - least, last = orientation(corner, next, to) - least;
        if (!(first > 0 || last > 0))
            return std::nullopt;
        if (!(first > 0))
            begin = std::max(begin, first / (first - last));
        else if (!(last > 0))
            end = std::min(end, first / (first - last));
    }
    return begin < end ? std::optional(std::pair(begin, end)) : std::nullopt;
}
