// What the opening of a project does about damage: it tells the surveyor, asks him, and keeps the files that it found.
#include "project/projectsession.h"

#include "coordsys/localtransformation.h"
#include "foundation/files/freename.h"
#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "job/points/pointwording.h"
#include "job/replay/rawreplay.h"
#include "project/basischange.h"
#include "project/editmark.h"
#include "project/projectdesign.h"
#include "project/projectfolder.h"
#include "text_answers.h"
#include "text_app.h"

#include <QFile>
#include <QFileInfo>

#include <ranges>

namespace {

constexpr std::size_t maxNamedLines = 5;

QString fileNames(const QStringList &paths)
{
    QStringList names;
    for (const QString &path : paths.mid(0, maxNamedLines))
        names << QFileInfo(path).fileName();
    return names.join(QStringLiteral(", "));
}

QString damagedRecordsText(const std::vector<DamagedRecord> &damaged)
{
    QStringList lines;
    for (std::size_t i = 0; i < std::min(damaged.size(), maxNamedLines); ++i)
        lines << QString::number(damaged[i].line);
    if (damaged.size() > maxNamedLines)
        lines << QStringLiteral("...");
    return CLoadStr(text::OpeningDamagedRecords).arg(damaged.size()).arg(lines.join(QStringLiteral(", ")));
}

void removeTable(const QString &path)
{
    QFile::remove(path);
    QFile::remove(Table::codePagePath(path));
}

} // namespace

QString OpeningReport::text() const
{
    QStringList lines = notes;
    if (!damagedRecords.empty())
        lines << damagedRecordsText(damagedRecords);
    if (lostCoordinateSystem)
        lines << CLoadStr(text::OpeningSystemLost);
    if (interruptedPoint)
        lines << CLoadStr(text::OpeningInterrupted).arg(*interruptedPoint);
    if (recomputedPoints > 0)
        lines << CLoadStr(text::OpeningRecomputed).arg(recomputedPoints);
    return lines.join(QLatin1Char('\n'));
}

bool CQuillmarkDoc::checkFolder()
{
    const QStringList irregular = irregularFiles(m_place.folder);
    if (irregular.isEmpty())
        return true;
    // Without its settings file, the folder would no longer count as a project.
    const QString settings = m_place.file(QStringLiteral(".ini"));
    const bool isDone = setAside(irregular) && (QFileInfo::exists(settings) || !writeWholeFile(settings, {}));
    tell(isDone ? CLoadStr(text::IrregularFilesSetAside).arg(fileNames(irregular))
                : CLoadStr(text::ProjectFolderReadOnly).arg(m_place.folder));
    return isDone;
}

bool CQuillmarkDoc::hasLostSettings() const
{
    return m_settings.rawMode == RawMode::NotChosen && !m_settings.lengthUnit
        && (QFileInfo::exists(m_place.file(QStringLiteral(".dbf"))) || QFileInfo(m_settings.rawFile).size() > 0);
}

std::optional<Failure> CQuillmarkDoc::replaySeparately(
    CSvPnts &points, const QString &rawFile, ReplayMode mode, ReplayResult &result)
{
    if (!QFileInfo(rawFile).isFile())
        return Failure{CLoadStr(text::RawRecordsMissing).arg(rawFile)};
    CTDSRaw &raw = points.raw();
    raw.progress().tell = std::bind_front(&CQuillmarkDoc::reportProgress, this);
    prepareRawFile(raw);
    if (auto failure = raw.OpenFile(rawFile))
        return failure;
    return raw.Replay(mode, result, recordedPositions().get());
}

// Takes the project's units from the raw data file. The design is read in these units, before the raw data file is
// opened for work.
void CQuillmarkDoc::recoverUnits()
{
    JobState job = *m_job;
    CSvPnts points(job, m_questions);
    ReplayResult result;
    if (!replaySeparately(points, m_settings.rawFile, ReplayMode::RestoreState, result))
        UnitChoice::of(result.state.units, 0).applyTo(m_job->units, 0);
}

std::optional<Failure> CQuillmarkDoc::buildTable(const QString &path, const QString &rawFile)
{
    JobState job = *m_job;
    CSvPnts points(job, m_questions);
    auto table = std::make_unique<CgPointsQM>();
    if (const auto problem = table->OpenPointTable(path))
        return Failure{problem->text};
    points.Attach(std::move(table), {});
    ReplayResult result;
    if (auto failure = replaySeparately(points, rawFile, ReplayMode::RecomputeAll, result))
        return failure;
    // The points have now been computed with an interrupted step, as far as it was recorded.
    points.raw().acceptInterruptedStep();
    m_report.recomputedPoints = result.points.size();
    return points.applyReplay(result);
}

// Builds the point table from the records. The new table takes its name only when it is complete; until then, every
// opening finds the old one, or none, and asks again.
bool CQuillmarkDoc::rebuildTable(const QString &path, const ProjectFiles &files)
{
    const QString aside = m_place.file(QStringLiteral("_rebuilding.dbf"));
    removeTable(aside);
    auto failure = buildTable(aside, files.startsNewRawFile ? m_previousRawFile : m_settings.rawFile);
    const bool isThere = QFileInfo::exists(path);
    const QString kept = freeNameForDamaged(path);
    if (!failure && ((isThere && !Table::move(path, kept)) || !Table::move(aside, path)))
        failure = Failure{CLoadStr(text::TableNotRebuilt).arg(path)};
    if (failure) {
        removeTable(aside);
        tell(failure->text);
        return false;
    }
    clearEditMark(m_place);
    m_report.notes << CLoadStr(text::OpeningStakingLost);
    if (isThere)
        m_report.notes << CLoadStr(text::OpeningTableKept).arg(QFileInfo(kept).fileName());
    return true;
}

