#pragma once

#include <QByteArray>

#include <optional>

namespace geodesy {

/// The units of a file's numbers, according to the .prj file beside it.
struct NumberUnits {
    double metres = 1; // length of the unit in plan
    double metresOfHeight = 1; // length of the unit of heights; that in plan unless the file states another one
    bool areDegrees = false; // the numbers are latitudes and longitudes
};

/// Returns nullopt if the text does not describe a coordinate system.
std::optional<NumberUnits> readProjectionFile(const QByteArray &text);

} // namespace geodesy
