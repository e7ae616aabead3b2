#pragma once

#include "foundation/instrumentkind.h"
#include "job/points/pointevent.h"

#include <QObject>

#include <optional>
#include <vector>

class CSvPnts;
class CgPoint;
class CgPointQM;
class JobQuestions;
struct JobState;

/// The points that the surveyor wants to stake out, in their order. Each point stores its own place in the list, so the
/// list is saved with the points. Points that are stored to be staked out join it automatically.
///
/// Changes go through the point store. If one fails, the surveyor is told.
class StakingListQM : public QObject {
    Q_OBJECT

public:
    /// Borrows all arguments, which must outlive this object.
    StakingListQM(CSvPnts &points, JobState &job, JobQuestions &questions);

    /// Returns the points of the list in their order.
    std::vector<CgPointQM *> entries() const;
    /// Returns the place of a point in the list, or 0 if it is not there.
    int GetStakeOrderOf(const QString &name) const;

    /// Adds points at the end of the list. Returns false if none of them exists and is new to the list.
    bool AddPoints(const QStringList &names);
    bool AddByName(const QString &name) { return AddPoints({name}); }
    /// Removes points from the list. Those that were still to be staked out lose their role.
    void RemovePoints(const QStringList &names);
    void RemovePoint(const QString &name) { RemovePoints({name}); }
    void ClearList();
    /// Swaps the point with the one before or behind it.
    void MoveItem(const QString &name, bool up);
    void OrderByName();
    /// Sorts the list: beginning with `start`, the next point is always the nearest one that is left.
    void OrderByNearest(const QString &start);
    /// Marks points as staked out. They keep their places in the list, but are skipped from now on.
    void MarkStaked(const QStringList &names);
    void MarkStaked(const QString &name) { MarkStaked(QStringList{name}); }
    /// Marks a design point as staked out if isCompletedByStake() returns true for it.
    void markDesignStaked(const QString &design, bool usesList);
    /// Returns whether staking a design point completes it. That is so for a point that is to be staked out, and while
    /// the list is used for any other, too. A control point stays one.
    static bool isCompletedByStake(const CgPoint *design, bool usesList);

    /// Returns the next point that is still to be staked out; after the last one, the first. GetPreviousPoint() goes
    /// the other way. Both skip points that were found and measured, and the station and backsight of a total station.
    std::optional<Pnt> GetNextPoint(const QString &current, InstrumentKind instrument) const
    {
        return neighbour(current, instrument, true);
    }
    std::optional<Pnt> GetPreviousPoint(const QString &current, InstrumentKind instrument) const
    {
        return neighbour(current, instrument, false);
    }
    CgPointQM *FindNearestPoint(double northing, double easting, InstrumentKind instrument) const;

signals:
    void changed();

private:
    std::vector<CgPointQM *> findEntries() const;
    bool isOfSetup(const CgPointQM &point, InstrumentKind instrument) const;
    std::optional<Pnt> neighbour(const QString &current, InstrumentKind instrument, bool forward) const;
    /// Changes points through the point store. `order` is the list after the change, if it is known.
    bool edit(const QStringList &names, const std::function<void(CgPointQM &)> &change,
        const std::vector<CgPointQM *> &order = {});
    void number(const std::vector<CgPointQM *> &order);
    void follow(const std::vector<PointEvent> &events);

    CSvPnts &m_points;
    JobState &m_job;
    JobQuestions &m_questions;
    mutable std::optional<quint64> m_entriesOf; // the revision of the points to which m_entries belongs
    mutable std::vector<CgPointQM *> m_entries;
};
