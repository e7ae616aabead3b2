#pragma once

#include <cstddef>
#include <vector>

/// From one edge of a road's section to the next one outwards.
struct SectionStrip {
    double width = 0;
    double rise = 0;

    bool operator==(const SectionStrip &) const = default;
};

/// The same edge in a section that was revised since: where lane and shoulder met, they meet again, though the lane has
/// become wider, was parted, or got a ditch beside it. Of one that is gone, the next one outwards. Both sides are
/// listed from the centre, an edge has the place of the strip inside it, and neither list is empty.
std::size_t sameEdge(const std::vector<SectionStrip> &before, std::size_t edge, const std::vector<SectionStrip> &now);
