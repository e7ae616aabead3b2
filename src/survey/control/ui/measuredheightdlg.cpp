#include "survey/control/ui/measuredheightdlg.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "instrument/instruments.h"
#include "job/raw/measuredheight.h"
#include "job/raw/projectpositionconverter.h"
#include "project/editmark.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "shell/ui/workbench.h"
#include "survey/control/editreach.h"
#include "survey/control/recordline.h"
#include "survey/control/ui/corrections.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_answers.h"
#include "text_control.h"
#include "text_job_ui.h"
#include "text_setup.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/shownunits.h"

#include <algorithm>

namespace {

int labelOf(HeightCorrection::Of of)
{
    return of == HeightCorrection::Antenna   ? text::FieldAntennaHeight
        : of == HeightCorrection::Instrument ? text::SetupInstrumentHeight
                                             : text::FieldTargetHeight;
}

QString stationOf(const QStringList &lines, qsizetype setup) { return fieldOf(lines[setup], 1); }

} // namespace

MeasuredHeightDlg::MeasuredHeightDlg(CSetupManager &manager, const QStringList &lines, const HeightCorrection &measured,
    const QString &name, const QStringList &leftOut)
    : m_manager(manager),
      m_bench(manager.bench()),
      m_lines(lines),
      m_correction(measured),
      m_before(measured.height)
{
    SetTitle(CLoadStr(labelOf(measured.of)));
    SetSubtitle(measured.lines.size() > 1 && measured.of != HeightCorrection::Instrument
            ? name
            : CLoadStr(measured.of == HeightCorrection::Instrument ? text::HeightOnStation : text::HeightOfPoint)
                  .arg(name));
    SetHelpPage(QStringLiteral("measured_height.htm"));
    m_height = addField<DistanceField>(*form(), CLoadStr(labelOf(measured.of)), m_bench.units);
    m_height->setValue(m_before);
    connect(m_height, &QLineEdit::textChanged, this, &MeasuredHeightDlg::showAction);
    setFirstField(m_height);
    if (!isDefined(m_before))
        form()->addNote(CLoadStr(text::HeightDiffers));
    if (!leftOut.isEmpty())
        form()->addNote(CLoadStr(text::HeightOfOthers).arg(someNames(leftOut)));
    if (measured.of == HeightCorrection::Instrument)
        form()->addNote(CLoadStr(text::HeightOfSetup).arg(name));
    else if (measured.lines.size() == 1)
        makeReach(name);
    if (measured.of == HeightCorrection::Target && measured.lines.size() == 1)
        offerInstrument();
    showAction();
}

