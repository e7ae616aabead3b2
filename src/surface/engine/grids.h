#pragma once

#include "surface/engine/spatialorder.h"

#include <optional>

/// Elevations at the nodes of a regular grid, stored row by row from the south-west corner. Nodes outside the surface
/// have an undefined elevation.
struct ElevationGrid {
    double west = 0;
    double south = 0;
    double cellSizeX = 0;
    double cellSizeY = 0;
    TinIndex cellsX = 0;
    TinIndex cellsY = 0;
    std::vector<double> elevations = {};

    /// Returns a grid without elevations that starts at the south-west corner of `box` and covers it. Returns nullopt
    /// if it would have more than 4 million nodes, or if a cell size is not positive.
    static std::optional<ElevationGrid> covering(const PlanBox &box, double cellSizeX, double cellSizeY);
    PntXYZ node(std::size_t number) const;
    std::vector<PntXYZ> nodes() const;
    PlanBox box() const { return {west, south, west + cellsX * cellSizeX, south + cellsY * cellSizeY}; }
    /// Returns two triangles for each cell, without those that have a corner of undefined elevation.
    std::vector<TinFace> faces() const;
    /// Sets the elevations of all nodes. Returns false if cancelled.
    bool fill(const std::function<double(double x, double y)> &elevationAt, const KeepGoing &keepGoing = {});
};

/// Interpolates elevations by ordinary kriging, with a linear variogram and the nearest 16 points.
class Kriging {
public:
    /// Borrows `points`, which must be distinct in plan and outlive this object.
    explicit Kriging(std::span<const PntXYZ> points);
    double operator()(double x, double y) const;

private:
    std::vector<TinIndex> nearestTo(const PntXYZ &place) const;

    std::span<const PntXYZ> m_points;
    BoxIndex m_index;
    double m_firstReach;
};

/// The least-squares plane through points. Its elevation is undefined everywhere if the points lie in one line.
class TrendPlane {
public:
    explicit TrendPlane(std::span<const PntXYZ> points);
    double operator()(double x, double y) const;

private:
    PntXYZ m_centre{0, 0, 0};
    double m_slopeX = undefined;
    double m_slopeY = undefined;
};
