#pragma once

#include "surface/engine/tin.h"

#include <algorithm>
#include <limits>
#include <span>

/// A rectangle in plan; empty until something is added.
struct PlanBox {
    double west = std::numeric_limits<double>::infinity();
    double south = west;
    double east = -west;
    double north = -west;

    static PlanBox around(std::span<const PntXYZ> points);
    void add(const PntXYZ &point) { add({point.x, point.y, point.x, point.y}); }
    void add(const PlanBox &box)
    {
        *this = {
            std::min(west, box.west), std::min(south, box.south), std::max(east, box.east), std::max(north, box.north)};
    }
    bool meets(const PlanBox &box) const
    {
        return west <= box.east && box.west <= east && south <= box.north && box.south <= north;
    }
    double longerSide() const { return std::max(east - west, north - south); }
};

/// Sorts `numbers`, which are ascending indices of `points`, along a Hilbert curve, so that neighbours in the list lie
/// close together. Points at the same place follow each other in ascending order.
void sortAlongHilbertCurve(std::span<const PntXYZ> points, std::span<TinIndex> numbers);

/// A packed tree of rectangles that finds those meeting a given one. Each level is stored in one array.
class BoxIndex {
public:
    explicit BoxIndex(const std::vector<PlanBox> &boxes);
    /// Replaces `found` by the indices of the boxes that meet `box`, in the list given to the constructor.
    void find(const PlanBox &box, std::vector<TinIndex> &found) const;

private:
    void search(const PlanBox &box, std::size_t level, std::size_t group, std::vector<TinIndex> &found) const;

    std::vector<TinIndex> m_numbers;
    std::vector<std::vector<PlanBox>> m_levels; // the boxes themselves first
};
