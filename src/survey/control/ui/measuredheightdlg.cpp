#include "survey/control/ui/measuredheightdlg.h"

#include "corrections/recordline.h"
#include "corrections/recordsahead.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "instrument/instruments.h"
#include "job/raw/measuredheight.h"
#include "job/raw/rawwriter.h"
#include "job/replay/projectpositionconverter.h"
#include "project/editmark.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "shell/ui/workbench.h"
#include "survey/control/ui/baseheightdlg.h"
#include "survey/control/ui/corrections.h"
#include "survey/control/ui/prismconstantdlg.h"
#include "survey/setup/ui/alikevalues.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_answers.h"
#include "text_control.h"
#include "text_job_ui.h"
#include "text_setup.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/shownunits.h"

#include <QLabel>

#include <algorithm>

namespace {

QString shownHeight(const CSurveyUtility &units, double height)
{
    return withSpacedUnits(units.FormatDistance(height, false, unit::Display));
}

int labelOf(MeasuredHeight::Of of)
{
    return of == MeasuredHeight::Antenna   ? text::FieldAntennaHeight
        : of == MeasuredHeight::Instrument ? text::SetupInstrumentHeight
                                           : text::FieldTargetHeight;
}

/// The name that the point over which the height was has by now; empty for a benchmark that is no point.
QString pointUnder(const QStringList &lines, const HeightCorrection &height)
{
    const bool isSecond = height.of == MeasuredHeight::Backsight || height.of == MeasuredHeight::Target;
    for (qsizetype line = height.lines.front(); line < lines.size(); ++line) {
        const QString &record = lines[line];
        const bool isFound = height.of == MeasuredHeight::Antenna ? isRecord(record, {"GS", "GK"})
            : height.of == MeasuredHeight::Instrument             ? isRecord(record, {"BK", "SS", "TR", "SK"})
                                                                  : true;
        if (isFound && isRecord(record, "RE"))
            return nameSince(lines, line, RecordsAhead(lines).heightsFor(line).benchmark);
        if (isFound)
            return nameSince(lines, line, fieldOf(record, isSecond && !isRecord(record, {"SP", "RS"}) ? 2 : 1));
    }
    return {};
}

QString nameOrBenchmark(int words, const QString &point, int benchmark)
{
    return point.isEmpty() ? CLoadStr(benchmark) : CLoadStr(words).arg(point);
}

/// On any point when none is named; -1 for none.
qsizetype lastSetupOn(const QStringList &lines, const QString &point)
{
    for (qsizetype line = lines.size() - 1; line >= 0; --line) {
        const QString &record = lines[line];
        const bool isSetup = isRecord(record, "BK");
        if (isSetup && point.isEmpty())
            return line;
        if ((isSetup || (isRecord(record, "DP") && !lines.value(line - 1).startsWith(u"--QM:Rename,")))
            && nameSince(lines, line, fieldOf(record, 1)) == inRecord(point).trimmed())
            return isSetup ? line : -1; // before that, it was another one
    }
    return -1;
}

} // namespace

MeasuredHeightDlg::MeasuredHeightDlg(CSetupManager &manager, const QStringList &lines, const RecordedHeights &heights,
    const HeightCorrection &measured, const QStringList &points)
    : m_manager(manager),
      m_bench(manager.bench()),
      m_lines(lines),
      m_heights(heights),
      m_correction(measured),
      m_before(measured.height),
      m_measured(countMeasured(lines, measured.lines)),
      m_isOfOnePoint(points.size() == 1),
      m_formerSetup(heights.formerSetupOf(measured))
{
    SetTitle(CLoadStr(labelOf(measured.of)));
    SetHelpPage(QStringLiteral("measured_height.htm"));
    m_height = addField<DistanceField>(*form(), title(), m_bench.units);
    m_height->setValue(m_before);
    connect(m_height, &QLineEdit::textChanged, this, &MeasuredHeightDlg::showAction);
    setFirstField(m_height);
    describe(points);
    if (isOfPoles() && isDefined(m_before))
        offerReach();
    offerSetup(heights.setupOf(m_correction));
    if (isOfOnePoint() && !points.first().isEmpty())
        offerSetup(lastSetupOn(lines, points.first()));
    if (isOf(MeasuredHeight::Target))
        offerPrism();
    showAction();
}

