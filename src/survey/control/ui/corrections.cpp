#include "survey/control/ui/corrections.h"

#include "corrections/giver.h"
#include "corrections/recordline.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "instrument/instruments.h"
#include "job/footing/savedsurfaces.h"
#include "job/notes/recordwords.h"
#include "job/replay/rawreplay.h"
#include "project/baserecords.h"
#include "project/cogohistory.h"
#include "project/editmark.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "shell/report.h"
#include "shell/ui/tools/toolresults.h"
#include "shell/ui/workbench.h"
#include "survey/control/heightcorrection.h"
#include "survey/control/prismcorrection.h"
#include "survey/control/rawedit.h"
#include "survey/control/setupcorrection.h"
#include "survey/setup/ui/alikevalues.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_answers.h"
#include "text_app_ui.h"
#include "text_control.h"
#include "text_job.h"
#include "text_job_ui.h"
#include "text_setup.h"
#include "totalstation/ui/targets/targetwords.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/shownunits.h"

#include <QDir>

namespace {

constexpr double rounding = 0.0006; // of recorded heights

/// Those that are open in the project from elsewhere, and that may hold its points.
QStringList foreignSurfaceFiles(CQuillmarkDoc &project)
{
    QStringList names;
    for (const ProjectLayer &layer : project.settings().layers) {
        const QFileInfo file(layer.file);
        if (layer.isSurfaceSet() && file.dir() != QDir(project.place().folder)
            && mayHoldPointsOf(project.points(), layer.file))
            names << file.fileName();
    }
    names.removeDuplicates();
    return names;
}

/// Another closure may have taken the place of the last one that the history has.
void tellAdjustments(Workbench &bench)
{
    const QString history = readCogoHistory(bench.project.place());
    if (history.isEmpty())
        return;
    for (const auto &[closure, adjusted, points] : toldAdjustments(bench.project.rawFile())) {
        const qsizetype last = history.lastIndexOf(adjusted + u'\n' + points.value(0) + "  ");
        if (last < 0 || history.first(last).endsWith(closure.mid(1).join(u'\n') + u'\n'))
            continue;
        QStringList report = closure + QStringList(adjusted);
        for (const QString &name : points) {
            if (const auto point = bench.points.pointRecord(name))
                report << name + QStringLiteral("  ") + coordinatesText(bench.units, *point);
        }
        AppendCogoHistory(bench, report.join(u'\n'));
    }
}

bool wantsHeightNow(const CSurveyUtility &units, int label, double before, double now, int unit)
{
    const QString old = withSpacedUnits(units.FormatDistance(before, false, unit)),
                  right = withSpacedUnits(units.FormatDistance(now, false, unit));
    return CPrompt(CLoadStr(label))
               .AskYesNo(CLoadStr(text::HeightOfNextAsked).arg(old), 1, {}, CLoadStr(text::SetupHeightUse).arg(right),
                   CLoadStr(text::SetupHeightKeep).arg(old))
        == 1;
}

} // namespace

QStringList tellConsequences(Workbench &bench, const Consequences &found, const Corrected &corrected)
{
    QStringList parts = remarksOn(corrected.traverses(), bench.units);
    if (found.movedPoints > 0)
        parts << (found.movedPoints == 1
                ? CLoadStr(text::RawMovesOne).arg(found.firstMoved.first())
                : CLoadStr(text::RawMoves).arg(found.movedPoints).arg(someNames(found.firstMoved)));
    if (corrected.movesFit())
        parts << CLoadStr(text::RawFitMoves);
    if (!corrected.pairsToFit().isEmpty())
        parts << CLoadStr(text::RawPairsToFit).arg(shortList(corrected.pairsToFit()));
    QStringList held = found.held, stations = corrected.heldStations();
    stations.removeIf([&held](const QString &name) { return !held.contains(name); }); // deleted since
    held.removeIf([&stations](const QString &name) { return stations.contains(name); });
    if (!stations.isEmpty())
        parts << CLoadStr(text::RawStationHeld).arg(shortList(stations));
    // Those that they were measured from may be gone by now.
    const int behind = found.held.isEmpty() ? text::RawOutOfReach : text::RawBehind;
    for (const auto &[text, names] : {std::pair<int, QStringList>{text::RawOutOfReach, held}, {behind, found.behind},
             {text::RawLaterSetups, found.alike}, {text::RawPairsOutOfReach, pairsOutOfReach(corrected.change())}}) {
        QStringList present = names;
        present.removeIf(
            [&bench](const QString &name) { return !bench.points.PointExists(bench.points.nameInRecords(name)); });
        if (!present.isEmpty())
            parts << CLoadStr(text).arg(shortList(present));
    }
    if (!found.savedSurfaces.isEmpty())
        parts << remarkOnSavedSurfaces(found.savedSurfaces);
    return parts + found.inForce();
}

