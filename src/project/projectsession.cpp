#include "project/projectsession.h"

#include "coding/automap.h"
#include "coordsys/geocscollection.h"
#include "coordsys/localtransformation.h"
#include "document/landxml.h"
#include "foundation/files/filetext.h"
#include "foundation/files/freename.h"
#include "foundation/files/overwriteguard.h"
#include "foundation/files/smallfile.h"
#include "foundation/files/wholefile.h"
#include "foundation/freememory.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/notes/reprocessednote.h"
#include "job/points/ellipsoidalheight.h"
#include "job/raw/rawfile.h"
#include "job/raw/recordedits.h"
#include "job/raw/recordedunits.h"
#include "job/replay/projectpositionconverter.h"
#include "job/replay/rawreplay.h"
#include "kit/geodesy/definitiontext.h"
#include "kit/table/openfile.h"
#include "project/baserecords.h"
#include "project/basischange.h"
#include "project/editmark.h"
#include "project/programbanner.h"
#include "project/projectdesign.h"
#include "project/projectfolder.h"
#include "project/recomputed.h"
#include "project/settings/unitchoice.h"
#include "text_answers.h"
#include "text_app.h"
#include "text_app_ui.h"
#include "text_job.h"
#include "text_project_records.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QLocale>
#include <QTimer>

namespace {

/// Returns the state of a job without records. Of the former state, only the live part stays.
JobState emptyJob(const JobState &before, const PointSource &points)
{
    JobState job;
    static_cast<LiveState &>(job) = before;
    job.units.SetContext(before.units.GetContext());
    job.orientation.setPoints(&points);
    return job;
}

/// Records the datum shift or, for a user-defined system, the definition: the settings may be lost, and the name of
/// such a system may get another meaning. Records of older programs have neither.
std::optional<Failure> recordDatumShift(CQuillmarkDoc &project, geodesy::Dictionary &dictionary)
{
    JobState &job = project.job();
    const auto own = dictionary.userDefinition(job.coordinateSystem);
    QString shift = project.settings().datumShift;
    if (own && !geodesy::definitionFromText(shift, job.coordinateSystem))
        shift = geodesy::definitionText(*own);
    const auto system = shift.isEmpty() ? nullptr : dictionary.open(job.coordinateSystem, {shift, {}});
    if (job.datumShift || !system || !(own || system->definition().isOldDatum))
        return std::nullopt;
    RawRecords records = project.rawFile().records();
    records.WriteNote({ReplayNote::DatumShift, {}, shift});
    if (auto failure = project.rawFile().Append(records))
        return failure;
    job.datumShift = shift;
    return std::nullopt;
}

} // namespace

CQuillmarkDoc::CQuillmarkDoc(ProgramSettings &settings, const QString &settingsFile, ProjectQuestions &questions)
    : m_program(settings),
      m_questions(questions),
      m_job(std::make_unique<JobState>()),
      m_design(std::make_unique<ProjectDesign>()),
      m_points(*m_job, questions),
      m_nextPointId(m_points)
{
    saveProgram = [this, settingsFile] {
        if (const auto failure = saveProgramSettings(settingsFile, m_program))
            tell(failure->text);
    };
    // The progress of long work is shown until the window responds again: freeing the memory behind the work takes a
    // moment, too.
    auto *atRest = new QTimer(this);
    atRest->setSingleShot(true);
    atRest->callOnTimeout(this, [this] {
        releaseFreedMemory();
        reportProgress(1);
    });
    rawFile().progress().tell = [this, atRest](double done) {
        if (done == 1 && rawFile().progress().isLong())
            atRest->start(0);
        else if (done < 1 || !atRest->isActive()) // short work must not hide the progress of long work
            reportProgress(done);
    };
}

CQuillmarkDoc::~CQuillmarkDoc() { OnCloseDocument(); }

void CQuillmarkDoc::reportProgress(double done)
{
    constexpr int progressIntervalMs = 30; // with a million points one percent may take seconds
    const double percent = 100 * done;
    const bool isFineNews = percent != m_percent && m_sinceReported.elapsed() >= progressIntervalMs;
    if (done != 0 && done != 1 && int(percent) == int(m_percent) && !isFineNews)
        return;
    m_sinceReported.start();
    emit progressed(m_percent = percent);
}

