#include "surface/engine/triangulation.h"

#include "surface/engine/delaunaymesh.h"
#include "surface/engine/groundwalls.h"
#include "surface/engine/linesapart.h"
#include "surface/engine/predicates.h"
#include "surface/engine/spatialorder.h"
#include "surface/engine/steepwalls.h"

#include <map>

namespace {

// Between these sizes the products in the predicates neither overflow nor vanish.
constexpr double largestCoordinate = 1e12;
constexpr double smallestCoordinate = 1e-30;

bool isUsable(double coordinate) { return std::abs(coordinate) < largestCoordinate; }
bool isTiny(double coordinate) { return coordinate != 0 && std::abs(coordinate) < smallestCoordinate; }

/// The numbers of the points that take part. A point of a break line is told of with its line.
std::vector<TinIndex> usablePoints(const TinInput &input, const std::vector<bool> &isOnLine, TinRemarks &remarks)
{
    std::vector<bool> isWanted(input.points.size(), input.faces.empty());
    for (const TinFace &face : input.faces) {
        for (const TinIndex corner : face)
            isWanted[corner] = true;
    }
    std::vector<TinIndex> numbers;
    numbers.reserve(input.points.size());
    for (TinIndex number = 0; number < input.points.size(); ++number) {
        const PntXYZ &point = input.points[number];
        if (!isWanted[number])
            continue;
        if (!isUsable(point.x) || !isUsable(point.y) || !isUsable(point.z))
            remarks.withoutElevation += !isOnLine[number];
        else if (point.z < input.minimumElevation)
            remarks.belowMinimum += !isOnLine[number];
        else
            numbers.push_back(number);
    }
    return numbers;
}

std::vector<PntXYZ> cleanVertices(const TinInput &input, Triangulation &result)
{
    std::vector<bool> isOnLine(input.points.size());
    for (const TinIndex number : input.breakVertices)
        isOnLine[number] = true;
    std::vector<TinIndex> numbers = usablePoints(input, isOnLine, result.remarks);
    sortAlongHilbertCurve(input.points, numbers);

    std::vector<PntXYZ> vertices;
    vertices.reserve(numbers.size() + input.breakVertices.size());
    result.vertexOfPoint.assign(input.points.size(), noTinIndex);
    for (const TinIndex number : numbers) {
        const PntXYZ &point = input.points[number];
        if (vertices.empty() || !isSamePlace(vertices.back(), point))
            vertices.push_back(point);
        else if (!isOnLine[number])
            ++result.remarks.duplicates;
        result.vertexOfPoint[number] = TinIndex(vertices.size() - 1);
    }
    return vertices;
}

bool fixBreakLines(DelaunayMesh &mesh, const TinInput &input, Triangulation &result, const KeepGoing &keepGoing)
{
    for (std::size_t line = 0; line < input.breakLineStarts.size(); ++line) {
        const bool isLast = line + 1 == input.breakLineStarts.size();
        const std::size_t end = isLast ? input.breakVertices.size() : input.breakLineStarts[line + 1];
        for (std::size_t i = input.breakLineStarts[line] + 1; i < end; ++i) {
            const TinIndex from = result.vertexOfPoint[input.breakVertices[i - 1]];
            const TinIndex to = result.vertexOfPoint[input.breakVertices[i]];
            if (from == noTinIndex || to == noTinIndex || !mesh.fixLine(from, to))
                ++result.remarks.breakPiecesLeftOut;
        }
        if (keepGoing && !keepGoing(1))
            return false;
    }
    return true;
}

/// The faces by their vertices, counter-clockwise, each once, without those that have no area.
std::vector<TinFace> usableFaces(const DelaunayMesh &mesh, const TinInput &input, Triangulation &result)
{
    std::vector<TinFace> faces;
    for (TinFace face : input.faces) {
        for (TinIndex &corner : face)
            corner = result.vertexOfPoint[corner];
        std::ranges::sort(face);
        if (face[2] == noTinIndex) {
            ++result.remarks.facesLeftOut;
            continue;
        }
        const double turn = orientation(mesh.vertex(face[0]), mesh.vertex(face[1]), mesh.vertex(face[2]));
        if (turn < 0)
            std::swap(face[1], face[2]);
        if (turn != 0)
            faces.push_back(face);
    }
    std::ranges::sort(faces);
    faces.erase(std::unique(faces.begin(), faces.end()), faces.end());
    return faces;
}

bool fixFaces(DelaunayMesh &mesh, const std::vector<TinFace> &faces, const KeepGoing &keepGoing)
{
    for (std::size_t i = 0; i < faces.size(); ++i) {
        if (isCancelled(keepGoing, i, faces.size()))
            return false;
        for (int corner = 0; corner < 3; ++corner)
            mesh.fixLine(faces[i][corner], faces[i][(corner + 1) % 3]);
    }
    mesh.showOnly(faces);
    return true;
}

bool coverSameArea(const Tin &tin, const std::vector<TinFace> &given)
{
    constexpr double tolerance = 1e-9;
    const auto doubleArea = [&](const std::vector<TinFace> &faces) {
        double sum = 0;
        for (const auto &[a, b, c] : faces)
            sum += orientation(tin.vertices[a], tin.vertices[b], tin.vertices[c]);
        return sum;
    };
    const double expected = doubleArea(given);
    return std::abs(doubleArea(tin.shownFaces()) - expected) <= tolerance * expected;
}

/// Whether a corner of one face lies on the edge of another, which is level there, and bends that one up or down.
bool areBent(const Tin &tin, const std::vector<TinFace> &given)
{
    constexpr double tolerance = 0.01;
    const auto byCorners = [](TinFace face) {
        std::ranges::sort(face);
        return face;
    };
    std::vector<TinFace> shown = tin.shownFaces();
    std::ranges::transform(shown, shown.begin(), byCorners);
    std::ranges::sort(shown);
    TinWalker walker;
    return std::ranges::any_of(given, [&](const TinFace &face) {
        if (std::ranges::binary_search(shown, byCorners(face)))
            return false;
        for (int i = 0; i < 3; ++i) {
            const PntXYZ &opposite = tin.vertices[face[i]];
            const PntXYZ middle = pointBetween(tin.vertices[face[(i + 1) % 3]], tin.vertices[face[(i + 2) % 3]], 0.5),
                         place = pointBetween(middle, opposite, 0.01);
            if (std::abs(walker.elevationAt(tin, place.x, place.y) - place.z) > tolerance)
                return true;
        }
        return false;
    });
}

/// Returns the area that they had.
double hideLongTriangles(Tin &tin, double maximumSide)
{
    double area = 0;
    for (TinIndex edge = 0; edge < tin.corners.size(); ++edge) {
        const TinIndex triangle = edge / 3;
        if (tin.hidden[triangle]
            || planDistanceSquared(tin.start(edge), tin.start(nextEdge(edge))) <= maximumSide * maximumSide)
            continue;
        const auto [a, b, c] = tin.triangle(triangle);
        area += orientation(a, b, c) / 2;
        tin.hidden[triangle] = Tin::tooLong;
    }
    return area;
}

std::optional<Triangulation> triangulateSteep(TinInput input, const GivenFaces &steep, const KeepGoing &keepGoing)
{
    input.points = steep.points;
    input.faces = steep.faces;
    auto result = triangulate(input, keepGoing);
    for (std::size_t i = 0; result && i < steep.standIns.size(); ++i)
        result->vertexOfPoint[i] = result->vertexOfPoint[steep.standIns[i]];
    return result;
}

bool haveCommonPlaces(const Triangulation &surface)
{
    const std::size_t places = surface.tin.vertices.size() - std::size_t(surface.remarks.crossings);
    return places < surface.vertexOfPoint.size() - std::size_t(std::ranges::count(surface.vertexOfPoint, noTinIndex));
}

/// What lines say of upright walls.
class HeldWalls {
public:
    HeldWalls(const TinInput &input, const Triangulation &surface)
        : m_tin(surface.tin),
          m_isPoint(m_tin.vertices.size()),
          m_isOnLine(m_tin.vertices.size()),
          m_pieces(input.breakVertices, input.breakLineStarts, surface.vertexOfPoint)
    {
        for (const TinIndex vertex : surface.vertexOfPoint)
            if (vertex != noTinIndex)
                m_isPoint[vertex] = true;
        for (const TinIndex point : input.breakVertices) // also where only one is left of a line
            if (const TinIndex vertex = surface.vertexOfPoint[point]; vertex != noTinIndex)
                m_isOnLine[vertex] = true;
        for (std::size_t line = 0; line < input.breakLineStarts.size(); ++line) {
            const std::size_t end = line + 1 < input.breakLineStarts.size() ? input.breakLineStarts[line + 1]
                                                                            : input.breakVertices.size();
            for (std::size_t i = input.breakLineStarts[line] + 1; i < end; ++i) {
                const TinIndex from = surface.vertexOfPoint[input.breakVertices[i - 1]],
                               to = surface.vertexOfPoint[input.breakVertices[i]];
                if (from != noTinIndex && to != noTinIndex)
                    m_next.insert(m_next.end(), {{from, to}, {to, from}});
            }
        }
        std::ranges::sort(m_next);
    }
    /// Where lines cross, the surface has a corner that is none.
    bool isPoint(TinIndex vertex) const { return m_isPoint[vertex]; }
    /// The lines of foot and crown hold both where they are. But nobody measures so well that a foot is never a little
    /// behind its crown: there the lines cross, or the ground beside the crown is low, and that beside the foot high.
    bool hold(TinIndex foot, TinIndex crown)
    {
        if (!m_isOnLine[foot] || !m_isOnLine[crown])
            return false;
        const double middle = (m_tin.vertices[foot].z + m_tin.vertices[crown].z) / 2;
        const auto isGround = [&](TinIndex vertex, TinIndex other) {
            return (m_tin.vertices[other].z > middle) == (vertex == crown) && !m_pieces.contains(vertex, other);
        };
        return !haveCrossingLines(foot, crown)
            && (hasNeighbour(foot, isGround) || hasNeighbour(crown, isGround) || hasCorner(foot, middle)
                || hasCorner(crown, middle));
    }

private:
    using Piece = std::pair<TinIndex, TinIndex>;
    std::ranges::subrange<std::vector<Piece>::const_iterator> nextTo(TinIndex vertex) const
    {
        return std::ranges::equal_range(m_next, vertex, {}, &Piece::first);
    }
    bool haveCrossingLines(TinIndex foot, TinIndex crown) const
    {
        const auto areApart = [this](TinIndex from, TinIndex to, TinIndex one, TinIndex other) {
            const auto side = [&](TinIndex place) {
                return orientation(m_tin.vertices[from], m_tin.vertices[to], m_tin.vertices[place]);
            };
            return haveOppositeSigns(side(one), side(other));
        };
        return std::ranges::any_of(nextTo(foot), [&](const auto &low) {
            return std::ranges::any_of(nextTo(crown), [&](const auto &high) {
                return areApart(foot, low.second, crown, high.second) && areApart(crown, high.second, foot, low.second);
            });
        });
    }
    /// Whether a triangle there lies on one side of that height, such as in the corner of a floor.
    bool hasCorner(TinIndex vertex, double middle) const
    {
        const auto isHigh = [&](TinIndex other) { return m_tin.vertices[other].z > middle; };
        const TinIndex first = vertex == 0 ? 0 : m_lists.ends[vertex - 1], end = m_lists.ends[vertex];
        for (TinIndex i = first; i < end; ++i)
            if (const TinIndex triangle = m_lists.triangles[i]; triangle != noTinIndex)
                if (const auto [a, b, c] = m_tin.face(triangle); isHigh(a) == isHigh(b) && isHigh(b) == isHigh(c))
                    return true;
        return false;
    }
    bool hasNeighbour(TinIndex vertex, const auto &isWanted)
    {
        if (m_lists.ends.empty())
            m_lists = neighbourLists(m_tin);
        const auto begin = m_lists.neighbours.begin();
        return std::any_of(begin + (vertex == 0 ? 0 : m_lists.ends[vertex - 1]), begin + m_lists.ends[vertex],
            [&](TinIndex other) { return isWanted(vertex, other); });
    }

