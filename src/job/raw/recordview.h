#pragma once

#include "job/orientate.h"

#include <QHash>

class CSurveyUtility;
class CTDSRaw;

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

/// How well a GNSS point was measured, as its statistics say.
struct GnssQuality {
    QString solution;
    int satellites = 0;
    double pdop = 0;
};
/// Of all GNSS points of the file, by name; the last measurement of a name counts.
QHash<QString, GnssQuality> readGnssQualities(const CTDSRaw &raw);