void MeasuredHeightDlg::offerPrism()
{
    CBtn *button = form()->addButtons({{CLoadStr(text::PrismConstantTitle), "prism"}}).first();
    connect(button, &CBtn::clicked, this, [this] {
        if (PrismConstantDlg(m_manager, [this] { return askOfPrism(); }).DoModal() == Ok)
            EndDialog(Ok);
    });
}

std::vector<qsizetype> MeasuredHeightDlg::askOfPrism()
{
    const bool isLast = isDefined(m_before) && m_sharing <= m_measured; // there was nothing to choose
    return reachOf(text::PrismConstantTitle).ofPrism(m_correction, isLast ? WrongReach::AndLater : choice()).lines;
}

/// A pole was used for one point after the other, until another height was set.
bool MeasuredHeightDlg::isOfPoles() const { return isOf(MeasuredHeight::Target) || isOf(MeasuredHeight::Antenna); }

bool MeasuredHeightDlg::isOfOnePoint() const { return isOfPoles() && m_isOfOnePoint; }

void MeasuredHeightDlg::describe(const QStringList &points)
{
    const int kind = isOf(MeasuredHeight::Instrument) ? text::HeightOnStation
        : isOf(MeasuredHeight::Backsight)             ? text::HeightOnBacksight
        : points.size() == 1                          ? text::HeightOfPoint
                                                      : text::HeightOfSeveral;
    SetSubtitle(points.size() == 1 ? nameOrBenchmark(kind, points.first(), text::BenchmarkTitle)
                                   : CLoadStr(kind).arg(points.size()));
    if (!isDefined(m_before))
        form()->addNote(CLoadStr(text::HeightDiffers));
    if (m_formerSetup)
        tellFormerSetup();
    if (m_formerSetup && countCorrected() == 0)
        return;
    if (isOf(MeasuredHeight::Instrument))
        m_ofSetup = form()->addNote(CLoadStr(text::HeightOfSetup));
    else if (isOf(MeasuredHeight::Backsight))
        form()->addNote(CLoadStr(text::HeightOfBacksight));
}

void MeasuredHeightDlg::tellFormerSetup()
{
    const QString &file = m_formerSetup->file;
    form()->addNote(CLoadStr(text::HeightOfFormerFile).arg(file.isEmpty() ? CLoadStr(text::HeightFormerFile) : file));
    m_height->setEnabled(!m_formerSetup->isOver);
}

void MeasuredHeightDlg::tellLeftOut(const QStringList &points)
{
    if (!points.isEmpty())
        form()->addNote(CLoadStr(text::HeightOfOthers).arg(namedPoints(points)));
}

void MeasuredHeightDlg::offerRecord()
{
    SetHeaderStyle(OkExtraCancel);
    SetExtraButton(CLoadStr(text::RawRecord), QStringLiteral("card-list"));
}

void MeasuredHeightDlg::offerNewSetup(double height)
{
    m_ofSetup->setText(CLoadStr(text::HeightOfLastSetup).arg(shownHeight(m_bench.units, m_before)));
    m_height->setValue(height);
    SetHeaderStyle(OkExtraCancel);
    SetExtraButton(CLoadStr(text::HeightNewSetup), QStringLiteral("total-station"));
}

void MeasuredHeightDlg::offerReach()
{
    m_sharing = countMeasured(m_lines, m_heights.sharing(m_correction));
    const qsizetype after = m_sharing - m_measured;
    if (after < 1)
        return;
    const bool isOfOne = isOfOnePoint();
    const QString only = isOfOne
        ? nameOrBenchmark(text::HeightOnlyThis, pointUnder(m_lines, m_correction), text::HeightOnlyBenchmark)
        : CLoadStr(text::HeightOnlyThese),
                  withNext = !isOfOne ? CLoadStr(text::HeightAndOthers).arg(after)
        : after == 1                  ? CLoadStr(text::HeightAndNextOne)
                                      : CLoadStr(text::HeightAndNext).arg(after);
    const QList<CBtn *> ways = form()->addButtons({{only, {}}, {withNext, {}}});
    const auto choose = [this, ways](bool takesShared) {
        m_takesShared = takesShared;
        ways.first()->setChecked(!takesShared);
        ways.last()->setChecked(takesShared);
        showAction();
    };
    for (CBtn *way : ways) {
        way->setCheckable(true);
        connect(way, &CBtn::clicked, this, [=] { choose(way == ways.last()); });
    }
    form()->addNote(CLoadStr(text::HeightUntilOther));
    choose(false);
}

