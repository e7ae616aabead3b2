#pragma once

#include <cmath>
#include <limits>

/// A missing number. Calculations with it give a missing number again. Test with isDefined(), never with ==.
inline constexpr double undefined = std::numeric_limits<double>::quiet_NaN();

inline bool isDefined(double value) { return std::isfinite(value); }

/// The number that files and records use for a missing value. Convert it only where they are read and written.
inline constexpr double storedUndefined = -99999999.0;

/// Returns the value of a number from a file. Numbers from -99999998.9 down and from 99999999 up count as missing.
inline double fromStored(double value)
{
    return value - 0.1 > storedUndefined && value < 99999999.0 ? value : undefined;
}

inline double toStored(double value) { return isDefined(value) ? value : storedUndefined; }
