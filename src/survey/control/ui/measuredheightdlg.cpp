#include "survey/control/ui/measuredheightdlg.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "instrument/instruments.h"
#include "job/raw/rawfile.h"
#include "project/projectsession.h"
#include "project/ui/recomputednotice.h"
#include "shell/ui/workbench.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_control.h"
#include "text_job_ui.h"
#include "text_setup.h"
#include "text_totalstation_ui.h"
#include "totalstation/targets/constanttext.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/shownunits.h"
#include "units/surveyutility.h"

#include <algorithm>

namespace {

constexpr double sameHeight = 0.00005;

int labelOf(MeasuredHeight::Of of)
{
    return of == MeasuredHeight::Antenna || of == MeasuredHeight::Base ? text::FieldAntennaHeight
        : of == MeasuredHeight::Instrument                             ? text::SetupInstrumentHeight
                                                                       : text::FieldTargetHeight;
}

} // namespace

MeasuredHeightDlg::MeasuredHeightDlg(
    CSetupManager &manager, const QStringList &lines, const HeightGroup &measured, const QStringList &points)
    : m_manager(manager),
      m_lines(lines),
      m_measured(measured)
{
    SetTitle(CLoadStr(labelOf(measured.of)));
    SetSubtitle(points.size() == 1 ? CLoadStr(text::HeightOfPoint).arg(points.first())
                                   : CLoadStr(text::HeightOfSeveral).arg(points.size()));
    SetHelpPage(QStringLiteral("measured_height.htm"));
    SetOkButton(CLoadStr(text::HeightAnswerCorrect), QStringLiteral("check-lg"));
    m_height = addField<DistanceField>(*form(), title(), manager.bench().units);
    m_height->setValue(measured.height);
    setFirstField(m_height);
    if (!isDefined(measured.height))
        form()->addNote(CLoadStr(text::HeightDiffers));
    if (measured.of == MeasuredHeight::Target) {
        m_tooShort = form()->addNumber(CLoadStr(text::DistancesTooShort), {}, QStringLiteral("mm"));
        if (const Telescope *telescope = manager.instruments().current().telescope())
            form()->addNote(CLoadStr(text::HeightInBar)
                                .arg(withSpacedUnits(
                                    manager.bench().units.FormatDistance(telescope->targetHeight(Want::Foresight)))));
        form()->addNote(CLoadStr(text::HeightOfSights));
    } else if (measured.of == MeasuredHeight::Instrument)
        form()->addNote(CLoadStr(text::HeightOfSetup));
}

MeasuredHeightDlg::MeasuredHeightDlg(CSetupManager &manager, const RecordedBase &base)
    : MeasuredHeightDlg(
        manager, {}, {MeasuredHeight::Base, manager.bench().units.fromMetres(base.measuredHeight)}, {base.point})
{
    m_base = base;
    form()->addNote(CLoadStr(text::HeightOfBase));
}

void MeasuredHeightDlg::offerInstrument()
{
    const HeightGroup instrument = instrumentOf(m_lines, m_measured.last());
    if (!isDefined(instrument.height))
        return;
    const QString height = withSpacedUnits(m_manager.bench().units.FormatDistance(instrument.height)),
                  station = pointMeasuredIn(m_lines, instrument.last());
    CBtn *button
        = form()->addButtons({{CLoadStr(text::SetupInstrumentHeight) + u' ' + height, "total-station"}}).first();
    connect(button, &CBtn::clicked, this, [this, instrument, station] {
        if (MeasuredHeightDlg(m_manager, m_lines, instrument, {station}).DoModal() == Ok)
            EndDialog(Ok);
    });
}

void MeasuredHeightDlg::noteUnchangedPoints(const QStringList &points)
{
    if (!points.isEmpty())
        form()->addNote(CLoadStr(text::HeightOfOthers).arg(namedPoints(points)));
}

