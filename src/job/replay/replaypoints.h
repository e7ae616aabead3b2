#pragma once

#include "job/replay/rawreplay.h"

#include <unordered_map>

/// The points as a replay knows them so far: its own, and behind them the project's.
///
/// One name may stand for several points in turn: a point ends where it is deleted or replaced. An AP record adjusts
/// the point for all its time, so in the second pass observations rest on the adjusted place from the beginning.
class ReplayPoints : public PointSource {
public:
    explicit ReplayPoints(const PointSource &project) : m_project(project) { }

    std::optional<Pnt> pointRecord(const QString &name) const override;
    QString nameInRecords(const QString &recorded) const override { return m_project.nameInRecords(recorded); }

    /// The project may know it without.
    bool isRecorded(const QString &name) const { return find(name); }

    /// By a sight, and not moved since.
    bool isObserved(const QString &name) const
    {
        const Entry *own = find(name);
        return own && own->origin == ReplayedPoint::Computed;
    }
    /// There the sight has it, whatever an adjustment says.
    PntXYZ observedPlace(const QString &name) const { return find(name)->place; }

    /// By it observations know the point, also when it has ended. 0 where no record gives it.
    qint64 firstLineOf(const QString &name) const
    {
        const Entry *own = find(name);
        return own ? own->firstLine : 0;
    }
    /// Its own record is all that has given its place.
    bool isFromOwnRecord(const QString &name) const
    {
        const Entry *own = find(name);
        return own && own->origin == ReplayedPoint::Stored;
    }
    /// As an AP record would do that. An undefined elevation stays.
    void moveTo(const QString &name, const PntXYZ &place);
    void adjustEndedPoint(qint64 firstLine, const PntXYZ &place)
    {
        adjustAt(firstLine, [&place](PntXYZ &adjusted) { adjusted = place; });
    }
    /// A record at this line gives the point. AP stands against all but AP, an observation against SP, GS and OC.
    void store(const ReplayedPoint &point, qint64 line);
    /// The point that has the name ends here.
    void remove(const QString &name);
    /// The point ends here, and the next record gives it a successor.
    void replace(const QString &name);
    void rename(const QString &oldName, const QString &newName);
    void followStep(const ReplayNote &note) { m_former.follow(note, m_own); }
    /// The record only tells the point again. False when the records have given no such point.
    bool keep(const QString &name, const QString &code);
    /// The records have given the point. From this line on it has this elevation, whatever its observation gives.
    void overrideElevation(const Pnt &point, qint64 line);
    /// The records have given the point, and it has had this elevation from the beginning.
    void adjustElevation(const Pnt &point);
    /// The next adjustment leaves an elevation that was told for itself to its own record.
    void adjustNextInPlan() { m_isInPlan = true; }
    void setCode(const QString &name, const QString &code);
    /// Until another record gives the point.
    void setRole(const QString &name, int role);
    /// They stay with the point until it ends. One to be staked out has the role that it, or the point that it
    /// replaced, had before.
    void setTraits(const QString &name, const PointTraits &traits);
    /// The project's points hold in place of those that the records end with.
    void preferProject();
    bool hasAdjustments() const { return !m_adjusted.empty() || !m_adjustedWithoutRecord.empty(); }
    /// Forgets the points, but not their adjustments: of several, the last one holds from now on.
    void beginNextPass(const std::function<void(double done)> &progress)
    {
        m_own.clear();
        m_former = {};
        progress(0.5);
        m_replaced.clear();
        m_overrides.clear();
        m_isSecondPass = true;
        for (const auto &[line, place] : std::exchange(m_newAdjustments, {}))
            m_adjusted[line] = place;
    }
    /// Adjustments that rest on others have come out otherwise in this pass. They hold from the next one on.
    bool hasNewAdjustments() const { return !m_newAdjustments.empty(); }
    /// Hands them out in the order in which they were first recorded.
    void take(const std::function<void(ReplayedPoint &point)> &use, Progress::Part *taking = nullptr);

private:
    /// Small, as there may be a million of them. Its name is known by where it stands, its position to the replay.
    struct Entry {
        PntXYZ place;
        QString code;
        qint64 firstLine = 0; // tells this point from others of its name
        PointTraits traits;
        std::int8_t role = 0;
        bool exists = false;
        ReplayedPoint::Origin origin = ReplayedPoint::Stored;
        qint32 elevationOverriddenAt = 0; // the line that gave it its elevation; 0 for that of its place

        Pnt record(const QString &name) const;
        ReplayedPoint take(const QString &name);
    };
    const Entry *find(const QString &name) const;
    static void takeCode(Entry &entry, const Pnt &point);
    Pnt adjusted(const Entry &entry, const QString &name) const;
    void adjust(const Entry &entry, const PntXYZ &place);
    void adjustAt(qint64 line, const std::function<void(PntXYZ &adjusted)> &change);

    const PointSource &m_project;
    std::unordered_map<QString, Entry> m_own;
    UndoneSteps<std::unordered_map<QString, Entry>> m_former;
    struct Role {
        int told = 0; // by the record
        int marked = 0; // by the traits
    };
    std::unordered_map<QString, Role> m_replaced; // by the last record of the point
    std::unordered_map<qint64, std::vector<qint64>> m_overrides; // by first line, those that gave other elevations
    std::unordered_map<qint64, PntXYZ> m_adjusted; // by first line, and by that of an elevation told later
    std::unordered_map<qint64, PntXYZ> m_newAdjustments; // those of them that a later pass found elsewhere
    std::unordered_map<QString, PntXYZ> m_adjustedWithoutRecord; // points that only the project knew before
    bool m_isSecondPass = false;
    bool m_isInPlan = false; // the next adjustment
};