bool CQuillmarkDoc::CreateProject(const QString &folder)
{
    OnCloseDocument();
    m_place = ProjectPlace::of(folder);
    if (!QDir().mkdir(m_place.folder)) {
        tell(CLoadStr(text::ProjectFolderNotMade).arg(m_place.folder));
        DeleteContents();
        return false;
    }
    const QString made = m_place.folder;
    syncFolderOf(made.chopped(1));
    const auto &defaults = m_program.defaults;
    m_settings = {};
    m_settings.automapSource = m_program.program.projectsFolder + QStringLiteral("survey.csv");
    m_settings.lengthUnit = defaults.lengthUnit;
    m_settings.lengthDecimals = defaults.lengthDecimals;
    m_settings.angleUnit = defaults.angleUnit;
    m_settings.angleDecimals = defaults.angleDecimals;
    const auto failure = saveProjectSettings(m_place, m_settings);
    if (failure)
        tell(failure->text);
    if (!failure && OnOpenDocument(folder))
        return true;
    // The folder is new, so all its content was created here. If it stayed, it would be a project that nobody has
    // created.
    QDir(made).removeRecursively();
    return false;
}

void CQuillmarkDoc::DiscardNewProject()
{
    const QString made = m_place.folder;
    emit closing();
    DeleteContents();
    QDir(made).removeRecursively();
}

bool CQuillmarkDoc::OnOpenDocument(const QString &folder)
{
    OnCloseDocument();
    if (folder.isEmpty())
        return false;
    m_place = ProjectPlace::of(folder);
    m_overwriteGuard
        = std::make_unique<OverwriteGuard>(m_place.folder, [this] { return rawFile().reopenIfReplaced(); });
    m_report = {};
    if (!checkFolder()) {
        DeleteContents();
        return false;
    }
    ProjectFiles files;
    auto failure = loadProjectSettings(m_place, m_program.program.projectsFolder, m_settings);
    if (!failure && !QFileInfo(m_place.folder).isWritable())
        failure = Failure{CLoadStr(text::ProjectFolderReadOnly).arg(m_place.folder)};
    if (failure)
        tell(failure->text);
    m_isTableOld = false;
    bool isLoaded = !failure && RunProjectStart(files) && LoadProject(files);
    if (m_isTableOld) {
        unload();
        m_report = {};
        isLoaded = LoadProject(files);
    }
    if (!isLoaded) {
        DeleteContents();
        return false;
    }
    m_isOpen = true;
    if (const auto failure = m_dictionary ? recordDatumShift(*this, *m_dictionary) : std::nullopt)
        tell(failure->text);
    if (hasEditMark(m_place)) { // the last session ended between a correction and its recomputation
        const auto failure = recompute();
        m_report.recomputedPoints = 0;
        m_report.notes << (failure ? failure->text
                                   : CLoadStr(text::OpeningEditsFollowed) + u'\n' + m_recomputed.text());
    }
    SaveProjectIni();
    recordJobTexts();
    if (const QString report = m_report.text(); !report.isEmpty())
        tell(report);
    emit opened();
    return true;
}

bool CQuillmarkDoc::RunProjectStart(ProjectFiles &files)
{
    // After a project was renamed by hand, its settings still name the old file.
    if (const QString own = m_place.file(m_settings.rawFile.right(4));
        !QFileInfo::exists(m_settings.rawFile) && QFileInfo::exists(own)) {
        m_report.notes << CLoadStr(text::OpeningOtherRawFile)
                              .arg(QFileInfo(m_settings.rawFile).fileName(), QFileInfo(own).fileName());
        m_settings.rawFile = own;
    }
    m_hasLostSettings = hasLostSettings();
    m_hasNewJobTexts = false;
    m_previousRawFile = m_settings.rawFile;
    m_previousAutomap = m_settings.automapSource;
    files.place = m_place;
    files.browseFolder = m_place.projectsFolder;
    files.rawFile = m_settings.rawFile;
    files.automapSource = m_settings.automapSource;
    files.featureLibrary = m_settings.featureLibrary;
    files.isNewProject = m_settings.rawMode == RawMode::NotChosen;
    files.isEnciphered = m_settings.rawMode == RawMode::Enciphered;
    if (!m_questions.reviewFiles(files))
        return false;
    m_settings.rawFile = files.rawFile;
    m_settings.automapSource = files.automapSource;
    m_settings.featureLibrary = QFileInfo(files.featureLibrary).isFile() ? files.featureLibrary : QString();
    m_settings.rawMode = files.isEnciphered ? RawMode::Enciphered : RawMode::Plain;
    saveProgram();
    return true;
}

