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
    bool isNewProject = false; // the kind of raw data file may still be chosen
    bool isEnciphered = false;

    // What the surveyor chose besides the paths.
    bool startsNewRawFile = false;
    ReplayMode points = ReplayMode::RestoreState; // which of them to compute from the chosen raw data file
    bool takesNewAutomap = false;
};

/// What opening a project asks. The program answers with its dialogs, a test with values.
class ProjectQuestions : public JobQuestions {
public:
    /// False abandons the opening.
    virtual bool reviewFiles(ProjectFiles &files) = 0;
    /// The raw data file is missing or cannot be written, and without one no work begins. Another path, the same one to
    /// begin it anew, or nothing to abandon.
    virtual std::optional<QString> chooseOtherRawFile(const QString &path, const Failure &reason) = 0;
};

/// What the surveyor should know about a project that was just opened.
struct OpeningReport {
    std::vector<DamagedRecord> damagedRecords; // of the raw data file; passed over
    std::optional<QString> interruptedPoint; // of the step that the last session did not finish
    bool lostCoordinateSystem = false;
    std::size_t recomputedPoints = 0;
    QStringList notes; // on files that were found empty, made anew or set aside

    /// Empty when there is nothing to tell.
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

/// What belongs to an open project besides its points and records: figures, feature codes, the design, the map's
/// layers. Each part opens its own files. They are opened in the order in which they were added, and closed in reverse.
class ProjectPart {
public:
    virtual ~ProjectPart() = default;
    /// The project's place and settings are known; its points and design are not loaded yet.
    [[nodiscard]] virtual std::optional<Failure> prepare(CQuillmarkDoc &) { return std::nullopt; }
    /// Before a change of what coordinates depend on is recorded: the part may ask, complete it, and refuse it.
    [[nodiscard]] virtual std::optional<Failure> prepareBasis(BasisChange &) { return std::nullopt; }
    /// What coordinates depend on is recorded, or was read from the records, and holds from now on.
    virtual void basisChanged() { }
    /// The points are loaded; the raw data file is not open yet. A failure is told, and the project opens without the
    /// part.
    [[nodiscard]] virtual std::optional<Failure> open(CQuillmarkDoc &project) = 0;
    /// Also when the opening was abandoned, however far it had come.
    virtual void close() = 0;
};

/// The open project. One object for the program's life: it opens and closes one project after another. It needs no
/// window; a project can be created, worked in and closed by a test.
class CQuillmarkDoc : public QObject {
    Q_OBJECT

public:
    /// Settings and questions are borrowed. The settings are saved to their file when opening changes them.
    CQuillmarkDoc(ProgramSettings &settings, const QString &settingsFile, ProjectQuestions &questions);
    ~CQuillmarkDoc() override;
    /// Does so, and tells when it cannot; another owner of the settings may take it over.
    std::function<void()> saveProgram;

    void addPart(ProjectPart *part) { m_parts.push_back(part); }
    void removePart(ProjectPart *part) { std::erase(m_parts, part); }
    /// Where coordinate systems are looked up; without it the project's own is not checked.
    void setDictionary(geodesy::Dictionary *dictionary) { m_dictionary = dictionary; }
    /// How points look on the map. To be set before a project is opened.
    void setPointRules(const PointRules *rules) { m_pointRules = rules; }

    /// Makes the folder and opens it as a project. What it made goes again when that fails.
    bool CreateProject(const QString &folder);
    /// Closes the project that was just created, and removes its folder: it could not be begun.
    void DiscardNewProject();
    /// False: the surveyor was told why, and no project is open.
    bool OnOpenDocument(const QString &folder);
    void OnCloseDocument();
    bool isOpen() const { return m_isOpen; }
    /// False after somebody else has written a file of the project. It takes nothing more until it is opened again.
    bool isInPlace();

    const ProjectPlace &place() const { return m_place; }
    QString MakeProjectPath(const QString &ending) const
    {
        return m_isOpen || !m_place.name.isEmpty() ? m_place.file(ending) : QString();
    }
    const OpeningReport &report() const { return m_report; }
    /// Codes that a new code list lacks. They are in the project's list all the same.
    const QStringList &formerCodes() const { return m_formerCodes; }

