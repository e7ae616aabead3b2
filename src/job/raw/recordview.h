#pragma once

#include "job/orientate.h"

class CSurveyUtility;

/// The points that the map shows for one record of the raw data file.
struct RecordView {
    std::optional<Pnt> occupied;
    std::optional<Pnt> backsight;
    std::optional<Pnt> foresight;
    std::optional<Pnt> traverseForesight;
    double backsightAzimuth = undefined;
    bool isComplete = false; // all points that the record names were found
};

/// Finds the points that `record` names. `setupRecord` is the BK record that holds for an observation and tells its
/// backsight; it may be empty.
RecordView ViewRecord(
    const QString &record, const QString &setupRecord, const PointSource &points, const CSurveyUtility &units);

/// Returns whether a replay can read the record, which may have been typed by the surveyor.
bool isReadableRecord(const QString &record);
