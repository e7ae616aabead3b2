#pragma once

#include "foundation/geometry/cogorecords.h"
#include "foundation/instrumentkind.h"

#include <QHash>
#include <QSet>

#include <functional>
#include <optional>

class CgPoint;
class CgPointQM;
class CSvPnts;
class StakingListQM;
struct JobState;

/// Chooses the point to stake next: from the staking list in its order, or from all points by name.
class DesignPoints {
public:
    /// All borrowed, but the names of the points that have been staked without the list.
    DesignPoints(const CSvPnts &points, const StakingListQM &list, const JobState &job, InstrumentKind instrument,
        QSet<QString> staked = {});

    /// The instrument stands on it.
    bool IsSetupPoint(const QString &name) const;
    bool isStaked(const QString &name) const;

    /// Both go on from the other end, and pass over station and backsight, stakes, and what has been staked.
    std::optional<Pnt> FindNextPoint(const QString &from, bool usesList) const { return step(from, usesList, true); }
    std::optional<Pnt> FindPreviousPoint(const QString &from, bool usesList) const
    {
        return step(from, usesList, false);
    }
    /// The one after `last`, or the nearest. Without a position the station stands in; without both there is none.
    std::optional<Pnt> PickPointToStake(const PntXYZ &position, const QString &last, bool nearest, bool usesList) const;
    /// PickPointToStake for a surveyor who has named none. What is listed to be staked out comes first, in its order,
    /// also where he does not use the list. Nothing once all of that is staked.
    std::optional<Pnt> propose(const PntXYZ &position, const QString &last, bool nearest, bool usesList) const;
    /// Whether points of the list are still to be staked out.
    bool isListWaiting() const;

private:
    std::optional<Pnt> step(const QString &from, bool usesList, bool forward) const;
    std::optional<Pnt> walk(const QString &from, bool usesList, bool forward) const;
    bool hasListed(int role) const;
    std::optional<Pnt> nearestTo(const PntXYZ &position, const QString &last) const;
    bool isDone(const CgPoint &point) const;
    bool isCandidate(const Pnt &point, bool usesList) const;

    const CSvPnts &m_points;
    const StakingListQM &m_list;
    const JobState &m_job;
    InstrumentKind m_instrument;
    QSet<QString> m_staked;
};
