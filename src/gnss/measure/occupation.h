#pragma once

#include "coordsys/projectsystem.h"
#include "gnss/data/g2data.h"
#include "gnss/profile/g2profile.h"
#include <functional>
#include <optional>
#include <vector>

/// Converts a WGS84 position in degrees and metres to the project's grid, in metres.
using ToGrid = std::function<GridPosition(double latitude, double longitude, double height)>;

/// A position relative to another point, in metres.
struct LocalOffset {
    double east = 0;
    double north = 0;
    double up = 0;
};
/// Returns `point` relative to an origin on the ellipsoid, so that `up` is close to its ellipsoidal height.
LocalOffset GeodeticToLocal(double originLatitude, double originLongitude, const G2DataPosGeod &point);
G2DataPosGeod LocalToGeodetic(double originLatitude, double originLongitude, const LocalOffset &offset);

/// What an occupation must know about the receiver and the surveyor's settings, besides the tolerances.
struct EpochConditions {
    double largestCorrectionAge = 5; // seconds
    int referenceId = -1; // only reference station to accept; -1: any
    bool isReference = false; // the receiver itself is a base
    std::vector<int> serviceStations; // reference stations of a correction service that must take part; 0 is ignored
    bool isStartedByHand = false; // the surveyor has started the timing of raw data
    bool isLogging = false; // the receiver logs raw data
    QString logFile; // name of the raw data file in the receiver
    qint64 nowMs = 0; // by any monotonic clock
};

/// Returns why an epoch must not be used, in the surveyor's words; an empty text if it may be used.
QString epochRejectionReason(const G2Data &data, const structToleranceG2 &tolerance, const EpochConditions &conditions);

/// Occupies one point: checks each epoch, averages the accepted ones, and times the raw data that the receiver logs.
class GnssOccupation {
public:
    /// Starts a new occupation with these tolerances.
    void SetAveragingParameters(const structToleranceG2 &tolerance);
    /// Processes one epoch. Returns true once the occupation is complete.
    bool UpdateOccupation(const G2Data &data, const EpochConditions &conditions, const ToGrid &toGrid);
    const G2DataStatistics &Statistics() const { return m_statistics; }

    /// Adds an epoch to `epochs` and returns the weighted mean of all. Returns nullopt, and leaves `epochs` unchanged,
    /// if the epoch cannot be averaged. Old epochs are merged, which keeps the list short and preserves their weight.
    static std::optional<G2DataPosGeod> AverageEpochs(const G2Data &data, std::vector<G2DataPosGeod> &epochs);

private:
    void updateRealTime(const G2Data &data, const EpochConditions &conditions, const ToGrid &toGrid);
    /// Stores `mean` with the antenna height of `epoch`, and the poorest quality since the first epoch.
    void describe(const G2Data &epoch, const G2DataPosGeod &mean, const GridPosition &grid, bool isFirst);
    void updateLogging(const G2Data &data, const EpochConditions &conditions, const ToGrid &toGrid);
    void timeLogging(int satellites, const EpochConditions &conditions);
    bool isLoggingWanted(const EpochConditions &conditions);
    int minutesToLog() const;

    structToleranceG2 m_tolerance;
    G2DataStatistics m_statistics;
    std::vector<G2DataPosGeod> m_realTimeEpochs; // oldest first
    std::vector<G2DataPosGeod> m_loggingEpochs;
    bool m_isLoggingTimed = false;
};

/// Returns the number of a reference station as receivers write it: "0012" is 12. Returns -1, which no station has, if
/// `text` is not a number.
int stationNumber(const QString &text);