/// Besides the one in use and the backups.
static bool hasOtherRawFiles(CQuillmarkDoc &project)
{
    const QFileInfo inUse(project.rawFile().fileName());
    return std::ranges::any_of(inUse.dir().entryList({QStringLiteral("*.raw")}, QDir::Files),
        [&inUse](const QString &file) { return file != inUse.fileName() && !file.contains(QStringLiteral("_bak")); });
}

/// Points that the project has elsewhere than its raw data file, which is about to give them their places again. Behind
/// an edit that they have not followed yet, nobody knows; the surveyor was told before that.
static QStringList placedByOtherFiles(Workbench &bench)
{
    constexpr double samePlace = 0.002; // records and table round differently
    ReplayResult recorded;
    if (hasEditMark(bench.project.place()) || !hasOtherRawFiles(bench.project)
        || replayFiles(
            bench.project.rawFile(), ReplayMode::RecomputeAll, recorded, bench.project.recordedPositions().get()))
        return {};
    QStringList names;
    for (const ReplayedPoint &point : recorded.points) {
        const auto now = bench.points.pointRecord(point.record.name);
        if (now && !now->IsNear(point.record, samePlace))
            names << point.record.name;
    }
    return names;
}

Recomputing tellRecomputing(Workbench &bench)
{
    const QStringList points = placedByOtherFiles(bench), files = foreignSurfaceFiles(bench.project);
    Recomputing found{.losesPlaces = !points.isEmpty()};
    if (!points.isEmpty())
        found.told << CLoadStr(text::RawLosesOtherFile).arg(shortList(points));
    if (!files.isEmpty())
        found.told << CLoadStr(text::RawSavedSurfaces).arg(someNames(files));
    return found;
}

/// Of the points that were computed anew, those that have become others.
static QStringList changedPoints(CSvPnts &points, const std::vector<PointNews> &news)
{
    QStringList changed;
    Progress::Part work(points.raw().progress());
    for (const PointNews &point : news) {
        work.step(std::size_t(&point - news.data()), news.size());
        const auto now = points.pointRecord(point.name);
        const bool isSame = point.before && now && !point.lookChanged && isAtPlace(*point.before, *now);
        if (!isSame)
            changed << point.name;
    }
    return changed;
}

void replayRecords(CSetupManager &manager, const QString &title, bool recomputesPoints)
{
    Workbench &bench = manager.bench();
    CQuillmarkDoc &project = bench.project;
    const QString nextName = project.nextPointId().GetNextPointIdString();
    QStringList changed;
    const auto listening = QObject::connect(&bench.points, &CSvPnts::pointsChanged, &manager,
        [&](const std::vector<PointNews> &news) { changed << changedPoints(bench.points, news); });
    const auto failure = project.Replay(recomputesPoints ? ReplayMode::RecomputeAll : ReplayMode::RestoreState);
    QObject::disconnect(listening);
    project.nextPointId().SetNextPointIdText(nextName);
    emit manager.instruments().changed();
    if (failure)
        return bench.questions.tell(title, failure->text);
    if (!recomputesPoints)
        return;
    manager.noteMovedPoints();
    tellAdjustments(bench);
    if (const auto &damaged = project.report().damagedRecords; !damaged.empty())
        bench.questions.tell(title, CLoadStr(text::RawPassedOver).arg(damaged.size()).arg(damaged.front().line));
    else
        PassingNotice::say(changed.isEmpty() ? CLoadStr(text::RawRecomputedNone)
                : changed.size() == 1        ? CLoadStr(text::RawRecomputedOne).arg(changed.first())
                                             : CLoadStr(text::RawRecomputed).arg(changed.size()));
}

