#pragma once

#include <cmath>
#include <numbers>

/// Into how many equal chords a curve goes, at least one. None stands off it by more than 0.002: the map is zoomed to
/// centimetres, and the office measures in what it gets. None turns by more than 6 degrees either, so that a small
/// circle stays round. A wrong point can make an arc of kilometres, which must not fill a file.
inline int chordsOf(double length, double turnRadians)
{
    constexpr double sag = 0.002, widest = std::numbers::pi / 30, most = 2000, rounding = 1e-6;
    const double turn = std::abs(turnRadians), needed = std::fmax(std::sqrt(length * turn / (8 * sag)), turn / widest);
    return int(std::fmin(std::fmax(std::ceil(needed - rounding), 1), most));
}
