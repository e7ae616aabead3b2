#pragma once

/// How a project counts directions. Settings and raw data files store these numbers.
/// Azimuths of the first are as the coordinates give them, those of the second half a turn more: which of them counts
/// from north depends on where the axes point.
enum DirectionType { NorthAzimuth = 0, SouthAzimuth = 1, QuadrantBearing = 2 };

/// The type of the same name where the axes point the other way.
constexpr int forReversedAxes(int directionType)
{
    return directionType == QuadrantBearing ? directionType
        : directionType == SouthAzimuth     ? NorthAzimuth
                                            : SouthAzimuth;
}

/// All units share one set of codes, which settings and files store.
namespace unit {

enum : int {
    Display = 0, // whatever the project shows
    Metre = 1,
    Foot = 2, // international, decimal
    FootInches = 3, // international, shown in feet and inches
    UsFoot = 4, // US survey foot, decimal
    UsFootInches = 5,
    Degrees = 6,
    DegreesMinutes = 7,
    Dms = 8,
    Latitude = 9,
    Longitude = 10,
    Radian = 11,
    Gon = 12,
    SquareMetre = 13,
    Hectare = 14,
    SquareFoot = 15,
    Acre = 16,
    SquareUsFoot = 17,
    UsAcre = 18,
    CubicMetre = 19,
    CubicFoot = 20,
    CubicUsFoot = 21,
    PackedDms = 22, // DDD.MMSSss, a text form only
    Millimetre = 23,
    Centimetre = 24, // typed and converted, never shown
    Inch = 25,
};

// Degrees in any text form are decimal degrees as a number. Codes of another quantity leave the value unchanged.
double convertDistance(double value, int from, int to);
double convertAngle(double value, int from, int to);
double convertArea(double value, int from, int to);
double convertVolume(double value, int from, int to);

/// A full turn in an angle unit, 0 for other codes.
double fullTurn(int angleUnit);

} // namespace unit
