#include "surface/engine/linesapart.h"

#include "foundation/geometry/segmentdistance.h"
#include "surface/engine/predicates.h"
#include "surface/engine/spatialorder.h"

#include <map>
#include <optional>
#include <set>

namespace {

constexpr double reach = 0.06, lowestWall = 0.05, gap = 0.001;

class WallLines {
public:
    WallLines(const TinInput &input, const Triangulation &surface)
        : m_surface(surface),
          m_points(input.points.begin(), input.points.end()),
          m_pieces(piecesOf(input)),
          m_index(boxesOf(m_points, m_pieces))
    {
    }

    /// Returns whether some points have moved.
    bool part()
    {
        for (auto [line, other] : crossingLines()) {
            auto course = courseBeside(line, other);
            if (!course) { // one may be longer
                std::swap(line, other);
                course = courseBeside(line, other);
            }
            if (!course || course->side == 0 || course->direction == 0)
                continue;
            const bool isSameWay = course->direction > 0;
            const int highGround = sideOfHighGround(other, line) + (isSameWay ? 1 : -1) * sideOfHighGround(line, other);
            const double side = highGround == 0 ? course->side : highGround * course->rise;
            keepBeside(line, other, side > 0 ? 1 : -1);
            keepBeside(other, line, (side > 0) == isSameWay ? -1 : 1);
        }
        return !m_moved.empty();
    }
    /// Also what else was measured at the places of those that moved.
    std::vector<PntXYZ> points(std::span<const PntXYZ> given) const
    {
        std::map<std::array<double, 3>, TinIndex> moved;
        for (const TinIndex point : m_moved)
            moved.emplace(placeOf(given[point]), point);
        std::vector<PntXYZ> points(given.begin(), given.end());
        for (PntXYZ &point : points)
            if (const auto found = moved.find(placeOf(point)); found != moved.end())
                point = m_points[found->second];
        return points;
    }

private:
    struct Piece {
        std::size_t line;
        TinIndex from, to; // the first of the points at one place
    };
    /// Where a place lies beside a line.
    struct Beside {
        double left; // negative on its right
        PntXYZ along; // a step of length 1
        double elevation;
    };

    /// How most of a line runs beside another one.
    struct Course {
        double side = 0; // positive on its left
        double direction = 0; // positive the same way
        double rise = 0; // positive above it
    };

    static std::array<double, 3> placeOf(const PntXYZ &point) { return {point.x, point.y, point.z}; }
    /// Sides that were measured one after the other, each from the end of the last, are one line.
    static std::vector<Piece> piecesOf(const TinInput &input)
    {
        constexpr double largest = 1e12;
        std::map<std::array<double, 3>, TinIndex> places;
        std::vector<Piece> pieces;
        std::size_t number = 0;
        for (std::size_t line = 0; line < input.breakLineStarts.size(); ++line) {
            const std::size_t end = line + 1 < input.breakLineStarts.size() ? input.breakLineStarts[line + 1]
                                                                            : input.breakVertices.size();
            TinIndex last = noTinIndex;
            for (std::size_t i = input.breakLineStarts[line]; i < end; ++i) {
                const PntXYZ &point = input.points[input.breakVertices[i]];
                const bool isUsable = std::abs(point.x) < largest && std::abs(point.y) < largest
                    && std::abs(point.z) < largest && !(point.z < input.minimumElevation);
                const TinIndex next
                    = isUsable ? places.emplace(placeOf(point), input.breakVertices[i]).first->second : noTinIndex;
                if (last == noTinIndex && !pieces.empty() && pieces.back().to != next)
                    ++number;
                if (last != noTinIndex && next != noTinIndex && !isSamePlace(input.points[last], point))
                    pieces.push_back({number, last, next});
                last = next;
            }
        }
        return pieces;
    }
    static std::vector<PlanBox> boxesOf(const std::vector<PntXYZ> &points, const std::vector<Piece> &pieces)
    {
        std::vector<PlanBox> boxes;
        for (const Piece &piece : pieces)
            boxes.push_back(PlanBox::around(std::array{points[piece.from], points[piece.to]}));
        return boxes;
    }
    static PntXYZ stepAlong(const PntXYZ &from, const PntXYZ &to)
    {
        const double length = std::sqrt(planDistanceSquared(from, to));
        return {(to.x - from.x) / length, (to.y - from.y) / length, 0};
    }
    /// As two lines along one wall are, even where their points are close together.
    static bool areParallel(const PntXYZ &step, const PntXYZ &other)
    {
        return std::abs(step.x * other.y - step.y * other.x) < 0.2;
    }

