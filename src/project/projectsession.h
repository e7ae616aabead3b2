#pragma once

#include "job/points/nextpointid.h"
#include "job/points/pointstore.h"
#include "job/replay/rawreplay.h"
#include "project/recomputed.h"
#include "project/settings/programsettings.h"
#include "project/settings/projectsettings.h"

#include <QElapsedTimer>
#include <QObject>

#include <memory>
#include <optional>
#include <vector>

/// The files that a project works with, for the surveyor to review whenever a project is created or opened.
struct ProjectFiles {
    ProjectPlace place;
    QString browseFolder;
    QString rawFile;
    QString automapSource;
    QString featureLibrary;
    bool isNewProject = false; // the format of the raw data file may still be chosen
    bool isEnciphered = false;

    // What the surveyor chose besides the paths.
    bool startsNewRawFile = false;
    ReplayMode points = ReplayMode::RestoreState; // which points to compute from the chosen raw data file
    bool takesNewAutomap = false;
};

/// The questions that arise when a project is opened. The program answers with dialogs, a test with values.
class ProjectQuestions : public JobQuestions {
public:
    /// Lets the surveyor review the project's files. Returns false to cancel the opening.
    virtual bool reviewFiles(ProjectFiles &files) = 0;
    /// Called if the raw data file is missing or cannot be written, since no work begins without one. Returns another
    /// path, the same path to create the file again, or nullopt to cancel the opening.
    virtual std::optional<QString> chooseOtherRawFile(const QString &path, const Failure &reason) = 0;
};

/// What the surveyor should know about a project that was just opened.
struct OpeningReport {
    std::vector<DamagedRecord> damagedRecords; // in the raw data file; they were skipped
    std::optional<QString> interruptedPoint; // a point of the step that the last session did not finish
    bool lostCoordinateSystem = false;
    std::size_t recomputedPoints = 0;
    QStringList notes; // on files that were empty, created again or set aside

    /// Returns an empty text if there is nothing to tell.
    QString text() const;
};

namespace geodesy {
class Dictionary;
}
class CQuillmarkDoc;
class OverwriteGuard;
class ProjectDesign;
class UnitChoice;
struct BasisChange;
struct ProjectSystem;
struct RecordEdits;

/// A part of the open project besides its points and records: figures, feature codes, the design, the layers of the
/// map. Each part opens its own files. Parts are opened in the order in which they were added, and closed in reverse.
class ProjectPart {
public:
    virtual ~ProjectPart() = default;
    /// Called when the project's place and settings are known, but its points and design are not loaded yet.
    [[nodiscard]] virtual std::optional<Failure> prepare(CQuillmarkDoc &) { return std::nullopt; }
    /// Called before a change of units, coordinate system or local transformation is recorded. The part may ask the
    /// surveyor, complete the change, and refuse it.
    [[nodiscard]] virtual std::optional<Failure> prepareBasis(BasisChange &) { return std::nullopt; }
    /// Called when the units, coordinate system or local transformation in force have changed, or were read from the
    /// records.
    virtual void basisChanged() { }
    /// Called when the points are loaded, before the raw data file is opened. After a failure, which the surveyor is
    /// told, the project opens without the part.
    [[nodiscard]] virtual std::optional<Failure> open(CQuillmarkDoc &project) = 0;
    /// Also called after an opening that was abandoned, however far it had come.
    virtual void close() = 0;
};

/// The open project. One object opens and closes one project after another while the program runs. It needs no window:
/// a test can create a project, work in it and close it.
class CQuillmarkDoc : public QObject {
    Q_OBJECT

public:
    /// Borrows the settings and the questions. If opening a project changes the settings, they are saved to this file.
    CQuillmarkDoc(ProgramSettings &settings, const QString &settingsFile, ProjectQuestions &questions);
    ~CQuillmarkDoc() override;
    /// Saves the program settings, and tells the surveyor if that fails. Another owner of the settings may replace this
    /// function.
    std::function<void()> saveProgram;

