#pragma once

#include "survey/stakeout/staketarget.h"

struct Path;

/// A station and an offset beside one segment of a line. With the points of the project that the segment runs through,
/// it is the whole design of a stake, wherever they lie by now.
struct LineStation {
    int kind = 0; ///< ConnectionKind of the segment: between the ends of an arc stands its middle point
    double begin = 0; ///< the first station of the whole line
    double before = 0; ///< grid length of the line up to the segment
    double station = 0;
    double offset = 0;
    std::vector<PntXYZ> drawn = {}; ///< the segment of a line that came with a drawing; its lengths are the drawing's

    /// Nothing where nobody could tell later how the line runs. `begin` is its first station.
    static std::optional<LineStation> on(
        const Path &path, double begin, double station, double offset, const LineLengths &lengths);
    /// Nothing for any other recipe.
    static std::optional<LineStation> read(const QString &recipe);
    QString recipe() const;
    /// Nothing where a point is missing, or the segment has no length. `scale` is that of the ground.
    std::shared_ptr<StakeTarget> target(const std::vector<Pnt> &points, double scale) const;
};

/// Those that the line runs through where the station lies on it.
QStringList pointsAtStation(const Path &path, double begin, double station, double scale);
