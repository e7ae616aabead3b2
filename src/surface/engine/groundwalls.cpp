#include "surface/engine/groundwalls.h"

#include "foundation/geometry/segmentdistance.h"
#include "surface/engine/predicates.h"
#include "surface/engine/volumes.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double lowestWall = 0.05; // less is one place that was measured twice

/// A level triangle is clear beside a steep one, and two steep ones are not.
bool isClearlyLess(double slope, double other) { return 2 * slope + 0.001 < other; }

} // namespace

GroundWalls::GroundWalls(std::span<const PntXYZ> points, const Triangulation &surface)
    : m_tin(surface.tin),
      m_vertexOf(surface.vertexOfPoint)
{
    findLevels(points);
    if (m_corners.size() == m_tin.vertices.size())
        return;
    const TinIndex count = m_tin.triangleCount();
    m_faces.reserve(count);
    for (TinIndex triangle = 0; triangle < count; ++triangle)
        m_faces.push_back(m_tin.face(triangle));
    m_isOpen.assign(count, false);
    findSlivers();
    const NeighbourLists lists = neighbourLists(m_tin);
    m_slopes.resize(m_crowns.size());
    for (TinIndex vertex = 0; vertex < m_slopes.size(); ++vertex)
        if (!isSplit(vertex))
            m_slopes[vertex] = slopeAround(lists, vertex);
    std::vector<TinIndex> open;
    for (TinIndex triangle = 0; triangle < count; ++triangle) {
        if (!m_isSliver[triangle])
            chooseAlone(triangle);
        if (m_isOpen[triangle])
            open.push_back(triangle);
    }
    const auto settle = [&](bool bySurest) {
        return std::erase_if(open, [&](TinIndex triangle) { return chooseLikeNeighbour(triangle, bySurest); }) > 0;
    };
    while (settle(true) || settle(false)) {
    }
    m_isUsed.assign(m_corners.size(), false);
    for (const TinFace &face : faces())
        for (const TinIndex corner : face)
            m_isUsed[corner] = true;
    for (TinIndex vertex = 0; vertex < m_crowns.size(); ++vertex)
        m_wallCount += isSplit(vertex) && m_isUsed[vertex] && m_isUsed[m_crowns[vertex]];
}

/// Points at a straight edge never lie quite in line. What is left between them is thinner than the way by which crowns
/// draw back from their feet, so it would be turned over and hide the ground beside it. Nor does it tell of that.
void GroundWalls::findSlivers()
{
    constexpr double thinnest = 0.002;
    m_isSliver.assign(m_faces.size(), false);
    std::vector<TinIndex> open = outlineOf(m_tin);
    while (!open.empty()) {
        const TinIndex edge = open.back(), triangle = edge / 3;
        open.pop_back();
        if (m_isSliver[triangle]
            || distanceToSegment(m_tin.start(previousEdge(edge)), m_tin.start(edge), m_tin.start(nextEdge(edge)))
                > thinnest)
            continue;
        m_isSliver[triangle] = true;
        for (const TinIndex inner : {m_tin.twins[nextEdge(edge)], m_tin.twins[previousEdge(edge)]})
            if (inner != noTinIndex)
                open.push_back(inner);
        m_pastEdge.insert(std::minmax(m_tin.corners[edge], m_tin.corners[nextEdge(edge)]));
    }
}

std::vector<TinFace> GroundWalls::faces() const
{
    std::vector<TinFace> faces;
    for (std::size_t triangle = 0; triangle < m_faces.size(); ++triangle)
        if (!m_isSliver[triangle])
            faces.push_back(m_faces[triangle]);
    return faces;
}

