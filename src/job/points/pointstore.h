#pragma once

#include "datamodel/points/pointstorebase.h"
#include "document/points/cgpointsqm.h"
#include "job/notes/storednote.h"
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

/// The one gate to the project's points. Code that stores, changes or deletes a point passes the change together with
/// its raw records. Table, records and figures take all of it or nothing; afterwards, signals announce the change.
///
///     RawRecords records = raw.records();
///     records.WriteSideshot(station, point, shot);
///     if (const auto failure = store.AddOrReplacePoint({.record = point, .origin = origin}, records))
///         questions.tell(title, failure->text);
///
/// The store completes the records so that a replay gives the same table: it notes which of them replace a point, and
/// writes an SP record for a point that none of them gives.
class CSvPnts : public QObject, public CSvPnts_QMBase, public PointSource {
    Q_OBJECT

public:
    /// The maximum number of steps that the surveyor can undo.
    static constexpr std::size_t maxUndoSteps = 10;

    /// Borrows both; they must outlive the store.
    CSvPnts(JobState &job, JobQuestions &questions);
    ~CSvPnts() override;

    /// Replaces the present points by those of the project. Their table must be open.
    void Attach(std::unique_ptr<CgPointsQM> points, const QString &projectFolder);
    void ReleaseCollection();
    CgPointsQM *collection() const { return m_points.get(); }
    CTDSRaw &raw() { return m_raw; }
    const PointFiles &files() const { return m_files; }
    /// Returns the one object for all callers, since finding these points may take a reading of all records.
    EllipsoidalPoints &ellipsoidal() { return *m_ellipsoidal; }
    /// Returns how many replays have moved points.
    int replays() const { return m_replays; }
    /// Returns a number that grows with each change, before other listeners hear of it, so that whatever was computed
    /// from the points can tell that it is stale.
    quint64 revision() const { return m_revision; }
    /// Returns where in the raw data file the records of the last step begin, in bytes.
    qint64 lastStep() const { return m_lastStepAt; }
    void setListener(PointListener *follower) { m_listener = follower; }
    /// Sets whether point names may contain letters. Otherwise they must be whole numbers.
    void setAlphaNumericIds(bool allowed) { m_alphaNumericIds = allowed; }

    // Lookup. Names are compared exactly: two names that differ in an accent are two points.
    CgPointQM *FindPoint(const QString &name) const override;
    CgPointQM *FindPointNoCase(const QString &name) const;
    bool PointExists(const QString &name) const { return FindPoint(name) != nullptr; }
    std::optional<Pnt> pointRecord(const QString &name) const override;
    QString nameInRecords(const QString &recorded) const override;
    bool GetPointRecord(Pnt &record, const QString &name) const;
    /// Returns the point with this identifier, or nullptr. A point keeps its identifier for as long as the project
    /// exists.
    CgPointQM *PointFromHandle(long handle) const;
    CgPoint *GetPointById(long id) override { return PointFromHandle(id); }
    CgPointQM *FirstPoint() const { return m_points ? m_points->firstPoint() : nullptr; }
    CgPointQM *LastPoint() const { return m_points ? m_points->lastPoint() : nullptr; }
    /// Replaces the record by the next point in the order of names, or by the first one if its name is empty. Returns
    /// false if there is none.
    bool NextPointRecord(Pnt &record) const { return step(record, true); }
    bool PrevPointRecord(Pnt &record) const { return step(record, false); }
    int GetCount() const { return m_points ? m_points->points().size() : 0; }
    /// Returns the nearest point, or nullptr. Role 0 accepts every role. The station of a connected total station is
    /// never the nearest point.
    CgPointQM *FindNearestPoint(double east, double north, const QString &excluded, int role, bool excludeStaked) const;

    /// Returns a point that the step under way has changed, with its former state. By this point, the next session can
    /// tell whether the table has the step.
    StepInDoubt witnessOf(const std::vector<PointEvent> &events) const;

    // Names