void CQuillmarkDoc::applyUnits()
{
    CSurveyUtility &units = m_job->units;
    const auto &defaults = m_program.defaults;
    for (const int selector : {0, 1}) {
        units.SetDirectionType(defaults.directionType, selector);
        units.SetDistanceUnits(defaults.lengthUnit, selector);
        units.SetDistanceDecimals(defaults.lengthDecimals, selector);
        units.SetAngleUnits(defaults.angleUnit, selector);
        units.SetAngleDecimals(defaults.angleDecimals, selector);
    }
    units.SetDistanceUnits(m_settings.lengthUnit.value_or(defaults.lengthUnit));
    units.SetDistanceDecimals(m_settings.lengthDecimals.value_or(defaults.lengthDecimals));
    units.SetAngleUnits(m_settings.angleUnit.value_or(defaults.angleUnit));
    units.SetAngleDecimals(m_settings.angleDecimals.value_or(defaults.angleDecimals));
    UnitChoice choice = UnitChoice::of(units, 0), usual = UnitChoice::of(units, 1);
    usual.replaceInvalid(UnitChoice());
    if (choice.replaceInvalid(usual)) { // the settings may come from another program
        choice.applyTo(units, 0);
        m_report.notes << CLoadStr(text::OpeningUnitsWrong);
    }
    m_job->projectName = m_place.name;
    m_job->programBanner = programBanner();
    m_job->curvature = defaults.correction;
    m_job->scale.cogoCalc_setScaleFactor(defaults.scaleFactor);
    m_job->scale.dcalc_applyScaleFactor(true);
    takeProgramSettings();
}

void CQuillmarkDoc::takeProgramSettings()
{
    m_job->units.stationFormat = m_program.program.stationFormat.value_or(units().defaultStationFormat());
    m_job->units.coordinateOrder = m_program.program.coordinateOrder;
    m_job->timeStamp = m_program.program.timeStamp;
    m_job->separatePrecisions = m_program.program.separatePrecisions;
    m_points.setAlphaNumericIds(m_program.program.alphaNumericIds);
    m_nextPointId.setRange(m_program.program.pointIdRangeMin, m_program.program.alphaNumericIds);
}

bool CQuillmarkDoc::LoadProject(const ProjectFiles &files)
{
    applyUnits();
    if (m_hasLostSettings) {
        m_report.notes << CLoadStr(text::OpeningSettingsLost);
        recoverUnits();
    }
    prepareAutomap(files);
    for (ProjectPart *part : m_parts) {
        if (const auto failure = part->prepare(*this))
            tell(failure->text);
    }
    if (!openPoints(files))
        return false;
    m_nextPointId.forget();
    openDesign();
    for (ProjectPart *part : m_parts) {
        if (const auto failure = part->open(*this))
            tell(failure->text);
    }
    if (!AttachRawFile(files))
        return false;
    if (m_nextPointId.GetNextPointIdString().isEmpty())
        m_nextPointId.ClearNextPointId();
    followLengthUnit();
    checkCoordinateSystem();
    return true;
}

// Copies the feature-code list into the project, so that the common list can change without affecting the project.
void CQuillmarkDoc::prepareAutomap(const ProjectFiles &files)
{
    m_formerCodes.clear();
    const QString own = m_place.file(QStringLiteral("_automap.csv"));
    if (QFileInfo::exists(own) && !files.takesNewAutomap && m_settings.automapSource == m_previousAutomap)
        return;
    const bool hasSource = !m_settings.automapSource.isEmpty() && QFileInfo::exists(m_settings.automapSource);
    const auto source = hasSource ? readSmallFile(m_settings.automapSource) : AutomapCollectionQM::standardHeader();
    QString list = textFromFile(source.value_or(QByteArray()));
    m_formerCodes = AutomapCollectionQM::addMissingCodes(list, textFromFile(readSmallFile(own).value_or(QByteArray())));
    if (source && !writeWholeFile(own, m_formerCodes.isEmpty() ? *source : textForFile(list)))
        return;
    tell(CLoadStr(text::AutomapNotCopied).arg(m_settings.automapSource));
}

