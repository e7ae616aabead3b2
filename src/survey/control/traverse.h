#pragma once

#include "foundation/geometry/cogorecords.h"
#include "units/valuesource.h"

#include <QHash>
#include <QSet>

#include <optional>
#include <vector>

class CSvPnts;
class PointSource;
struct ReplayedSight;

/// How the surveyor says that a traverse ends.
struct TraverseClosing {
    enum Kind {
        OnStation, ///< the last station is known, and its last shot went to a known backsight
        OnForesight, ///< the last shot went to a known point
        OnAzimuth, ///< the last station is known, and so is the direction of its last shot
    };
    Kind kind = OnStation;
    std::optional<Pnt> station = {};
    std::optional<Pnt> backsight = {};
    double typedAzimuth = undefined; // from north
    ValueSource azimuthFrom = {};
    QString lastShot = {}; // the point that it led to
    // For the end that the traverse had then.
    Kind proposedKind = OnStation;
    QString proposedStation = {}, proposedBacksight = {}, proposedLastShot = {};

    double azimuth() const;
    void pointRenamed(const QString &oldName, const QString &newName);
};

/// A chain of stations and how it misses its known end. Lengths are on the grid.
class Traverse {
public:
    /// From the start station to the end of the last shot. A point that was adjusted once no longer follows its
    /// station, so such an end of a shot to the closing backsight has to be moved with the closing station.
    Traverse(std::vector<Pnt> points, const TraverseClosing &closing, bool isEndAdjusted = false);

    int legs() const { return m_legs; }
    double length() const;
    bool hasClosingPoint() const { return crds_xyDefined(m_known); }
    /// The point that the traverse was to close on, where its last shot was stored under that name: then nothing is
    /// known of the end but that shot. Else empty.
    const QString &ownEnd() const { return m_ownEnd; }
    const Pnt &known() const { return m_known; }
    const PntXYZ &computed() const { return m_computed; }
    /// Computed minus known; undefined without a closing station and direction.
    double angularMisclosure() const;
    /// Known minus computed.
    double verticalMisclosure() const { return m_known.z - m_computed.z; }

    // Each returns the points that move; none when it lacks a length or a known value.
    std::vector<Pnt> adjustedByCompassRule() const;
    std::vector<Pnt> adjustedByAngles() const;
    std::vector<Pnt> adjustedElevations() const;

private:
    std::vector<Pnt> spreadByLength(const PntXYZ &correction) const;

    std::vector<Pnt> m_points;
    bool m_isEndAdjusted;
    int m_legs = 0; // a shot to the closing backsight is none
    double m_closingAzimuth = undefined;
    Pnt m_known;
    PntXYZ m_computed;
    QString m_ownEnd;
};

/// The points that the total station did not measure itself, and the means of such points. Only one of them can close a
/// traverse.
class ClosingPoints {
public:
    ClosingPoints(CSvPnts &points, double limit);
    /// The one that a shot to this point closes on: the nearest within the limit in plan and, where both have
    /// elevations, in height. One that an adjustment closed on comes first.
    std::optional<Pnt> FindNearestOtherPoint(const Pnt &reference) const;

private:
    std::vector<Pnt> m_points; // from west to east
    QSet<QString> m_closedOn;
    double m_limit;
};

/// Whether a shot between the first two points was one between the others, which are known and lie within the limit of
/// them. Else one of these is another point, and nobody has measured the direction from the one to the other.
bool isSameSight(const Pnt &from, const Pnt &to, const Pnt &knownFrom, const Pnt &knownTo, double limit);

/// By the points that they gave.
using Sights = QHash<QString, ReplayedSight>;

/// The instrument may have been set up on the known point itself that a leg had closed on. Its last shots then go on
/// from the end of that leg, as if it had been set up there.
void joinClosingStation(Sights &sights, const ClosingPoints &known, const PointSource &points);

/// The traverse that ends with the shot to this point, from its start station on. Each station was measured from the
/// one before, whatever button stored it; the first is known, or was adjusted before it led on. Empty without a shot.
QStringList traverseTo(const QString &end, const Sights &sights);

/// The shot that the traverse probably ends with: the last leg that was stored as one, unless the instrument went on
/// from there, or only a later shot from a measured station closes on a known point. Empty when there is no traverse.
QString findLastShot(
    const QString &lastLeg, const Sights &sights, const ClosingPoints &known, const PointSource &points);

/// They lie where the project has them now, so that one adjustment builds on the other. One that is gone has only a
/// name.
std::vector<Pnt> pointsOf(const QStringList &traverse, const Sights &sights, const PointSource &points);