    /// Returns why the text cannot be a point's name, or nullopt if it can. Does not check whether a point has this
    /// name.
    [[nodiscard]] std::optional<Failure> CheckPointName(const QString &name) const;
    /// Increments the number at the end of the name until no point has the name. Returns false if there is no free one.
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
    /// Stores the points as one step, such as the results of a calculation.
    [[nodiscard]] std::optional<Failure> AddOrReplacePoints(
        const std::vector<PointToStore> &points, const RawRecords &records);
    [[nodiscard]] std::optional<Failure> AddOrReplacePoints(const std::vector<PointToStore> &points);
    /// Returns the next point for StorePoints() and adds its records; nullopt if there are no more.
    using PointSupply = std::function<std::optional<PointToStore>(RawRecords &records)>;
    /// Stores any number of points as one step, such as those of a file. All other changes are refused meanwhile.
    [[nodiscard]] std::optional<Failure> StorePoints(const PointSupply &next, qsizetype expected = 0);
    [[nodiscard]] std::optional<Failure> RenamePoint(const QString &oldName, const QString &newName);
    /// Deletes the point. With `warn`, the surveyor is asked first if it is the station or the backsight. Returns false
    /// if he declined, or if the deletion failed and he was told.
    bool DeletePoint(const QString &name, bool warn);
    /// Returns the question to ask before this point is deleted, if it is the station or the backsight: the set-up ends
    /// with it. Empty for all other points.
    QString setUpQuestion(const QString &name) const;
    /// Returns a remark for another question, which says that the set-up ends with one of these points; empty if it
    /// does not.
    QString setUpRemark(const QStringList &names) const;
    /// Deletes the points as one step, without a question.
    [[nodiscard]] std::optional<Failure> DeletePoints(const QStringList &names);
    /// Edits a stored point: `change` receives a copy to modify. Its name cannot be changed here; see RenamePoint().
    [[nodiscard]] std::optional<Failure> EditPoint(const QString &name, const std::function<void(CgPointQM &)> &change)
    {
        return EditPoints({name}, change);
    }
    /// Edits the points as one step.
    [[nodiscard]] std::optional<Failure> EditPoints(
        const QStringList &names, const std::function<void(CgPointQM &)> &change);
    /// Moves the points named in `places` to these coordinates, as one step; everything else about them stays. Pass an
    /// AP record for each of them. `onto` names the points to which they were fitted.
    [[nodiscard]] std::optional<Failure> MovePoints(
        const std::vector<Pnt> &places, RawRecords records, bool endsSetup, const QStringList &onto = {});
    /// Moves the points to where `transform` puts them, and ends the set-up. Returns how many were moved.
    int TransformSelected(const QStringList &names, const std::function<PntXYZ(const PntXYZ &)> &transform);
    /// Returns the point at this place if there is one and the surveyor wants to use such points again; else nullptr.
    /// He is asked only once.
    const CgPointQM *pointToReuse(const PntXYZ &place);
    /// Stores a vertex of a drawing or of line work as a point with the next free name, or uses the point that is
    /// already there (see pointToReuse()). `record` becomes that point.
    [[nodiscard]] std::optional<Failure> StoreGeneratedPoint(
        Pnt &record, NextPointId &nextName, const QString &note = {});
    /// Saves the points of a replay in the project, with the records that the replay read as `coming`. Control points
    /// and points for staking keep their role. Removes the points from `replayed`, since a million of them need much
    /// memory. Afterwards, the caller updates the orientation and emits orientationLost().
    [[nodiscard]] std::optional<Failure> applyReplay(ReplayResult &replayed, const RawRecords *records = nullptr);
    /// Returns the point's GNSS position with lengths in the project's unit, or nullopt if it has none.
    std::optional<GnssPosition> positionOf(const CgPointQM &point) const;
    /// Returns the place of the point's GNSS position by this converter, whatever coordinates the point has; nullopt
    /// without a position.
    std::optional<PntXYZ> measuredPlace(const CgPointQM &point, PositionConverter &positions) const;
    /// Takes the GNSS positions of the points from a replay. Most point tables have no room for them.
    void takePositions(const ReplayResult &replayed);

