#include "surface/engine/triangulation.h"

#include "surface/engine/delaunaymesh.h"
#include "surface/engine/predicates.h"
#include "surface/engine/spatialorder.h"
#include "surface/engine/steepwalls.h"

namespace {

// Coordinates between these limits neither overflow nor underflow in the products of the predicates.
constexpr double maxCoordinate = 1e12;
constexpr double minCoordinate = 1e-30;

bool isUsable(double coordinate) { return std::abs(coordinate) < maxCoordinate; }
bool isTiny(double coordinate) { return coordinate != 0 && std::abs(coordinate) < minCoordinate; }

/// Returns the indices of the points to triangulate, and counts those left out. Points of break lines are not counted
/// here, because the missing segments of their lines are.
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

/// Returns the faces by their vertices: counter-clockwise, without duplicates and without faces that have no area.
/// Counts those with a missing corner.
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

/// Returns whether the TIN differs from a given face by more than 0.01. This happens where a corner of another face
/// lies on its side, at another elevation.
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

/// Hides triangles with a side longer than `maximumSide` in plan. Returns their total area in plan.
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
        tin.hidden[triangle] = true;
    }
    return area;
}

std::optional<Triangulation> triangulateSteep(TinInput input, const GivenFaces &steep, const KeepGoing &keepGoing)
{
    input.points = steep.points;
    input.faces = steep.faces;
    auto result = triangulate(input, keepGoing);
    for (std::size_t i = 0; result && i < steep.replacements.size(); ++i)
        result->vertexOfPoint[i] = result->vertexOfPoint[steep.replacements[i]];
    return result;
}

} // namespace

std::optional<Triangulation> triangulate(const TinInput &input, const KeepGoing &keepGoing)
{
    if (std::ranges::any_of(input.points, [](const PntXYZ &point) { return isTiny(point.x) || isTiny(point.y); })) {
        std::vector<PntXYZ> points(input.points.begin(), input.points.end());
        for (PntXYZ &point : points)
            point = {isTiny(point.x) ? 0 : point.x, isTiny(point.y) ? 0 : point.y, point.z};
        TinInput rounded = input;
        rounded.points = points;
        return triangulate(rounded, keepGoing);
    }

    Triangulation result;
    DelaunayMesh mesh(cleanVertices(input, result));
    if (!mesh.connect(keepGoing))
        return std::nullopt;
    const std::vector<TinFace> faces = usableFaces(mesh, input, result);
    if (!mesh.isEmpty()
        && !(input.faces.empty() ? fixBreakLines(mesh, input, result, keepGoing) : fixFaces(mesh, faces, keepGoing)))
        return std::nullopt;
    if (input.faces.empty())
        mesh.resolveCocircularTies();
    const int crossings = mesh.crossings();
    result.tin = std::move(mesh).finish();
    if (input.faces.empty())
        result.remarks.crossings = crossings;
    else if (const auto steep
        = result.remarks.duplicates > 0 ? withSteepWalls(input.points, input.faces) : std::nullopt)
        return triangulateSteep(input, *steep, keepGoing);
    else
        result.remarks.facesOverlap = crossings > 0 || !coverSameArea(result.tin, faces) || areBent(result.tin, faces);
    if (input.maximumSide > 0)
        result.remarks.longTrianglesArea = hideLongTriangles(result.tin, input.maximumSide);
    return result;
}
