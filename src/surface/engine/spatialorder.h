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

/// Sorts the numbers of points along a Hilbert curve, so that neighbours in the list are neighbours on the ground.
/// Points at one place follow each other, the lowest number first.
void sortAlongHilbertCurve(std::span<const PntXYZ> points, std::span<TinIndex> numbers);

/// Finds the boxes that meet a box: a tree packed into one array for each level.
class BoxIndex {
public:
    explicit BoxIndex(const std::vector<PlanBox> &boxes);
    /// Replaces `found` by the places that these boxes had in the list.
    void find(const PlanBox &box, std::vector<TinIndex> &found) const;

private:
    void search(const PlanBox &box, std::size_t level, std::size_t group, std::vector<TinIndex> &found) const;

    std::vector<TinIndex> m_numbers;
    std::vector<std::vector<PlanBox>> m_levels; // the boxes themselves first
};
