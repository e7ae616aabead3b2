#include "foundation/geometry/nearestpath.h"

#include <algorithm>
#include <numeric>

namespace {

/// The places that have not been visited, as a k-d tree: they are halved again and again across the wider side, so that
/// a search skips most of them. A half is a range of `m_order`, and the place in its middle divides it.
class RemainingPlaces {
public:
    explicit RemainingPlaces(std::span<const PntXYZ> places)
        : m_places(places.begin(), places.end()),
          m_order(places.size()),
          m_positions(places.size()),
          m_halves(places.size())
    {
        for (PntXYZ &place : m_places) // missing coordinates could not be sorted
            place = crds_xyDefined(place) ? place : PntXYZ{0, 0};
        std::iota(m_order.begin(), m_order.end(), std::size_t(0));
        divide(0, places.size());
        for (std::size_t i = 0; i < m_order.size(); ++i)
            m_positions[m_order[i]] = i;
    }

    void remove(std::size_t place)
    {
        const std::size_t position = m_positions[place];
        for (std::size_t first = 0, last = m_order.size();;) {
            const std::size_t middle = (first + last) / 2;
            --m_halves[middle].left;
            if (position == middle)
                break;
            (position < middle ? last : first) = position < middle ? middle : middle + 1;
        }
        m_halves[position].isTaken = true;
    }

    std::size_t nearestTo(std::size_t place) const
    {
        Nearest nearest;
        search(0, m_order.size(), m_places[place], nearest);
        return nearest.place;
    }

private:
    struct Half {
        bool isEastwards = false; // divided by easting, otherwise by northing
        bool isTaken = false; // the place in the middle has been visited
        std::size_t left = 0;
    };
    struct Nearest {
        double square = std::numeric_limits<double>::infinity();
        std::size_t place = 0;
    };

    void divide(std::size_t first, std::size_t last)
    {
        if (first == last)
            return;
        const auto range = std::span(m_order).subspan(first, last - first);
        const auto width = [&](auto coordinate) {
            const auto [low, high] = std::ranges::minmax(range, {}, coordinate);
            return coordinate(high) - coordinate(low);
        };
        const auto easting = [this](std::size_t i) { return m_places[i].x; };
        const auto northing = [this](std::size_t i) { return m_places[i].y; };
        const std::size_t middle = (first + last) / 2;
        Half &half = m_halves[middle];
        half = {.isEastwards = width(easting) > width(northing), .left = range.size()};
        const auto parting = range.begin() + std::ptrdiff_t(middle - first);
        half.isEastwards ? std::ranges::nth_element(range, parting, {}, easting)
                         : std::ranges::nth_element(range, parting, {}, northing);
        divide(first, middle);
        divide(middle + 1, last);
    }

    void search(std::size_t first, std::size_t last, const PntXYZ &from, Nearest &nearest) const
    {
        const std::size_t middle = (first + last) / 2;
        if (first == last || m_halves[middle].left == 0)
            return;
        const std::size_t place = m_order[middle];
        const double east = m_places[place].x - from.x, north = m_places[place].y - from.y;
        const double square = east * east + north * north;
        if (!m_halves[middle].isTaken && std::pair(square, place) < std::pair(nearest.square, nearest.place))
            nearest = {square, place};
        const double across = m_halves[middle].isEastwards ? east : north;
        const auto searchSide = [&](bool isBefore) {
            isBefore ? search(first, middle, from, nearest) : search(middle + 1, last, from, nearest);
        };
        searchSide(across > 0);
        if (across * across <= nearest.square)
            searchSide(across <= 0);
    }

    std::vector<PntXYZ> m_places;
    std::vector<std::size_t> m_order;
    std::vector<std::size_t> m_positions; // index of each place in `m_order`
    std::vector<Half> m_halves; // by the index of their middle
};

} // namespace

std::vector<std::size_t> nearestPath(std::span<const PntXYZ> places, std::size_t start)
{
    std::vector<std::size_t> path;
    RemainingPlaces left(places);
    for (std::size_t at = start; path.size() < places.size(); at = left.nearestTo(at)) {
        path.push_back(at);
        left.remove(at);
    }
    return path;
}
