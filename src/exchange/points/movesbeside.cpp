#include "exchange/points/movesbeside.h"

#include "foundation/pointnames.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

namespace {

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

std::vector<MovesBeside::Move> MovesBeside::movesOf(std::span<const Pnt> added) const
{
    std::vector<Move> moves;
    for (const Pnt &point : added)
        moves.push_back(moveOf(point));
    for (std::size_t at = 0, corners = 0; at < added.size(); at += std::max<std::size_t>(corners, 1)) {
        corners = cornersOfHouse(added.subspan(at));
        const auto house = added.subspan(at, corners);
        const auto movesOfHouse = std::span(moves).subspan(at, corners);
        if (std::ranges::adjacent_find(movesOfHouse, std::not_equal_to()) == movesOfHouse.end()
            || !standsByItself(house))
            continue;
        PntXYZ middle{0, 0, 0};
        for (const Pnt &corner : house)
            middle = {middle.x + corner.x / double(corners), middle.y + corner.y / double(corners), 0};
        std::ranges::fill(movesOfHouse, moveOf(middle));
    }
    return moves;
}
