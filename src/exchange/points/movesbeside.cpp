#include "exchange/points/movesbeside.h"

#include "foundation/geometry/segmentdistance.h"
#include "foundation/pointnames.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <ranges>

namespace {

constexpr double offLine = 0.05; // metres

bool isRightAngle(const PntXYZ &before, const PntXYZ &corner, const PntXYZ &after)
{
    constexpr double most = 0.1; // of the cosine
    const double east = before.x - corner.x, north = before.y - corner.y;
    const double nextEast = after.x - corner.x, nextNorth = after.y - corner.y;
    return std::abs(east * nextEast + north * nextNorth)
        < most * std::hypot(east, north) * std::hypot(nextEast, nextNorth);
}

/// The number of points at the beginning that go round a house, corner by corner; 0 where they don't.
std::size_t cornersOfHouse(std::span<const Pnt> points)
{
    constexpr std::size_t most = 12;
    for (std::size_t count = 3; count <= std::min(most, points.size()); ++count) {
        const Pnt &last = points[count - 1], &before = points[count - 2];
        if (!isRightAngle(points[count - 3], before, last))
            return 0;
        if (count > 3 && isRightAngle(before, last, points[0]) && isRightAngle(last, points[0], points[1]))
            return count;
    }
    return 0;
}

/// Footings or corners in any order: each has others in line with it along the house and across.
bool isHouse(std::span<const Pnt> points, double tolerance)
{
    constexpr std::size_t fewest = 4, most = 100;
    if (points.size() < fewest || points.size() > most)
        return false;
    return std::ranges::any_of(points, [&](const Pnt &other) {
        const double length = dist(points[0], other);
        return length > tolerance && std::ranges::all_of(points, [&](const Pnt &point) {
            bool isAlong = false, isAcross = false;
            for (const Pnt &each : points) {
                const double east = (each.x - point.x) / length, north = (each.y - point.y) / length;
                const double along = std::abs(east * (other.x - points[0].x) + north * (other.y - points[0].y));
                const double across = std::abs(east * (other.y - points[0].y) - north * (other.x - points[0].x));
                isAlong = isAlong || (across < tolerance && along > tolerance);
                isAcross = isAcross || (along < tolerance && across > tolerance);
            }
            return isAlong && isAcross;
        });
    });
}

/// The number of points at the beginning that are a house, when those after them are another one; else all.
std::size_t pointsOfFirstHouse(std::span<const Pnt> points, double tolerance)
{
    const auto isStep = [&](const Pnt &from, const Pnt &to, const PntXYZ &step) {
        return std::hypot(to.x - from.x - step.x, to.y - from.y - step.y) < tolerance;
    };
    for (std::size_t count = 1; count < points.size(); ++count) {
        const auto first = points.first(count), others = points.subspan(count);
        if (!isHouse(first, tolerance) || !isHouse(others, tolerance))
            continue;
        const Pnt &next = others.front();
        const Pnt &last = *std::ranges::min_element(first, {}, [&](const Pnt &each) { return dist(each, next); });
        const PntXYZ step{next.x - last.x, next.y - last.y, 0};
        const bool isNextLine = std::ranges::any_of(first, [&](const Pnt &each) { return isStep(each, last, step); });
        if (!isNextLine)
            return count;
    }
    return points.size();
}

/// Also about on its edge: they are seen from there in all directions of at least half a circle.
template <typename Places> bool isWithin(const PntXYZ &place, const Places &outline)
{
    constexpr double widest = std::numbers::pi * 19 / 18, circle = 2 * std::numbers::pi;
    std::vector<double> directions;
    for (const PntXYZ &corner : outline)
        directions.push_back(std::atan2(corner.y - place.y, corner.x - place.x));
    std::ranges::sort(directions);
    directions.push_back(directions.front() + circle);
    return std::ranges::adjacent_find(directions, [](double one, double next) { return next - one > widest; })
        == directions.end();
}

} // namespace

void MovesBeside::add(const Pnt &known, Move move)
{
    auto &[count, first] = m_counts[move ? move->text() : QString()];
    if (count++ == 0)
        first = move;
    m_close.add(known, {known, known.name, first});
    m_around.add(known, {known, known.name, first});
    m_series.insert(seriesOf(known.name));
}

