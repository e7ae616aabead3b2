#include "drawing/runs.h"

#include "foundation/geometry/arcs.h"
#include "foundation/geometry/chords.h"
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
    const auto turn = arcTurn(start, centre, end, isLongWay);
    if (!turn)
        return {};
    const double azimuth = azm(centre, start) + turn->direction * turn->sweep / 2;
    PntXYZ middle = traversed(centre, azimuth, dist(centre, start));
    middle.z = (start.z + end.z) / 2;
    return middle;
}

std::vector<scene::Arc> arcsThrough(const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end)
{
    const auto whole = scene::Arc::through(scenePoint(start), scenePoint(middle), scenePoint(end));
    if (!whole || !isBent(start, middle, end))
        return {};
    const double fullTurn = std::copysign(2 * std::numbers::pi, whole->sweepRadians);
    const double atMiddle = std::atan2(middle.y - whole->centre.y, middle.x - whole->centre.x);
    const double sweep = std::fmod(atMiddle - whole->startRadians + fullTurn, fullTurn);
    const double z = isDefined(middle.z) ? middle.z : whole->at(sweep / whole->sweepRadians).z;
    return {{whole->centre, whole->radius, whole->startRadians, sweep, start.z, z},
        {whole->centre, whole->radius, atMiddle, whole->sweepRadians - sweep, z, end.z}};
}

/// Returns the radius on which the vertices between the ends must lie so that the chords enclose the area of the arc.
/// It is slightly larger than that of the arc.
static double radiusOfChords(const scene::Arc &arc, int chords)
{
    const double turn = std::abs(arc.sweepRadians), area = turn / std::sin(turn / chords);
    return arc.radius * area / (1 + std::sqrt(1 + (chords - 2) * area));
}

std::vector<PntXYZ> arcVerticesThrough(const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end)
{
    const std::vector<scene::Arc> halves = arcsThrough(start, middle, end);
    if (halves.empty())
        return {start, middle, end};
    std::vector<PntXYZ> vertices;
    for (const scene::Arc &half : halves) {
        const PntXYZ &from = vertices.empty() ? start : middle;
        vertices.push_back({from.x, from.y, half.startZ});
        const int chords = chordsOf(half.radius * std::abs(half.sweepRadians), half.sweepRadians);
        scene::Arc between = half;
        between.radius = radiusOfChords(half, chords);
        for (int i = 1; i < chords; ++i)
            vertices.push_back(surveyPoint(between.at(double(i) / chords)));
    }
    vertices.push_back(end);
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
