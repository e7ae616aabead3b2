#pragma once

#include "foundation/undefined.h"

#include <QString>
#include <cmath>
#include <numbers>

// Angles are decimal degrees. An azimuth runs clockwise from north: 0 north, 90 east.

inline constexpr double degToRad(double degrees) { return degrees * (std::numbers::pi / 180); }
inline constexpr double cogo_radToDeg(double radians) { return radians * (180 / std::numbers::pi); }

/// Returns the angle in the range from 0 to below 360.
inline double normang(double angle)
{
    if (angle >= 0 && angle < 360)
        return angle;
    const double turned = std::fmod(angle, 360.0);
    // A tiny negative angle plus 360 rounds to 360 itself.
    const double positive = turned < 0 ? turned + 360 : turned;
    return positive >= 360 ? 0 : positive;
}

/// Returns the opposite azimuth, without bringing it into the range from 0 to 360.
inline constexpr double rvrs_azm(double azimuth) { return azimuth < 180 ? azimuth + 180 : azimuth - 180; }

/// Returns the turn from one azimuth to another: above -180 to 180, positive clockwise.
double difazm(double from, double to);

/// Returns the degrees of a packed angle DDD.MMSSsss: 12.3456 is 12 degrees 34 minutes 56 seconds.
double ddms2d(double packed);

/// Returns the degrees of a packed angle in a text (12.3 is 12 degrees 30 minutes), or of one with a degree sign.
double dangcvt_dmsTextToDeg(const QString &text);

/// Returns the degrees of a text in which marks separate degrees, minutes and seconds: 12°30'30", 12-30-30, 12 30 30.
double dangcvt_symbolTextToDeg(const QString &text);

/// Returns 12+34.57 for 1234.567; empty for an undefined station.
QString d2sta(double station);

/// The formats of directions that the surveyor has chosen, as records of set-ups store them.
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