    void addPart(ProjectPart *part) { m_parts.push_back(part); }
    void removePart(ProjectPart *part) { std::erase(m_parts, part); }
    /// Sets the dictionary in which coordinate systems are looked up; borrowed. Without it, the project's own system is
    /// not checked.
    void setDictionary(geodesy::Dictionary *dictionary) { m_dictionary = dictionary; }
    /// Sets how points look on the map; borrowed. Call this before opening a project.
    void setPointRules(const PointRules *rules) { m_pointRules = rules; }

    /// Creates the folder and opens it as a project. Removes it again if the opening fails.
    bool CreateProject(const QString &folder);
    /// Closes the project that was just created and removes its folder, for when its creation is cancelled.
    void DiscardNewProject();
    /// Opens a project. Returns false if that fails, which the surveyor was told, or if he cancelled it; then no
    /// project is open.
    bool OnOpenDocument(const QString &folder);
    void OnCloseDocument();
    bool isOpen() const { return m_isOpen; }
    /// Returns false if somebody else has written a file of the project. Nothing more is saved then until the project
    /// is opened again.
    bool isInPlace();

    const ProjectPlace &place() const { return m_place; }
    QString MakeProjectPath(const QString &ending) const
    {
        return m_isOpen || !m_place.name.isEmpty() ? m_place.file(ending) : QString();
    }
    const OpeningReport &report() const { return m_report; }
    /// Returns the codes that a new code list lacked. They were added to the project's own list.
    const QStringList &formerCodes() const { return m_formerCodes; }

    JobState &job() { return *m_job; }
    /// Returns the alignments, surfaces and everything else that LandXML can hold. The drawing of the design is set by
    /// the map.
    ProjectDesign &design() { return *m_design; }
    CSvPnts &points() { return m_points; }
    CTDSRaw &rawFile() { return m_points.raw(); }
    NextPointId &nextPointId() { return m_nextPointId; }
    ProgramSettings &programSettings() { return m_program; }
    /// Returns the project's settings. After changing them, call SaveProjectIni().
    ProjectSettings &settings() { return m_settings; }
    bool SaveProjectIni();
    /// Applies those program settings that also concern the open project.
    void takeProgramSettings();
    /// The only way to change units, directions, scale factor, coordinate system, geoid, datum shift or local
    /// transformation. Asks the surveyor where necessary, and writes the records; only when these are on the disk is
    /// the change in force, everywhere at once. After a failure, nothing has changed; a failure without a text means
    /// that the surveyor declined.
    [[nodiscard]] std::optional<Failure> changeBasis(BasisChange change);
    UnitChoice units() const;
    ProjectSystem system() const;
    /// Saves the information on the job, even while the project is being opened, and records it once that is possible.
    void setJobTexts(const decltype(ProjectSettings::jobTexts) &texts);

    /// Exports the project's points and figures for other programs. Fails if the path is that of the design's own file.
    [[nodiscard]] std::optional<Failure> ExportLandXML(const QString &path);
    QString proposedExportName() const { return m_place.name + QStringLiteral("_export.xml"); }

