#pragma once

#include <QStringView>
#include <optional>

// Each function reads one typed value, without points or arithmetic, and returns it in the unit `output` (see
// unitcodes.h), or nullopt if the text is not such a value. `input` is the unit of a number typed without one.

/// Reads an angle or direction, such as 45.3015, 45 30 15, 45°30'15", 45-30-15, N45.3015E, e, 100g, 1r or 45.5d.
std::optional<double> readAngle(QStringView text, int input, int output);

/// Returns whether the text gives a direction by letters of the compass, such as N45E or w.
bool namesCompassDirection(QStringView text);

/// Returns whether the text is a number, or degrees, minutes and seconds with blanks or dashes between them. As a
/// bearing, it then begins with the quadrant: 245 is S45E, and 145 30 is N45.30E.
bool isQuadrantNumber(QStringView text);

/// Like readAngle(), but also reads numbers that begin with the quadrant.
std::optional<double> readBearing(QStringView text, int input, int output);

/// Reads a distance such as 12.5, 2m, 5'6 1/2" or 6". Two numbers, as in 5 6, are feet and inches; metric input refuses
/// them.
std::optional<double> readDistance(QStringView text, int input, int output);

/// Like readDistance(), but also reads stations: 12+34.5 is 1234.5.
std::optional<double> readStation(QStringView text, int input, int output);

/// Returns the run of a side slope for a rise of 1, typed as 1.5, 1.5:1, 1:1.5 or 66.7%. In a ratio, the 1 is the rise,
/// whether it stands first or last.
std::optional<double> readSideSlope(QStringView text);
