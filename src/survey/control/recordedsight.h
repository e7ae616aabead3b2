#pragma once

#include "job/footing/consequences.h"
#include "job/reduction.h"
#include "units/surveyutility.h"

// What a sight in the raw data file is reduced with.

constexpr int instrumentField = 1, targetField = 2; // of the heights

/// The record of heights in force there. Of those that are to be inserted each stands above such a line.
QString heightsAt(const QStringList &lines, const decltype(RecordChange::inserted) &inserted, qsizetype line);

struct RecordedRules {
    RecordedRules(const QStringList &lines, qsizetype line);
    ReductionRules reduction() const { return {units, scale, curvature}; }

    CSurveyUtility units;
    double scale = 1;
    bool curvature = false;
};
