#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"
#include "instrument/reading.h"

#include <QStringList>

class CSurveyUtility;
class CTDSRaw;
class RawWriter;
struct JobState;

/// A new shot to the backsight beside the one that the instrument was oriented by. Both are on face 1.
struct BacksightCheck {
    Shot setup;
    Shot check;
    // The check less the set-up
    double readingDifference = undefined;
    double zenithDifference = undefined;
    double heightDifference = undefined;
    // On the ground
    double knownDistance = undefined;
    double measuredDistance = undefined;
    // Of the backsight. The known one may have been corrected since the set-up
    double knownElevation = undefined;
    double measuredElevation = undefined;

    double distanceDifference() const { return knownDistance - measuredDistance; }
    double elevationDifference() const { return knownElevation - measuredElevation; }
};

BacksightCheck checkBacksight(const Shot &shot, const JobState &job);
/// The check becomes the orientation.
[[nodiscard]] std::optional<Failure> reorient(const BacksightCheck &check, CTDSRaw &raw, JobState &job);
void writeReport(RawWriter &records, const BacksightCheck &check, const CSurveyUtility &units, bool isReoriented);

/// A measurement of a known point.
struct ShotCheck {
    Pnt known;
    PntXYZ measured;
    std::optional<Shot> shot = {};
    std::optional<GnssReading> gnss = {};

    PntXYZ difference() const { return {known.x - measured.x, known.y - measured.y, known.z - measured.z}; }
    double distance() const { return std::hypot(difference().x, difference().y); }
};

void writeReport(RawWriter &records, const ShotCheck &check, const CSurveyUtility &units);

/// A shot to a mark of known elevation, which gives the station's.
struct Benchmark {
    Shot shot;
    double instrumentHeight = 0;
    double elevation = undefined;
    QString point = {}; // that has the elevation; empty for a typed one
};

double stationElevation(const Benchmark &benchmark, const JobState &job);
/// The station has its elevation from here on; what was measured from it before keeps its own.
void writeBenchmark(RawWriter &records, const Benchmark &benchmark, const JobState &job);

/// The three coordinates as texts, in the project's order.
std::array<QString, 3> coordinateTexts(const PntXYZ &place, const CSurveyUtility &units);
/// "N/A" for what is missing.
QString lengthOrNone(double length, const CSurveyUtility &units);
QString angleOrNone(double angle, const CSurveyUtility &units);

/// A difference without a sign, which nobody could know: the name says to which side it is.
struct DifferenceText {
    enum Of { Distance, Elevation, HeightSinceSetup };
    QString name;
    QString length;
};
/// Measured less known; since the set-up, now less then.
DifferenceText describeDifference(DifferenceText::Of what, double difference, const CSurveyUtility &units);
