#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QStringList>

#include <optional>
#include <vector>

class CSvPnts;
class PointSource;
struct RecordedState;

/// How a traverse ends, as the surveyor has chosen it.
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
    QString lastShot = {}; // name of the traverse's last point when the surveyor chose this

    double azimuth() const;
};

/// The points of a traverse and its misclosures. Lengths are grid lengths.
class Traverse {
public:
    /// `points` are the stations and the end of the last shot. An adjusted point no longer follows its station, so if
    /// that end was adjusted before, an adjustment must move it with the closing station.
    Traverse(std::vector<Pnt> points, const TraverseClosing &closing, bool isEndAdjusted = false);

    int legs() const { return m_legs; }
    double length() const;
    bool hasClosingPoint() const { return crds_xyDefined(m_known); }
    /// Returns the name of the closing point if the last shot was stored under that name. Its known coordinates are
    /// lost then, and the traverse can't be closed. Otherwise returns an empty text.
    const QString &sharedEndName() const { return m_sharedEndName; }
    const Pnt &known() const { return m_known; }
    const PntXYZ &computed() const { return m_computed; }
    /// Returns computed minus known, in degrees; undefined without a closing station and direction.
    double angularMisclosure() const;
    /// Returns known minus computed.
    double verticalMisclosure() const { return m_known.z - m_computed.z; }

    // Each function returns the points that move; none if the traverse has no length or a known value is missing.
    std::vector<Pnt> adjustedByCompassRule() const;
    std::vector<Pnt> adjustedByAngles() const;
    std::vector<Pnt> adjustedElevations() const;

private:
    std::vector<Pnt> spreadByLength(const PntXYZ &correction) const;

    std::vector<Pnt> m_points;
    bool m_isEndAdjusted;
    int m_legs = 0; // without the shot to the closing backsight
    double m_closingAzimuth = undefined;
    Pnt m_known;
    PntXYZ m_computed;
    QString m_sharedEndName;
};

/// Returns the nearest other point within the horizontal distance `limit`, to propose as the end of a traverse.
std::optional<Pnt> FindNearestOtherPoint(CSvPnts &points, const Pnt &reference, double limit);

/// Returns the stations of the last recorded traverse, and the point that its last shot went to. Returns an empty list
/// if there is no traverse.
QStringList traverseOf(const RecordedState &job);

/// Returns the points with their present coordinates, so that one adjustment builds on the other. A deleted point has
/// only its name.
std::vector<Pnt> pointsOf(const QStringList &traverse, const PointSource &points);
