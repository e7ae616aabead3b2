#include "survey/control/ui/measuredheightdlg.h"

#include "foundation/text.h"
#include "instrument/instruments.h"
#include "job/points/pointstore.h"
#include "project/baserecords.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "project/ui/recomputednotice.h"
#include "shell/ui/workbench.h"
#include "survey/control/ui/baseheightdlg.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_control.h"
#include "text_job_ui.h"
#include "text_setup.h"
#include "text_totalstation_ui.h"
#include "totalstation/targets/constanttext.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/dropquestion.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/shownunits.h"

#include <QLabel>

#include <algorithm>

namespace {

constexpr double sameHeight = 0.00005;

int labelOf(MeasuredHeight::Of of)
{
    return of == MeasuredHeight::Antenna   ? text::FieldAntennaHeight
        : of == MeasuredHeight::Instrument ? text::SetupInstrumentHeight
                                           : text::FieldTargetHeight;
}

} // namespace

MeasuredHeightDlg::MeasuredHeightDlg(CSetupManager &manager, const QStringList &lines, const MeasuredRun &measured)
    : m_manager(manager),
      m_bench(manager.bench()),
      m_lines(lines),
      m_measured(measured),
      m_following(withFollowing(lines, measured))
{
    SetTitle(CLoadStr(labelOf(measured.of)));
    SetHelpPage(QStringLiteral("measured_height.htm"));
    SetOkButton(CLoadStr(text::HeightAnswerCorrect), QStringLiteral("check-lg"));
    m_height = addField<DistanceField>(*form(), title(), m_bench.units);
    m_height->setValue(measured.height);
    setFirstField(m_height);
    offerFollowing();
    m_reach = form()->addNote({});
    if (isOf(MeasuredHeight::Target)) {
        m_constant = form()->addNumber(CLoadStr(text::HeightPrismLonger), QStringLiteral("0"), QStringLiteral("mm"));
        offerInstrument();
    }
    showChosen();
}

void MeasuredHeightDlg::offerRecord()
{
    SetHeaderStyle(OkExtraCancel);
    SetExtraButton(CLoadStr(text::RawRecord), QStringLiteral("card-list"));
}

void MeasuredHeightDlg::offerFollowing()
{
    if (m_following.lines.size() == m_measured.lines.size())
        return;
    const QList<CBtn *> ways
        = form()->addButtons({{CLoadStr(text::HeightOnlyThese), {}}, {CLoadStr(text::HeightAndFollowing), {}}});
    for (CBtn *way : ways) {
        way->setCheckable(true);
        connect(way, &CBtn::clicked, this, [this, ways, way] {
            m_takesFollowing = way == ways.last();
            ways.first()->setChecked(!m_takesFollowing);
            ways.last()->setChecked(m_takesFollowing);
            showChosen();
        });
    }
    ways.first()->setChecked(true);
}

/// Whoever looks for it finds the point first.
void MeasuredHeightDlg::offerInstrument()
{
    const MeasuredRun instrument = instrumentOf(m_lines, m_measured.lines.front());
    if (!isDefined(instrument.height))
        return;
    const QString caption = CLoadStr(text::HeightButtonInstrument)
                                .arg(pointMeasuredIn(m_lines, instrument.last()),
                                    withSpacedUnits(m_bench.units.FormatDistance(instrument.height)));
    CBtn *button = form()->addButtons({{caption, "total-station"}}).first();
    connect(button, &CBtn::clicked, this, [this, instrument] {
        if (mayDropTyped(*this) && MeasuredHeightDlg(m_manager, m_lines, instrument).DoModal() == Ok)
            EndDialog(Ok);
    });
}

void MeasuredHeightDlg::showChosen()
{
    const MeasuredRun &run = chosen();
    const QString first = pointMeasuredIn(m_lines, run.lines.front()), last = pointMeasuredIn(m_lines, run.last());
    m_reach->setText(isOf(MeasuredHeight::Instrument) ? CLoadStr(text::HeightOfSetup).arg(first)
            : run.lines.size() == 1                   ? CLoadStr(text::HeightOfOne).arg(first)
                                    : CLoadStr(text::HeightOfRun).arg(first, last).arg(run.lines.size()));
}

