#pragma once

#include "job/replay/rawreplay.h"

#include <unordered_map>

/// The points that a replay knows so far: those that the records have given and, for other names, the project's.
///
/// A name may stand for several points in turn: a point ends when it is deleted or replaced. An AP record adjusts its
/// point from the beginning, so from the second pass on, earlier observations are computed with the adjusted place.
class ReplayPoints : public PointSource {
public:
    explicit ReplayPoints(const PointSource &project) : m_project(project) { }

    std::optional<Pnt> pointRecord(const QString &name) const override;
    QString nameInRecords(const QString &recorded) const override { return m_project.nameInRecords(recorded); }

    /// Returns whether the records have given the point. The project may have points without records.
    bool isRecorded(const QString &name) const { return find(name); }

    /// Returns whether the point's place comes from an observation and was not adjusted since.
    bool isObserved(const QString &name) const
    {
        const Entry *own = find(name);
        return own && own->origin == ReplayedPoint::Computed;
    }
    /// Returns the place in the point's last record, without adjustments by later records. The records must have given
    /// the point.
    PntXYZ observedPlace(const QString &name) const { return find(name)->place; }

    /// Returns the line of the point's first record, which adjustEndedPoint() needs once the point has ended; 0 if the
    /// records have no such point now.
    qint64 firstLineOf(const QString &name) const
    {
        const Entry *own = find(name);
        return own ? own->firstLine : 0;
    }
    /// Returns whether the point's place comes from a record with coordinates, such as SP or GS, and was not adjusted
    /// since.
    bool isFromOwnRecord(const QString &name) const
    {
        const Entry *own = find(name);
        return own && own->origin == ReplayedPoint::Stored;
    }
    /// Corrects an observed point from which nothing was measured yet.
    void correctObserved(const QString &name, const PntXYZ &place) { m_own[name].place = place; }
    /// Moves the point as an AP record would. An undefined elevation leaves the present one.
    void moveTo(const QString &name, const PntXYZ &place);
    void adjustEndedPoint(qint64 firstLine, const PntXYZ &place)
    {
        adjustAt(firstLine, [&place](PntXYZ &adjusted) { adjusted = place; });
    }
    /// Takes the point from the record at this line. If the point exists, AP records count more than all others, and
    /// observations more than SP, GS and OC records, which are then ignored.
    void store(const ReplayedPoint &point, qint64 line);
    /// Ends the point that has this name.
    void remove(const QString &name);
    /// Ends the point; the next record gives another one with the same name.
    void replace(const QString &name);
    void rename(const QString &oldName, const QString &newName);
    void followStep(const ReplayNote &note) { m_former.follow(note, m_own); }
    /// Takes the code from a record that only repeats the point. Returns false if the records have not given the point.
    bool keep(const QString &name, const QString &code);
    /// Gives the point this elevation from this line on, whatever its observation gives. The records must have given
    /// the point.
    void overrideElevation(const Pnt &point, qint64 line);
    /// Gives the point this elevation for the time before, too, back to the last override or the point's beginning. The
    /// records must have given the point.
    void adjustElevation(const Pnt &point);
    /// Makes the next adjustment leave the point's elevation alone.
    void adjustNextInPlan() { m_isInPlan = true; }
    void setCode(const QString &name, const QString &code);
    /// Sets the point's role until another record gives the point.
    void setRole(const QString &name, int role);
    /// Sets attributes that stay until the point ends. A point to be staked out keeps the role that it, or the point
    /// that it replaced, had before.
    void setTraits(const QString &name, const PointTraits &traits);
    /// Makes the project's places count in the next pass, in place of those that the records give.
    void preferProject();
    bool hasAdjustments() const { return !m_adjusted.empty() || !m_adjustedWithoutRecord.empty(); }
    /// Forgets the points, but keeps their adjustments; the last one of each point counts from now on.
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
    /// Returns whether adjusted places came out differently in this pass, because they depend on each other. The new
    /// places count from the next pass on.
    bool hasNewAdjustments() const { return !m_newAdjustments.empty(); }
    /// Passes the points to `use`, in the order in which they were first recorded, and removes them.
    void take(const std::function<void(ReplayedPoint &point)> &use, Progress::Part *taking = nullptr);

private:
    /// A point, without its name, which is the key of the map, and without its GNSS position, which the replay has.
    /// Kept small, as there may be a million.
    struct Entry {
        PntXYZ place;
        QString code;
        qint64 firstLine = 0; // identifies the point among others of its name
        PointTraits traits;
        std::int8_t role = 0;
        bool exists = false;
        ReplayedPoint::Origin origin = ReplayedPoint::Stored;
        qint32 elevationOverriddenAt = 0; // line of the record that overrode the elevation; 0 if none did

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
        int fromRecord = 0; // from the point's record
        int fromAttributes = 0; // from its attributes
    };
    std::unordered_map<QString, Role> m_replaced; // roles of points that were replaced, by name
    std::unordered_map<qint64, std::vector<qint64>> m_overrides; // lines that overrode elevations, by first line
    std::unordered_map<qint64, PntXYZ> m_adjusted; // by first line; elevations also by the line that overrode
    std::unordered_map<qint64, PntXYZ> m_newAdjustments; // adjustments that came out differently in this pass
    std::unordered_map<QString, PntXYZ> m_adjustedWithoutRecord; // points that only the project had
    bool m_isSecondPass = false;
    bool m_isInPlan = false; // the next adjustment is in plan only
};