/// The other heights that somebody may look for here: those of the set-up from which it was measured, or that was made
/// on it later.
void MeasuredHeightDlg::offerSetup(qsizetype line)
{
    const bool isOfSeveral = isOf(MeasuredHeight::Target) && !isOfOnePoint();
    if (line < 0 || isOfSeveral || (isOf(MeasuredHeight::Antenna) && isRecord(m_lines[line], "EP")))
        return;
    for (const auto of : {MeasuredHeight::Instrument, MeasuredHeight::Backsight}) {
        if (!isOf(of))
            offerOther(m_heights.at(line, of));
    }
    if (isOf(MeasuredHeight::Target) && !isRecord(m_lines[m_correction.lines.front()], "RS"))
        return;
    for (const HeightCorrection &sight : m_heights.ofStation(line)) {
        if (sight.lines != m_correction.lines)
            offerOther(sight);
    }
}

/// A free station has the height by which it was found, and an instrument may have stood there again.
void MeasuredHeightDlg::offerSetupAgain(const QString &station)
{
    const qsizetype setup = isOf(MeasuredHeight::Instrument) ? lastSetupOn(m_lines, station) : -1;
    if (setup >= 0 && !m_correction.includes(setup))
        offerOther(m_heights.at(setup, MeasuredHeight::Instrument));
}

void MeasuredHeightDlg::offerOther(const HeightCorrection &other)
{
    if (other.lines.empty() || !isDefined(other.height))
        return;
    const auto [text, icon] = other.of == MeasuredHeight::Instrument
        ? std::pair(text::HeightButtonInstrument, "total-station")
        : other.of == MeasuredHeight::Backsight ? std::pair(text::HeightButtonBacksight, "backsight")
                                                : std::pair(text::HeightButtonSight, "prism");
    const QString name = pointUnder(m_lines, other),
                  caption = CLoadStr(text).arg(name, shownHeight(m_bench.units, other.height));
    CBtn *button = form()->addButtons({{caption, icon}}).first();
    connect(button, &CBtn::clicked, this, [this, other, name] {
        if (MeasuredHeightDlg(m_manager, m_lines, m_heights, other, {name}).DoModal() == Ok)
            EndDialog(Ok);
    });
}

std::optional<double> MeasuredHeightDlg::changedHeight() const
{
    const auto typed = m_height->value();
    return typed && std::abs(*typed - m_before) < 0.00005 ? std::nullopt : typed;
}

void MeasuredHeightDlg::showAction()
{
    const qsizetype count = countCorrected();
    SetOkButton(count == 0 ? CLoadStr(text::HeightAnswerCorrect)
            : count == 1   ? CLoadStr(text::HeightCorrectOne)
                           : CLoadStr(text::HeightCorrect).arg(count),
        QStringLiteral("check-lg"));
    const bool isOver = m_formerSetup && m_formerSetup->isOver;
    okButton()->setEnabled(!isOver && (!m_height->value() || changedHeight())); // what cannot be read is told
}

WrongReach::Choice MeasuredHeightDlg::choice() const
{
    const bool isLast = m_sharing > 0 && m_sharing <= m_measured; // there was nothing to choose
    return m_takesShared  ? WrongReach::AndLater
        : !isOfOnePoint() ? WrongReach::Several
        : isLast          ? WrongReach::Latest
                          : WrongReach::OnePoint;
}

WrongReach MeasuredHeightDlg::reachOf(int value) const
{
    const bool isWrongLikely = m_takesShared || !isOfOnePoint();
    const auto ask = [value, isWrongLikely](WrongReach::Doubt doubt, QStringList points) {
        const int ofFreeStation
            = value == text::PrismConstantTitle ? text::PrismOfFreeStation : text::HeightOfFreeStation;
        const int question = doubt == WrongReach::Alike ? text::RawAskAlike
            : doubt == WrongReach::SiteFit              ? text::HeightOfSiteFit
            : doubt == WrongReach::Corner               ? text::PrismOfCorner
            : doubt == WrongReach::Backsight            ? text::RawAskBacksights
                                                        : ofFreeStation;
        QStringList names;
        if (points.removeAll(QString()) > 0)
            names << CLoadStr(text::HeightOfBenchmark);
        if (!points.isEmpty())
            names.prepend(
                doubt == WrongReach::Alike || doubt == WrongReach::Backsight ? shortList(points) : namedPoints(points));
        return CPrompt(CLoadStr(value))
                   .AskYesNo(CLoadStr(question).arg(names.join(QStringLiteral(", "))), isWrongLikely, {},
                       CLoadStr(text::RawAlikeWrong), CLoadStr(text::RawAlikeRight))
            == 1;
    };
    return {m_lines, m_heights, m_bench.points, ask};
}