    JobState &job() { return *m_job; }
    /// Alignments, surfaces and whatever else LandXML holds. Its drawing is set by the map.
    ProjectDesign &design() { return *m_design; }
    CSvPnts &points() { return m_points; }
    CTDSRaw &rawFile() { return m_points.raw(); }
    NextPointId &nextPointId() { return m_nextPointId; }
    ProgramSettings &programSettings() { return m_program; }
    /// To be changed in place, then saved with SaveProjectIni.
    ProjectSettings &settings() { return m_settings; }
    bool SaveProjectIni();
    /// Puts in force those of the program's settings that hold for the open project too.
    void takeProgramSettings();
    /// The one way to other units, directions, scale factor, coordinate system, geoid, datum shift or local
    /// transformation. It asks what must be asked and writes the records; only when they are on the disk is the change
    /// in force, everywhere at once. On a failure nothing has changed; one without a text was the surveyor's answer.
    [[nodiscard]] std::optional<Failure> changeBasis(BasisChange change);
    UnitChoice units() const;
    ProjectSystem system() const;
    /// Saves the job information, also while the project is being opened, and records it once that is possible.
    void setJobTexts(const decltype(ProjectSettings::jobTexts) &texts);

    /// The project's points and figures for other programs. The design's own file is refused.
    [[nodiscard]] std::optional<Failure> ExportLandXML(const QString &path);
    QString proposedExportName() const { return m_place.name + QStringLiteral("_export.xml"); }

    /// Reads the raw data file again, and recomputes points by the mode.
    [[nodiscard]] std::optional<Failure> Replay(ReplayMode mode) { return replay(mode, nullptr); }
    /// Puts the GNSS points where this converter has them after these records, in one step with them. What was measured
    /// from them follows. Or they only follow their bases, which the words of these records from that number on
    /// correct.
    [[nodiscard]] std::optional<Failure> reprocess(
        PositionConverter &positions, RawRecords records, int correctedBase = 0);
    /// Converts as the records name the coordinate systems; null before there is a project.
    std::unique_ptr<PositionConverter> recordedPositions() const;
    /// An adjustment, as one step: its AP records move their points and all that was ever observed from them.
    [[nodiscard]] std::optional<Failure> Adjust(const RawRecords &records);
    /// These typed points lie elsewhere, and did so from the beginning. All that was measured from them follows.
    [[nodiscard]] std::optional<Failure> correctPlaces(const std::vector<Pnt> &points);
    /// All points by the records as they are now, with the bases that stand on them.
    [[nodiscard]] std::optional<Failure> recompute();
    /// Writes the raw data file with these records, and the points follow.
    [[nodiscard]] std::optional<Failure> correct(const RecordEdits &edits);
    /// Likewise, but they follow with the next Replay(RecomputeAll). A mark in the project's folder says so until then.
    [[nodiscard]] std::optional<Failure> edit(const RecordEdits &edits);
    /// What became of the points when they were computed last.
    const Recomputed &recomputed() const { return m_recomputed; }
    /// Its local transformation rests on what has moved by then, and nobody can say where to.
    void noteTransformationOutdated() { m_recomputed.isTransformationOutdated = true; }

signals:
    void opened();
    void closing();
    /// A file brought alignments, surfaces or other objects into the design, or took them away again.
    void designChanged();
    /// In percent, while long work runs on the window's thread, from 0. Each such work ends with 100.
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
    [[nodiscard]] std::optional<Failure> followBases();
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

    // Damage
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
    std::unique_ptr<ProjectDesign> m_design; // outlives the points, which hang in it
    CSvPnts m_points;
    NextPointId m_nextPointId;
    ProjectPlace m_place;
    std::unique_ptr<OverwriteGuard> m_overwriteGuard;
    ProjectSettings m_settings;
    QString m_savedSettings; // as the file has them
    OpeningReport m_report;
    Recomputed m_recomputed;
    std::optional<ReplayResult> m_before; // by the records as they were before the first edit
    bool m_hasPairsEdited = false; // likewise: those of the local transformation in force
    std::vector<ProjectPart *> m_parts;
    geodesy::Dictionary *m_dictionary = nullptr;
    const PointRules *m_pointRules = nullptr;
    QString m_previousRawFile;
    QString m_previousAutomap;
    QStringList m_formerCodes;
    bool m_hasLostSettings = false;
    bool m_hasNewJobTexts = false;
    bool m_isTableOld = false; // and is to be computed anew
    std::vector<Pnt> m_newestPoints; // that the records give, the last one last
    bool m_isOpen = false;
    double m_percent = 100; // told last
    QElapsedTimer m_sinceReported;
};
