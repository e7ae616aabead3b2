#include "kit/scene/segment.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace scene {

/// Mixes the bits of two numbers alternately, so that neighbours in the plan are near each other in the sorted list.
static std::uint32_t interleaved(std::uint32_t x, std::uint32_t y)
{
    const auto spread = [](std::uint32_t v) {
        v = (v | (v << 8)) & 0x00FF00FF;
        v = (v | (v << 4)) & 0x0F0F0F0F;
        v = (v | (v << 2)) & 0x33333333;
        return (v | (v << 1)) & 0x55555555;
    };
    return spread(x & 0xFFFF) | (spread(y & 0xFFFF) << 1);
}

/// Sorts by the upper halves of the numbers and keeps the order of equal ones. This is several times as fast as a sort
/// by comparison.
static void sortByUpperHalves(std::vector<std::uint64_t> &numbers)
{
    constexpr int bits = 11;
    std::vector<std::uint64_t> sorted(numbers.size());
    for (int shift = 32; shift < 64; shift += bits) {
        const auto digit = [shift](std::uint64_t number) { return std::size_t(number >> shift) % (1 << bits); };
        std::array<std::size_t, (1 << bits) + 1> places{};
        for (const std::uint64_t number : numbers)
            ++places[digit(number) + 1];
        std::partial_sum(places.begin(), places.end(), places.begin());
        for (const std::uint64_t number : numbers)
            sorted[places[digit(number)]++] = number;
        numbers.swap(sorted);
    }
}

const Segment::Index *Segment::placeIndex() const
{
    if (items.size() < 4096)
        return nullptr;
    // The index is only built again when the segment has grown by half, so that adding an item costs the same at any
    // size.
    if (index && items.size() - index->indexed <= std::max<std::size_t>(4096, index->indexed / 2)
        && index->grown.size() < 4096)
        return index.get();
    index = std::make_unique<Index>();
    Box all;
    struct Place {
        double x = 0, y = 0;
        std::uint32_t item = 0;
    };
    std::vector<Place> middles;
    middles.reserve(items.size());
    for (std::size_t i = 0; i < items.size(); ++i)
        if (items[i].type != Type::Gone && items[i].type != Type::Include) {
            items[i].hasGrown = false;
            const Box extents = extentsOf(*this, items[i]);
            all.add(extents);
            if (const Point middle = extents.middle(); !extents.isEmpty())
                middles.push_back({middle.x, middle.y, std::uint32_t(i)});
        }
    const Point size = all.size();
    const double scaleX = size.x > 0 ? 65535 / size.x : 0, scaleY = size.y > 0 ? 65535 / size.y : 0;
    std::vector<std::uint64_t> sorted;
    sorted.reserve(middles.size());
    for (const Place &middle : middles) {
        const auto x = std::uint32_t((middle.x - all.low.x) * scaleX),
                   y = std::uint32_t((middle.y - all.low.y) * scaleY);
        sorted.push_back(std::uint64_t(interleaved(x, y)) << 32 | middle.item);
    }
    sortByUpperHalves(sorted);
    index->order.reserve(sorted.size());
    for (std::size_t i = 0; i < sorted.size(); ++i) {
        const auto item = std::uint32_t(sorted[i]);
        if (i % group == 0)
            index->groups.emplace_back();
        index->groups.back().add(extentsOf(*this, items[item]));
        index->order.push_back(item);
    }
    for (std::size_t i = 0; i < index->groups.size(); ++i) {
        if (i % group == 0)
            index->areas.emplace_back();
        index->areas.back().add(index->groups[i]);
    }
    index->indexed = items.size();
    return index.get();
}

} // namespace scene
