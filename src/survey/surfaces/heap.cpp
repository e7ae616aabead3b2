#include "survey/surfaces/heap.h"

#include "datamodel/samecode.h"
#include "surface/engine/predicates.h"
#include "surface/records/surfacerecord.h"

#include <QHash>
#include <QSet>

namespace {

/// The surface through the foot and what stands on it.
class Cover {
public:
    Cover(const std::vector<PntXYZ> &foot, const std::vector<PntXYZ> &points)
    {
        Ground ground = groundBelow(foot);
        for (const PntXYZ &point : points)
            ground.points.emplace_back(long(ground.points.size()), point);
        m_surface = std::move(ground).toSurface({});
        nv_tin_build(m_surface, {});
    }
    double over(const PntXYZ &place)
    {
        const double height = m_surface.tin() ? m_walker.elevationAt(*m_surface.tin(), place.x, place.y) : undefined;
        return isDefined(height) ? height : 0;
    }

private:
    nv_surface m_surface;
    TinWalker m_walker;
};

/// The points as high as they stand above the ground, or as deep as they lie in a pit; the foot is at 0.
std::vector<PntXYZ> heightsOver(const std::vector<PntXYZ> &foot, const std::vector<Pnt> &points)
{
    Cover ground(foot, {});
    std::vector<PntXYZ> heights;
    for (const Pnt &point : points)
        heights.push_back({point.x, point.y, point.z - ground.over(point)});
    const auto steepest = std::ranges::max_element(heights, {}, [](const PntXYZ &point) { return std::abs(point.z); });
    if (steepest != heights.end() && steepest->z < 0)
        for (PntXYZ &point : heights)
            point.z = -point.z;
    return heights;
}

} // namespace

Ground groundBelow(std::vector<PntXYZ> foot)
{
    foot.push_back(foot.front());
    return {.lines = {{0, std::move(foot)}}};
}

std::vector<Pnt> pointsBelowHeap(const std::vector<PntXYZ> &foot, const std::vector<Pnt> &points)
{
    constexpr double part = 0.25; // of the height of the heap over a point: those on a slope stand higher
    constexpr double notable = 0.1; // of the heap's greatest height, and what may be ignored is a tenth of that
    std::vector<PntXYZ> level = foot;
    for (PntXYZ &corner : level)
        corner.z = 0;
    const std::vector<PntXYZ> heights = heightsOver(foot, points);
    double top = 0;
    for (const PntXYZ &point : heights)
        top = std::max(top, point.z);

    // From the top down, so that each is judged by what stands higher.
    std::vector<bool> areBelow(points.size());
    double deepest = 0;
    for (double step = top * part; step > top * notable / 10; step *= part) {
        std::vector<PntXYZ> higher;
        for (std::size_t i = 0; i < points.size(); ++i)
            if (!areBelow[i] && heights[i].z >= step)
                higher.push_back(heights[i]);
        Cover heap(level, higher);
        for (std::size_t i = 0; i < points.size(); ++i) {
            const double over = heights[i].z < step ? heap.over(heights[i]) : 0;
            if (over > top * notable / 10 && heights[i].z < over * part) {
                areBelow[i] = true;
                deepest = std::max(deepest, over);
            }
        }
    }
    if (deepest < top * notable)
        return {};

    // A code with a point high up is the heap's own: its low points lie at the foot, or between two tops.
    QHash<QString, double> highest;
    for (std::size_t i = 0; i < points.size(); ++i) {
        double &height = highest[codeKey(points[i].code)];
        height = std::max(height, heights[i].z);
    }
    QSet<QString> codesOfGround;
    for (std::size_t i = 0; i < points.size(); ++i)
        if (const QString code = codeKey(points[i].code); areBelow[i] && highest[code] < top * part)
            codesOfGround << code;
    std::vector<Pnt> below;
    for (std::size_t i = 0; i < points.size(); ++i)
        if (codesOfGround.isEmpty() ? areBelow[i] : codesOfGround.contains(codeKey(points[i].code)))
            below.push_back(points[i]);
    return below;
}