bool CQuillmarkDoc::openPoints(const ProjectFiles &files)
{
    const QString path = m_place.file(QStringLiteral(".dbf"));
    // Without this question, an empty table would take the place of a lost one, as if every point had been deleted.
    if (!QFileInfo::exists(path) && QFileInfo(m_previousRawFile).size() > 0) {
        if (!m_questions.confirmAction(
                m_place.name, CLoadStr(text::TableLostQuestion).arg(path), {text::AnswerCompute, text::AnswerCancel})
            || !rebuildTable(path, files))
            return false;
    }
    if (m_isTableOld && !rebuildTable(path, files))
        return false;
    auto points = std::make_unique<CgPointsQM>(m_design.get());
    points->setRules(m_pointRules);
    points->setName(m_place.name);
    points->CreatePointsSegment(m_place.name);
    // Opening the table already reads much of it, so the size of the work is announced before.
    constexpr qint64 shortestRecord = 338;
    std::optional<Progress::Part> reading(std::in_place, rawFile().progress());
    reading->expect(std::size_t(QFileInfo(path).size() / shortestRecord));
    auto problem = points->OpenPointTable(path);
    if (problem)
        reading.reset(); // hides the progress before a question or message
    if (problem && problem->remedy != TableProblem::None) {
        if (!repairTable(path, *problem, files))
            return false;
        problem = points->OpenPointTable(path);
    }
    if (problem) {
        tell(problem->text);
        return false;
    }
    if (points->table().wasCodePageMissing())
        m_report.notes << CLoadStr(text::OpeningCodePageLost).arg(QFileInfo(Table::codePagePath(path)).fileName());
    if (!reading)
        reading.emplace(rawFile().progress());
    const auto failure = points->LoadPoints([&reading](double done) { reading->reach(done); });
    reading.reset();
    if (failure) {
        tell(failure->text);
        return false;
    }
    m_design->cgPoints().SetActiveSet(points.get());
    m_points.Attach(std::move(points), m_place.folder);
    return true;
}

// Opens the project's own design. Imported files become part of it only when the surveyor takes something over.
void CQuillmarkDoc::openDesign()
{
    const int family = CSurveyUtility::GetUnitCode(m_job->units.GetDistanceUnits());
    m_design->EnsureUnits(family);
    const QString file = m_place.file(QStringLiteral(".xml"));
    m_design->setDesignFile(file);
    guardFile(file);
    if (QFileInfo::exists(file)) {
        if (const auto failure = LandXML().Load(file, *m_design))
            keepUnreadDesign(*failure);
    }
    if (m_design->project().isEmpty())
        m_design->project().append(std::make_unique<Project>());
    m_design->project().first()->setName(m_place.name);
    m_design->project().first()->setDir(m_place.folder);
}

// Makes the project's coordinate system known to the program, if a definition can be found in the project or in the
// backup. An unknown system stays: converting with another one would put points into another zone.
void CQuillmarkDoc::checkCoordinateSystem()
{
    const QString name
        = m_job->coordinateSystem.isEmpty() ? m_program.defaults.horizontalDatum : m_job->coordinateSystem;
    if (name.isEmpty() || !m_dictionary)
        return;
    const auto own = geodesy::definitionFromText(system().datumShift, name);
    const auto known = m_dictionary->userDefinition(name);
    if (own && known && geodesy::definitionText(*own) != geodesy::definitionText(*known))
        m_report.notes << CLoadStr(text::OpeningSystemDiffers).arg(name);
    if (own && !known && !m_dictionary->store(*own))
        return; // the project can be used without it
    if (m_program.coordinateSystems.contains(name, Qt::CaseInsensitive))
        return;
    const QString backup = m_dictionary->folder() + QStringLiteral("/BackupUserCoordSys.csmap");
    if (!m_dictionary->find(name) && QFileInfo::exists(backup)
        && m_questions.confirmAction(CLoadStr(text::CoordinateSystemTitle),
            CLoadStr(text::RestoreSystemsQuestion).arg(name, backup), {text::AnswerRestore, text::AnswerNotNow})) {
        CGeocsCollection::Import import;
        const auto isMissing
            = [&name](const QString &key, bool) { return key.compare(name, Qt::CaseInsensitive) == 0; };
        if (const auto failure = CGeocsCollection(*m_dictionary).ReadCsmapFile(backup, isMissing, import))
            tell(failure->text);
    }
    if (!m_dictionary->find(name)) {
        m_questions.tell(CLoadStr(text::CoordinateSystemTitle), CLoadStr(text::CoordinateSystemUnknown).arg(name));
        return;
    }
    m_program.coordinateSystems << name;
    saveProgram();
}

