#pragma once

#include "datamodel/points/pointstorebase.h"
#include "document/points/cgpointsqm.h"
#include "job/orientate.h"
#include "job/points/linecommand.h"
#include "job/points/pointevent.h"
#include "job/points/pointfiles.h"
#include "job/points/pointtostore.h"
#include "job/questions.h"
#include "job/raw/rawfile.h"

#include <QObject>

#include <algorithm>
#include <cstdint>
#include <deque>
#include <memory>
#include <vector>

class EllipsoidalPoints;
class NextPointId;
class PositionConverter;
struct JobState;
struct PointChange;
struct ReplayResult;
struct ReplayedPoint;

class CSvPnts;

/// The one gate to the project's points. Whoever stores, changes or deletes a point hands the change over together with
/// its raw records; table, records and figures take all of it or nothing, and then everyone is told by signal.
///
///     RawRecords records = raw.records();
///     records.WriteSideshot(station, point, shot);
///     if (const auto failure = store.AddOrReplacePoint({.record = point, .origin = origin}, records))
///         questions.tell(title, failure->text);
///
/// The store completes the records so that replaying them gives the table: it notes which of them replace a point, and
/// writes an SP for a point that none of them gives.
class CSvPnts : public QObject, public CSvPnts_QMBase, public PointSource {
    Q_OBJECT

public:
    /// So many stored points can be taken back.
    static constexpr std::size_t mostRecent = 10;

    /// All borrowed; they outlive the store.
    CSvPnts(JobState &job, JobQuestions &questions);
    ~CSvPnts() override;

    /// The project's points, in place of those held before. Their table is open.
    void Attach(std::unique_ptr<CgPointsQM> points, const QString &projectFolder);
    void ReleaseCollection();
    CgPointsQM *collection() const { return m_points.get(); }
    CTDSRaw &raw() { return m_raw; }
    const PointFiles &files() const { return m_files; }
    /// One for all who ask, since to find them may take a reading of all records.
    EllipsoidalPoints &ellipsoidal() { return *m_ellipsoidal; }
    /// How often a replay has moved points.
    int replays() const { return m_replays; }
    /// Counts up before anyone is told of a change, so that what was computed from the points knows that it is stale.
    quint64 revision() const { return m_revision; }
    /// Where the records of the last step begin in the raw data file.
    qint64 lastStep() const { return m_lastStepAt; }
    void setListener(PointListener *follower) { m_listener = follower; }
    /// Point names may have letters; otherwise they are whole numbers.
    void setAlphaNumericIds(bool allowed) { m_alphaNumericIds = allowed; }

    // Looking up. Names are compared exactly: two names that differ in an accent are two points.
    CgPointQM *FindPoint(const QString &name) const override;
    CgPointQM *FindPointNoCase(const QString &name) const;
    bool PointExists(const QString &name) const { return FindPoint(name) != nullptr; }
    std::optional<Pnt> pointRecord(const QString &name) const override;
    QString nameInRecords(const QString &recorded) const override;
    bool GetPointRecord(Pnt &record, const QString &name) const;
    /// A point's identifier stays its own for as long as the project exists.
    CgPointQM *PointFromHandle(long handle) const;
    CgPoint *GetPointById(long id) override { return PointFromHandle(id); }
    CgPointQM *FirstPoint() const { return m_points ? m_points->firstPoint() : nullptr; }
    CgPointQM *LastPoint() const { return m_points ? m_points->lastPoint() : nullptr; }
    /// Replaces the record by the next point in the order of names; an empty name gives the first.
    bool NextPointRecord(Pnt &record) const { return step(record, true); }
    bool PrevPointRecord(Pnt &record) const { return step(record, false); }
    int GetCount() const { return m_points ? m_points->points().size() : 0; }
    /// Role 0 accepts every role. The station of a connected total station is never the nearest.
    CgPointQM *FindNearestPoint(double east, double north, const QString &excluded, int role, bool excludeStaked) const;

    /// While a step is under way: one point that it changes, by which it can be told later whether it was completed.
    StepInDoubt witnessOf(const std::vector<PointEvent> &events) const;

    // Names
    /// Nothing when a new point can have this name.
    [[nodiscard]] std::optional<Failure> CheckPointName(const QString &name) const;
    /// Raises the number at the end until the name is free; false when there is no such name.
    bool MakeUniqueName(QString &name) const;

