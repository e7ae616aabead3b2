#pragma once

#include "foundation/geometry/cogorecords.h"
#include "foundation/instrumentkind.h"

#include <QHash>
#include <QSet>

#include <functional>
#include <optional>

class CgPoint;
class CSvPnts;
class StakingListQM;
struct JobState;

/// Returns the names of the points that are already marked on the ground according to the records: staked points,
/// stations, backsights, and points used in resections.
QSet<QString> markedPointNames(CSvPnts &points);

/// Chooses the point to stake next: from the staking list in its order, or by name from all points.
class DesignPoints {
public:
    /// Borrows all but `marks`, the names of points that are already marked on the ground.
    DesignPoints(const CSvPnts &points, const StakingListQM &list, const JobState &job, InstrumentKind instrument,
        QSet<QString> marks = {});

    /// Returns whether the total station stands on the point.
    bool IsSetupPoint(const QString &name) const;
    bool isStaked(const QString &name) const;

    /// Returns the point after `from`, and after the last one the first. With the staking list, only points that are
    /// still to be staked count; without it, all points with coordinates but the station.
    std::optional<Pnt> FindNextPoint(const QString &from, bool usesList) const { return step(from, usesList, true); }
    std::optional<Pnt> FindPreviousPoint(const QString &from, bool usesList) const
    {
        return step(from, usesList, false);
    }
    /// Returns the point to stake next: the nearest one, or the one after `last`. Without the staking list, this is a
    /// point to stake out, or a typed or computed point that is not yet marked on the ground. The station stands in for
    /// an undefined `position`; without both, the order counts. Returns nullopt if no point is left, or without a
    /// position, a list and a last point.
    std::optional<Pnt> PickPointToStake(const PntXYZ &position, const QString &last, bool nearest, bool usesList) const;

private:
    std::optional<Pnt> step(const QString &from, bool usesList, bool forward) const;
    using Test = bool (DesignPoints::*)(const CgPoint &point) const;
    std::optional<Pnt> walk(const QString &from, bool forward, Test isWanted) const;
    std::optional<Pnt> nearestTo(const PntXYZ &position, const QString &last) const;
    bool hasPlace(const CgPoint &point) const;
    bool isPlanned(const CgPoint &point) const;

    const CSvPnts &m_points;
    const StakingListQM &m_list;
    const JobState &m_job;
    InstrumentKind m_instrument;
    QSet<QString> m_marks;
};
