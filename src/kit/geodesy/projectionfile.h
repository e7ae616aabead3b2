#pragma once

#include "kit/geodesy/coordinatesystem.h"

#include <QByteArray>

#include <optional>

namespace geodesy {

/// What a .prj file says about the numbers of the file beside it.
struct NumberUnits {
    double metres = 1; // one unit of east and north
    double metresOfHeight = 1; // one unit of height; that of east and north, unless the file has an own one
    bool areDegrees = false; // latitudes and longitudes
};

/// Nothing when the text describes no coordinate system.
std::optional<NumberUnits> readProjectionFile(const QByteArray &text);

/// What the numbers of a file mean, that names its coordinate system, beside those of the register's.
struct OtherSystem {
    QString name;
    double metresAway = 0; // from its true place lies what is taken as it stands
};
/// `stated` is what a .prj file says, or "EPSG:" and a number. Numbers that lie at `place` in the system of that code
/// are compared there. Nothing where one of the two is no grid, or PROJ knows no way between them.
std::optional<OtherSystem> compareSystems(const QByteArray &stated, int epsg, GridPoint place);

} // namespace geodesy
