#pragma once

#include "job/orientate.h"

class CSurveyUtility;

/// What the map shows of one record of the raw data file.
struct RecordView {
    std::optional<Pnt> occupied;
    std::optional<Pnt> backsight;
    std::optional<Pnt> foresight;
    std::optional<Pnt> traverseForesight;
    double backsightAzimuth = undefined;
    bool isComplete = false; // every point that it names was found
};

/// The set-up line (BK) before an observation tells its backsight; it may be empty.
RecordView ViewRecord(
    const QString &record, const QString &setupRecord, const PointSource &points, const CSurveyUtility &units);

/// Whether a record, as somebody typed it, can be read.
bool isReadableRecord(const QString &record);
