#pragma once

#include <cmath>

/// Into how many equal chords a curve goes, at least one, so that none stands off it by more than 0.002: the map is
/// zoomed to centimetres, and the office measures in what it gets. A wrong point can make an arc of kilometres, which
/// must not fill a file.
inline int chordsOf(double length, double turnRadians)
{
    constexpr double sag = 0.002, most = 2000;
    const double needed = std::ceil(std::sqrt(length * std::abs(turnRadians) / (8 * sag)));
    return int(std::fmin(std::fmax(needed, 1), most));
}
