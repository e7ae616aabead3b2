#include "surface/engine/slopes.h"

#include "surface/engine/predicates.h"
#include "surface/engine/volumes.h"

#include <algorithm>
#include <numbers>

namespace {

struct Facet {
    explicit Facet(const std::array<PntXYZ, 3> &corners)
    {
        const auto &[a, b, c] = corners;
        area = orientation(a, b, c) / 2;
        gradient = {((b.z - a.z) * (c.y - a.y) - (c.z - a.z) * (b.y - a.y)) / (2 * area),
            ((c.z - a.z) * (b.x - a.x) - (b.z - a.z) * (c.x - a.x)) / (2 * area)};
    }
    double area;
    Gradient gradient;
};

} // namespace

double Gradient::degrees() const { return std::atan(steepness()) * 180 / std::numbers::pi; }

std::vector<Gradient> vertexGradients(const Tin &tin)
{
    std::vector<Gradient> gradients(tin.vertices.size(), {0, 0});
    std::vector<double> areas(tin.vertices.size());
    for (TinIndex t = 0; t < tin.triangleCount(); ++t) {
        if (tin.hidden[t])
            continue;
        const Facet facet(tin.triangle(t));
        for (const TinIndex vertex : tin.face(t)) {
            gradients[vertex].x += facet.area * facet.gradient.x;
            gradients[vertex].y += facet.area * facet.gradient.y;
            areas[vertex] += facet.area;
        }
    }
    for (std::size_t i = 0; i < gradients.size(); ++i)
        gradients[i] = areas[i] > 0 ? Gradient{gradients[i].x / areas[i], gradients[i].y / areas[i]} : Gradient{};
    return gradients;
}

TinStatistics statisticsOf(const Tin &tin)
{
    const VolumeResult result = volumesOf({.top = tin});
    const auto volumes = std::get_if<Volumes>(&result);
    if (!volumes)
        return {};
    TinStatistics statistics{.leastSlopeDegrees = 90,
        .planArea = volumes->area,
        .volumeBelowZero = volumes->negative,
        .volumeAboveZero = volumes->positive};
    for (TinIndex t = 0; t < tin.triangleCount(); ++t) {
        if (tin.hidden[t])
            continue;
        const Facet facet(tin.triangle(t));
        const double degrees = facet.gradient.degrees();
        statistics.leastSlopeDegrees = std::min(statistics.leastSlopeDegrees, degrees);
        statistics.greatestSlopeDegrees = std::max(statistics.greatestSlopeDegrees, degrees);
        statistics.slopeArea += facet.area * std::hypot(1.0, facet.gradient.steepness());
    }
    return statistics;
}
