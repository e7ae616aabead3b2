#pragma once

#include "job/raw/gnsspointrecord.h"
#include "units/surveyutility.h"

/// A length as a form shows it: the number, and the unit that stands beside it.
struct ShownLength {
    QString number;
    QString unit; // empty where the number has it in itself, as feet and inches do
};
ShownLength shownLength(double length, const CSurveyUtility &units);

/// What is known of a point's measurement, one value a line, then its coordinates.
QString describeObservation(const Shot &shot, const PntXYZ &point, const CSurveyUtility &units);
QString describePosition(const GnssPointRecord &position, const PntXYZ &point, const CSurveyUtility &units);
