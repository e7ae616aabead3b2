#pragma once

#include "surface/engine/spatialorder.h"

#include <optional>

/// Elevations at the nodes of a regular grid, row by row from the south-west; undefined where there is none.
struct ElevationGrid {
    double west = 0;
    double south = 0;
    double cellSizeX = 0;
    double cellSizeY = 0;
    TinIndex cellsX = 0;
    TinIndex cellsY = 0;
    std::vector<double> elevations = {};

    /// An empty grid that begins at the box's south-west corner and covers it; nullopt when it would be too fine.
    static std::optional<ElevationGrid> covering(const PlanBox &box, double cellSizeX, double cellSizeY);
    PntXYZ node(std::size_t number) const;
    std::vector<PntXYZ> nodes() const;
    PlanBox box() const { return {west, south, west + cellsX * cellSizeX, south + cellsY * cellSizeY}; }
    /// Two triangles of nodes for each cell, as far as their corners have elevations.
    std::vector<TinFace> faces() const;
    /// False when cancelled.
    bool fill(const std::function<double(double x, double y)> &elevationAt, const KeepGoing &keepGoing = {});
};

/// Ordinary kriging with a linear variogram on the nearest 16 points.
class Kriging {
public:
    /// The points are distinct in plan and outlive this object.
    explicit Kriging(std::span<const PntXYZ> points);
    double operator()(double x, double y) const;

private:
    std::vector<TinIndex> nearestTo(const PntXYZ &place) const;

    std::span<const PntXYZ> m_points;
    BoxIndex m_index;
    double m_firstReach;
};

/// The least-squares plane through points; undefined everywhere when they lie in one line.
class TrendPlane {
public:
    explicit TrendPlane(std::span<const PntXYZ> points);
    double operator()(double x, double y) const;

private:
    PntXYZ m_centre{0, 0, 0};
    double m_slopeX = undefined;
    double m_slopeY = undefined;
};