    /// Gives the point just stored the voice note that was recorded while it was being entered.
    [[nodiscard]] std::optional<Failure> takeNewVoiceNote(const QString &name);

    /// Restores the points that were just deleted, and returns their names. Otherwise undoes the last step that stored
    /// points, after a question: new points are deleted. Points that it replaced come back only if nothing else was
    /// recorded or changed since; the step's records are then removed, too.
    QStringList UndoLastPoint();
    /// Returns the number of the last step if nothing was recorded or changed since, so that it can be undone without a
    /// trace; else 0.
    std::uint16_t lastUndoableStep() const
    {
        return m_steps.empty() || !isLast(m_steps.front()) ? 0 : m_steps.front().number;
    }
    [[nodiscard]] std::optional<Failure> undoLastStep();
    /// Call this if the records of the last step have put another set-up in force. `before` comes back when the step is
    /// undone.
    void rememberSetup(const COrientate &before)
    {
        if (!m_steps.empty())
            m_steps.front().setup = before;
    }
    void ClearRecent();
    /// Returns whether this step can still be undone. Whatever was kept for that can otherwise be dropped.
    bool canBeUndone(std::uint16_t step) const;
    /// Returns the name of the point that undo would take back; empty if there is none, or if the last step was a
    /// deletion.
    QString lastStored() const
    {
        return m_steps.empty() || m_steps.front().isDeletion ? QString() : m_steps.front().points.back().name;
    }

signals:
    /// Points have changed, and the change is on the medium.
    void pointsChanged(const std::vector<PointEvent> &events);
    /// The store has the points of another project, or none.
    void pointsReplaced();
    /// The set-up in force has changed with its points: its station or backsight was deleted or moved, which ends the
    /// orientation, or that was undone. Also emitted after a replay.
    void orientationLost();

private:
    /// A point that a step has stored or deleted.
    struct Stored {
        QString name;
        std::unique_ptr<CgPointQM> before; // nullptr if the point was new
    };
    /// A step that can be undone.
    struct Step {
        std::uint16_t number = 0;
        std::vector<Stored> points = {};
        std::vector<std::pair<QString, int>> staked = {}; // points that the step staked out, and their former roles
        std::optional<QByteArray> voiceNote = {}; // former one of the last point, if replaced; empty for none
        CTDSRaw::Step records = {};
        COrientate setup{}; // before the step
        bool isDeletion = false; // the next step makes it permanent
        bool isSuperseded = false; // a change that cannot be undone came later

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
    /// Carries out a step: changes points and writes its records. With `undone`, the records of that step are removed
    /// instead, as if it had never been.
    [[nodiscard]] std::optional<Failure> change(const Change &change, const RawRecords *records,
        const std::function<void()> &whenWritten = {}, const Step *undone = nullptr);
    void setPosition(CgPointQM &point, const GnssPosition &position) const;
    std::unique_ptr<CgPointQM> stateAfter(const PointToStore &point, const CgPointQM *existing) const;
    static PointToStore replayedPoint(const ReplayedPoint &point, const CgPointQM *present);
    /// Stores a point as part of a step. Without `changes`, the point comes from a replay; `former` is its state before
    /// it was deleted.
    [[nodiscard]] std::optional<Failure> store(const PointToStore &point, std::vector<PointEvent> &events,
        std::vector<PointChange> *changes, const StoredNote &former = {});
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
    std::optional<bool> m_reusesPoints; // whether to use points at the same place again; asked when it first matters
    mutable std::optional<QHash<QString, QString>> m_namesWithCommas; // by their spelling in records
    std::deque<Step> m_steps; // newest first
    Step m_step; // the step under way
    QStringList m_permanentlyChanged; // points of that step with changes that cannot be undone
    std::uint16_t m_lastStep = 0;
    long m_lastListed = -1; // the last place in the staking list; -1 until the present step needs it
};