bool correctBase(Workbench &bench, const QString &title, const QString &question, const BaseWord &word)
{
    BaseRecords bases(bench.project);
    BaseEffect effect;
    auto failure = bases.preview(word, effect);
    const QStringList asked{question, effect.text(bench.units)};
    if (!failure
        && CPrompt(title).AskYesNo(asked.join(QStringLiteral("\n\n")).trimmed(), 1, {}, CLoadStr(text::AnswerChange),
               CLoadStr(text::AnswerCancel))
            != 1)
        return false;
    failure = failure ? failure : bases.record(word);
    if (failure)
        bench.questions.tell(title, failure->text);
    return !failure;
}

void offerTargetHeight(CSetupManager &manager, double before, double now)
{
    TotalStationTools &tools = manager.station();
    const CSurveyUtility &units = manager.bench().units;
    const CTarget *target = tools.station().GetCurrentTarget(T2::Foresight);
    if (target && std::abs(now - before) > rounding
        && std::abs(units.ConvertDistance(target->GetHeight(), unit::Metre, unit::Display) - before) < rounding
        && wantsHeightNow(units, text::FieldTargetHeight, before, now, unit::Display))
        tools.setTargetHeight(T2::Foresight, now);
}

void offerAntennaHeight(CSetupManager &manager, double before, double now)
{
    Instrument *const rover = manager.instruments().withAntennaHeight(before); // a total station may be in use
    if (std::abs(now - before) > rounding && rover && !rover->checkAntennaHeight(now)
        && wantsHeightNow(manager.bench().units, text::FieldAntennaHeight, before, now, unit::Metre))
        rover->changeAntennaHeight(before, now);
}

static bool isAnythingOn(const Consequences &found)
{
    return found.movedPoints > 0 || !found.held.isEmpty() || !found.behind.isEmpty();
}

static QString inWords(const WrongSetup &wrong, bool isLast, const JobState &job)
{
    const COrientate &setup = wrong.before;
    const auto backsight = setup.GetBacksightPoint();
    const auto fits = [&job](double before, double right) {
        return std::abs(right - before) < rounding
            ? QString()
            : u' ' + CLoadStr(text::SetupHeightFits).arg(withSpacedUnits(job.units.FormatDistance(right)));
    };
    if (isDefined(wrong.targetHeight))
        return CLoadStr(text::SetupPoleWrong)
                   .arg(setup.GetOccupiedPoint().value_or(Pnt()).name, backsight.value_or(Pnt()).name,
                       withSpacedUnits(job.units.FormatDistance(setup.backsightShot.targetHeight)))
            + fits(setup.backsightShot.targetHeight, wrong.targetHeight);
    if (!isLast && wrong.right.isByAzimuth)
        return CLoadStr(text::SetupAzimuthWrong)
            .arg(setup.GetOccupiedPoint().value_or(Pnt()).name, directionText(job.units, setup.backsightAzimuth));
    return CLoadStr(isLast ? text::SetupBeforeWrong : text::SetupFormerWrong)
               .arg(setup.GetOccupiedPoint().value_or(Pnt()).name,
                   backsight ? backsight->name : directionText(job.units, setup.backsightAzimuth),
                   isLast ? job.units.FormatAngle(setup.backsightShot.horizontal)
                          : withSpacedUnits(job.units.FormatDistance(setup.instrumentHeight)))
        + fits(setup.instrumentHeight, wrong.right.orientation.instrumentHeight);
}

/// The points follow. False when everything stays as it is.
static bool writeCorrection(
    CSetupManager &manager, const QString &title, const RawFiles &files, const Corrected &corrected, bool endsSetup)
{
    Workbench &bench = manager.bench();
    const auto failure = editMarked(bench.project, [&](CTDSRaw &edited) {
        QString backup;
        return files.write(edited, corrected, recordWords::heightsOfCorrection, endsSetup, backup);
    });
    if (failure)
        bench.questions.tell(title, failure->text);
    else
        replayRecords(manager, title, true);
    return !failure;
}

