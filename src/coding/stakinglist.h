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

/// The points that the surveyor wants to stake out, in their order. Each point carries its own place in the list, so
/// the list is as lasting as the points. Points that are stored to be staked out join it by themselves.
///
/// Changes go through the point store; where one fails the surveyor is told.
class StakingListQM : public QObject {
    Q_OBJECT

public:
    /// All borrowed.
    StakingListQM(CSvPnts &points, JobState &job, JobQuestions &questions);

    /// In their order.
    std::vector<CgPointQM *> entries() const;
    /// 0 for points that are not in the list.
    int GetStakeOrderOf(const QString &name) const;

    /// At the end of the list. False when none of them exists or is new to it.
    bool AddPoints(const QStringList &names);
    bool AddByName(const QString &name) { return AddPoints({name}); }
    /// Those that were still to be staked out have no role then.
    void RemovePoints(const QStringList &names);
    void RemovePoint(const QString &name) { RemovePoints({name}); }
    void ClearList();
    /// Changes places with the point before or behind it.
    void MoveItem(const QString &name, bool up);
    void OrderByName();
    /// From this point always to the nearest one that is left.
    void OrderByNearest(const QString &start);
    /// The points keep their places, and are passed over from now on.
    void MarkStaked(const QStringList &names);
    void MarkStaked(const QString &name) { MarkStaked(QStringList{name}); }
    /// A point was staked, perhaps without the list.
    void markDesignStaked(const QString &design, bool usesList);
    /// Whether the design point is done with by its stake. One that waits in the list is, however it was chosen; while
    /// the list is used any other is, too. Control stays control.
    static bool isCompletedByStake(const CgPoint *design, bool usesList);

    /// The next or previous point that is still to be staked out, from the other end after the last one. One that was
    /// found and measured is not. While a total station is the instrument, its station and backsight are passed over.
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
    /// With the entries that come of it, where they are known.
    bool edit(const QStringList &names, const std::function<void(CgPointQM &)> &change,
        const std::vector<CgPointQM *> &order = {});
    void number(const std::vector<CgPointQM *> &order);
    void follow(const std::vector<PointEvent> &events);

    CSvPnts &m_points;
    JobState &m_job;
    JobQuestions &m_questions;
    mutable std::optional<quint64> m_entriesOf; // that revision of the points
    mutable std::vector<CgPointQM *> m_entries;
};