    /// Lines at different heights that cross as those along one wall do: at right angles only at its corners.
    std::set<std::pair<std::size_t, std::size_t>> crossingLines() const
    {
        std::set<std::pair<std::size_t, std::size_t>> lines;
        std::vector<TinIndex> near;
        for (TinIndex i = 0; i < m_pieces.size(); ++i) {
            const PntXYZ &from = m_points[m_pieces[i].from], &to = m_points[m_pieces[i].to];
            m_index.find(PlanBox::around(std::array{from, to}), near);
            for (const TinIndex other : near) {
                if (other <= i || m_pieces[other].line == m_pieces[i].line)
                    continue;
                const PntXYZ &start = m_points[m_pieces[other].from], &end = m_points[m_pieces[other].to];
                const double right = orientation(from, to, start), left = orientation(from, to, end),
                             first = orientation(start, end, from), last = orientation(start, end, to);
                if (!haveOppositeSigns(right, left) || !haveOppositeSigns(first, last))
                    continue;
                const PntXYZ crossing = pointBetween(from, to, first / (first - last));
                const auto isAtEnd = [&crossing](const PntXYZ &one, const PntXYZ &next) {
                    return std::min(planDistanceSquared(crossing, one), planDistanceSquared(crossing, next))
                        < reach * reach;
                };
                if (std::abs(crossing.z - pointBetween(start, end, right / (right - left)).z) >= lowestWall
                    && (areParallel(stepAlong(from, to), stepAlong(start, end))
                        || (isAtEnd(from, to) && isAtEnd(start, end))))
                    lines.insert({m_pieces[i].line, m_pieces[other].line});
            }
        }
        return lines;
    }

    /// Nothing where the line is farther away.
    std::optional<Beside> besideLine(const PntXYZ &place, std::size_t line)
    {
        constexpr double around = 2 * reach; // pieces may have moved
        constexpr double rounding = 1e-6;
        m_index.find({place.x - around, place.y - around, place.x + around, place.y + around}, m_near);
        std::optional<Beside> nearest;
        double least = reach;
        for (const TinIndex number : m_near) {
            const PntXYZ &from = m_points[m_pieces[number].from], &to = m_points[m_pieces[number].to];
            if (m_pieces[number].line != line || isSamePlace(from, to))
                continue;
            const double away = distanceToSegment(place, from, to), length = std::sqrt(planDistanceSquared(from, to)),
                         left = orientation(from, to, place) / length;
            // At a corner both pieces are equally near, and the place lies on that side of the line which the one tells
            // that it is farther beside.
            if (away > least + rounding
                || (nearest && away > least - rounding && std::abs(left) <= std::abs(nearest->left)))
                continue;
            least = std::min(least, away);
            const PntXYZ beside = nearestOnSegment(place, from, to);
            nearest = Beside{left, stepAlong(from, to),
                pointBetween(from, to, std::sqrt(planDistanceSquared(from, beside)) / length).z};
        }
        return nearest;
    }

