#include "drawing/runs.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/geometry/splinespan.h"
#include "kit/scene/geometry3d.h"

#include <numbers>

bool isBent(const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end)
{
    return std::abs(difazm(azm(start, middle), azm(middle, end))) > 0.001;
}

PntXYZ middleOfArc(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, bool isLongWay)
{
    const double radius = dist(centre, start);
    if (!(radius > 0))
        return {};
    const double from = azm(centre, start);
    double turn = difazm(from, azm(centre, end));
    if (isLongWay)
        turn += turn > 0 ? -360 : 360;
    PntXYZ middle = traversed(centre, from + turn / 2, radius);
    middle.z = (start.z + end.z) / 2;
    return middle;
}

std::vector<PntXYZ> arcVerticesThrough(const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end, int pieces)
{
    auto arc = scene::Arc::through({start.x, start.y}, {middle.x, middle.y}, {end.x, end.y});
    if (!arc || !isBent(start, middle, end))
        return {start, middle, end};
    const double fullTurn = std::copysign(2 * std::numbers::pi, arc->sweepRadians);
    const auto angleOf = [&](const PntXYZ &p) { return std::atan2(p.y - arc->centre.y, p.x - arc->centre.x); };
    std::vector<PntXYZ> vertices{start};
    for (const PntXYZ &to : {middle, end}) {
        const PntXYZ from = vertices.back();
        const double sweep = std::fmod(angleOf(to) - angleOf(from) + fullTurn, fullTurn);
        const scene::Arc half{arc->centre, arc->radius, angleOf(from), sweep, from.z, to.z};
        for (int i = 1; i < pieces; ++i) {
            const scene::Point p = half.at(double(i) / pieces);
            vertices.push_back({p.x, p.y, p.z});
        }
        vertices.push_back(to);
    }
    return vertices;
}

std::vector<PntXYZ> smoothVertices(std::span<const PntXYZ> run, const PntXYZ *before, const PntXYZ *after, int pieces)
{
    if (run.size() < 3)
        return {run.begin(), run.end()};
    std::vector<PntXYZ> vertices;
    vertices.reserve(run.size() * pieces + 1);
    for (std::size_t i = 0; i + 1 < run.size(); ++i) {
        const PntXYZ a = i > 0 ? run[i - 1] : before ? *before : mirrored(run[1], run[0]);
        const PntXYZ d = i + 2 < run.size() ? run[i + 2] : after ? *after : mirrored(run[i], run[i + 1]);
        vertices.push_back(run[i]);
        for (int piece = 1; piece < pieces; ++piece)
            vertices.push_back(onSpline(a, run[i], run[i + 1], d, double(piece) / pieces));
    }
    vertices.push_back(run.back());
    return vertices;
}
