#pragma once

#include <cmath>
#include <numbers>

/// Returns the number of equal chords that replace a curve, at least 1. No chord is more than 0.002 off the curve,
/// because the surveyor zooms in to centimetres, and the office measures in exported lines. No chord turns by more than
/// 6 degrees, so that small circles look round. The result is at most 2000, because a wrong point can give an arc of
/// kilometres, which must not fill a file.
inline int chordsOf(double length, double turnRadians)
{
    constexpr double sag = 0.002, widest = std::numbers::pi / 30, most = 2000, rounding = 1e-6;
    const double turn = std::abs(turnRadians), needed = std::fmax(std::sqrt(length * turn / (8 * sag)), turn / widest);
    return int(std::fmin(std::fmax(std::ceil(needed - rounding), 1), most));
}