/// Asked at a door that is about something else.
/// False when everything stays as it is.
static bool offerCorrection(CSetupManager &manager, const QString &title, const QString &reason, const RawFiles &files,
    const Correction &correction, const QStringList &left = {})
{
    Workbench &bench = manager.bench();
    const CTDSRaw &raw = bench.project.rawFile();
    const auto positions = bench.project.recordedPositions();
    std::optional<Progress::Part> work(std::in_place, raw.progress());
    work->expect(std::size_t(files.lines.size()));
    const Corrected corrected = correct(raw, files.lines, correction, positions.get());
    Consequences found = findConsequences(raw, corrected.change(), positions.get());
    found.held << left;
    work.reset();
    if (!isAnythingOn(found) && !corrected.movesFit() && corrected.pairsToFit().isEmpty())
        return false;
    const Recomputing recomputing = tellRecomputing(bench);
    const QStringList question = QStringList(reason) + tellConsequences(bench, found, corrected) + recomputing.told;
    if (CPrompt(title).AskYesNo(question.join(QStringLiteral("\n\n")), !recomputing.losesPlaces, {},
            CLoadStr(text::SetupBeforeCorrect), CLoadStr(text::SetupBeforeRight))
        != 1)
        return false;
    return writeCorrection(manager, title, files, corrected, false);
}

static bool isOfBenchmark(const std::pair<qsizetype, QString> &alike) { return isRecord(alike.second, "RE"); }

/// A station has its elevation from a benchmark that no longer fits, and others may have theirs from it, too.
static bool settleBenchmarks(Workbench &bench, const QString &title, RecordChange change, Correction &correction)
{
    std::erase_if(change.alike, std::not_fn(isOfBenchmark));
    if (change.alike.empty())
        return false;
    const auto positions = bench.project.recordedPositions();
    const Consequences found = findConsequences(bench.project.rawFile(), change, positions.get());
    const bool areWrong = wereWrongToo(bench, title, found, change);
    for (const auto &[line, record] : change.alike) {
        correction.settled.insert(line);
        if (areWrong)
            correction.given[line] = record;
    }
    return true;
}

/// Points were typed over before, and others were measured from where they lay then. Only the surveyor knows whether
/// the marks have moved in between.
static bool wereFormerPlacesWrong(Workbench &bench, const QString &title, RecordChange change, Correction &correction)
{
    std::erase_if(change.alike, isOfBenchmark);
    const QStringList typedOver = noteFormerPlaces(change, correction);
    if (change.alike.empty())
        return false;
    const auto positions = bench.project.recordedPositions();
    QStringList points = findConsequences(bench.project.rawFile(), change, positions.get()).alike;
    points.removeIf(
        [&bench](const QString &name) { return !bench.points.PointExists(bench.points.nameInRecords(name)); });
    if (points.isEmpty()
        || CPrompt(title).AskYesNo(
               (typedOver.size() == 1 ? CLoadStr(text::PlaceOfBeforeAsked) : CLoadStr(text::PlacesOfBeforeAsked))
                   .arg(shortList(typedOver), shortList(points)),
               0, {}, CLoadStr(text::RawAlikeWrong), CLoadStr(text::RawAlikeRight))
            != 1)
        return false;
    for (const auto &[line, record] : change.alike)
        correction.given[line] = record;
    return true;
}

bool correctPlaces(CSetupManager &manager, const QString &title, const std::vector<Pnt> &points)
{
    Workbench &bench = manager.bench();
    const CTDSRaw &raw = bench.project.rawFile();
    const auto positions = bench.project.recordedPositions();
    std::optional<Progress::Part> work(std::in_place, raw.progress());
    RawFiles files;
    if (const auto failure = files.read(raw)) {
        bench.questions.tell(title, failure->text);
        return false;
    }
    work->expect(std::size_t(files.lines.size()));
    auto correction = correctionOfPlaces(raw, files.lines, points, positions.get());
    if (!correction) {
        QStringList names;
        for (const Pnt &point : points)
            names << point.name;
        bench.questions.tell(title, CLoadStr(text::PlaceWithoutRecord).arg(namedPoints(names)));
        return false;
    }
    Corrected corrected = correct(raw, files.lines, *correction, positions.get());
    if (settleBenchmarks(bench, title, corrected.change(), *correction))
        corrected = correct(raw, files.lines, *correction, positions.get());
    if (wereFormerPlacesWrong(bench, title, corrected.change(), *correction))
        corrected = correct(raw, files.lines, *correction, positions.get());
    Consequences found = findConsequences(raw, corrected.change(), positions.get());
    work.reset();
    const bool endsSetup = found.standsOnThese;
    const Recomputing recomputing = tellRecomputing(bench);
    const QStringList told = tellConsequences(bench, found, corrected) + recomputing.told;
    const bool staysAnything = told.size() > (found.movedPoints > 0 ? 1 : 0);
    if (staysAnything
        && CPrompt(title).AskYesNo(told.join(QStringLiteral("\n\n")), !recomputing.losesPlaces, {},
               CLoadStr(text::AnswerChange), CLoadStr(text::AnswerCancel))
            != 1)
        return false;
    return writeCorrection(manager, title, files, corrected, endsSetup);
}

