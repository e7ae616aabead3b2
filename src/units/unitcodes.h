#pragma once

/// How a project counts directions. Settings and raw data files store these numbers. NorthAzimuth gives azimuths as
/// they follow from the coordinates, SouthAzimuth those plus half a turn. Where the axes point south, SouthAzimuth is
/// therefore the one that counts from north.
enum DirectionType { NorthAzimuth = 0, SouthAzimuth = 1, QuadrantBearing = 2 };

/// Returns the type that counts from the same point of the compass when the axes point the other way.
constexpr int forReversedAxes(int directionType)
{
    return directionType == QuadrantBearing ? directionType
        : directionType == SouthAzimuth     ? NorthAzimuth
                                            : SouthAzimuth;
}

/// The order of a project's coordinates. Settings files store these numbers. PlainAxes is EastingFirst with labels of
/// its own.
enum CoordinateOrder { NorthingFirst = 1, EastingFirst = 2, PlainAxes = 3 };

/// Where stations have a "+": before the last two or three whole digits, or nowhere. Settings files store these
/// numbers.
enum StationFormat { StationsByHundred = 0, StationsByThousand = 1, PlainStations = 2 };

/// All units share one set of codes, which settings and files store.
namespace unit {

enum : int {
    Display = 0, // the project's display unit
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

// Angles in degrees, minutes and seconds are decimal degrees as numbers. A code that is no unit of the quantity counts
// as its base unit: metre, degree, square metre or cubic metre.
double convertDistance(double value, int from, int to);
double convertAngle(double value, int from, int to);
double convertArea(double value, int from, int to);
double convertVolume(double value, int from, int to);

/// Returns a full turn in an angle unit, or 0 for other codes.
double fullTurn(int angleUnit);

} // namespace unit
