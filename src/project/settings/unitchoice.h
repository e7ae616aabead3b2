#pragma once

#include "units/surveyutility.h"

#include <vector>

/// The units that the surveyor chooses for a project, or for new ones. Changing a unit also sets its usual number of
/// decimals.
class UnitChoice {
public:
    int distanceUnit = unit::Metre;
    int distanceDecimals = 3;
    int angleUnit = unit::Dms;
    int angleDecimals = 0;
    int directionType = NorthAzimuth;
    bool correction = false;
    double scaleFactor = 1;

    bool operator==(const UnitChoice &) const = default;

    static constexpr int maxDistanceDecimals = 6;
    static constexpr int maxAngleDecimals = 8;

    /// Returns the project's present units (selector 0), or those for new projects (selector 1).
    static UnitChoice of(const CSurveyUtility &units, int selector);
    void applyTo(CSurveyUtility &units, int selector) const;
    /// Replaces values that the surveyor could not have chosen by `usual`. Returns whether there were any.
    bool replaceInvalid(const UnitChoice &usual);

    /// Returns unit::Metre, unit::Foot or unit::UsFoot.
    int distanceFamily() const { return CSurveyUtility::GetUnitCode(distanceUnit); }
    /// Returns the form in which stations are written unless the surveyor chose one: 1+234 in metres, 12+34 in feet.
    int defaultStationFormat() const
    {
        return distanceFamily() == unit::Metre ? StationsByThousand : StationsByHundred;
    }
    /// Returns the units in which a length of this family may be written; empty if there is only one.
    std::vector<int> distanceForms() const;
    /// Returns false for feet and inches, which are always shown to the sixteenth of an inch.
    bool hasDistanceDecimals() const { return distanceUnit != unit::FootInches && distanceUnit != unit::UsFootInches; }
    void setDistanceUnit(int chosen);

    int angleFamily() const;
    std::vector<int> angleForms() const;
    void setAngleUnit(int chosen);
};

/// Returns the typed scale factor, or undefined if the text is no number from 0.5 to 2.
double scaleFactorFrom(const QString &text);
