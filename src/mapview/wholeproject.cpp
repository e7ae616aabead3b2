#include "mapview/wholeproject.h"

#include <algorithm>
#include <cmath>

using namespace scene;

namespace {

// Control points may well lie some kilometres from the site.
constexpr double farPointMetres = 100'000, farItemMetres = 1'000;
/// What lies farther away than so many times the size of the rest leaves too little of it on the screen.
constexpr double mostSizes = 10;

struct Part {
    Key item;
    Box extents;
};

double diagonal(const Box &box) { return std::hypot(box.size().x, box.size().y); }

Box extentsOf(const std::vector<Point> &points)
{
    Box box;
    for (const Point &point : points)
        box.add(point);
    return box;
}

/// Without those that are far from more than half of them.
Box extentsOfMost(std::vector<Point> points, double far)
{
    if (const Box all = extentsOf(points); diagonal(all) <= far)
        return all;
    for (double Point::*axis : {&Point::x, &Point::y}) {
        std::ranges::sort(points, {}, axis);
        for (auto start = points.begin(); start != points.end();) {
            const auto end = std::adjacent_find(
                start, points.end(), [&](const Point &a, const Point &b) { return b.*axis - a.*axis > far; });
            const auto next = end == points.end() ? end : end + 1;
            if (2 * (next - start) > std::ssize(points)) {
                points = std::vector(start, next);
                break;
            }
            start = next;
        }
    }
    return extentsOf(points);
}

void collect(const Scene &scene, Key segment, std::vector<Part> &parts)
{
    if (scene.extents(segment, true).isEmpty())
        return;
    for (const Key item : scene.items(segment))
        if (const Box box = scene.extents(item); !box.isEmpty())
            parts.push_back({item, box});
    for (const Key child : scene.children(segment))
        collect(scene, child, parts);
}

double distance(const Box &a, const Box &b)
{
    const double east = std::max({a.low.x - b.high.x, b.low.x - a.high.x, 0.0});
    const double north = std::max({a.low.y - b.high.y, b.low.y - a.high.y, 0.0});
    return std::hypot(east, north);
}

} // namespace

WholeProject findWholeProject(const Scene &scene, Key segment, const MapHost &host, double metre)
{
    WholeProject whole{scene.extents(segment, true)};
    const auto near = [metre](const Box &core) { return std::max(farItemMetres * metre, mostSizes * diagonal(core)); };
    if (diagonal(whole.extents) <= farItemMetres * metre)
        return whole;
    // Nearly always a few of a million points tell that all belong together.
    constexpr int step = 1000;
    const Box some = extentsOf(host.GetPointPlaces(step));
    Box all = whole.extents;
    all.add(some);
    if (!some.isEmpty() && diagonal(all) <= std::min(farPointMetres * metre, near(some)))
        return whole;
    const Box points = extentsOfMost(host.GetPointPlaces(), farPointMetres * metre);
    if (points.isEmpty() || diagonal(whole.extents) <= near(points))
        return whole;
    whole.extents = points;
    std::vector<Part> rest;
    collect(scene, segment, rest);
    for (bool hasGrown = true; hasGrown;) {
        const Box core = whole.extents;
        const auto isFar = [&core, far = near(core)](const Part &part) { return distance(core, part.extents) > far; };
        const auto belonging = std::partition(rest.begin(), rest.end(), isFar);
        hasGrown = belonging != rest.end();
        for (auto part = belonging; part != rest.end(); ++part)
            whole.extents.add(part->extents);
        rest.erase(belonging, rest.end());
    }
    for (const Part &part : rest)
        if (const double away = distance(whole.extents, part.extents); away > whole.away) {
            whole.away = away;
            whole.leftOut = part.item;
        }
    return whole;
}