bool MeasuredHeightDlg::isConfirmed(HeightCorrection &correction, bool &endsSetup)
{
    const CTDSRaw &raw = m_bench.project.rawFile();
    const auto positions = m_bench.project.recordedPositions();
    Corrected corrected = correct(raw, m_lines, m_heights.correctionOf(correction), positions.get());
    Consequences found = findConsequences(raw, corrected.change(), positions.get());
    correction.takesAlike = wereWrongToo(m_bench, title(), found, corrected.change());
    const std::vector<qsizetype> backsights = m_heights.backsightsWith(correction);
    correction.takesMarks = wereMarksWrongToo(title(), corrected.change(), correction.takesAlike, backsights);
    if (correction.takesAlike || correction.takesMarks) {
        if (correction.takesMarks)
            correction.add(backsights);
        corrected = correct(raw, m_lines, m_heights.correctionOf(correction), positions.get());
        found = findConsequences(raw, corrected.change(), positions.get());
    }
    endsSetup = found.standsOnThese;
    QStringList follows = tellConsequences(m_bench, found, corrected);
    const Recomputing recomputing = tellRecomputing(m_bench);
    follows << recomputing.told;
    // Fewer are others, such as a free station that moves in place of what was measured from it.
    const bool isOnlyWhatTheButtonSays
        = found.movedPoints == 0 ? follows.isEmpty() : found.movedPoints == countCorrected() && follows.size() == 1;
    if (isOnlyWhatTheButtonSays)
        return true;
    const QStringList question
        = QStringList(CLoadStr(text::HeightAskChange).arg(shownHeight(m_bench.units, m_correction.height))) + follows;
    return CPrompt(title()).AskYesNo(question.join(QStringLiteral("\n\n")), !recomputing.losesPlaces, {},
               CLoadStr(text::HeightAnswerCorrect), CLoadStr(text::AnswerCancel))
        == 1;
}

void MeasuredHeightDlg::OnOK()
{
    if (!m_height->readInto(m_correction.height))
        return;
    if (isOf(MeasuredHeight::Antenna)) {
        const double metres = m_bench.units.ConvertDistance(m_correction.height, unit::Display, unit::Metre);
        if (const auto failure = m_manager.instruments().current().checkAntennaHeight(metres)) {
            CPrompt(title()).ShowMessage(failure->text);
            return form()->refuse(m_height);
        }
    }
    HeightCorrection correction = reachOf(labelOf(m_correction.of)).ofHeight(m_correction, choice());
    const auto positions = m_bench.project.recordedPositions();
    bool endsSetup = false;
    if (!isConfirmed(correction, endsSetup))
        return;
    std::optional<Progress::Part> work(std::in_place, m_bench.project.rawFile().progress());
    work->expect(std::size_t(m_lines.size()));
    const auto failure = editMarked(m_bench.project,
        [&](CTDSRaw &raw) { return applyHeightCorrection(raw, correction, positions.get(), endsSetup); });
    work.reset();
    if (failure)
        return m_bench.questions.tell(title(), failure->text);
    replayRecords(m_manager, title(), true);
    if (correction.takesAlike || m_heights.includesLatest(correction))
        offerForNext(correction);
    CXGDialog::OnOK();
}

void MeasuredHeightDlg::offerForNext(const HeightCorrection &correction)
{
    const double before = m_heights.at(correction.lines.back(), correction.of).height;
    const auto metres
        = [this](double height) { return m_bench.units.ConvertDistance(height, unit::Display, unit::Metre); };
    if (correction.of == MeasuredHeight::Target || correction.of == MeasuredHeight::Backsight)
        offerTargetHeight(m_manager, before, correction.height);
    else if (correction.of == MeasuredHeight::Antenna)
        offerAntennaHeight(m_manager, metres(before), metres(correction.height));
}