    // Changes
    [[nodiscard]] std::optional<Failure> AddOrReplacePoint(const PointToStore &point, const RawRecords &records)
    {
        return AddOrReplacePoints({point}, records);
    }
    [[nodiscard]] std::optional<Failure> AddOrReplacePoint(const PointToStore &point)
    {
        return AddOrReplacePoints({point});
    }
    /// As one step: an import, or the points of a calculation.
    [[nodiscard]] std::optional<Failure> AddOrReplacePoints(
        const std::vector<PointToStore> &points, const RawRecords &records);
    [[nodiscard]] std::optional<Failure> AddOrReplacePoints(const std::vector<PointToStore> &points);
    /// Any number of points as one step, such as those of a file: `next` hands out one after the other and words its
    /// records. Other changes are refused until there is none.
    using PointSupply = std::function<std::optional<PointToStore>(RawRecords &records)>;
    [[nodiscard]] std::optional<Failure> StorePoints(const PointSupply &next, qsizetype expected = 0);
    [[nodiscard]] std::optional<Failure> RenamePoint(const QString &oldName, const QString &newName);
    /// With `warn` the surveyor is asked before the station or backsight goes. False: he said no, or it failed and he
    /// was told.
    bool DeletePoint(const QString &name, bool warn);
    /// Before a point of the set-up is deleted, which ends with it. Empty for all others.
    QString setUpQuestion(const QString &name) const;
    /// Likewise, to be added to another question.
    QString setUpRemark(const QStringList &names) const;
    /// As one step. Nothing is asked.
    [[nodiscard]] std::optional<Failure> DeletePoints(const QStringList &names);
    /// Other attributes than place and code: `change` gets the point as it is.
    [[nodiscard]] std::optional<Failure> EditPoint(const QString &name, const std::function<void(CgPointQM &)> &change)
    {
        return EditPoints({name}, change);
    }
    /// As one step.
    [[nodiscard]] std::optional<Failure> EditPoints(
        const QStringList &names, const std::function<void(CgPointQM &)> &change);
    /// Gives the points of these names these coordinates, as one step; all else about them stays. The records hold an
    /// AP for each, and name what they were fitted onto.
    [[nodiscard]] std::optional<Failure> MovePoints(
        const std::vector<Pnt> &places, RawRecords records, bool endsSetup, const QStringList &onto = {});
    /// Moves the points to where `transform` says. Answers how many.
    int TransformSelected(const QStringList &names, const std::function<PntXYZ(const PntXYZ &)> &transform);
    /// The point that lies at this place already, if the surveyor wants such points used; he is asked once.
    const CgPointQM *pointToReuse(const PntXYZ &place);
    /// A vertex of a drawing or of line work becomes a point with the next free name, or refers to the point that lies
    /// there already: the surveyor chooses once for the whole run of the program. The record becomes that point.
    [[nodiscard]] std::optional<Failure> StoreGeneratedPoint(
        Pnt &record, NextPointId &nextName, const QString &note = {});
    /// What a replay computed, with the records that it counted as coming. Points keep what marks them as control or
    /// for staking out. The replay's own points are gone then: a million of them need much memory. The caller tells of
    /// the orientation, once that has followed.
    [[nodiscard]] std::optional<Failure> applyReplay(ReplayResult &replayed, const RawRecords *records = nullptr);
    /// Where a point was measured by GNSS, if it was.
    std::optional<GnssPosition> positionOf(const CgPointQM &point) const;
    /// Where its position lies by this converter, whatever coordinates the point has; nothing without a position.
    std::optional<PntXYZ> measuredPlace(const CgPointQM &point, PositionConverter &positions) const;
    /// Where points were measured by GNSS. Most point tables have no room for it, so it comes from the records.
    void takePositions(const ReplayResult &replayed);

    /// The voice note that was recorded while the point just stored was entered becomes its own.
    [[nodiscard]] std::optional<Failure> takeNewVoiceNote(const QString &name);