// Returns the path of this raw data file in the project's folder. A file from elsewhere is copied there, under a free
// name; returns an empty text if that fails.
QString CQuillmarkDoc::insideProject(const QString &rawFile)
{
    const QFileInfo file(rawFile);
    if (QDir(file.path()) == QDir(m_place.folder) || !file.exists())
        return m_place.folder + file.fileName();
    const QString copy = freeName(m_place.folder, file.fileName());
    if (copyFile(rawFile, copy))
        return copy;
    tell(CLoadStr(text::RawFileNotCopied).arg(rawFile));
    return {};
}

void CQuillmarkDoc::prepareRawFile(CTDSRaw &raw) const
{
    raw.SetEnciphered(m_settings.rawMode == RawMode::Enciphered, m_program.program.rawFileKey.toLatin1());
}

// Opens the raw data file or, if that fails, another one that the surveyor chooses. Without `mayCreate`, the file must
// exist: an empty new one would hide that the records are lost.
bool CQuillmarkDoc::openRawFile(bool mayCreate)
{
    prepareRawFile(rawFile());
    while (true) {
        const QString path = m_settings.rawFile;
        const bool isMissing = !mayCreate && !QFileInfo::exists(path);
        const auto failure
            = isMissing ? Failure{CLoadStr(text::RawRecordsMissing).arg(path)} : rawFile().OpenFile(path);
        if (!failure)
            return true;
        const auto other = m_questions.chooseOtherRawFile(path, *failure);
        if (!other)
            return false;
        m_settings.rawFile = insideProject(*other);
        mayCreate = true;
    }
}

bool CQuillmarkDoc::AttachRawFile(const ProjectFiles &files)
{
    const bool isOther = m_settings.rawFile != m_previousRawFile;
    const bool recomputes = files.points != ReplayMode::RestoreState;
    const bool continuesLast = isOther && files.startsNewRawFile && QFileInfo::exists(m_previousRawFile);
    if (continuesLast) {
        // The new file begins with all records of the last one, so that a correction reaches what was measured before.
        const QString next = std::exchange(m_settings.rawFile, m_previousRawFile);
        if (!openRawFile(false))
            return false;
        if (!recomputes)
            m_report.interruptedPoint = rawFile().rollBackInterruptedStep();
        rawFile().Close();
        if (!copyFile(m_previousRawFile, next)) {
            tell(CLoadStr(text::RawFileNotCopied).arg(next));
            return false;
        }
        m_settings.rawFile = next;
    } else if (isOther && !files.startsNewRawFile) {
        m_settings.rawFile = insideProject(m_settings.rawFile);
    }
    if (!openRawFile(files.isNewProject || files.startsNewRawFile))
        return false;
    if (isOther && m_points.GetCount() > 0) {
        const int present = CSurveyUtility::GetUnitCode(m_job->units.GetDistanceUnits());
        if (CSurveyUtility::GetUnitCode(lengthUnitIn(rawFile()).value_or(present)) != present) {
            tell(CLoadStr(text::RawFileInOtherUnit).arg(QFileInfo(rawFile().fileName()).fileName()));
            return false;
        }
    }
    const bool isEmpty = rawFile().size() == 0;
    // The mark of an interrupted step only counts for the file that was in use, and for a table with its points.
    if (isOther || recomputes)
        rawFile().acceptInterruptedStep();
    else
        m_report.interruptedPoint = rawFile().rollBackInterruptedStep();
    const JobState carried = *m_job;
    if (const auto failure = Replay(files.points)) {
        tell(failure->text);
        return false;
    }
    if ((!isOther || continuesLast) && !recomputes && confirmTableRebuild())
        return false;
    if (isOther && !files.startsNewRawFile && !isEmpty)
        m_report.notes << CLoadStr(
            IsIdentity(m_job->station.localization) ? text::OpeningSiteOfFile : text::OpeningFitOfFile)
                              .arg(QFileInfo(rawFile().fileName()).fileName())
                              .arg(m_job->scale.cogoCalc_getScaleFactor(), 0, 'f', 6);
    if (isEmpty && m_points.GetCount() > 0) {
        if (!isOther && !files.isNewProject)
            m_report.notes << CLoadStr(text::OpeningRawFileEmpty);
        *m_job = carried;
        recordPresentState();
    }
    return true;
}