    const Tin &m_tin;
    std::vector<bool> m_isPoint, m_isOnLine;
    std::vector<Piece> m_next; // from each vertex along its lines, there and back
    BreakPieces m_pieces;
    NeighbourLists m_lists;
};

/// A crown that was measured a little beside its foot stands above it, midway, unless lines hold both where they are.
/// Empty when none was.
std::vector<PntXYZ> withUprightWalls(const TinInput &input, const Triangulation &surface)
{
    constexpr double nearest = 0.08, lowestWall = 0.05, leastSlope = 10;
    const Tin &tin = surface.tin;
    std::vector<std::pair<TinIndex, TinIndex>> walls; // vertices of foot and crown
    for (TinIndex edge = 0; edge < tin.corners.size(); ++edge) {
        const PntXYZ &from = tin.start(edge), &to = tin.start(nextEdge(edge));
        const double away = planDistanceSquared(from, to), height = to.z - from.z;
        if (away > nearest * nearest || std::abs(height) < lowestWall
            || height * height < leastSlope * leastSlope * away)
            continue;
        const std::pair ends(tin.corners[edge], tin.corners[nextEdge(edge)]);
        walls.push_back(height > 0 ? ends : std::pair(ends.second, ends.first));
    }
    if (walls.empty())
        return {};
    // Both sides of a thin wall are near each other, too.
    std::ranges::stable_sort(walls, {},
        [&tin](const auto &wall) { return planDistanceSquared(tin.vertices[wall.first], tin.vertices[wall.second]); });
    HeldWalls lines(input, surface);
    std::map<TinIndex, PntXYZ> moved;
    for (const auto &[foot, crown] : walls)
        if (lines.isPoint(foot) && lines.isPoint(crown) && !moved.contains(foot) && !moved.contains(crown)
            && !lines.hold(foot, crown))
            moved[foot] = moved[crown] = pointBetween(tin.vertices[foot], tin.vertices[crown], 0.5);
    if (moved.empty())
        return {};
    std::vector<PntXYZ> points(input.points.begin(), input.points.end());
    for (std::size_t point = 0; point < points.size(); ++point)
        if (const auto place = moved.find(surface.vertexOfPoint[point]); place != moved.end())
            std::tie(points[point].x, points[point].y) = std::pair(place->second.x, place->second.y);
    return points;
}

std::optional<Triangulation> triangulateWithWalls(const TinInput &input, const KeepGoing &keepGoing, int timesLeft);

/// The surface again with the walls that stand in it.
std::optional<Triangulation> triangulateWalls(const TinInput &input, const Triangulation &flat,
    const GroundWalls &walls, const KeepGoing &keepGoing, int timesLeft)
{
    if (const std::vector<TinIndex> lines = timesLeft > 0 ? walls.linesAlong(input) : std::vector<TinIndex>();
        !lines.empty()) {
        std::vector<TinIndex> vertices(input.breakVertices.begin(), input.breakVertices.end()),
            starts(input.breakLineStarts.begin(), input.breakLineStarts.end());
        for (std::size_t i = 0; i < lines.size(); ++i) {
            if (i % 2 == 0)
                starts.push_back(TinIndex(vertices.size()));
            vertices.push_back(lines[i]);
        }
        TinInput fixed = input;
        fixed.breakVertices = vertices;
        fixed.breakLineStarts = starts;
        return triangulateWithWalls(fixed, keepGoing, timesLeft - 1);
    }
    const std::vector<TinFace> faces = walls.faces();
    auto result = triangulate({.points = walls.points(), .faces = faces, .maximumSide = input.maximumSide}, keepGoing);
    if (!result)
        return std::nullopt;
    std::vector<TinIndex> vertexOfPoint = flat.vertexOfPoint;
    int used = 0;
    for (TinIndex point = 0; point < vertexOfPoint.size(); ++point) {
        const TinIndex corner = walls.cornerOf(point);
        if (corner == noTinIndex)
            continue;
        used += corner >= flat.tin.vertices.size() && walls.isUsed(corner);
        vertexOfPoint[point] = result->vertexOfPoint[walls.isUsed(corner) ? corner : vertexOfPoint[point]];
    }
    result->vertexOfPoint = std::move(vertexOfPoint);
    const double longTriangles = result->remarks.longTrianglesArea;
    result->remarks = flat.remarks;
    result->remarks.longTrianglesArea = longTriangles;
    result->remarks.duplicates = std::max(0, flat.remarks.duplicates - used);
    return result;
}

/// One elevation at each place.
std::optional<Triangulation> triangulateFlat(const TinInput &input, const KeepGoing &keepGoing, int timesToPart = 3)
{
    Triangulation result;
    DelaunayMesh mesh(cleanVertices(input, result));
    if (!mesh.connect(keepGoing))
        return std::nullopt;
    const std::vector<TinFace> faces = usableFaces(mesh, input, result);
    if (!mesh.isEmpty()
        && !(input.faces.empty() ? fixBreakLines(mesh, input, result, keepGoing) : fixFaces(mesh, faces, keepGoing)))
        return std::nullopt;
    if (input.faces.empty())
        mesh.settleTies();
    const int crossings = mesh.crossings();
    result.tin = std::move(mesh).finish();
    if (crossings > 0 && timesToPart > 0 && input.faces.empty()) {
        if (const std::vector<PntXYZ> apart = withLinesApart(input, result); !apart.empty()) {
            TinInput parted = input;
            parted.points = apart;
            return triangulateFlat(parted, keepGoing, timesToPart - 1);
        }
    }
    if (input.faces.empty())
        result.remarks.crossings = crossings;
    else
        result.remarks.facesOverlap = crossings > 0 || !coverSameArea(result.tin, faces) || areBent(result.tin, faces);
    return result;
}

/// A wall that is put upright may show another one. Where points lie a hair beside a line, that would never end.
std::optional<Triangulation> triangulateWithWalls(const TinInput &input, const KeepGoing &keepGoing, int timesLeft)
{
    if (std::ranges::any_of(input.points, [](const PntXYZ &point) { return isTiny(point.x) || isTiny(point.y); })) {
        std::vector<PntXYZ> points(input.points.begin(), input.points.end());
        for (PntXYZ &point : points)
            point = {isTiny(point.x) ? 0 : point.x, isTiny(point.y) ? 0 : point.y, point.z};
        TinInput rounded = input;
        rounded.points = points;
        return triangulateWithWalls(rounded, keepGoing, timesLeft);
    }
    auto result = triangulateFlat(input, keepGoing);
    if (!result)
        return std::nullopt;
    if (!input.faces.empty() && result->remarks.duplicates > 0) {
        if (const auto steep = withSteepWalls(input.points, input.faces))
            return triangulateSteep(input, *steep, keepGoing);
    }
    if (input.faces.empty()) {
        const std::vector<PntXYZ> upright = timesLeft > 0 ? withUprightWalls(input, *result) : std::vector<PntXYZ>();
        if (!upright.empty()) {
            TinInput moved = input;
            moved.points = upright;
            return triangulateWithWalls(moved, keepGoing, timesLeft - 1);
        }
        if (haveCommonPlaces(*result))
            if (const GroundWalls walls(input.points, *result); !walls.isEmpty())
                return triangulateWalls(input, *result, walls, keepGoing, timesLeft);
    }
    if (input.maximumSide > 0)
        result->remarks.longTrianglesArea = hideLongTriangles(result->tin, input.maximumSide);
    return result;
}

} // namespace

BreakPieces::BreakPieces(std::span<const TinIndex> breakVertices, std::span<const TinIndex> breakLineStarts,
    const std::vector<TinIndex> &vertexOfPoint)
{
    for (std::size_t i = 1; i < breakVertices.size(); ++i)
        if (!std::ranges::binary_search(breakLineStarts, i))
            m_pieces.push_back(std::minmax({vertexOfPoint[breakVertices[i - 1]], vertexOfPoint[breakVertices[i]]}));
    std::ranges::sort(m_pieces);
}

bool BreakPieces::contains(TinIndex from, TinIndex to) const
{
    return std::ranges::binary_search(m_pieces, std::minmax({from, to}));
}

std::optional<Triangulation> triangulate(const TinInput &input, const KeepGoing &keepGoing)
{
    constexpr int mostTimes = 8;
    return triangulateWithWalls(input, keepGoing, mostTimes);
}
