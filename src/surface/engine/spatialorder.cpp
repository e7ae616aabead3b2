#include "surface/engine/spatialorder.h"

#include <numeric>

namespace {

constexpr int cellBits = 16;
constexpr int numberBits = 32;
constexpr std::size_t boxesInGroup = 8;

constexpr int bitsInStep = 4;
constexpr unsigned stepMask = (1u << bitsInStep) - 1;

/// Looks up a step along the Hilbert curve from its orientation (bit 0: mirrored at the diagonal, bit 1: rotated by 180
/// degrees) and four bits each of x and y. The result has eight bits of the distance along the curve and, above them,
/// the orientation within that cell.
constexpr auto hilbertSteps = [] {
    std::array<std::uint16_t, 4 << 2 * bitsInStep> steps{};
    for (unsigned entry = 0; entry < steps.size(); ++entry) {
        unsigned orientation = entry >> 2 * bitsInStep, distance = 0;
        for (int bit = bitsInStep - 1; bit >= 0; --bit) {
            unsigned x = ((entry >> (bitsInStep + bit)) ^ (orientation >> 1)) & 1,
                     y = ((entry >> bit) ^ (orientation >> 1)) & 1;
            if (orientation & 1)
                std::swap(x, y);
            distance = distance << 2 | ((3 * x) ^ y);
            if (y == 0)
                orientation ^= x ? 3 : 1;
        }
        steps[entry] = std::uint16_t(orientation << 2 * bitsInStep | distance);
    }
    return steps;
}();

std::uint64_t hilbertDistance(unsigned x, unsigned y)
{
    constexpr unsigned distanceMask = (1u << 2 * bitsInStep) - 1;
    unsigned step = 0, distance = 0;
    for (int shift = cellBits - bitsInStep; shift >= 0; shift -= bitsInStep) {
        step = hilbertSteps[(step & ~distanceMask) | (x >> shift & stepMask) << bitsInStep | (y >> shift & stepMask)];
        distance = distance << 2 * bitsInStep | (step & distanceMask);
    }
    return distance;
}

/// Sorts by the distance in the upper half of each key. Keys with equal distances must be in ascending order, and stay
/// so.
void sortByDistance(std::vector<std::uint64_t> &keys)
{
    constexpr int digitBits = 11;
    constexpr std::size_t digits = 1 << digitBits;
    if (keys.size() < digits) {
        std::ranges::sort(keys);
        return;
    }
    std::vector<std::uint64_t> sorted(keys.size());
    for (int shift = numberBits; shift < 2 * numberBits; shift += digitBits) {
        std::vector<std::size_t> places(digits);
        for (const std::uint64_t key : keys)
            ++places[(key >> shift) % digits];
        std::exclusive_scan(places.begin(), places.end(), places.begin(), std::size_t(0));
        for (const std::uint64_t key : keys)
            sorted[places[(key >> shift) % digits]++] = key;
        keys.swap(sorted);
    }
}

} // namespace

PlanBox PlanBox::around(std::span<const PntXYZ> points)
{
    PlanBox box;
    for (const PntXYZ &point : points)
        box.add(point);
    return box;
}

void sortAlongHilbertCurve(std::span<const PntXYZ> points, std::span<TinIndex> numbers)
{
    PlanBox box;
    for (const TinIndex number : numbers)
        box.add(points[number]);
    const double cellsPerUnit = ((1 << cellBits) - 1) / box.longerSide();
    if (!(isDefined(cellsPerUnit) && cellsPerUnit > 0))
        return;
    std::vector<std::uint64_t> keys;
    keys.reserve(numbers.size());
    for (const TinIndex number : numbers) {
        const auto x = unsigned((points[number].x - box.west) * cellsPerUnit);
        const auto y = unsigned((points[number].y - box.south) * cellsPerUnit);
        keys.push_back(hilbertDistance(x, y) << numberBits | number);
    }
    sortByDistance(keys);
    std::ranges::transform(keys, numbers.begin(), [](std::uint64_t key) { return TinIndex(key); });

    // A single point far away would leave all others in a few cells. The points of each cell are therefore sorted along
    // a curve of their own.
    for (std::size_t first = 0, end = 1; first < keys.size(); first = end++) {
        while (end < keys.size() && keys[end] >> numberBits == keys[first] >> numberBits)
            ++end;
        if (end - first > 1)
            sortAlongHilbertCurve(points, numbers.subspan(first, end - first));
    }
}

BoxIndex::BoxIndex(const std::vector<PlanBox> &boxes) : m_numbers(boxes.size()), m_levels(1)
{
    std::vector<PntXYZ> centres;
    centres.reserve(boxes.size());
    for (const PlanBox &box : boxes)
        centres.push_back({(box.west + box.east) / 2, (box.south + box.north) / 2});
    std::iota(m_numbers.begin(), m_numbers.end(), 0);
    sortAlongHilbertCurve(centres, m_numbers);
    for (const TinIndex number : m_numbers)
        m_levels.front().push_back(boxes[number]);
    while (m_levels.back().size() > boxesInGroup) {
        const std::vector<PlanBox> &below = m_levels.back();
        std::vector<PlanBox> groups((below.size() + boxesInGroup - 1) / boxesInGroup);
        for (std::size_t i = 0; i < below.size(); ++i)
            groups[i / boxesInGroup].add(below[i]);
        m_levels.push_back(std::move(groups));
    }
}

void BoxIndex::find(const PlanBox &box, std::vector<TinIndex> &found) const
{
    found.clear();
    search(box, m_levels.size() - 1, 0, found);
}

void BoxIndex::search(const PlanBox &box, std::size_t level, std::size_t group, std::vector<TinIndex> &found) const
{
    const std::vector<PlanBox> &boxes = m_levels[level];
    for (std::size_t i = group * boxesInGroup; i < std::min(boxes.size(), (group + 1) * boxesInGroup); ++i) {
        if (!boxes[i].meets(box))
            continue;
        if (level == 0)
            found.push_back(m_numbers[i]);
        else
            search(box, level - 1, i, found);
    }
}