void MeasuredHeightDlg::makeReach(const QString &name)
{
    m_shared = sharingHeight(m_lines, m_correction.lines.front(), m_correction.of);
    const qsizetype after = countMeasured(m_lines, m_shared.lines) - 1;
    if (after < 1)
        return;
    const QString withNext = after == 1 ? CLoadStr(text::HeightAndNextOne) : CLoadStr(text::HeightAndNext).arg(after);
    const QList<CBtn *> ways = form()->addButtons({{CLoadStr(text::HeightOnlyThis).arg(name), {}}, {withNext, {}}});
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

/// Who looks for it here was measuring from there.
void MeasuredHeightDlg::offerInstrument()
{
    const qsizetype setup = setupOfShot(m_lines, m_correction.lines.front());
    const double height = setup < 0 ? undefined : heightAt(m_lines, setup, HeightCorrection::Instrument);
    if (!isDefined(height))
        return;
    const QString caption = CLoadStr(text::SetupInstrumentHeight) + u' '
        + withSpacedUnits(m_bench.units.FormatDistance(height, false, unit::Display));
    connect(form()->addButtons({{caption, "total-station"}}).first(), &CBtn::clicked, this, [this, setup, height] {
        const HeightCorrection ofSetup{
            HeightCorrection::Instrument, height, sharingHeight(m_lines, setup, HeightCorrection::Instrument).lines};
        if (MeasuredHeightDlg(m_manager, m_lines, ofSetup, stationOf(m_lines, setup)).DoModal() == Ok)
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
    const qsizetype count = countMeasured(m_lines, m_takesShared ? m_shared.lines : m_correction.lines);
    SetOkButton(count == 1 ? CLoadStr(text::HeightCorrectOne) : CLoadStr(text::HeightCorrect).arg(count), "check-lg");
    okButton()->setEnabled(!m_height->value() || changedHeight()); // what cannot be read is told
}

bool MeasuredHeightDlg::isConfirmed(const RecordChange &change, bool &endsSetup)
{
    const auto positions = m_bench.project.recordedPositions();
    const Consequences found = findConsequences(m_bench.project.rawFile(), change, positions.get());
    endsSetup = found.standsOnThese;
    const auto shown
        = [this](double height) { return withSpacedUnits(m_bench.units.FormatDistance(height, false, unit::Display)); };
    QStringList question{CLoadStr(text::HeightAskChange).arg(shown(m_correction.height))};
    question += tellConsequences(m_bench, found, pairsOutOfReach(m_lines, {change.after}, {RawEdit::InsertHeights}));
    if (const QString files = tellSavedSurfaces(m_bench); !files.isEmpty())
        question << files;
    return CPrompt(title()).AskYesNo(question.join(QStringLiteral("\n\n")), 1, {}, CLoadStr(text::HeightAnswerCorrect),
               CLoadStr(text::AnswerCancel))
        == 1;
}

void MeasuredHeightDlg::OnOK()
{
    if (!m_height->readInto(m_correction.height))
        return;
    if (m_correction.of == HeightCorrection::Antenna) {
        const double metres = m_bench.units.ConvertDistance(m_correction.height, unit::Display, unit::Metre);
        if (const auto failure = m_manager.instruments().current().checkAntennaHeight(metres)) {
            CPrompt(title()).ShowMessage(failure->text);
            return form()->refuse(m_height);
        }
    }
    HeightCorrection correction = m_correction;
    if (m_takesShared)
        correction.lines = m_shared.lines;
    RecordChange change = withRightHeight(m_lines, correction);
    if (m_takesShared)
        change.alike = m_shared.alike;
    bool endsSetup = false;
    if (!isConfirmed(change, endsSetup))
        return;
    auto failure = setEditMark(m_bench.project.place());
    if (!failure)
        failure = applyHeightCorrection(m_bench.project.rawFile(), correction, endsSetup);
    if (failure)
        return m_bench.questions.tell(title(), failure->text);
    replayRecords(m_manager, title(), true);
    if (includesLatest(m_lines, correction))
        offerForNext(heightAt(m_lines, correction.lines.back(), correction.of));
    CXGDialog::OnOK();
}

void MeasuredHeightDlg::offerForNext(double before)
{
    const auto metres
        = [this](double height) { return m_bench.units.ConvertDistance(height, unit::Display, unit::Metre); };
    if (m_correction.of == HeightCorrection::Target)
        offerTargetHeight(m_manager, before, m_correction.height);
    else if (m_correction.of == HeightCorrection::Antenna)
        offerAntennaHeight(m_manager, metres(before), metres(m_correction.height));
}

void correctHeights(CSetupManager &manager, const QStringList &points)
{
    Workbench &bench = manager.bench();
    const CTDSRaw &raw = bench.project.rawFile();
    const auto heights = findMeasuredHeights(raw, points);
    QStringList lines, leftOut;
    if (const auto failure = readRawLines(raw, lines))
        return bench.questions.tell(CLoadStr(text::DatabaseHeight), failure->text);
    QString last;
    std::optional<HeightCorrection> measured;
    for (const QString &point : points) {
        const auto found = heights.constFind(point);
        const auto of
            = found != heights.cend() && found->isAntenna ? HeightCorrection::Antenna : HeightCorrection::Target;
        if (found == heights.cend() || (measured && measured->of != of)) {
            leftOut << point;
            continue;
        }
        if (!measured)
            measured = {of, found->height, {}};
        else if (measured->height != found->height)
            measured->height = undefined;
        measured->lines.push_back(found->line - 1);
        last = point;
    }
    if (!measured)
        return bench.questions.tell(CLoadStr(text::DatabaseHeight), CLoadStr(text::HeightNotMeasured));
    std::ranges::sort(measured->lines);
    const qsizetype count = points.size() - leftOut.size();
    const QString name = count == 1 ? last : CLoadStr(text::HeightOfSeveral).arg(count);
    MeasuredHeightDlg(manager, lines, *measured, name, leftOut).DoModal();
}
