#pragma once

#include "coordsys/projectsystem.h"
#include "gnss/data/g2data.h"
#include "gnss/profile/g2profile.h"
#include <functional>
#include <optional>
#include <vector>

/// Degrees and metres on WGS 84 into the project's grid, metres.
using ToGrid = std::function<GridPosition(double latitude, double longitude, double height)>;

/// A point in the frame of another: metres.
struct LocalOffset {
    double east = 0;
    double north = 0;
    double up = 0;
};
/// The origin lies on the ellipsoid, so that up is close to the point's ellipsoidal height.
LocalOffset GeodeticToLocal(double originLatitude, double originLongitude, const G2DataPosGeod &point);
G2DataPosGeod LocalToGeodetic(double originLatitude, double originLongitude, const LocalOffset &offset);

/// What an epoch must fulfil besides the tolerances, and what goes on around the occupation.
struct EpochConditions {
    double largestCorrectionAge = 5; // seconds
    int referenceId = -1; // the only station to accept; -1 any
    bool isReference = false; // the receiver is a base itself
    std::vector<int> serviceStations; // of a correction service: those that must take part
    bool isStartedByHand = false; // raw data logging that waits for the surveyor
    QString logFile; // of the receiver
    qint64 nowMs = 0; // of any clock that never goes back
};

/// Why an epoch must not be measured; empty when it may.
QString epochRejectionReason(const G2Data &data, const structToleranceG2 &tolerance, const EpochConditions &terms);

/// Occupies one point: tests every epoch, averages those that pass, and times the raw data that the receiver logs.
class GnssOccupation {
public:
    /// Begins an occupation.
    void SetAveragingParameters(const structToleranceG2 &tolerance);
    /// Takes one epoch; true when the occupation is complete.
    bool UpdateOccupation(const G2Data &data, const EpochConditions &terms, const ToGrid &toGrid);
    const G2DataStatistics &Statistics() const { return m_statistics; }

    /// The weighted mean of the epochs with this one, which joins them; nothing when it cannot be averaged.
    /// Old epochs are merged, so that the list stays short and none loses its weight.
    static std::optional<G2DataPosGeod> AverageEpochs(const G2Data &data, std::vector<G2DataPosGeod> &epochs);

private:
    void updateRealTime(const G2Data &data, const EpochConditions &terms, const ToGrid &toGrid);
    /// Writes the mean with an epoch's antenna height, and the poorest quality since the first.
    void describe(const G2Data &epoch, const G2DataPosGeod &mean, const GridPosition &grid, bool isFirst);
    void updateLogging(const G2Data &data, const EpochConditions &terms, const ToGrid &toGrid);
    void timeLogging(int satellites, const EpochConditions &terms);
    bool isLoggingWanted(const EpochConditions &terms);
    int minutesToLog() const;

    structToleranceG2 m_tolerance;
    G2DataStatistics m_statistics;
    std::vector<G2DataPosGeod> m_realTimeEpochs; // oldest first
    std::vector<G2DataPosGeod> m_loggingEpochs;
    bool m_isLoggingTimed = false;
};

/// The number of a reference station as receivers write it: "0012" is 12. -1 is no number, which no station has.
int stationNumber(const QString &text);
