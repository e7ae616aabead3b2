#include "kit/scene/geometry3d.h"

#include <numbers>

namespace scene {

std::optional<Arc> Arc::through(const Point &start, const Point &middle, const Point &end)
{
    // Computes relative to the start, so that large coordinates do not cost digits.
    const double bx = middle.x - start.x, by = middle.y - start.y;
    const double cx = end.x - start.x, cy = end.y - start.y;
    const double doubleArea = bx * cy - by * cx;
    const double b2 = bx * bx + by * by, c2 = cx * cx + cy * cy;
    if (!(std::abs(doubleArea) > 1e-12 * (b2 + c2)))
        return std::nullopt;
    const double ux = (cy * b2 - by * c2) / (2 * doubleArea), uy = (bx * c2 - cx * b2) / (2 * doubleArea);
    if (!std::isfinite(ux) || !std::isfinite(uy))
        return std::nullopt;

    Arc arc;
    arc.centre = {start.x + ux, start.y + uy, 0};
    arc.radius = std::hypot(ux, uy);
    arc.startRadians = std::atan2(-uy, -ux);
    const double endRadians = std::atan2(cy - uy, cx - ux);
    constexpr double turn = 2 * std::numbers::pi;
    arc.sweepRadians = std::fmod(endRadians - arc.startRadians + 2 * turn, turn);
    if (doubleArea < 0) // the middle is to the left of the chord, so the arc is clockwise
        arc.sweepRadians -= turn;
    arc.startZ = start.z;
    arc.endZ = end.z;
    return arc;
}

Box Arc::extents() const
{
    Box box;
    box.add(at(0));
    box.add(at(1));
    const double from = std::min(startRadians, startRadians + sweepRadians);
    const double to = std::max(startRadians, startRadians + sweepRadians);
    constexpr double quarter = std::numbers::pi / 2;
    for (double k = std::ceil(from / quarter); k * quarter < to; ++k)
        box.add(Point{centre.x + radius * std::cos(k * quarter), centre.y + radius * std::sin(k * quarter), startZ});
    return box;
}

} // namespace scene
