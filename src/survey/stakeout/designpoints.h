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

/// What was staked since the project was opened. Points may get other names, and a stake may go again.
class StakedPoints {
public:
    /// The design point where it lies now. Without a stake it was only recorded.
    void add(const Pnt &design, const QString &stake) { m_stakes.insert(design.name, {stake, design}); }
    /// A correction has shown that its stake stands off.
    void stakeAgain(const QString &design);
    /// Where it lies now, its stake is right.
    void standsAgain(const Pnt &design);
    void pointRenamed(const QString &oldName, const QString &newName);
    /// The design points that are done with. One that lies elsewhere now is to be staked again.
    QSet<QString> done(const CSvPnts &points) const;
    /// The first of those to be staked again; empty for none. They are told once.
    QString takeMoved(const CSvPnts &points);

    QString last; // the design point that was chosen last

private:
    struct Stake {
        QString name;
        PntXYZ design;
        bool isOff = false;
    };
    static bool isToStakeAgain(const CSvPnts &points, const QString &design, const Stake &stake);

    QHash<QString, Stake> m_stakes; // by the name of the design point
};

/// Chooses the point to stake next: from the staking list in its order, or from all points by name.
class DesignPoints {
public:
    /// All borrowed, but the names of the points that are done with.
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
    /// also where he does not use the list. Nobody is led on to control, trees and other measured points behind it.
    std::optional<Pnt> propose(const PntXYZ &position, const QString &last, bool nearest, bool usesList) const;
    /// Whether points of the list are still to be staked out.
    bool isListWaiting() const;

private:
    std::optional<Pnt> step(const QString &from, bool usesList, bool forward) const;
    std::optional<Pnt> walk(const QString &from, bool usesList, bool forward) const;
    PntXYZ placeOr(const PntXYZ &position) const;
    bool hasListed(int role) const;
    QString lastStaked() const;
    using IsMeant = std::function<bool(const CgPointQM &)>;
    std::optional<Pnt> pickUnlisted(
        const PntXYZ &here, const QString &last, bool nearest, const IsMeant &isMeant) const;
    std::optional<Pnt> nearestTo(const PntXYZ &position, const QString &last, const IsMeant &isMeant) const;
    bool isDone(const CgPoint &point) const;
    bool isCandidate(const Pnt &point, bool usesList) const;

    const CSvPnts &m_points;
    const StakingListQM &m_list;
    const JobState &m_job;
    InstrumentKind m_instrument;
    QSet<QString> m_staked;
};