std::optional<Failure> MeasuredHeightDlg::correctBase(double height)
{
    Workbench &bench = m_manager.bench();
    const double metres = bench.units.toMetres(height);
    RecordedBase corrected = *m_base;
    corrected.correctHeight(metres, m_base->antennaHeight + metres - m_base->measuredHeight);
    return BaseRecords(bench.project).record(corrected);
}

void MeasuredHeightDlg::OnOK()
{
    CQuillmarkDoc &project = m_manager.bench().project;
    double height = undefined;
    if (!m_height->readOptionalInto(height))
        return;
    const QString longer = m_tooShort ? m_tooShort->text().trimmed() : QString();
    const auto millimetres = longer.isEmpty() ? std::optional(0.0) : readPrismConstant(longer);
    if (!millimetres) {
        CPrompt(title()).ShowMessage(CLoadStr(text::TargetConstantWrong).arg(CLoadStr(text::DistancesTooShort)));
        return form()->refuse(m_tooShort);
    }
    const bool isOther = isDefined(height) && !(std::abs(height - m_measured.height) < sameHeight);
    if (!isOther && *millimetres == 0)
        return CXGDialog::OnCancel();
    RecordEdits edits = isOther && !m_base ? withHeight(m_lines, m_measured, height) : RecordEdits();
    if (*millimetres != 0)
        edits.changed.merge(
            withPrismConstant(m_lines, m_measured, project.job().units.fromMetres(*millimetres / 1000)).changed);
    if (!showRecomputed(project, title(), m_base ? correctBase(height) : project.correct(edits)))
        return;
    emit m_manager.instruments().changed();
    CXGDialog::OnOK();
}

/// Corrects the antenna height of the last base that stood on the point. The points measured from there follow.
static void correctBaseHeight(CSetupManager &manager, const QString &point)
{
    Workbench &bench = manager.bench();
    std::optional<RecordedBase> base;
    if (const auto failure = BaseRecords(bench.project).findOn(point, base); failure || !base)
        return CPrompt(CLoadStr(text::FieldAntennaHeight))
            .ShowMessage(failure ? failure->text : CLoadStr(text::HeightNotMeasured));
    MeasuredHeightDlg(manager, *base).DoModal();
}

void correctHeights(CSetupManager &manager, const QStringList &points)
{
    Workbench &bench = manager.bench();
    const CTDSRaw &raw = bench.project.rawFile();
    const auto found = findMeasuredHeights(raw, points);
    const bool isOne = points.size() == 1;
    if (isOne && found.value(points.first()).of == MeasuredHeight::Base)
        return correctBaseHeight(manager, points.first());
    QStringList lines, measured, others;
    if (const auto failure = readRawLines(raw, lines))
        return CPrompt(CLoadStr(text::DatabaseHeight)).ShowMessage(failure->text);
    HeightGroup chosen;
    for (const QString &point : points) {
        const MeasuredHeight height = found.value(point);
        const HeightGroup run = height.line > 0 ? measuredIn(lines, height.line - 1, height) : HeightGroup();
        const bool isMeasured = !run.lines.empty() && (isOne || run.of != MeasuredHeight::Instrument)
            && (measured.isEmpty() || run.of == chosen.of);
        (isMeasured ? measured : others) << point;
        if (!isMeasured)
            continue;
        if (chosen.lines.empty())
            chosen = run;
        else if (std::abs(chosen.height - run.height) > sameHeight)
            chosen.height = undefined;
        chosen.lines.push_back(run.last());
    }
    if (measured.isEmpty())
        return CPrompt(CLoadStr(text::DatabaseHeight)).ShowMessage(CLoadStr(text::HeightNotMeasured));
    std::ranges::sort(chosen.lines);
    const auto [first, last] = std::ranges::unique(chosen.lines);
    chosen.lines.erase(first, last);
    MeasuredHeightDlg dialog(manager, lines, chosen, measured);
    dialog.noteUnchangedPoints(others);
    if (isOne && chosen.of == MeasuredHeight::Target)
        dialog.offerInstrument();
    dialog.DoModal();
}