void GroundWalls::findLevels(std::span<const PntXYZ> points)
{
    m_corners = m_tin.vertices;
    m_crowns.assign(m_corners.size(), noTinIndex);
    m_points.assign(m_corners.size(), noTinIndex);
    m_cornerOf = m_vertexOf;
    std::vector<double> highest(m_corners.size(), -HUGE_VAL);
    for (TinIndex point = 0; point < points.size(); ++point) {
        const TinIndex vertex = m_cornerOf[point];
        if (vertex == noTinIndex)
            continue;
        m_points[vertex] = point;
        m_corners[vertex].z = std::min(m_corners[vertex].z, points[point].z);
        highest[vertex] = std::max(highest[vertex], points[point].z);
    }
    for (TinIndex vertex = 0; vertex < highest.size(); ++vertex) {
        if (highest[vertex] - m_corners[vertex].z >= lowestWall) {
            m_crowns[vertex] = TinIndex(m_corners.size());
            m_corners.push_back({m_corners[vertex].x, m_corners[vertex].y, highest[vertex]});
        } else {
            m_corners[vertex].z = m_tin.vertices[vertex].z;
        }
    }
    for (TinIndex point = 0; point < points.size(); ++point) {
        const TinIndex vertex = m_cornerOf[point];
        if (vertex != noTinIndex && isSplit(vertex) && 2 * points[point].z > m_corners[vertex].z + highest[vertex])
            m_cornerOf[point] = m_crowns[vertex];
    }
}

double GroundWalls::slopeOf(const TinFace &face) const
{
    const PntXYZ &a = m_corners[face[0]], &b = m_corners[face[1]], &c = m_corners[face[2]];
    const PntXYZ u{b.x - a.x, b.y - a.y, b.z - a.z}, v{c.x - a.x, c.y - a.y, c.z - a.z};
    return std::hypot(u.y * v.z - u.z * v.y, u.z * v.x - u.x * v.z) / std::abs(u.x * v.y - u.y * v.x);
}

/// The slope of the ground around a vertex with one elevation, towards east and north; level where little is known.
PntXYZ GroundWalls::slopeAround(const NeighbourLists &lists, TinIndex vertex) const
{
    constexpr double steepest = 0.7, levelling = 0.1;
    double xx = levelling, xy = 0, yy = levelling, xz = 0, yz = 0;
    for (TinIndex i = vertex == 0 ? 0 : lists.ends[vertex - 1]; i < lists.ends[vertex]; ++i) {
        const PntXYZ &from = m_corners[vertex], &to = m_corners[lists.neighbours[i]];
        const double away = std::sqrt(planDistanceSquared(from, to)), x = (to.x - from.x) / away,
                     y = (to.y - from.y) / away, slope = (to.z - from.z) / away;
        if (isSplit(lists.neighbours[i]) || std::abs(slope) > steepest // up another wall
            || m_pastEdge.contains(std::minmax(vertex, lists.neighbours[i])))
            continue;
        xx += x * x, xy += x * y, yy += y * y, xz += x * slope, yz += y * slope;
    }
    const double size = xx * yy - xy * xy;
    return {(xz * yy - yz * xy) / size, (yz * xx - xz * xy) / size, 0};
}

/// Where the ground around the other corners leads to; among walls alone the most level way.
void GroundWalls::chooseAlone(TinIndex triangle)
{
    const TinFace feet = m_tin.face(triangle);
    const auto split = std::ranges::count_if(feet, [this](TinIndex vertex) { return isSplit(vertex); });
    if (split == 3)
        return chooseLevel(triangle);
    for (TinIndex &corner : m_faces[triangle]) {
        if (!isSplit(corner))
            continue;
        const TinIndex crown = m_crowns[corner];
        const PntXYZ &foot = m_corners[corner];
        double expected = 0;
        for (const TinIndex ground : feet) {
            const PntXYZ &from = m_corners[ground];
            if (!isSplit(ground))
                expected += (from.z + m_slopes[ground].x * (foot.x - from.x) + m_slopes[ground].y * (foot.y - from.y))
                    / double(3 - split);
        }
        const double share = (expected - foot.z) / (m_corners[crown].z - foot.z);
        m_isOpen[triangle] = m_isOpen[triangle] || std::abs(share - 0.5) < 0.2;
        if (share > 0.5)
            corner = crown;
    }
}