std::unique_ptr<PositionConverter> CQuillmarkDoc::recordedPositions() const
{
    return m_dictionary ? std::make_unique<RecordedSystemConverter>(*m_dictionary, m_settings.datumShift) : nullptr;
}

std::optional<Failure> CQuillmarkDoc::Adjust(const RawRecords &records)
{
    const QString nextName = m_nextPointId.GetNextPointIdString();
    auto failure = replay(ReplayMode::RecomputeAll, &records);
    m_nextPointId.SetNextPointIdText(nextName); // the last record names an adjusted point, not the last new one
    return failure;
}

std::optional<Failure> CQuillmarkDoc::correctPlaces(const std::vector<Pnt> &points)
{
    const auto isInPlan
        = [this](const Pnt &point) { return m_points.pointRecord(point.name).value_or(Pnt()).z == point.z; };
    // A point that was measured from another one would follow its new elevation.
    const bool areInPlan = std::ranges::all_of(points, isInPlan);
    RawRecords records = rawFile().records();
    for (const Pnt &point : points) {
        // Otherwise the present elevation would also count for shots from before a benchmark has changed it.
        if (areInPlan)
            records.WriteNote({ReplayNote::InPlan, point.name});
        records.WriteAddPoint(point);
        records.WriteNote({ReplayNote::Typed, point.name});
    }
    if (auto failure = BaseRecords(*this).followPoints(points, records))
        return failure;
    return followBases();
}

// This is repeated, as a base may stand on a point that was measured from another base.
std::optional<Failure> CQuillmarkDoc::followBases()
{
    if (m_points.ellipsoidal().bases().isEmpty())
        return std::nullopt;
    constexpr int maxRounds = 20;
    Recomputed all;
    for (int i = 0; i < maxRounds && !m_recomputed.moved.isEmpty(); ++i) {
        std::vector<Pnt> moved;
        for (const QString &name : m_recomputed.moved)
            moved.push_back(m_points.pointRecord(name).value_or(Pnt()));
        all.add(std::exchange(m_recomputed, {}));
        if (auto failure = BaseRecords(*this).followPoints(moved, rawFile().records()))
            return failure;
    }
    m_recomputed.add(all);
    return std::nullopt;
}

std::optional<Failure> CQuillmarkDoc::recompute()
{
    auto failure = Replay(ReplayMode::RecomputeAll);
    return failure ? failure : followBases();
}

/// Replays the records before the first change of a correction: only that shows what the correction should have moved.
std::optional<Failure> CQuillmarkDoc::rememberBefore()
{
    if (m_before)
        return std::nullopt;
    ReplayResult before;
    if (auto failure = rawFile().Replay(ReplayMode::RecomputeAll, before, recordedPositions().get()))
        return failure;
    before.points.clear();
    m_before = std::move(before);
    return std::nullopt;
}

std::optional<Failure> CQuillmarkDoc::edit(const RecordEdits &edits)
{
    QStringList lines;
    if (auto failure = readRawLines(rawFile(), lines))
        return failure;
    if (auto failure = rememberBefore())
        return failure;
    return editMarked(*this, [&](CTDSRaw &raw) { return raw.BackupFile(edits.appliedTo(lines)); });
}

std::optional<Failure> CQuillmarkDoc::correct(const RecordEdits &edits)
{
    const QString nextName = m_nextPointId.GetNextPointIdString();
    auto failure = edit(edits);
    failure = failure ? failure : recompute();
    m_nextPointId.SetNextPointIdText(nextName);
    return failure;
}

