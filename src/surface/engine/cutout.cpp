#include "surface/engine/cutout.h"

#include "surface/engine/predicates.h"
#include "surface/engine/spatialorder.h"

namespace {

using Triangle = std::array<PntXYZ, 3>;
using Piece = std::vector<PntXYZ>;

/// Of a piece what lies left of a line, or right of it with a side of -1.
Piece partBeside(const Piece &piece, const PntXYZ &from, const PntXYZ &to, int side, double beyond = 0)
{
    const double least = beyond == 0 ? 0 : -beyond * std::sqrt(planDistanceSquared(from, to));
    Piece part;
    for (std::size_t i = 0; i < piece.size(); ++i) {
        const PntXYZ &start = piece[i], &end = piece[(i + 1) % piece.size()];
        const double before = side * orientation(from, to, start) - least,
                     after = side * orientation(from, to, end) - least;
        if (before >= 0)
            part.push_back(start);
        if (haveOppositeSigns(before, after))
            part.push_back(pointBetween(start, end, before / (before - after)));
    }
    return part;
}

constexpr double least = 1e-7; // of a doubled area: where corners coincide, everything lies on both of its sides

double doubleArea(const Piece &piece)
{
    double area = 0;
    for (std::size_t i = 2; i < piece.size(); ++i)
        area += orientation(piece[0], piece[i - 1], piece[i]);
    return area;
}

std::vector<Piece> outside(Piece piece, const Triangle &triangle)
{
    std::vector<Piece> parts;
    for (std::size_t i = 0; i < 3 && !piece.empty(); ++i) {
        const PntXYZ &from = triangle[i], &to = triangle[(i + 1) % 3];
        if (Piece part = partBeside(piece, from, to, -1); doubleArea(part) > least)
            parts.push_back(std::move(part));
        piece = partBeside(piece, from, to, 1);
    }
    return parts;
}

} // namespace

Piece partWithin(Piece piece, const Triangle &triangle, double beside)
{
    for (std::size_t i = 0; i < 3 && !piece.empty(); ++i)
        piece = partBeside(piece, triangle[i], triangle[(i + 1) % 3], 1, beside);
    return piece;
}

std::vector<Triangle> shownTriangles(const Tin &tin)
{
    std::vector<Triangle> triangles;
    for (TinIndex triangle = 0; triangle < tin.triangleCount(); ++triangle)
        if (!tin.hidden[triangle])
            triangles.push_back(tin.triangle(triangle));
    return triangles;
}

BoxIndex indexOf(const std::vector<Triangle> &triangles)
{
    std::vector<PlanBox> boxes;
    for (const Triangle &triangle : triangles)
        boxes.push_back(PlanBox::around(triangle));
    return BoxIndex(boxes);
}

std::vector<Triangle> outside(const std::vector<Triangle> &triangles, const std::vector<Triangle> &others)
{
    const BoxIndex index = indexOf(others);
    std::vector<TinIndex> found;
    std::vector<Triangle> rest;
    for (const Triangle &triangle : triangles) {
        index.find(PlanBox::around(triangle), found);
        std::vector<Piece> pieces{{triangle.begin(), triangle.end()}};
        for (const TinIndex other : found) {
            std::vector<Piece> parts;
            for (Piece &piece : pieces)
                if (doubleArea(partWithin(piece, others[other])) > least)
                    std::ranges::move(outside(std::move(piece), others[other]), std::back_inserter(parts));
                else
                    parts.push_back(std::move(piece));
            pieces = std::move(parts);
        }
        for (const Piece &piece : pieces)
            for (std::size_t i = 2; i < piece.size(); ++i)
                rest.push_back({piece[0], piece[i - 1], piece[i]});
    }
    return rest;
}

Tin laidOver(const Tin &ground, const std::vector<Triangle> &triangles)
{
    Tin tin;
    for (const std::vector<Triangle> &part : {outside(shownTriangles(ground), triangles), triangles})
        for (const Triangle &triangle : part) {
            tin.hidden.push_back(0);
            for (const PntXYZ &corner : triangle) {
                tin.corners.push_back(TinIndex(tin.vertices.size()));
                tin.twins.push_back(noTinIndex);
                tin.vertices.push_back(corner);
            }
        }
    return tin;
}
