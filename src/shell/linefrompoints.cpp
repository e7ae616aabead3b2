#include "shell/linefrompoints.h"

#include "coding/figures.h"
#include "foundation/geometry/intersections.h"

std::optional<Path> lineFromPoints(PointLineKind kind, const Pnt &start, const Pnt &end, const Pnt &third)
{
    const auto areApart = [](const Pnt &a, const Pnt &b) { return cogoCalc_samePnts(a, b) == 0; };
    if (!areApart(start, end))
        return std::nullopt;
    if (kind == PointLineKind::Straight)
        return Path{{{start}, {end}}};
    if (!areApart(start, third) || !areApart(end, third))
        return std::nullopt;
    if (kind == PointLineKind::ArcThrough) {
        const bool isBent = circleCentre(start, third, end).has_value();
        return isBent ? Path{{{start}, {third, ArcThrough}, {end}}} : Path{{{start}, {end}}};
    }
    const bool isLong = CFigures::TestArcTurn(start, third, end, kind == PointLineKind::ArcCounterClockwise);
    return Path{{{start}, {third, isLong ? LongArc : ShortArc}, {end}}};
}