std::optional<Failure> CQuillmarkDoc::replay(ReplayMode mode, const RawRecords *coming)
{
    Progress &progress = rawFile().progress();
    Progress::Part work(progress);
    work.expect(std::size_t(m_points.GetCount()));
    if (auto failure = coming ? rememberBefore() : std::nullopt)
        return failure;
    std::optional<Progress::Part> reading(std::in_place, progress, mode == ReplayMode::RestoreState ? 0.9 : 0.3);
    ReplayResult result;
    // Points beside the pole get their GNSS positions through the coordinate system that the records name.
    if (auto failure = rawFile().Replay(mode, result, recordedPositions().get(), coming))
        return failure;
    reading.reset();
    const std::size_t recomputed = result.points.size();
    if (mode == ReplayMode::RecomputeAll)
        m_recomputed = compareRecomputed(m_points, result, m_before ? *m_before : result);
    if (recomputed > 0 || coming) {
        if (auto failure = m_points.applyReplay(result, coming))
            return failure;
    }
    if (mode == ReplayMode::RecomputeAll) {
        clearEditMark(m_place);
        m_before.reset();
        QHash<QString, Moved> moved;
        for (const QString &name : m_recomputed.moved + m_recomputed.stayed)
            moved.insert(name, Moved::ByReplay);
        m_recomputed.stayed << pointsRestingOn(moved, m_points);
        m_recomputed.stayed.sort();
    }
    if (mode != ReplayMode::RestoreState)
        m_report.recomputedPoints = recomputed;
    m_report.damagedRecords = result.damaged;
    m_report.lostCoordinateSystem = result.lostCoordinateSystem;
    m_newestPoints = result.newestPoints;
    takeState(result);
    m_nextPointId.SetNextPointIdAfterReplay(result.state.lastPointName);
    if (m_isOpen)
        emit m_points.orientationLost();
    return std::nullopt;
}

std::optional<Failure> CQuillmarkDoc::reprocess(PositionConverter &positions, RawRecords records, int correctedBase)
{
    Progress::Part work(rawFile().progress());
    work.expect(std::size_t(m_points.GetCount()));
    const QString note = QString::fromLatin1(reprocessedNote.sliced(2))
        + (correctedBase > 0 ? QStringLiteral(",NR%1").arg(correctedBase) : QString());
    RawRecords asked = records;
    asked.WriteComment(note + QString::fromLatin1(reprocessedAll));
    RawReplay replay = rawFile().newReplay(ReplayMode::RecomputeAll, &positions);
    {
        const Progress::Part reading(rawFile().progress(), 0.15); // adjusting the points takes longer
        if (auto failure = rawFile().readInto(replay, &asked))
            return failure;
    }
    const ReplayResult result = replay.finish([&](const ReplayedPoint &point) {
        const auto stored = point.position ? m_points.pointRecord(point.record.name) : std::nullopt;
        if (!stored || isAtPlace(*stored, point.record))
            return;
        if (point.position->isLevelled)
            records.WriteNote({ReplayNote::InPlan, point.record.name});
        records.WriteAddPoint(point.record);
    });
    for (const QString &name : result.withoutPosition)
        records.WriteComment(CLoadStr(text::PositionMissingNote).arg(name));
    if (!result.withoutPosition.isEmpty())
        m_questions.tell(CLoadStr(text::PositionsNotReprocessedTitle), CLoadStr(text::PositionsNotReprocessed));
    records.WriteComment(note);
    return Adjust(records);
}

void CQuillmarkDoc::takeState(const ReplayResult &result)
{
    rawFile().applyReplay(result);
    SurveyContext *const context = m_job->units.GetContext(); // the units of a replay have no context
    static_cast<RecordedState &>(*m_job) = result.state;
    m_job->units.SetContext(context);
    m_points.takePositions(result);
    for (ProjectPart *part : m_parts)
        part->basisChanged();
}

// Tells the design the project's length unit. The numbers of the design are already in this unit.
void CQuillmarkDoc::followLengthUnit()
{
    const bool hasChanged = m_design->setLengthUnit(CSurveyUtility::GetUnitCode(m_job->units.GetDistanceUnits()));
    if (const auto failure
        = hasChanged && QFileInfo::exists(m_design->designFile()) ? m_design->SaveDesign() : std::nullopt)
        tell(failure->text);
}

