#pragma once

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

} // namespace geodesy
