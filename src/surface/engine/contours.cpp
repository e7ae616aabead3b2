#include "surface/engine/contours.h"

#include "surface/engine/predicates.h"

#include <algorithm>

namespace {

/// More segments would exhaust the memory. They can only result from a wrong interval or a wrong elevation.
constexpr std::size_t maxPieces = 10'000'000;
constexpr double maxLevel = 1e9;
/// Crossings closer than this are the same point. Around a vertex at the elevation of a contour they differ only by
/// rounding.
constexpr double sameCrossing = 1e-4;

/// Traces the contours of a TIN. Level n is the contour at n times the interval. A triangle holds one segment (called
/// piece) of each level that passes through it.
class ContourTracer {
public:
    ContourTracer(const Tin &tin, double interval) : m_tin(tin), m_interval(interval) { }

    /// Numbers the segments in all triangles. Returns false if there are too many, or if the number of a level is too
    /// large.
    bool countPieces()
    {
        m_levels.reserve(m_tin.vertices.size());
        for (const PntXYZ &vertex : m_tin.vertices) {
            const double level = std::floor(vertex.z / m_interval);
            if (!(std::abs(level) < maxLevel))
                return false;
            m_levels.push_back(int(level));
        }
        m_firstPieces.reserve(m_tin.triangleCount() + 1);
        std::size_t count = 0;
        for (TinIndex t = 0; t < m_tin.triangleCount() && count <= maxPieces; ++t) {
            m_firstPieces.push_back(TinIndex(count));
            if (!m_tin.hidden[t])
                count += std::size_t(lastLevel(t) - firstLevel(t) + 1);
        }
        if (count > maxPieces)
            return false;
        m_firstPieces.push_back(TinIndex(count));
        m_isTraced.resize(count);
        return true;
    }

    void traceFrom(TinIndex triangle, std::vector<ContourLine> &lines)
    {
        for (TinIndex piece = m_firstPieces[triangle]; piece < m_firstPieces[triangle + 1]; ++piece) {
            if (m_isTraced[piece])
                continue;
            const int level = firstLevel(triangle) + int(piece - m_firstPieces[triangle]);
            trace(triangle, level);
            if (m_points.size() > 1)
                lines.push_back({level * m_interval, m_points});
        }
    }

private:
    int levelAt(TinIndex edge) const { return m_levels[m_tin.corners[edge]]; }
    int firstLevel(TinIndex t) const { return std::min({levelAt(3 * t), levelAt(3 * t + 1), levelAt(3 * t + 2)}) + 1; }
    int lastLevel(TinIndex t) const { return std::max({levelAt(3 * t), levelAt(3 * t + 1), levelAt(3 * t + 2)}); }

    void trace(TinIndex triangle, int level)
    {
        TinIndex entry = 3 * triangle;
        while (!(levelAt(entry) >= level && levelAt(nextEdge(entry)) < level))
            ++entry;
        m_points.clear();
        addCrossing(entry, level);
        if (follow(entry, level)) {
            if (m_points.size() > 1)
                m_points.back() = m_points.front();
            return;
        }
        std::ranges::reverse(m_points);
        follow(m_tin.twins[entry], level);
        std::ranges::reverse(m_points);
    }

    /// Follows a contour from the edge `first` to the outline of the surface. Returns true if it comes back to `first`
    /// instead, because it is a ring.
    bool follow(TinIndex first, int level)
    {
        for (TinIndex entry = first; entry != noTinIndex && !m_tin.hidden[entry / 3];) {
            m_isTraced[m_firstPieces[entry / 3] + TinIndex(level - firstLevel(entry / 3))] = true;
            const bool isApexLikeStart = (levelAt(previousEdge(entry)) >= level) == (levelAt(entry) >= level);
            const TinIndex exit = isApexLikeStart ? nextEdge(entry) : previousEdge(entry);
            addCrossing(exit, level);
            entry = m_tin.twins[exit];
            if (entry == first)
                return true;
        }
        return false;
    }

    void addCrossing(TinIndex edge, int level)
    {
        // Interpolates from the upper end, so that both triangles at an edge get the same point.
        const PntXYZ *high = &m_tin.start(edge), *low = &m_tin.start(nextEdge(edge));
        if (high->z < low->z)
            std::swap(high, low);
        const double elevation = level * m_interval;
        PntXYZ point = pointBetween(*high, *low, std::clamp((high->z - elevation) / (high->z - low->z), 0.0, 1.0));
        point.z = elevation;
        if (m_points.empty() || planDistanceSquared(m_points.back(), point) > sameCrossing * sameCrossing)
            m_points.push_back(point);
    }

    const Tin &m_tin;
    double m_interval;
    std::vector<int> m_levels; // for each vertex, the highest level that is not above it
    std::vector<TinIndex> m_firstPieces;
    std::vector<std::uint8_t> m_isTraced;
    std::vector<PntXYZ> m_points;
};

} // namespace

std::variant<std::vector<ContourLine>, ContourProblem> contoursOf(
    const Tin &tin, double interval, const KeepGoing &keepGoing)
{
    ContourTracer tracer(tin, interval);
    if (!(interval > 0) || !tracer.countPieces())
        return ContourProblem::TooMany;
    std::vector<ContourLine> lines;
    for (TinIndex t = 0; t < tin.triangleCount(); ++t) {
        if (isCancelled(keepGoing, t, tin.triangleCount()))
            return ContourProblem::Cancelled;
        tracer.traceFrom(t, lines);
    }
    return lines;
}