/// The next shot is one of the following ones.
void MeasuredHeightDlg::followInstruments(const MeasuredRun &run, double height)
{
    if (!isLast(m_lines, run) || !isDefined(run.height))
        return;
    const CSurveyUtility &units = m_bench.units;
    const auto metres = [&units](double shown) { return units.ConvertDistance(shown, unit::Display, unit::Metre); };
    if (run.of == MeasuredHeight::Target) {
        const CTarget *target = m_manager.station().station().GetCurrentTarget(T2::Foresight);
        if (target && std::abs(target->GetHeight() - metres(run.height)) < sameHeight)
            m_manager.station().setTargetHeight(T2::Foresight, height);
    } else if (run.of == MeasuredHeight::Antenna) {
        if (Instrument *rover = m_manager.instruments().withAntennaHeight(metres(run.height)))
            rover->changeAntennaHeight(metres(run.height), metres(height));
    }
}

void MeasuredHeightDlg::OnOK()
{
    double height = undefined;
    if (!m_height->readInto(height))
        return;
    const CSurveyUtility &units = m_bench.units;
    if (isOf(MeasuredHeight::Antenna)) {
        const double metres = units.ConvertDistance(height, unit::Display, unit::Metre);
        if (const auto failure = m_manager.instruments().current().checkAntennaHeight(metres)) {
            CPrompt(title()).ShowMessage(failure->text);
            return form()->refuse(m_height);
        }
    }
    const auto longer = m_constant ? readPrismConstant(m_constant->text()) : std::optional(0.0);
    if (!longer) {
        CPrompt(title()).ShowMessage(CLoadStr(text::TargetConstantWrong).arg(m_constant->accessibleName()));
        return form()->refuse(m_constant);
    }
    const MeasuredRun &run = chosen();
    RecordEdits edits = std::abs(height - run.height) < sameHeight ? RecordEdits() : withHeight(m_lines, run, height);
    if (*longer != 0)
        edits.changed.merge(
            withPrismConstant(m_lines, run, units.ConvertDistance(*longer / 1000, unit::Metre, unit::Display)).changed);
    if (edits.isEmpty())
        return CXGDialog::OnCancel();
    if (!tellRecomputed(m_bench.project, title(), m_bench.project.correct(edits)))
        return;
    emit m_manager.instruments().changed();
    followInstruments(run, height);
    CXGDialog::OnOK();
}

static std::optional<Failure> readLines(CSetupManager &manager, QStringList &lines)
{
    return readRawLines(manager.bench().project.rawFile(), lines);
}

void correctHeights(CSetupManager &manager, const QStringList &points)
{
    Workbench &bench = manager.bench();
    const QString title = CLoadStr(text::DatabaseHeight);
    const auto heights = findMeasuredHeights(bench.project.rawFile(), points);
    QStringList lines;
    if (const auto failure = readLines(manager, lines))
        return bench.questions.tell(title, failure->text);
    MeasuredRun chosen;
    for (const QString &point : points) {
        const auto found = heights.constFind(point);
        if (found == heights.cend() || (!chosen.lines.empty() && found->of != chosen.of))
            continue;
        if (found->of == MeasuredHeight::Base)
            return correctBaseHeight(manager, point);
        const MeasuredRun measured = measuredIn(lines, found->line - 1);
        if (measured.lines.empty())
            continue;
        if (chosen.lines.empty())
            chosen = measured;
        else if (std::abs(chosen.height - measured.height) > sameHeight)
            chosen.height = undefined;
        if (!std::ranges::count(chosen.lines, measured.last()))
            chosen.lines.push_back(measured.last());
    }
    if (chosen.lines.empty())
        return bench.questions.tell(title, CLoadStr(text::HeightNotMeasured));
    std::ranges::sort(chosen.lines);
    MeasuredHeightDlg(manager, lines, chosen).DoModal();
}

int correctHeightOfRecord(CSetupManager &manager, const QStringList &lines, qsizetype line)
{
    const MeasuredRun measured = measuredIn(lines, line);
    if (measured.lines.empty())
        return CXGDialog::Extra;
    MeasuredHeightDlg dialog(manager, lines, measured);
    dialog.offerRecord();
    return dialog.DoModal();
}

bool correctLastSetup(CSetupManager &manager)
{
    QStringList lines;
    const auto failure = readLines(manager, lines);
    const MeasuredRun instrument = instrumentOf(lines, lines.size() - 1);
    if (failure || instrument.lines.empty()) {
        manager.bench().questions.tell(
            CLoadStr(text::SetupInstrumentHeight), failure ? failure->text : CLoadStr(text::HeightWithoutSetup));
        return false;
    }
    return MeasuredHeightDlg(manager, lines, instrument).DoModal() == CXGDialog::Ok;
}