    /// Brings back what was just deleted, and returns the names. Else it asks, then takes back the last step that
    /// stored points: new ones are deleted. What it replaced returns only while nothing else was recorded or changed
    /// since, and then the job is as if the step had not been.
    QStringList UndoLastPoint();
    /// The number of the last step, if it can be taken back as if it had not been; else 0.
    std::uint16_t lastUndoableStep() const
    {
        return m_steps.empty() || !isLast(m_steps.front()) ? 0 : m_steps.front().number;
    }
    [[nodiscard]] std::optional<Failure> undoLastStep();
    /// The records of the last step have put another set-up in force, and this one comes back with what they replaced.
    void rememberSetup(const COrientate &before)
    {
        if (!m_steps.empty())
            m_steps.front().setup = before;
    }
    void ClearRecent();
    /// Whoever remembers something for a step's being taken back may forget it by then.
    bool canBeUndone(std::uint16_t step) const;
    /// The name that undo would take back, empty for none.
    QString lastStored() const
    {
        return m_steps.empty() || m_steps.front().isDeletion ? QString() : m_steps.front().points.back().name;
    }

signals:
    /// The change is on the medium.
    void pointsChanged(const std::vector<PointEvent> &events);
    /// Another project's points, or none.
    void pointsReplaced();
    /// The instrument's station or backsight was deleted or has become another mark, and the orientation ended with it;
    /// or that was taken back.
    void orientationLost();

private:
    /// What a step has stored or deleted.
    struct Stored {
        QString name;
        std::unique_ptr<CgPointQM> before; // none when the point was new
    };
    /// A step that can be taken back.
    struct Step {
        std::uint16_t number = 0;
        std::vector<Stored> points = {};
        std::vector<std::pair<QString, int>> staked = {}; // points that were staked with it, and their roles before
        std::optional<QByteArray> voiceNote = {}; // of the point before, where this one brought its own; empty for none
        CTDSRaw::Step records = {};
        COrientate setup{}; // before it
        bool isDeletion = false; // gone with the next step
        bool isSuperseded = false; // points were changed since by what can't be taken back

        bool hasReplaced() const
        {
            return std::ranges::any_of(points, [](const Stored &stored) { return stored.before != nullptr; });
        }
        QStringList names() const
        {
            QStringList names;
            for (const Stored &stored : points)
                names << stored.name;
            return names;
        }
    };
    using Change = std::function<std::optional<Failure>(std::vector<PointEvent> &)>;

    bool step(Pnt &record, bool forward) const;
    /// With `undone` that step's records go, as if it had not been.
    [[nodiscard]] std::optional<Failure> change(const Change &change, const RawRecords *records,
        const std::function<void()> &whenWritten = {}, const Step *undone = nullptr);
    void setPosition(CgPointQM &point, const GnssPosition &position) const;
    std::unique_ptr<CgPointQM> stateAfter(const PointToStore &point, const CgPointQM *existing) const;
    static PointToStore replayedPoint(const ReplayedPoint &point, const CgPointQM *present);
    /// Without `changes` the point comes from a replay.
    [[nodiscard]] std::optional<Failure> store(
        const PointToStore &point, std::vector<PointEvent> &events, std::vector<PointChange> *changes);
    PointChange changeOf(const CgPointQM *before, const CgPointQM &after) const;
    [[nodiscard]] std::optional<Failure> edit(const QString &name, const std::function<void(CgPointQM &)> &edit,
        RawRecords &records, std::vector<PointEvent> &events);
    [[nodiscard]] std::optional<Failure> remove(const QString &name, std::vector<PointEvent> &events);
    std::uint16_t remember(const QString &name, const CgPointQM *before);
    void joinStakingList(CgPointQM &point);
    [[nodiscard]] std::optional<Failure> markStaked(
        const PointToStore &stake, RawRecords &records, std::vector<PointEvent> &events);
    void rememberStep();
    void forget(const QStringList &points);
    void endDeletion();
    void afterwards(const std::vector<PointEvent> &events, bool hasNewSetup);
    bool isLast(const Step &step) const { return !step.isSuperseded && m_raw.endsWith(step.records); }
    bool canUndo(const Step &last) const;
    [[nodiscard]] std::optional<Failure> undo(
        Stored &stored, std::uint16_t step, RawRecords &records, std::vector<PointEvent> &events);
    void undoFiles(const Step &last) const;

    JobState &m_job;
    JobQuestions &m_questions;
    CTDSRaw m_raw;
    std::unique_ptr<CgPointsQM> m_points;
    std::unique_ptr<EllipsoidalPoints> m_ellipsoidal;
    PointFiles m_files;
    PointListener *m_listener = nullptr;
    bool m_alphaNumericIds = true;
    bool m_isChanging = false;
    bool m_isApplyingReplay = false;
    quint64 m_revision = 0;
    int m_replays = 0;
    qint64 m_lastStepAt = 0;
    std::optional<bool> m_reusesPoints; // at the same place; asked when it first matters
    mutable std::optional<QHash<QString, QString>> m_namesWithCommas; // by their words in records
    std::deque<Step> m_steps; // newest first
    Step m_step; // under way
    QStringList m_permanentlyChanged; // in that step, by what can't be taken back
    std::uint16_t m_lastStep = 0;
    long m_lastListed = -1; // the last place in the staking list; -1 until the step under way needs it
};
