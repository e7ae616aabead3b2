#include "surface/engine/steepwalls.h"

#include "surface/engine/predicates.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <set>

namespace {

constexpr double minWallHeight = 0.01; // smaller differences come from rounded elevations in files
constexpr double gap = 0.0005;

using Edge = std::pair<TinIndex, TinIndex>;

/// Returns the direction in plan from one point to another, as a vector of length 1.
PntXYZ stepTowards(const PntXYZ &from, const PntXYZ &to)
{
    const double length = std::sqrt(planDistanceSquared(from, to));
    return {(to.x - from.x) / length, (to.y - from.y) / length};
}

class SteepWalls {
public:
    SteepWalls(std::span<const PntXYZ> points, std::span<const TinFace> faces)
        : m_points(points),
          m_places(points.size()),
          m_levels(points.size())
    {
        std::iota(m_places.begin(), m_places.end(), TinIndex(0));
        std::iota(m_levels.begin(), m_levels.end(), TinIndex(0));
        findLevels(faces);
        for (const TinFace &face : m_movedCorners.empty() ? std::span<const TinFace>() : faces)
            take(face);
    }
    bool isEmpty() const { return m_movedCorners.empty(); }

    GivenFaces faces()
    {
        GivenFaces result{{m_points.begin(), m_points.end()}, m_faces, m_levels};
        for (const auto &[places, edge] : m_edges) {
            const auto beyond = m_edges.find({places.second, places.first});
            if (beyond == m_edges.end())
                keepOnOutline(edge);
            else if (places.first < places.second)
                addWall(result.faces, edge, beyond->second);
        }
        for (const auto &[upper, back] : m_movedCorners) {
            const double length = std::hypot(back.x, back.y);
            if (length > 0)
                result.points[upper] = {m_points[upper].x + gap * back.x / length,
                    m_points[upper].y + gap * back.y / length, m_points[upper].z};
        }
        return result;
    }

private:
    /// Merges corners at the same place and elevation. Where a place has several elevations, the lowest corner stays
    /// there and the others are marked to be moved.
    void findLevels(std::span<const TinFace> faces)
    {
        std::vector<TinIndex> numbers;
        for (const TinFace &face : faces)
            numbers.insert(numbers.end(), face.begin(), face.end());
        std::ranges::sort(numbers, [this](TinIndex a, TinIndex b) {
            const PntXYZ &one = m_points[a], &other = m_points[b];
            return std::tie(one.x, one.y, one.z, a) < std::tie(other.x, other.y, other.z, b);
        });
        for (std::size_t i = 1; i < numbers.size(); ++i) {
            const TinIndex last = numbers[i - 1], number = numbers[i];
            if (!isSamePlace(m_points[last], m_points[number]))
                continue;
            m_places[number] = m_places[last];
            if (m_points[number].z - m_points[m_levels[last]].z < minWallHeight)
                m_levels[number] = m_levels[last];
            else
                m_movedCorners.insert({number, {0, 0}});
        }
        for (const auto &[upper, back] : m_movedCorners)
            m_walls.insert(m_places[upper]);
    }

    void take(TinFace face)
    {
        for (TinIndex &corner : face)
            corner = m_levels[corner];
        const double turn = orientation(m_points[face[0]], m_points[face[1]], m_points[face[2]]);
        if (turn == 0)
            return; // a vertical face, which addWall() replaces
        if (turn < 0)
            std::swap(face[1], face[2]);
        m_faces.push_back(face);
        for (int i = 0; i < 3; ++i) {
            const TinIndex corner = face[i], next = face[(i + 1) % 3];
            const Edge places{m_places[corner], m_places[next]};
            if (m_walls.contains(places.first) || m_walls.contains(places.second))
                m_edges[places] = {corner, next};
            if (const auto back = m_movedCorners.find(corner); back != m_movedCorners.end()) {
                const PntXYZ right = stepTowards(m_points[corner], m_points[next]),
                             left = stepTowards(m_points[corner], m_points[face[(i + 2) % 3]]);
                back->second.x += left.y - right.y; // the sum of the normals of both sides, which point into the face
                back->second.y += right.x - left.x;
            }
        }
    }

    /// Lets an upper corner on the surface's outline move along the outline, unless that leads towards the wall.
    void keepOnOutline(const Edge &edge)
    {
        for (const auto &[upper, other] : {edge, Edge{edge.second, edge.first}}) {
            const auto back = m_movedCorners.find(upper);
            const PntXYZ along = stepTowards(m_points[upper], m_points[other]);
            if (back != m_movedCorners.end() && along.x * back->second.x + along.y * back->second.y >= 0)
                back->second = along;
        }
    }

    /// Adds steep faces between the edges of two faces at a wall. The edge `beyond` runs in the opposite direction.
    static void addWall(std::vector<TinFace> &faces, const Edge &edge, const Edge &beyond)
    {
        if (edge.second != beyond.first)
            faces.push_back({edge.first, edge.second, beyond.first});
        if (edge.first != beyond.second)
            faces.push_back({edge.first, beyond.first, beyond.second});
    }

    std::span<const PntXYZ> m_points;
    // for each point, the first corner at the same place, and the first one at the same place and elevation
    std::vector<TinIndex> m_places, m_levels;
    std::map<TinIndex, PntXYZ> m_movedCorners; // the upper corners, each with the direction in plan in which it moves
    std::set<TinIndex> m_walls; // places with several elevations
    std::vector<TinFace> m_faces; // counter-clockwise
    std::map<Edge, Edge> m_edges; // of the faces beside walls; the keys are the places of their ends
};

} // namespace

std::optional<GivenFaces> withSteepWalls(std::span<const PntXYZ> points, std::span<const TinFace> faces)
{
    SteepWalls walls(points, faces);
    return walls.isEmpty() ? std::nullopt : std::optional(walls.faces());
}
