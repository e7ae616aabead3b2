#include "survey/cogo/triangle.h"

#include "foundation/geometry/angles.h"

#include <algorithm>

using enum Triangle::Part;

namespace {

constexpr double minAngle = 1e-9;
constexpr double sineRounding = 1e-14;

double sine(double degrees) { return std::sin(degToRad(degrees)); }

/// Returns the angle opposite side `r`, in degrees.
double AngleByCosines(double p, double q, double r)
{
    return cogo_radToDeg(std::acos((p * p + q * q - r * r) / (2 * p * q)));
}

double SideByCosines(double p, double q, double angle)
{
    return std::sqrt(p * p + q * q - 2 * p * q * std::cos(degToRad(angle)));
}

double SideBySines(double knownAngle, double itsSide, double angle) { return itsSide * sine(angle) / sine(knownAngle); }

/// Returns the angle opposite `side`, from 0 to 90 degrees, or NaN if there is none. A right angle comes out as exactly
/// 90 despite rounding, so that it yields one triangle and not two.
double AngleBySines(double knownAngle, double itsSide, double side)
{
    const double ratio = side * sine(knownAngle) / itsSide;
    return std::abs(ratio - 1) < sineRounding ? 90 : cogo_radToDeg(std::asin(ratio));
}

Triangle ofSides(double a, double b, double c)
{
    return {{a, b, c, AngleByCosines(b, c, a), AngleByCosines(a, c, b), AngleByCosines(a, b, c)}};
}

Triangle ofAngles(double angleA, double angleB, double a)
{
    const double angleC = 180 - angleA - angleB;
    return {{a, SideBySines(angleA, a, angleB), SideBySines(angleA, a, angleC), angleA, angleB, angleC}};
}

bool IsValidTriangle(const Triangle &triangle)
{
    return std::ranges::all_of(std::array{SideA, SideB, SideC, AngleA, AngleB, AngleC},
        [&](Triangle::Part part) { return triangle.has(part); });
}

std::vector<Triangle> candidates(TriangleCase which, const Triangle &given)
{
    const auto [a, b, c, angleA, angleB, angleC] = given.parts;
    switch (which) {
    case TriangleCase::SSS:
        return {ofSides(a, b, c)};
    case TriangleCase::ASA:
        return {ofAngles(angleA, angleB, SideBySines(180 - angleA - angleB, c, angleA))};
    case TriangleCase::AAS:
        return {ofAngles(angleA, angleB, a)};
    case TriangleCase::SAS:
        return {ofSides(a, b, SideByCosines(a, b, angleC))};
    case TriangleCase::SSA: {
        const double acute = AngleBySines(angleA, a, b);
        if (acute == 90)
            return {ofAngles(angleA, acute, a)};
        return {ofAngles(angleA, acute, a), ofAngles(angleA, 180 - acute, a)};
    }
    }
    return {};
}

} // namespace

double Triangle::area() const { return parts[SideA] * parts[SideB] * sine(parts[AngleC]) / 2; }

bool Triangle::has(Part part) const
{
    const double value = parts[part];
    return isSide(part) ? isDefined(value) && value > 0 : value > minAngle && value < 180;
}

std::array<Triangle::Part, 3> givenParts(TriangleCase which)
{
    constexpr std::array<Triangle::Part, 3> table[] = {{SideA, SideB, SideC}, {AngleA, SideC, AngleB},
        {SideA, AngleA, AngleB}, {SideA, AngleC, SideB}, {SideA, SideB, AngleA}};
    return table[int(which)];
}

std::vector<Triangle> solveTriangle(TriangleCase which, const Triangle &given)
{
    if (!std::ranges::all_of(givenParts(which), [&](Triangle::Part part) { return given.has(part); }))
        return {};
    std::vector<Triangle> found = candidates(which, given);
    std::erase_if(found, [](const Triangle &triangle) { return !IsValidTriangle(triangle); });
    return found;
}