    /// A single place that is far off counts no more than others. Nothing for a line that mostly runs elsewhere, such
    /// as the rim of the next piece of a trench.
    std::optional<Course> courseBeside(std::size_t line, std::size_t other)
    {
        constexpr double most = 0.01;
        double whole = 0, along = 0;
        Course course;
        for (const Piece &piece : piecesOf(line)) {
            const PntXYZ &from = m_points[piece.from], &to = m_points[piece.to], middle = pointBetween(from, to, 0.5);
            const double length = std::sqrt(planDistanceSquared(from, to));
            whole += length;
            const auto beside = besideLine(middle, other);
            if (!beside || std::abs(middle.z - beside->elevation) < lowestWall
                || !areParallel(stepAlong(from, to), beside->along))
                continue;
            along += length;
            course.side += length * std::clamp(beside->left, -most, most);
            course.rise += length * (middle.z - beside->elevation);
            course.direction += (to.x - from.x) * beside->along.x + (to.y - from.y) * beside->along.y;
        }
        return 2 * along >= whole ? std::optional(course) : std::nullopt;
    }

    /// On which side of a line its neighbours away from the wall are as high as the wall's crown, and on the other as
    /// low as its foot: 1 for the left, -1 for the right, 0 where they don't tell.
    int sideOfHighGround(std::size_t line, std::size_t other)
    {
        if (m_lists.ends.empty())
            m_lists = neighbourLists(m_surface.tin);
        int left = 0, count = 0;
        for (const Piece &piece : piecesOf(line)) {
            const TinIndex vertex = m_surface.vertexOfPoint[piece.from];
            const PntXYZ &place = m_surface.tin.vertices[vertex];
            const auto opposite = besideLine(place, other);
            if (!opposite || std::abs(opposite->elevation - place.z) < lowestWall)
                continue;
            for (TinIndex i = vertex == 0 ? 0 : m_lists.ends[vertex - 1]; i < m_lists.ends[vertex]; ++i) {
                const PntXYZ &ground = m_surface.tin.vertices[m_lists.neighbours[i]];
                if (besideLine(ground, line) || besideLine(ground, other))
                    continue;
                const auto towards = besideLine(
                    pointBetween(place, ground, reach / 2 / std::sqrt(planDistanceSquared(place, ground))), line);
                if (!towards)
                    continue;
                const bool isHigh = 2 * ground.z > place.z + opposite->elevation;
                left += isHigh == (towards->left > 0) ? 1 : -1;
                ++count;
            }
        }
        return 2 * std::abs(left) <= count ? 0 : left > 0 ? 1 : -1;
    }

    void keepBeside(std::size_t line, std::size_t other, int side)
    {
        constexpr int sidesOfCorner = 2;
        for (const Piece &piece : piecesOf(line)) {
            const PntXYZ along = stepAlong(m_points[piece.from], m_points[piece.to]);
            for (const TinIndex end : {piece.from, piece.to})
                for (int i = 0; i < sidesOfCorner; ++i) {
                    PntXYZ &place = m_points[end];
                    const auto beside = besideLine(place, other);
                    if (!beside || side * beside->left >= 0 || std::abs(place.z - beside->elevation) < lowestWall
                        || !areParallel(along, beside->along))
                        break;
                    const double way = side * gap - beside->left;
                    place.x -= way * beside->along.y;
                    place.y += way * beside->along.x;
                    m_moved.insert(end);
                }
        }
    }

    std::ranges::subrange<std::vector<Piece>::const_iterator> piecesOf(std::size_t line) const
    {
        return std::ranges::equal_range(m_pieces, line, {}, &Piece::line);
    }

    const Triangulation &m_surface;
    NeighbourLists m_lists;
    std::vector<PntXYZ> m_points;
    std::vector<Piece> m_pieces;
    BoxIndex m_index;
    std::vector<TinIndex> m_near;
    std::set<TinIndex> m_moved;
};

} // namespace

std::vector<PntXYZ> withLinesApart(const TinInput &input, const Triangulation &surface)
{
    WallLines lines(input, surface);
    return lines.part() ? lines.points(input.points) : std::vector<PntXYZ>();
}
