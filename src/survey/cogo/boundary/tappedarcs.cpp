#include "survey/cogo/boundary/tappedarcs.h"

#include "foundation/geometry/longway.h"
#include "survey/cogo/boundary/side.h"

#include <algorithm>

namespace {

/// The direction in which an arc of this line runs from the one place to the other about the centre; 0 without one.
int directionIn(const Path &line, const PntXYZ &from, const PntXYZ &centre, const PntXYZ &to)
{
    constexpr double besideMark = 0.05; // a corner that was measured lies so near to the one of a drawing
    const auto isAt = [](const PntXYZ &one, const PntXYZ &other) { return dist(one, other) < besideMark; };
    if (std::ranges::none_of(line.vertices, isArcKind, &PathVertex::kind))
        return 0;
    for (const Side &side : sidesOf(line)) {
        const PntXYZ &first = line.vertices[side.first].point, &last = line.vertices[side.last].point;
        if (!side.isArc() || !isAt(side.centre(), centre))
            continue;
        if (isAt(first, from) && isAt(last, to))
            return side.direction();
        if (isAt(first, to) && isAt(last, from))
            return -side.direction();
    }
    return 0;
}

bool isHalfCircle(const PntXYZ &from, const PntXYZ &centre, const PntXYZ &to)
{
    constexpr double nearly = 1; // degree: a centre is measured, too
    return std::abs(std::abs(shrtang(from, centre, to)) - 180) < nearly;
}

} // namespace

SettledOutline settleTappedArcs(
    Path outline, const std::function<void(const std::function<void(const Path &)> &)> &tellLines, double scale)
{
    std::vector<PathVertex> &vertices = outline.vertices;
    std::vector<std::size_t> halfCircles;
    const auto turn = [&vertices](std::size_t centre, int direction) {
        const PntXYZ &from = vertices[centre - 1].point, &to = vertices[centre + 1].point;
        vertices[centre].kind = isLongWay(from, vertices[centre].point, to, direction) ? LongArc : ShortArc;
    };
    for (std::size_t i = 1; i + 1 < vertices.size(); ++i) {
        if (vertices[i].id != tappedCentre)
            continue;
        const PntXYZ &from = vertices[i - 1].point, &centre = vertices[i].point, &to = vertices[i + 1].point;
        int direction = 0;
        tellLines([&](const Path &line) { direction = direction ? direction : directionIn(line, from, centre, to); });
        if (direction != 0)
            turn(i, direction);
        else if (isHalfCircle(from, centre, to))
            halfCircles.push_back(i);
        vertices[i].id = 0;
    }
    const auto areaTurned = [&](std::size_t centre, int direction) {
        turn(centre, direction);
        return outline.area(scale).area;
    };
    std::vector<int> directions;
    for (const std::size_t centre : halfCircles) {
        directions.push_back(areaTurned(centre, 1) > areaTurned(centre, -1) ? 1 : -1);
        turn(centre, directions.back());
    }
    SettledOutline settled{outline};
    for (std::size_t i = 0; i < halfCircles.size(); ++i)
        settled.otherArea = areaTurned(halfCircles[i], -directions[i]);
    return settled;
}
