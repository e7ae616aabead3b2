#pragma once

#include "foundation/geometry/cogorecords.h"
#include "foundation/instrumentkind.h"

#include <QHash>
#include <QSet>

#include <functional>
#include <optional>

class CgPoint;
class CSvPnts;
class CTDSRaw;
class StakingListQM;
struct JobState;

/// The points that the records tell to be marked already: those that were staked, and those that a set-up stood on or
/// was computed from.
QSet<QString> markedPointNames(const CTDSRaw &raw);

/// Chooses the point to stake next: from the staking list in its order, or by name from all.
class DesignPoints {
public:
    /// All borrowed, but the names of the marks on the ground.
    DesignPoints(const CSvPnts &points, const StakingListQM &list, const JobState &job, InstrumentKind instrument,
        QSet<QString> marks = {});

    /// The instrument stands on it.
    bool IsSetupPoint(const QString &name) const;
    bool isStaked(const QString &name) const;

    /// Both go on from the other end. Without the list they come to every point but the station.
    std::optional<Pnt> FindNextPoint(const QString &from, bool usesList) const { return step(from, usesList, true); }
    std::optional<Pnt> FindPreviousPoint(const QString &from, bool usesList) const
    {
        return step(from, usesList, false);
    }
    /// The one after `last`, or the nearest, of those whose role is to stake out, typed or computed. The marks on the
    /// ground are passed over. Without a position the station stands in; without both there is none.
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
