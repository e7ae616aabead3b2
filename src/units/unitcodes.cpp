#include "units/unitcodes.h"

#include <cmath>
#include <numbers>

namespace unit {
namespace {

constexpr double footMetres = 0.3048;
constexpr double usFootMetres = 1200.0 / 3937.0;
constexpr double squareFeetPerAcre = 43560;

double metres(int distanceUnit)
{
    switch (distanceUnit) {
    case Foot:
    case FootInches:
        return footMetres;
    case UsFoot:
    case UsFootInches:
        return usFootMetres;
    case Millimetre:
        return 0.001;
    case Centimetre:
        return 0.01;
    case Inch:
        return 0.02540005;
    default:
        return 1;
    }
}

double squareMetres(int areaUnit)
{
    switch (areaUnit) {
    case Hectare:
        return 10000;
    case SquareFoot:
        return footMetres * footMetres;
    case Acre:
        return squareFeetPerAcre * footMetres * footMetres;
    case SquareUsFoot:
        return usFootMetres * usFootMetres;
    case UsAcre:
        return squareFeetPerAcre * usFootMetres * usFootMetres;
    default:
        return 1;
    }
}

double cubicMetres(int volumeUnit)
{
    switch (volumeUnit) {
    case CubicFoot:
        return footMetres * footMetres * footMetres;
    case CubicUsFoot:
        return usFootMetres * usFootMetres * usFootMetres;
    default:
        return 1;
    }
}

double degrees(int angleUnit)
{
    switch (angleUnit) {
    case Radian:
        return 180 / std::numbers::pi;
    case Gon:
        return 0.9;
    default:
        return 1;
    }
}

double converted(double value, double from, double to) { return from == to ? value : value * from / to; }

} // namespace

double convertDistance(double value, int from, int to) { return converted(value, metres(from), metres(to)); }
double convertAngle(double value, int from, int to) { return converted(value, degrees(from), degrees(to)); }
double convertArea(double value, int from, int to) { return converted(value, squareMetres(from), squareMetres(to)); }
double convertVolume(double value, int from, int to) { return converted(value, cubicMetres(from), cubicMetres(to)); }

double fullTurn(int angleUnit)
{
    if (angleUnit < Degrees || angleUnit > Gon)
        return 0;
    return angleUnit == Radian ? 2 * std::numbers::pi : angleUnit == Gon ? 400 : 360;
}

} // namespace unit
