#include "survey/surfaces/filledhollow.h"

#include "foundation/geometry/segmentdistance.h"
#include "surface/engine/cutout.h"
#include "surface/engine/predicates.h"
#include "surface/engine/volumes.h"
#include "survey/surfaces/groundsheet.h"

#include <algorithm>
#include <map>

namespace {

using Triangles = std::vector<Corners>;

/// Of a convex piece the part that lies below what is so far above its corners, raised to that; with a side of -1 the
/// rest as it is.
void addPart(const std::vector<PntXYZ> &piece, const std::vector<double> &rises, int side, Triangles &triangles)
{
    std::vector<PntXYZ> part;
    const auto moved = [side](PntXYZ corner, double rise) {
        corner.z += side > 0 ? rise : 0;
        return corner;
    };
    for (std::size_t i = 0; i < piece.size(); ++i) {
        const std::size_t next = (i + 1) % piece.size();
        const PntXYZ from = moved(piece[i], rises[i]), to = moved(piece[next], rises[next]);
        if (side * rises[i] >= 0)
            part.push_back(from);
        if (haveOppositeSigns(rises[i], rises[next]))
            part.push_back(pointBetween(from, to, rises[i] / (rises[i] - rises[next])));
    }
    for (std::size_t i = 2; i < part.size(); ++i)
        if (orientation(part[0], part[i - 1], part[i]) > 0)
            triangles.push_back({part[0], part[i - 1], part[i]});
}

class Hollow {
public:
    Hollow(const Triangles &ground, const Tin &spots, double sameHeight, double farthest)
        : m_ground(ground),
          m_spots(spots),
          m_outline(outlineOf(spots)),
          m_sameHeight(sameHeight),
          m_farthest(farthest),
          m_isFilled(ground.size()),
          m_index(indexOf(ground))
    {
        for (std::size_t i = 0; i < ground.size(); ++i)
            for (const PntXYZ &corner : ground[i])
                m_around[{corner.x, corner.y}].push_back(i);
    }
    /// False where nothing holds it.
    bool fill()
    {
        for (const PntXYZ &spot : m_spots.vertices)
            for (const std::size_t i : trianglesAt(spot))
                if (spot.z - planeAt(m_ground[i], spot) > m_sameHeight)
                    reach({i});
        while (!m_reached.empty()) {
            const Corners triangle = m_ground[m_reached.back()];
            m_reached.pop_back();
            for (const PntXYZ &corner : triangle) {
                const PntXYZ level = levelAt(corner);
                if (level.z - corner.z <= m_sameHeight)
                    continue;
                if (planDistanceSquared(level, corner) > m_farthest * m_farthest)
                    return false;
                reach(m_around.at({corner.x, corner.y}));
            }
        }
        return true;
    }
    Triangles ground()
    {
        Triangles raised, laid;
        for (std::size_t i = 0; i < m_ground.size(); ++i) {
            if (!m_isFilled[i]) {
                raised.push_back(m_ground[i]);
                continue;
            }
            const std::vector<PntXYZ> piece(m_ground[i].begin(), m_ground[i].end());
            std::vector<double> rises;
            for (const PntXYZ &corner : piece) {
                const double rise = levelAt(corner).z - corner.z;
                rises.push_back(std::abs(rise) > m_sameHeight ? rise : 0);
            }
            for (const int side : {-1, 1})
                if (std::ranges::any_of(rises, [side](double rise) { return side * rise > 0; }) || side < 0)
                    addPart(piece, rises, side, raised);
        }
        for (const Corners &spots : shownTriangles(m_spots))
            for (const std::size_t i : trianglesIn(PlanBox::around(spots)))
                if (m_isFilled[i]) {
                    const std::vector<PntXYZ> piece = partWithin({spots.begin(), spots.end()}, m_ground[i]);
                    std::vector<PntXYZ> below = piece;
                    std::vector<double> rises;
                    for (PntXYZ &corner : below) {
                        const double z = planeAt(m_ground[i], corner);
                        rises.push_back(corner.z - z);
                        corner.z = z;
                    }
                    addPart(below, rises, 1, laid);
                }
        raised = outside(raised, laid);
        raised.insert(raised.end(), laid.begin(), laid.end());
        return raised;
    }

private:
    std::vector<std::size_t> trianglesIn(const PlanBox &box)
    {
        std::vector<TinIndex> found;
        m_index.find(box, found);
        return {found.begin(), found.end()};
    }
    std::vector<std::size_t> trianglesAt(const PntXYZ &place)
    {
        std::vector<std::size_t> triangles = trianglesIn(PlanBox::around({&place, 1}));
        std::erase_if(triangles, [&](std::size_t i) { return partWithin({place}, m_ground[i]).empty(); });
        return triangles;
    }
    void reach(const std::vector<std::size_t> &triangles)
    {
        for (const std::size_t i : triangles)
            if (!m_isFilled[i]) {
                m_isFilled[i] = true;
                m_reached.push_back(i);
            }
    }
    /// Where the spots tell it: there, or nearest beside them.
    PntXYZ levelAt(const PntXYZ &place)
    {
        if (const double z = m_walker.elevationAt(m_spots, place.x, place.y); isDefined(z))
            return {place.x, place.y, z};
        PntXYZ nearest;
        double least = std::numeric_limits<double>::infinity();
        for (const TinIndex edge : m_outline) {
            const PntXYZ &from = m_spots.start(edge), &to = m_spots.start(nextEdge(edge));
            const PntXYZ on = nearestOnSegment(place, from, to);
            if (const double away = planDistanceSquared(place, on); away < least) {
                least = away;
                nearest
                    = pointBetween(from, to, std::sqrt(planDistanceSquared(from, on) / planDistanceSquared(from, to)));
            }
        }
        return nearest;
    }

    const Triangles &m_ground;
    const Tin &m_spots;
    std::vector<TinIndex> m_outline;
    double m_sameHeight, m_farthest;
    std::vector<bool> m_isFilled;
    std::vector<std::size_t> m_reached; // of these
    std::map<std::pair<double, double>, std::vector<std::size_t>> m_around; // each corner
    BoxIndex m_index;
    TinWalker m_walker;
};

} // namespace

std::optional<Triangles> filledHollow(const Triangles &ground, const Tin &spots, double sameHeight, double farthest)
{
    Hollow hollow(ground, spots, sameHeight, farthest);
    return hollow.fill() ? std::optional(hollow.ground()) : std::nullopt;
}
