#pragma once

#include <cmath>
#include <limits>

/// A missing number. Arithmetic carries it along; compare with isDefined, never with ==.
inline constexpr double undefined = std::numeric_limits<double>::quiet_NaN();

inline bool isDefined(double value) { return std::isfinite(value); }

/// How files and records mark a missing number. Convert where they are read and written, nowhere else.
inline constexpr double storedUndefined = -99999999.0;

/// The value of a number read from a file: everything from -99999998.9 down and from 99999999 up is missing.
inline double fromStored(double value)
{
    return value - 0.1 > storedUndefined && value < 99999999.0 ? value : undefined;
}

inline double toStored(double value) { return isDefined(value) ? value : storedUndefined; }