void offerSetupCorrection(CSetupManager &manager, const SetupRecord &now, bool contradictsLast)
{
    Workbench &bench = manager.bench();
    const CTDSRaw &raw = bench.project.rawFile();
    const QString title = CLoadStr(text::SetupCaption);
    const auto positions = bench.project.recordedPositions();
    std::optional<Progress::Part> work(std::in_place, raw.progress());
    RawFiles files;
    if (const auto failure = files.read(raw))
        return bench.questions.tell(title, failure->text);
    const auto wrong = contradictsLast
        ? std::optional(WrongSetup{lineOfLastSetup(files.lines), bench.job.orientation, now})
        : findWrongSetup(files.lines, now, bench.job);
    if (!wrong)
        return;
    work->expect(std::size_t(files.lines.size()));
    const auto correction = correctionOf(
        raw, files.lines, *wrong, bench.job, contradictsLast && manager.station().isTyped(), positions.get());
    if (!correction)
        return;
    work.reset();
    offerCorrection(manager, title, inWords(*wrong, contradictsLast, bench.job), files, *correction);
}

void offerPhaseCentreCorrection(CSetupManager &manager, const Instrument &rover, double metres)
{
    Workbench &bench = manager.bench();
    RawFiles files;
    if (!bench.project.isOpen() || files.read(bench.project.rawFile()))
        return;
    const auto trueHeight = [&](double measured) {
        const double height
            = rover.heightToPhaseCentre(bench.units.ConvertDistance(measured, unit::Display, unit::Metre));
        return bench.units.ConvertDistance(height, unit::Metre, unit::Display);
    };
    const double by = bench.units.ConvertDistance(metres, unit::Metre, unit::Display);
    offerCorrection(manager, CLoadStr(text::FieldAntennaHeight),
        CLoadStr(text::PhaseCentreWasWrong).arg(constantText(metres * 1000) + QStringLiteral("\u202fmm")), files,
        correctionOfTrueHeights(files.lines, by, trueHeight));
}

void offerPrismCorrection(CSetupManager &manager, const QString &prism, double metres)
{
    Workbench &bench = manager.bench();
    RawFiles files;
    if (!bench.project.isOpen() || std::abs(metres) < 1e-5 || files.read(bench.project.rawFile()))
        return;
    const double by = bench.units.ConvertDistance(metres, unit::Metre, unit::Display);
    const PrismCorrection correction = correctionOfPrism(files.lines, prism, by, bench.job);
    if (!correction.given.empty() || !correction.left.isEmpty())
        offerCorrection(manager, prism,
            CLoadStr(text::PrismWasWrong).arg(prism, constantText(metres * 1000) + QStringLiteral("\u202fmm")), files,
            correction, correction.left);
}

bool offerPrismCorrection(CSetupManager &manager, const std::vector<qsizetype> &shots, double before, double now)
{
    Workbench &bench = manager.bench();
    RawFiles files;
    if (files.read(bench.project.rawFile()))
        return false;
    const auto inWords = [](double millimetres) { return constantText(millimetres) + QStringLiteral("\u202fmm"); };
    const double by = bench.units.ConvertDistance((now - before) / 1000, unit::Metre, unit::Display);
    const PrismCorrection correction = correctionOfPrism(files.lines, shots, by, bench.job);
    return offerCorrection(manager, CLoadStr(text::PrismConstantTitle),
        CLoadStr(text::PrismWasAnother).arg(inWords(before), inWords(now), inWords(now - before)), files, correction,
        correction.left);
}
