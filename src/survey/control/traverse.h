#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QStringList>

#include <optional>
#include <vector>

class CSvPnts;
class PointSource;
struct RecordedState;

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
    QString lastShot = {}; // where it led to when this was said

    double azimuth() const;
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
    const QString &sharedEndName() const { return m_sharedEndName; }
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
    QString m_sharedEndName;
};

/// Proposed as the end of a traverse: the nearest point within the limit in plan.
std::optional<Pnt> FindNearestOtherPoint(CSvPnts &points, const Pnt &reference, double limit);

/// The stations of the traverse that the records end with, and the point that its last shot went to. Empty without one.
QStringList traverseOf(const RecordedState &job);

/// They lie where the project has them now, so that one adjustment builds on the other. One that is gone has only a
/// name.
std::vector<Pnt> pointsOf(const QStringList &traverse, const PointSource &points);
