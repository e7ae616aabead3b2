#pragma once

#include "coordsys/earthcentred.h"
#include "gnss/gnsshost.h"
#include "gnss/measure/occupation.h"
#include "job/raw/rawfilestate.h"

GeodeticPosition geodeticAt(double latitude, double longitude, double heightMetres);

/// A position in two forms: WGS84 with the ellipsoidal height in metres, and the project's coordinates in its own unit.
/// A form that could not be computed is undefined.
struct KnownPosition {
    GeodeticPosition geodetic;
    PntXYZ place = {undefined, undefined, undefined};
    bool isOnGrid = false; ///< the project's coordinates were given, and the other form was computed

    bool hasGeodetic() const { return isDefined(geodetic.latitude + geodetic.longitude + geodetic.height); }
    bool hasPlace() const { return isDefined(place.x + place.y + place.z); }
    bool isComplete() const { return hasGeodetic() && hasPlace(); }

    static KnownPosition ofGeodetic(const GnssHost &host, double latitude, double longitude, double heightMetres);
    static KnownPosition ofPlace(const GnssHost &host, const PntXYZ &place);
    /// The position measured for a point is used only if the point's coordinates still match it. Otherwise the
    /// coordinates are converted.
    static KnownPosition ofPoint(
        const GnssHost &host, const PntXYZ &place, const std::optional<GnssPosition> &measured);
};

/// Difference between a base's given position and the one that its receiver measures. Metres.
struct BaseMisfit {
    double distance = 0; // three-dimensional
    double rise = 0; // given height minus measured height
    bool isTooFar() const { return !(distance <= 900.0); }
};
/// Returns nullopt if the receiver has no position that it measured itself.
std::optional<BaseMisfit> misfitOf(const GeodeticPosition &given, const std::optional<G2Data> &receiver);

/// Averages the positions that a base measures, without weights.
class BaseAverage {
public:
    /// Only the limits for satellites and PDOP are used.
    explicit BaseAverage(const structToleranceG2 &limits);

    /// Adds an epoch. Returns why it was rejected; an empty text if it was added.
    QString take(const G2Data &epoch);
    void RestartAveraging();
    int epochCount() const { return m_count; }
    GeodeticPosition mean() const; // undefined before the first epoch

private:
    structToleranceG2 m_limits;
    qint64 m_begunMs = 0; // EpochClock time of the last restart
    int m_count = 0;
    G2DataPosGeod m_first;
    G2DataPosGeod m_sum; // differences from m_first, which avoids errors at the date line
};
