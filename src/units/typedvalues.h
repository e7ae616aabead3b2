#pragma once

#include <QStringView>
#include <optional>

// Each reads one typed value, without points or arithmetic, and returns it in the output unit (unitcodes.h); nothing
// when the text is not such a value. The input unit is that of a number typed without one.

/// 45.3015, 45 30 15, 45°30'15", 45-30-15, N45.3015E, e, 100g, 1r, 45.5d.
std::optional<double> readAngle(QStringView text, int input, int output);

/// Whether the text gives a direction by the letters of the compass: N45E, w.
bool namesCompassDirection(QStringView text);

/// A text of digits alone, which begins with the quadrant: 245 is S45E.
bool isQuadrantNumber(QStringView text);

/// As readAngle, and quadrant numbers.
std::optional<double> readBearing(QStringView text, int input, int output);

/// 12.5, 2m, 5'6 1/2", 6", 5 6 (feet and inches unless the input is metric).
std::optional<double> readDistance(QStringView text, int input, int output);

/// As readDistance, and stations: 12+34.5 is 1234.5.
std::optional<double> readStation(QStringView text, int input, int output);

/// Run to rise of a side slope: 1.5, 1.5:1, 1:1.5 or 66.7%. Of a ratio the 1 is the rise, whichever way a plan writes
/// it.
std::optional<double> readSideSlope(QStringView text);