void GroundWalls::chooseLevel(TinIndex triangle)
{
    const TinFace feet = m_tin.face(triangle);
    double least = HUGE_VAL, next = HUGE_VAL;
    for (unsigned choice = 0; choice < 8; ++choice) {
        TinFace face = feet;
        for (unsigned i = 0; i < 3; ++i)
            if (choice >> i & 1U)
                face[i] = m_crowns[feet[i]];
        const double slope = slopeOf(face);
        if (slope < least) {
            next = std::exchange(least, slope);
            m_faces[triangle] = face;
        } else {
            next = std::min(next, slope);
        }
    }
    m_isOpen[triangle] = !isClearlyLess(least, next);
}

/// No wall runs where an end of the common edge has ground at one elevation only. In a bend of a wall the longest side
/// of a triangle lies towards its ground. With `bySurest` only the neighbour beyond the surest edge is asked.
bool GroundWalls::chooseLikeNeighbour(TinIndex triangle, bool bySurest)
{
    std::array<TinIndex, 3> edges{3 * triangle, 3 * triangle + 1, 3 * triangle + 2};
    const auto isAlongWall
        = [this](TinIndex edge) { return isSplit(m_tin.corners[edge]) && isSplit(m_tin.corners[nextEdge(edge)]); };
    const auto length
        = [this](TinIndex edge) { return planDistanceSquared(m_tin.start(edge), m_tin.start(nextEdge(edge))); };
    std::ranges::sort(edges, [&](TinIndex a, TinIndex b) {
        return std::pair(isAlongWall(a), -length(a)) < std::pair(isAlongWall(b), -length(b));
    });
    for (std::size_t i = 0; i < (bySurest ? 1 : edges.size()); ++i) {
        const TinIndex twin = m_tin.twins[edges[i]];
        if (twin == noTinIndex || m_isOpen[twin / 3] || m_isSliver[twin / 3])
            continue;
        TinFace &face = m_faces[triangle];
        face[edges[i] % 3] = m_faces[twin / 3][nextEdge(twin) % 3];
        face[nextEdge(edges[i]) % 3] = m_faces[twin / 3][twin % 3];
        TinIndex &third = face[previousEdge(edges[i]) % 3];
        third = m_tin.corners[previousEdge(edges[i])];
        if (isSplit(third)) {
            const double low = slopeOf(face);
            const TinIndex foot = std::exchange(third, m_crowns[third]);
            if (low <= slopeOf(face))
                third = foot;
        }
        m_isOpen[triangle] = false;
        return true;
    }
    return false;
}

std::vector<TinIndex> GroundWalls::linesAlong(const TinInput &input) const
{
    const BreakPieces pieces(input.breakVertices, input.breakLineStarts, m_vertexOf);
    std::vector<TinIndex> lines;
    for (TinIndex edge = 0; edge < m_tin.twins.size(); ++edge) {
        const TinIndex twin = m_tin.twins[edge];
        if (twin == noTinIndex || twin < edge || m_isSliver[edge / 3] || m_isSliver[twin / 3])
            continue;
        const TinIndex from = m_tin.corners[edge], to = m_tin.corners[twin], left = m_tin.corners[previousEdge(edge)],
                       right = m_tin.corners[previousEdge(twin)];
        if (isSplit(from) || isSplit(to) || !isSplit(left) || !isSplit(right) || pieces.contains(from, to)
            || pieces.contains(left, right))
            continue;
        const auto side
            = [&](TinIndex corner) { return orientation(m_corners[right], m_corners[left], m_corners[corner]); };
        const auto leastSlope = [&](TinIndex corner) {
            return std::min(slopeOf({right, left, corner}), slopeOf({m_crowns[right], m_crowns[left], corner}));
        };
        const double across = std::min(slopeOf(m_faces[edge / 3]), slopeOf(m_faces[twin / 3]));
        if (side(from) * side(to) < 0 && isClearlyLess(std::max(leastSlope(from), leastSlope(to)), across))
            lines.insert(lines.end(), {m_points[left], m_points[right]});
    }
    return lines;
}