void correctHeights(CSetupManager &manager, const QStringList &points)
{
    Workbench &bench = manager.bench();
    const CTDSRaw &raw = bench.project.rawFile();
    const auto heights = findHeightsInFiles(raw, points);
    if (heights.isEmpty())
        return bench.questions.tell(CLoadStr(text::DatabaseHeight), CLoadStr(text::HeightNotMeasured));
    const auto of = std::ranges::min(heights, {}, &MeasuredHeight::of).of;
    const BaseRecords records(bench.project);
    std::vector<BaseRecords::Base> bases;
    if (const auto failure
        = of == MeasuredHeight::Base || records.mayHaveStoodOn(points) ? records.basesOn(points, bases) : std::nullopt)
        return bench.questions.tell(CLoadStr(text::DatabaseHeight), failure->text);
    if (of == MeasuredHeight::Base && !bases.empty()) {
        BaseHeightDlg(manager, bases).DoModal();
        return;
    }
    std::optional<Progress::Part> work(std::in_place, raw.progress());
    RawFiles files;
    const QStringList &lines = files.lines;
    QStringList measured, leftOut;
    if (const auto failure = files.read(raw))
        return bench.questions.tell(CLoadStr(text::DatabaseHeight), failure->text);
    work->expect(std::size_t(lines.size()));
    const RecordedHeights recorded(lines);
    std::optional<HeightCorrection> chosen;
    for (const QString &point : points) {
        const auto found = heights.constFind(point);
        const HeightCorrection height
            = found != heights.cend() && found->of == of ? recorded.at(found->line - 1, of) : HeightCorrection();
        (height.lines.empty() ? leftOut : measured) << point;
        if (height.lines.empty())
            continue;
        if (!chosen) {
            chosen = height;
            continue;
        }
        if (chosen->height != height.height)
            chosen->height = undefined;
        chosen->lines.insert(chosen->lines.end(), height.lines.begin(), height.lines.end());
    }
    // The top of a mast was sighted from an instrument, though no pole stood there.
    if (const auto found = heights.constFind(points.first()); !chosen && found != heights.cend()) {
        const HeightCorrection instrument = recorded.at(found->line - 1, MeasuredHeight::Instrument);
        if (!instrument.lines.empty()) {
            chosen = instrument;
            measured = {pointUnder(lines, instrument)};
            leftOut.clear();
        }
    }
    if (!chosen) {
        work.reset();
        return bench.questions.tell(CLoadStr(text::DatabaseHeight), CLoadStr(text::HeightNotMeasured));
    }
    std::ranges::sort(chosen->lines);
    MeasuredHeightDlg dialog(manager, lines, recorded, *chosen, measured);
    dialog.tellLeftOut(leftOut);
    if (points.size() == 1) {
        dialog.offerSetupAgain(points.first());
        offerBases(manager, dialog, bases);
    }
    work.reset();
    dialog.DoModal();
}

int correctHeightOfRecord(CSetupManager &manager, const QStringList &lines, qsizetype line)
{
    const RecordedHeights heights(lines);
    const auto height = heights.ofRecord(line);
    if (!height)
        return CXGDialog::Extra;
    MeasuredHeightDlg dialog(manager, lines, heights, *height, {pointUnder(lines, *height)});
    dialog.offerRecord();
    return dialog.DoModal();
}

int offerInstrumentHeight(CSetupManager &manager, double height)
{
    RawFiles files;
    const auto failure = files.read(manager.bench().project.rawFile());
    const QStringList &lines = files.lines;
    const qsizetype setup = failure ? -1 : lastSetupOn(lines, {});
    const RecordedHeights heights(lines);
    const HeightCorrection before = setup < 0 ? HeightCorrection() : heights.at(setup, MeasuredHeight::Instrument);
    if (countMeasured(lines, before.lines) == 0)
        return CXGDialog::Extra;
    MeasuredHeightDlg dialog(manager, lines, heights, before, {pointUnder(lines, before)});
    dialog.offerNewSetup(height);
    return dialog.DoModal();
}

bool correctLastSetup(CSetupManager &manager)
{
    Workbench &bench = manager.bench();
    RawFiles files;
    const auto failure = files.read(bench.project.rawFile());
    const QStringList &lines = files.lines;
    const qsizetype setup = lastSetupOn(lines, {});
    if (failure || setup < 0) {
        bench.questions.tell(
            CLoadStr(text::SetupInstrumentHeight), failure ? failure->text : CLoadStr(text::HeightWithoutSetup));
        return false;
    }
    const RecordedHeights heights(lines);
    const HeightCorrection height = heights.at(setup, MeasuredHeight::Instrument);
    return MeasuredHeightDlg(manager, lines, heights, height, {pointUnder(lines, height)}).DoModal() == CXGDialog::Ok;
}
