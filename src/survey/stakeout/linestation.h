#pragma once

#include "survey/stakeout/staketarget.h"

struct Path;

/// A station and an offset beside one segment of a line through points of the project. With these points it is the
/// whole design of a stake, wherever they lie by now.
struct LineStation {
    int kind = 0; ///< ConnectionKind of the segment: between the ends of an arc stands its middle point
    double begin = 0; ///< the first station of the whole line
    double before = 0; ///< grid length of the line up to the segment
    double station = 0;
    double offset = 0;

    /// Nothing where the points of the project alone don't tell how the line runs. `begin` is its first station.
    static std::optional<LineStation> on(const Path &path, double begin, double station, double offset, double scale);
    /// Nothing for any other recipe.
    static std::optional<LineStation> read(const QString &recipe);
    QString recipe() const;
    /// Nothing where a point is missing, or the segment has no length.
    std::unique_ptr<StakeTarget> target(const std::vector<Pnt> &points, double scale) const;
};

/// Those that the line runs through where the station lies on it.
QStringList pointsAtStation(const Path &path, double begin, double station, double scale);
