#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"
#include "instrument/reading.h"

#include <QStringList>

class CSurveyUtility;
class CTDSRaw;
class RawWriter;
struct JobState;

/// A new shot to the backsight, compared with the one that oriented the instrument. Both are converted to face 1.
struct BacksightCheck {
    Shot setup;
    Shot check;
    // Check minus set-up
    double readingDifference = undefined;
    double zenithDifference = undefined;
    double heightDifference = undefined;
    // Ground distances from the station to the backsight
    double knownDistance = undefined;
    double measuredDistance = undefined;
    // Elevations of the backsight. The known one may have been corrected since the set-up
    double knownElevation = undefined;
    double measuredElevation = undefined;

    double distanceDifference() const { return knownDistance - measuredDistance; }
    double elevationDifference() const { return knownElevation - measuredElevation; }
};

BacksightCheck checkBacksight(const Shot &shot, const JobState &job);
/// Makes the check the new orientation, in the records and in the job.
[[nodiscard]] std::optional<Failure> reorient(const BacksightCheck &check, CTDSRaw &raw, JobState &job);
void writeReport(RawWriter &records, const BacksightCheck &check, const CSurveyUtility &units, bool isReoriented);

/// A check measurement of a known point.
struct ShotCheck {
    Pnt known;
    PntXYZ measured;
    std::optional<Shot> shot = {};
    std::optional<GnssReading> gnss = {};

    PntXYZ difference() const { return {known.x - measured.x, known.y - measured.y, known.z - measured.z}; }
    double distance() const { return std::hypot(difference().x, difference().y); }
};

void writeReport(RawWriter &records, const ShotCheck &check, const CSurveyUtility &units);

/// A shot to a mark of known elevation, from which the station's elevation is computed.
struct Benchmark {
    Shot shot;
    double instrumentHeight = 0;
    double elevation = undefined;
    QString point = {}; // point with the known elevation; empty if that was typed
};

double stationElevation(const Benchmark &benchmark, const JobState &job);
/// Records the station's new elevation. Points measured from the station before keep theirs.
void writeBenchmark(RawWriter &records, const Benchmark &benchmark, const JobState &job);

/// Returns the three coordinates as texts, in the project's order.
std::array<QString, 3> coordinateTexts(const PntXYZ &place, const CSurveyUtility &units);
/// Returns "N/A" for an undefined value.
QString lengthOrNone(double length, const CSurveyUtility &units);
QString angleOrNone(double angle, const CSurveyUtility &units);

/// A difference as texts. The length has no sign; the name says what it means, such as "Distance too long".
struct DifferenceText {
    enum Of { Distance, Elevation, HeightSinceSetup };
    QString name;
    QString length;
};
/// `difference` is measured minus known; for HeightSinceSetup, now minus at set-up.
DifferenceText describeDifference(DifferenceText::Of what, double difference, const CSurveyUtility &units);
