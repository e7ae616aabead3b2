#pragma once

#include "foundation/undefined.h"

#include <QString>
#include <cmath>
#include <numbers>

// Angles are decimal degrees. An azimuth runs clockwise from north: 0 north, 90 east.

inline constexpr double degToRad(double degrees) { return degrees * (std::numbers::pi / 180); }
inline constexpr double cogo_radToDeg(double radians) { return radians * (180 / std::numbers::pi); }

/// The direction from 0 to below 360.
inline double normang(double angle)
{
    if (angle >= 0 && angle < 360)
        return angle;
    const double turned = std::fmod(angle, 360.0);
    // A tiny negative angle plus 360 rounds to 360 itself.
    const double positive = turned < 0 ? turned + 360 : turned;
    return positive >= 360 ? 0 : positive;
}

/// The opposite direction, not normalised.
inline constexpr double rvrs_azm(double azimuth) { return azimuth < 180 ? azimuth + 180 : azimuth - 180; }

/// The turn from one azimuth to another, above -180 to 180, clockwise positive.
double difazm(double from, double to);

/// Degrees from a packed angle DDD.MMSSsss: 12.3456 is 12 degrees 34 minutes 56 seconds.
double ddms2d(double packed);

/// Degrees from the text of a packed angle (12.3 is 12 degrees 30 minutes), or of one with a degree sign.
double dangcvt_dmsTextToDeg(const QString &text);

/// Degrees from a text whose degrees, minutes and seconds are parted by marks: 12°30'30", 12-30-30, 12 30 30.
double dangcvt_symbolTextToDeg(const QString &text);

/// 1234.567 as 12+34.57; empty for a missing station.
QString d2sta(double station);

/// The direction style that the surveyor chose, as set-up records carry it.
class AngleFormats {
public:
    void dangcvt_setDirInputFormat(int format) { m_directionInput = format >= 1 && format <= 3 ? format : 0; }
    void cogoAngcvt_setDisplayFormat(int format) { m_display = format >= 0 && format <= 2 ? format : 0; }
    int directionInput() const { return m_directionInput; }
    int display() const { return m_display; }

private:
    int m_directionInput = 0;
    int m_display = 0;
};
