#pragma once

#include "foundation/geometry/cogorecords.h"
#include "units/valuesource.h"

#include <QHash>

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
    QString lastLeg = {}; // that was stored as one when this was said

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

/// Proposed as the end of a traverse: the nearest point within the limit in plan that no total station has measured.
std::optional<Pnt> FindNearestOtherPoint(CSvPnts &points, const Pnt &reference, double limit);

/// By the points that they gave.
using Sights = QHash<QString, ReplayedSight>;

/// The traverse that ends with the shot to this point, from its start station on. Each station was measured from the
/// one before, whatever button stored it; the first is known, or was adjusted before it led on. Empty without a shot.
QStringList traverseTo(const QString &end, const Sights &sights);

/// They lie where the project has them now, so that one adjustment builds on the other. One that is gone has only a
/// name.
std::vector<Pnt> pointsOf(const QStringList &traverse, const Sights &sights, const PointSource &points);
