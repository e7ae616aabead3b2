#include "kit/scene/segment.h"

#include <algorithm>

namespace scene {

/// Every second bit from each of two numbers: neighbours in the plan come to lie near each other in the list.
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

const Segment::Index *Segment::placeIndex() const
{
    if (items.size() < 4096)
        return nullptr;
    // Made anew only after the segment has grown by half, which keeps the cost of one addition the same at any size.
    if (index && items.size() - index->indexed <= std::max<std::size_t>(4096, index->indexed / 2)
        && index->grown.size() < 4096)
        return index.get();
    index = std::make_unique<Index>();
    Box all;
    std::vector<Box> places(items.size());
    for (std::size_t i = 0; i < items.size(); ++i)
        if (items[i].type != Type::Gone && items[i].type != Type::Include) {
            items[i].hasGrown = false;
            places[i] = extentsOf(*this, items[i]);
            all.add(places[i]);
        }
    const Point size = all.size();
    const double scaleX = size.x > 0 ? 65535 / size.x : 0, scaleY = size.y > 0 ? 65535 / size.y : 0;
    std::vector<std::uint64_t> sorted;
    sorted.reserve(items.size());
    for (std::size_t i = 0; i < items.size(); ++i)
        if (!places[i].isEmpty()) {
            const Point middle = places[i].middle() - all.low;
            sorted.push_back(
                std::uint64_t(interleaved(std::uint32_t(middle.x * scaleX), std::uint32_t(middle.y * scaleY))) << 32
                | i);
        }
    std::sort(sorted.begin(), sorted.end());
    index->order.reserve(sorted.size());
    for (std::size_t i = 0; i < sorted.size(); ++i) {
        const auto item = std::uint32_t(sorted[i]);
        if (i % group == 0)
            index->groups.emplace_back();
        if (i % (group * group) == 0)
            index->areas.emplace_back();
        index->groups.back().add(places[item]);
        index->areas.back().add(places[item]);
        index->order.push_back(item);
    }
    index->indexed = items.size();
    return index.get();
}

} // namespace scene
