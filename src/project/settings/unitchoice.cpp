#include "project/settings/unitchoice.h"

#include <algorithm>

UnitChoice UnitChoice::of(const CSurveyUtility &units, int selector)
{
    UnitChoice choice;
    choice.distanceUnit = units.GetDistanceUnits(selector);
    choice.distanceDecimals = units.GetDistanceDecimals(selector);
    choice.angleUnit = units.GetAngleUnits(selector);
    choice.angleDecimals = units.GetAngleDecimals(selector);
    choice.directionType = units.GetDirectionType(selector);
    return choice;
}

void UnitChoice::applyTo(CSurveyUtility &units, int selector) const
{
    units.SetDistanceUnits(distanceUnit, selector);
    units.SetDistanceDecimals(distanceDecimals, selector);
    units.SetAngleUnits(angleUnit, selector);
    units.SetAngleDecimals(angleDecimals, selector);
    units.SetDirectionType(directionType, selector);
}

bool UnitChoice::replaceInvalid(const UnitChoice &usual)
{
    const UnitChoice before = *this;
    const bool isLength = distanceUnit >= unit::Metre && distanceUnit <= unit::UsFootInches;
    const bool isAngle = std::ranges::count(angleForms(), angleUnit) || angleUnit == angleFamily();
    if (!isLength)
        distanceUnit = usual.distanceUnit;
    if (!isLength || (hasDistanceDecimals() && distanceDecimals > maxDistanceDecimals))
        distanceDecimals = usual.distanceDecimals;
    if (!isAngle)
        angleUnit = usual.angleUnit;
    if (!isAngle || angleDecimals > maxAngleDecimals)
        angleDecimals = usual.angleDecimals;
    return std::tie(distanceUnit, distanceDecimals, angleUnit, angleDecimals)
        != std::tie(before.distanceUnit, before.distanceDecimals, before.angleUnit, before.angleDecimals);
}

std::vector<int> UnitChoice::distanceForms() const
{
    const int family = distanceFamily();
    return family == unit::Foot || family == unit::UsFoot ? std::vector<int>{family, family + 1} : std::vector<int>{};
}

void UnitChoice::setDistanceUnit(int chosen)
{
    distanceUnit = chosen;
    distanceDecimals = chosen == unit::Metre ? 3 : hasDistanceDecimals() ? 2 : 0;
}

int UnitChoice::angleFamily() const
{
    return angleUnit == unit::Radian || angleUnit == unit::Gon ? angleUnit : unit::Dms;
}

std::vector<int> UnitChoice::angleForms() const
{
    return angleFamily() == unit::Dms ? std::vector<int>{unit::Dms, unit::DegreesMinutes, unit::Degrees}
                                      : std::vector<int>{};
}

void UnitChoice::setAngleUnit(int chosen)
{
    angleUnit = chosen;
    angleDecimals = chosen == unit::DegreesMinutes ? 2 : chosen == unit::Dms ? 0 : chosen == unit::Radian ? 7 : 4;
}

double scaleFactorFrom(const QString &text)
{
    bool isNumber = false;
    const double factor = text.trimmed().replace(',', '.').toDouble(&isNumber);
    return isNumber && factor >= 0.5 && factor <= 2 ? factor : undefined;
}
