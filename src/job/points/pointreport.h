#pragma once

#include "job/raw/gnsspointrecord.h"
#include "units/surveyutility.h"

/// A length as a form shows it: the number, and the unit that stands beside it.
struct ShownLength {
    QString number;
    QString unit; // empty if the number includes it, as in feet and inches
};
ShownLength shownLength(double length, const CSurveyUtility &units);

/// Returns the values of a point's measurement, one a line, and then its coordinates.
QString describeObservation(const Shot &shot, const PntXYZ &point, const CSurveyUtility &units);
QString describePosition(const GnssPointRecord &position, const PntXYZ &point, const CSurveyUtility &units);