bool CQuillmarkDoc::isAsRecorded(const Pnt &recorded) const
{
    constexpr double samePlace = 0.001; // records and table round differently
    const auto stored = m_points.pointRecord(recorded.name);
    return stored && !(std::hypot(stored->x - recorded.x, stored->y - recorded.y) > samePlace);
}

/// Returns one of the newest recorded points that the table lacks, or has at another place; nullopt if there is none.
std::optional<QString> CQuillmarkDoc::findNewerThanTable()
{
    const auto isOther = [this](const Pnt &recorded) { return !isAsRecorded(recorded); };
    if (std::ranges::none_of(m_newestPoints, isOther))
        return std::nullopt;
    // Some records give no coordinates, and the stations of observations may have moved since. Only computing all
    // points tells.
    ReplayResult computed;
    if (rawFile().Replay(ReplayMode::RecomputeAll, computed, recordedPositions().get()))
        return std::nullopt;
    for (const Pnt &newest : m_newestPoints | std::views::reverse) {
        const auto same = std::ranges::find(
            computed.points, newest.name, [](const ReplayedPoint &each) { return each.record.name; });
        if (same != computed.points.end() && isOther(same->record))
            return newest.name;
    }
    return std::nullopt;
}

/// Asks whether to rebuild a table that is older than the records, such as one from a backup. It would lack the newest
/// points and let their names be used again. Returns whether to rebuild it.
bool CQuillmarkDoc::confirmTableRebuild()
{
    const auto newer = m_isTableOld || hasEditMark(m_place) ? std::nullopt : findNewerThanTable();
    if (!newer)
        return false;
    const QString table = QFileInfo(m_place.file(QStringLiteral(".dbf"))).fileName();
    m_isTableOld = m_questions.confirmAction(
        m_place.name, CLoadStr(text::TableOldQuestion).arg(table, *newer), {text::AnswerCompute, text::AnswerNotNow});
    if (QString next = m_newestPoints.back().name; !m_isTableOld && m_points.names().IncrementName(next))
        m_nextPointId.SetNextPointIdText(next);
    return m_isTableOld;
}

// Repairs the point table, or builds it again, after a question. The table that was found stays beside the new one,
// since somebody may still recover more from it.
bool CQuillmarkDoc::repairTable(const QString &path, const TableProblem &problem, const ProjectFiles &files)
{
    const bool renames = problem.remedy == TableProblem::RenamePoints;
    const QString question = CLoadStr(renames ? text::RenamePointsQuestion : text::RebuildPointsQuestion);
    if (!m_questions.confirmAction(
            m_place.name, problem.text + QLatin1Char('\n') + question, {text::AnswerMend, text::AnswerCancel}))
        return false;
    if (!renames)
        return rebuildTable(path, files);
    QStringList newNames;
    const auto failure = CCgPointDBQM::RepairNames(path, newNames);
    tell(failure ? failure->text : CLoadStr(text::PointsRenamed).arg(newNames.join(QLatin1Char('\n'))));
    return !failure;
}

// Renames a design file that could not be read. Otherwise, the next change of the design would overwrite it, though
// somebody might still repair it.
void CQuillmarkDoc::keepUnreadDesign(const Failure &reason)
{
    const QString kept = freeNameForDamaged(m_design->designFile());
    m_report.notes << reason.text;
    if (QFile::rename(m_design->designFile(), kept))
        m_report.notes << CLoadStr(text::OpeningDesignKept).arg(QFileInfo(kept).fileName());
    else
        m_design->setDesignFile({});
}

/// Records the coordinate system, and the local transformation with its point pairs.
void CQuillmarkDoc::writeSite(RawRecords &records, const JobState &job, BasisChange present) const
{
    if (!job.coordinateSystem.isEmpty())
        present.system = {job.coordinateSystem, job.geoid, job.datumShift.value_or(m_settings.datumShift)};
    if (present.system || !IsIdentity(job.station.localization))
        present.fit = job.station.localization;
    writeBasis(records, present);
    for (const structPntPairs &pair : job.localizationPoints) {
        records.WriteControlPoint(pair);
        records.WriteReferencePoint(pair);
    }
}

/// Records the present points and settings in an empty raw data file. What the points were measured from is no longer
/// known.
void CQuillmarkDoc::recordPresentState()
{
    RawRecords records = rawFile().records();
    records.WriteJob(true);
    writeSite(records, *m_job, {.units = units()});
    std::vector<PointChange> points;
    for (const CgPoint *each : m_points.collection()->points()) {
        const auto &point = static_cast<const CgPointQM &>(*each);
        points.push_back({.point = point.NewPnt(),
            .position = m_points.positionOf(point),
            .role = point.getRole(),
            .traits = traitsOf(point)});
    }
    completeRecords(records, records.lines().size(), points);
    if (const auto failure = rawFile().Append(records))
        m_report.notes << failure->text;
}
