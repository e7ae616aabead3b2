#pragma once

#include "units/surveyutility.h"

#include <vector>

/// The units that the surveyor chooses for a project or for new ones. Changing one part brings the others in line.
class UnitChoice {
public:
    int distanceUnit = unit::Metre;
    int distanceDecimals = 3;
    int angleUnit = unit::Dms;
    int angleDecimals = 0;
    int directionType = 0;
    bool correction = false;
    double scaleFactor = 1;

    bool operator==(const UnitChoice &) const = default;

    static constexpr int maxDistanceDecimals = 6;
    static constexpr int maxAngleDecimals = 8;

    /// Of the display settings (0) or those for new projects (1).
    static UnitChoice of(const CSurveyUtility &units, int selector);
    void applyTo(CSurveyUtility &units, int selector) const;
    /// Puts the usual in place of what the surveyor could not have chosen. False when there was nothing to mend.
    bool replaceInvalid(const UnitChoice &usual);

    /// 1 metre, 2 international foot, 4 US survey foot.
    int distanceFamily() const { return CSurveyUtility::GetUnitCode(distanceUnit); }
    /// How stations are written where nobody chose: 1+234 in metres, 12+34 in feet.
    int defaultStationFormat() const { return distanceFamily() == unit::Metre ? 1 : 0; }
    /// The ways in which a length of this family is written; empty when there is but one.
    std::vector<int> distanceForms() const;
    /// Feet and inches are shown to the sixteenth of an inch, so that there is nothing to choose.
    bool hasDistanceDecimals() const { return distanceUnit != 3 && distanceUnit != 5; }
    void setDistanceUnit(int unit);

    int angleFamily() const;
    std::vector<int> angleForms() const;
    void setAngleUnit(int unit);
};

/// A typed scale factor; undefined when it is none between 0.5 and 2.
double scaleFactorFrom(const QString &text);