    /// Replays the raw data file, and computes points according to the mode.
    [[nodiscard]] std::optional<Failure> Replay(ReplayMode mode) { return replay(mode, nullptr); }
    /// Moves the GNSS points to where this converter has them, in one step with these records, and all that was
    /// measured from them. With `correctedBase`, points only move with their bases, which the BP records from this
    /// number on have corrected.
    [[nodiscard]] std::optional<Failure> reprocess(
        PositionConverter &positions, RawRecords records, int correctedBase = 0);
    /// Returns a converter that uses the coordinate systems named in the records; nullptr without a dictionary.
    std::unique_ptr<PositionConverter> recordedPositions() const;
    /// Carries out an adjustment as one step: the AP records move their points, and all that was ever observed from
    /// them.
    [[nodiscard]] std::optional<Failure> Adjust(const RawRecords &records);
    /// Moves typed points that were at a wrong place from the beginning. All that was measured from them follows.
    [[nodiscard]] std::optional<Failure> correctPlaces(const std::vector<Pnt> &points);
    /// Recomputes all points from the present records, and corrects the bases that stand on them.
    [[nodiscard]] std::optional<Failure> recompute();
    /// Corrects the bases that stand on points which the last correction has moved.
    [[nodiscard]] std::optional<Failure> followBases();
    /// Edits the raw data file, and recomputes all points.
    [[nodiscard]] std::optional<Failure> correct(const RecordEdits &edits);
    /// Edits the raw data file without recomputing points. A mark in the project's folder says so until the next
    /// Replay(RecomputeAll).
    [[nodiscard]] std::optional<Failure> edit(const RecordEdits &edits);
    /// Returns what the last recomputation did to the points.
    const Recomputed &recomputed() const { return m_recomputed; }

signals:
    void opened();
    void closing();
    /// Alignments, surfaces or other objects of a file were added to the design, or removed from it.
    void designChanged();
    /// The progress of long work on the window's thread, in percent. It begins with 0 and always ends with 100.
    void progressed(double percent);

private:
    bool RunProjectStart(ProjectFiles &files);
    bool LoadProject(const ProjectFiles &files);
    bool openPoints(const ProjectFiles &files);
    [[nodiscard]] std::optional<Failure> saveSettings();
    void followLengthUnit();
    void recordJobTexts();
    void writeBasis(RawRecords &records, const BasisChange &change) const;
    void applyBasis(const BasisChange &change);
    void prepareAutomap(const ProjectFiles &files);
    bool AttachRawFile(const ProjectFiles &files);
    QString insideProject(const QString &rawFile);
    [[nodiscard]] std::optional<Failure> rememberBefore();
    [[nodiscard]] std::optional<Failure> replay(ReplayMode mode, const RawRecords *coming);
    void prepareRawFile(CTDSRaw &raw) const;
    bool openRawFile(bool mayCreate);
    void openDesign();
    void checkCoordinateSystem();
    void applyUnits();
    void takeState(const ReplayResult &result);
    void DeleteContents();
    void unload();
    void tell(const QString &text) { m_questions.tell(m_place.name, text); }
    void reportProgress(double done);

    // Recovery from damage
    bool checkFolder();
    bool hasLostSettings() const;
    void recoverUnits();
    bool isAsRecorded(const Pnt &recorded) const;
    std::optional<QString> findNewerThanTable();
    bool confirmTableRebuild();
    bool repairTable(const QString &path, const TableProblem &problem, const ProjectFiles &files);
    bool rebuildTable(const QString &path, const ProjectFiles &files);
    [[nodiscard]] std::optional<Failure> buildTable(const QString &path, const QString &rawFile);
    [[nodiscard]] std::optional<Failure> replaySeparately(
        CSvPnts &points, const QString &rawFile, ReplayMode mode, ReplayResult &result);
    void keepUnreadDesign(const Failure &reason);
    void recordPresentState();
    void writeSite(RawRecords &records, const JobState &job, BasisChange present) const;

    ProgramSettings &m_program;
    ProjectQuestions &m_questions;
    std::unique_ptr<JobState> m_job;
    std::unique_ptr<ProjectDesign> m_design; // declared before the points, which are part of its tree of objects
    CSvPnts m_points;
    NextPointId m_nextPointId;
    ProjectPlace m_place;
    std::unique_ptr<OverwriteGuard> m_overwriteGuard;
    ProjectSettings m_settings;
    QString m_savedSettings; // the settings file as it was last written
    OpeningReport m_report;
    Recomputed m_recomputed;
    std::optional<ReplayResult> m_before; // a replay of the records as they were before the present correction
    std::vector<ProjectPart *> m_parts;
    geodesy::Dictionary *m_dictionary = nullptr;
    const PointRules *m_pointRules = nullptr;
    QString m_previousRawFile;
    QString m_previousAutomap;
    QStringList m_formerCodes;
    bool m_hasLostSettings = false;
    bool m_hasNewJobTexts = false;
    bool m_isTableOld = false; // the point table is older than the records, and is to be rebuilt
    std::vector<Pnt> m_newestPoints; // in the records, the last one at the end
    bool m_isOpen = false;
    double m_percent = 100; // the progress that was reported last
    QElapsedTimer m_sinceReported;
};