void CQuillmarkDoc::setJobTexts(const decltype(ProjectSettings::jobTexts) &texts)
{
    m_hasNewJobTexts |= texts != m_settings.jobTexts;
    m_settings.jobTexts = texts;
    if (const auto failure = saveSettings())
        tell(failure->text);
    if (m_isOpen)
        recordJobTexts();
}

void CQuillmarkDoc::recordJobTexts()
{
    if (!std::exchange(m_hasNewJobTexts, false))
        return;
    constexpr int lines[]
        = {text::JobCrewRecord, text::JobInstrumentRecord, text::JobSerialRecord, text::JobTemperatureRecord,
            text::JobPressureRecord, text::JobPpmRecord, text::JobFirstNoteRecord, text::JobSecondNoteRecord};
    RawRecords records = rawFile().records();
    for (std::size_t i = 0; i < m_settings.jobTexts.size(); ++i)
        records.WriteLine(CLoadStr(lines[i]).arg(m_settings.jobTexts[i]));
    if (const auto failure = rawFile().Append(records))
        tell(failure->text);
}

std::optional<Failure> CQuillmarkDoc::ExportLandXML(const QString &path)
{
    // Memory cards do not distinguish capitals from small letters.
    const QFileInfo file(path), design(m_place.file(QStringLiteral(".xml")));
    const bool isBeside = QDir(file.path()) == QDir(design.path());
    if ((isBeside && file.fileName().compare(design.fileName(), Qt::CaseInsensitive) == 0)
        || (file.exists() && file == design))
        return Failure{CLoadStr(text::ExportOverDesign).arg(design.fileName())};
    followLengthUnit();
    return m_design->SaveAsLandXML(path, {.projectPoints = true, .figures = true});
}

// Writes the settings only if they have changed: somebody else may have changed the file meanwhile.
std::optional<Failure> CQuillmarkDoc::saveSettings()
{
    if (auto lost = rawFile().reopenIfReplaced())
        return lost;
    const QString text = textOfProjectSettings(m_place, m_settings);
    if (text == m_savedSettings && QFileInfo::exists(m_place.file(QStringLiteral(".ini"))))
        return std::nullopt;
    auto failure = saveProjectSettings(m_place, m_settings);
    if (!failure)
        m_savedSettings = text;
    return failure;
}

bool CQuillmarkDoc::SaveProjectIni()
{
    // Until the project is open, the job may still have the units of the last project.
    if (!m_isOpen)
        return true;
    m_settings.lengthUnit = m_job->units.GetDistanceUnits();
    m_settings.lengthDecimals = m_job->units.GetDistanceDecimals();
    m_settings.angleUnit = m_job->units.GetAngleUnits();
    m_settings.angleDecimals = m_job->units.GetAngleDecimals();
    m_settings.datumShift = system().datumShift;
    const auto failure = saveSettings();
    if (failure)
        tell(failure->text);
    return !failure;
}

void CQuillmarkDoc::OnCloseDocument()
{
    if (!m_isOpen)
        return;
    emit closing();
    // If another project has taken this one's place, as on another card, nothing is written, and the surveyor has
    // already been told.
    if (!rawFile().reopenIfReplaced() || !QFileInfo::exists(m_place.folder))
        SaveProjectIni();
    std::optional<Progress::Part> work;
    if (const auto count = std::size_t(m_points.GetCount()); isLongWork(count)) // freeing them takes a while, too
        work.emplace(rawFile().progress()).expect(count);
    DeleteContents();
}

bool CQuillmarkDoc::isInPlace()
{
    return m_isOpen && rawFile().isInPlace() && m_points.collection()->table().isInPlace()
        && m_overwriteGuard->isUnchangedByOthers();
}

void CQuillmarkDoc::DeleteContents()
{
    unload();
    m_overwriteGuard.reset();
    m_place = {};
    m_settings = {};
    m_savedSettings.clear();
}

void CQuillmarkDoc::unload()
{
    for (auto part = m_parts.rbegin(); part != m_parts.rend(); ++part)
        (*part)->close();
    m_isOpen = false;
    m_before.reset();
    rawFile().Close();
    m_design->cgPoints().SetActiveSet(nullptr);
    m_points.ReleaseCollection();
    m_design->Reset();
    *m_job = emptyJob(*m_job, m_points);
}
