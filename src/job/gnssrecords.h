#pragma once

#include "failure.h"
#include "jobstate.h"

#include <QHash>

class CTDSRaw;

/// How a point was measured by GNSS, as the raw data file tells.
struct GnssRecord {
    GnssPosition position; // lengths in the project's unit
    QString solution;      // empty without statistics
    double pdop = 0;
    int satellites = 0;
};

/// The last measurement of every GNSS point of the file, by name.
std::optional<Failure> readGnssRecords(const CTDSRaw &raw, const CSurveyUtility &units, QHash<QString, GnssRecord> &records);
