#include "survey/cogo/boundary/side.h"

#include "foundation/geometry/chords.h"
#include "foundation/geometry/longway.h"

#include <algorithm>

namespace {

constexpr double samePlace = 0.0001;

} // namespace

PntXYZ Side::pointAt(double station, double offset) const
{
    return calc.stacalc_xy(station, offset).value_or(PntXYZ());
}

PathVertex Side::centreBetween(const PntXYZ &from, const PntXYZ &to) const
{
    return {Pnt(centre().x, centre().y), isLongWay(from, centre(), to, direction()) ? LongArc : ShortArc};
}

std::optional<Side> sideAt(const Path &path, std::size_t start)
{
    const auto calc = path.geometry(start);
    if (!calc || !(calc->stacalc_getTotallen() > samePlace))
        return std::nullopt;
    return Side{start, start + path.segment(start).vertices.size() - 1, *calc};
}

std::vector<Side> sidesOf(const Path &path)
{
    std::vector<Side> sides;
    for (std::size_t start = 0; start + 1 < path.vertices.size();
         start += isArcKind(path.vertices[start + 1].kind) ? 2 : 1) {
        if (const auto side = sideAt(path, start))
            sides.push_back(*side);
    }
    return sides;
}

std::vector<PntXYZ> chordedLine(const Path &path)
{
    std::vector<PntXYZ> line;
    if (!path.vertices.empty())
        line.push_back(path.vertices.front().point);
    for (const Side &side : sidesOf(path)) {
        const int chords = side.isArc() ? chordsOf(side.length(), side.length() / side.radius()) : 1;
        for (int i = 1; i < chords; ++i)
            line.push_back(side.pointAt(side.length() * i / chords));
        line.push_back(path.vertices[side.last].point);
    }
    return line;
}

Path withoutHalfCircles(const Path &path)
{
    constexpr double nearlyHalf = 0.004; // tolerance in length along the arc
    Path safe = path;
    const std::vector<Side> sides = sidesOf(path);
    for (auto side = sides.rbegin(); side != sides.rend(); ++side) {
        const PathVertex &centre = path.vertices[side->first + 1];
        if (!side->isArc() || centre.kind == ArcThrough
            || std::abs(side->length() - std::numbers::pi * side->radius()) > nearlyHalf)
            continue;
        const auto at = safe.vertices.begin() + std::ptrdiff_t(side->first + 1);
        at->kind = ShortArc;
        safe.vertices.insert(at, {{centre.point, ShortArc}, {Pnt(side->pointAt(side->length() / 2)), Straight}});
    }
    return safe;
}
