#pragma once

#include "coordsys/earthcentred.h"
#include "gnss/gnsshost.h"
#include "gnss/measure/occupation.h"
#include "job/raw/rawfilestate.h"

GeodeticPosition geodeticAt(double latitude, double longitude, double heightMetres);
/// Where a point was measured. Its record has lengths in the project's unit.
GeodeticPosition geodeticOf(const GnssHost &host, const GnssPosition &measured);

/// One place in both its forms: latitude, longitude and ellipsoidal height in metres, and the project's coordinates
/// with its unit and its local transformation. A form that could not be computed is missing.
struct KnownPosition {
    GeodeticPosition geodetic;
    PntXYZ place = {undefined, undefined, undefined};

    bool hasGeodetic() const { return isDefined(geodetic.latitude + geodetic.longitude + geodetic.height); }
    bool hasPlace() const { return isDefined(place.x + place.y + place.z); }
    bool isComplete() const { return hasGeodetic() && hasPlace(); }

    static KnownPosition ofGeodetic(const GnssHost &host, double latitude, double longitude, double heightMetres);
    static KnownPosition ofPlace(const GnssHost &host, const PntXYZ &place);
    /// The position that was measured for a point counts only while the point's coordinates still fit it.
    static KnownPosition ofPoint(
        const GnssHost &host, const PntXYZ &place, const std::optional<GnssPosition> &measured);
};

/// How a base's position lies to the one that its receiver finds by itself. Metres.
struct BaseMisfit {
    double distance = 0; // in space
    double rise = 0; // the given height less the receiver's
    bool isTooFar() const { return !(distance <= 900.0); }
};
/// Nothing while the receiver has no position that it measured.
std::optional<BaseMisfit> misfitOf(const GeodeticPosition &given, const std::optional<G2Data> &receiver);

/// The plain mean of a base's own positions.
class BaseAverage {
public:
    /// Of the tolerances only the satellites and the PDOP count.
    explicit BaseAverage(const structToleranceG2 &limits);

    /// Returns why the epoch was not taken; empty when it was.
    QString take(const G2Data &epoch);
    void RestartAveraging();
    int epochCount() const { return m_count; }
    GeodeticPosition mean() const; // missing before the first epoch

private:
    structToleranceG2 m_limits;
    qint64 m_begunMs = 0; // by EpochClock
    int m_count = 0;
    G2DataPosGeod m_first;
    G2DataPosGeod m_sum; // of the differences to the first, so that the date line does no harm
};