MovesBeside::Move MovesBeside::moveOf(const PntXYZ &place) const
{
    std::optional<Known> nearest = m_close.nearest(place);
    if (!nearest)
        nearest = m_around.nearest(place);
    if (nearest)
        return nearest->move;
    const auto most = std::ranges::max_element(m_counts, {}, [](const auto &each) { return each.second.first; });
    return most == m_counts.end() ? nullptr : most->second.second;
}

/// It has nothing in it, and no corner within or beside what is there.
bool MovesBeside::standsByItself(std::span<const Pnt> house) const
{
    return std::ranges::none_of(house, [&](const Pnt &corner) {
        bool isTogether = false;
        std::map<std::pair<QString, Move>, std::vector<PntXYZ>> outlines;
        m_around.eachNear(corner, [&](const Known &known, double away) {
            isTogether = isTogether || away < m_metre || isWithin(known.place, house);
            outlines[{seriesOf(known.name), known.move}].push_back(known.place);
        });
        return isTogether
            || std::ranges::any_of(outlines, [&](const auto &each) { return isWithin(corner, each.second); });
    });
}

/// A post near a wall, or the next one in a row: as far from the last as that from the one before.
bool MovesBeside::belongsToOthers(const Pnt &point) const
{
    constexpr double besideWall = 2.5; // metres
    const std::optional<Known> last = m_around.nearest(point);
    if (!last)
        return false;
    bool isBeside = false;
    const PntXYZ before{2 * last->place.x - point.x, 2 * last->place.y - point.y, 0};
    m_around.eachNear(point, [&](const Known &known, double) {
        isBeside = isBeside
            || (known.move == last->move && seriesOf(known.name) == seriesOf(last->name)
                && (distanceToSegment(point, last->place, known.place) < besideWall * m_metre
                    || dist(known.place, before) < offLine * m_metre));
    });
    return isBeside || dist(point, last->place) < besideWall * m_metre;
}

void MovesBeside::keepWhole(std::span<const Pnt> house, std::span<Move> moves) const
{
    if (std::ranges::adjacent_find(moves, std::not_equal_to()) == moves.end() || !standsByItself(house))
        return;
    PntXYZ middle{0, 0, 0};
    for (const Pnt &corner : house)
        middle = {middle.x + corner.x / double(house.size()), middle.y + corner.y / double(house.size()), 0};
    std::ranges::fill(moves, moveOf(middle));
}

/// Those that aren't numbered round the house, but line by line.
void MovesBeside::keepHousesWhole(std::span<const Pnt> series, std::span<Move> moves) const
{
    for (std::size_t at = 0, count = 0; at < series.size(); at += count) {
        count = pointsOfFirstHouse(series.subspan(at), offLine * m_metre);
        const auto house = series.subspan(at, count);
        if (isHouse(house, offLine * m_metre)
            && std::ranges::none_of(house, [this](const Pnt &point) { return belongsToOthers(point); }))
            keepWhole(house, moves.subspan(at, count));
    }
}

std::vector<MovesBeside::Move> MovesBeside::movesOf(std::span<const Pnt> added) const
{
    std::vector<Move> moves;
    for (const Pnt &point : added)
        moves.push_back(moveOf(point));
    std::map<QString, std::vector<std::size_t>> others;
    for (std::size_t at = 0, corners = 0; at < added.size(); at += std::max<std::size_t>(corners, 1)) {
        corners = cornersOfHouse(added.subspan(at));
        keepWhole(added.subspan(at, corners), std::span(moves).subspan(at, corners));
        if (const QString series = seriesOf(added[at].name); corners == 0 && !m_series.contains(series))
            others[series].push_back(at);
    }
    for (std::vector<std::size_t> &places : others | std::views::values) {
        const auto moveAt = [&](std::size_t at) { return moves[at]; };
        if (std::ranges::adjacent_find(places, std::not_equal_to(), moveAt) == places.end())
            continue;
        std::ranges::stable_sort(places, [&](std::size_t one, std::size_t next) {
            return CPntNames().CompareNames(added[one].name, added[next].name) < 0;
        });
        std::vector<Pnt> series;
        std::vector<Move> movesOfSeries;
        for (const std::size_t at : places) {
            series.push_back(added[at]);
            movesOfSeries.push_back(moves[at]);
        }
        keepHousesWhole(series, movesOfSeries);
        for (std::size_t i = 0; i < places.size(); ++i)
            moves[places[i]] = movesOfSeries[i];
    }
    return moves;
}
