#include "survey/control/ui/measuredheightdlg.h"

#include "corrections/rawfiles.h"
#include "corrections/recordline.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/replay/projectpositionconverter.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "shell/ui/workbench.h"
#include "survey/control/ui/corrections.h"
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

static int labelOf(MeasuredHeight::Of of)
{
    return of == MeasuredHeight::Antenna || of == MeasuredHeight::Base ? text::FieldAntennaHeight
        : of == MeasuredHeight::Instrument                             ? text::SetupInstrumentHeight
                                                                       : text::FieldTargetHeight;
}

MeasuredHeightDlg::MeasuredHeightDlg(CSetupManager &manager, const HeightChange &measured, const QStringList &points)
    : m_manager(manager),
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
    if (measured.of == MeasuredHeight::Target)
        m_tooShort = form()->addNumber(CLoadStr(text::DistancesTooShort), {}, QStringLiteral("mm"));
    else if (measured.of == MeasuredHeight::Instrument)
        form()->addNote(CLoadStr(text::HeightOfSetup));
}

MeasuredHeightDlg::MeasuredHeightDlg(CSetupManager &manager, const BaseRecords::Base &base)
    : MeasuredHeightDlg(manager,
        {MeasuredHeight::Base, manager.bench().units.ConvertDistance(base.measuredHeight, unit::Metre, unit::Display)},
        {base.pointNow})
{
    m_base = base;
    form()->addNote(CLoadStr(text::HeightOfBase));
}

void MeasuredHeightDlg::offerInstrument(const HeightChange &instrument)
{
    const CSurveyUtility &units = m_manager.bench().units;
    const QString height = withSpacedUnits(units.FormatDistance(instrument.height, false, unit::Display)),
                  caption = CLoadStr(text::SetupInstrumentHeight) + u' ' + height;
    CBtn *button = form()->addButtons({{caption, "total-station"}}).first();
    connect(button, &CBtn::clicked, this, [this, instrument] {
        if (MeasuredHeightDlg(m_manager, instrument, {}).DoModal() == Ok)
            EndDialog(Ok);
    });
}

void MeasuredHeightDlg::tellLeftOut(const QStringList &points)
{
    if (!points.isEmpty())
        form()->addNote(CLoadStr(text::HeightOfOthers).arg(namedPoints(points)));
}

void MeasuredHeightDlg::OnOK()
{
    constexpr double rounding = 0.00005;
    Workbench &bench = m_manager.bench();
    const CTDSRaw &raw = bench.project.rawFile();
    HeightChange change = m_measured;
    if (!m_height->readOptionalInto(change.height))
        return;
    if (m_base && isDefined(change.height)) {
        const double metres = bench.units.ConvertDistance(change.height, unit::Display, unit::Metre),
                     toPhaseCentre = m_base->antennaHeight + metres - m_base->measuredHeight;
        if (correctBase(bench, title(), BaseRecords::withHeight(*m_base, metres, toPhaseCentre)))
            CXGDialog::OnOK();
        return;
    }
    const QString longer = m_tooShort ? m_tooShort->text().trimmed() : QString();
    const auto millimetres = longer.isEmpty() ? std::optional(0.0) : readPrismConstant(longer);
    if (!millimetres) {
        CPrompt(title()).ShowMessage(CLoadStr(text::TargetConstantWrong).arg(CLoadStr(text::DistancesTooShort)));
        return form()->refuse(m_tooShort);
    }
    RawFiles files;
    if (const auto failure = files.read(raw))
        return bench.questions.tell(title(), failure->text);
    Correction correction;
    if (isDefined(change.height) && !(std::abs(change.height - m_measured.height) < rounding))
        correction = correctionOf(raw, files.lines, change, bench.project.recordedPositions().get());
    if (*millimetres != 0)
        correction.given.merge(correctionOfDistances(
            files.lines, change.lines, bench.units.ConvertDistance(*millimetres / 1000, unit::Metre, unit::Display))
                                   .given);
    if (correction.given.empty() || changeRecords(m_manager, title(), files, correction))
        CXGDialog::OnOK();
}

/// The base that stood on the point last. What was measured from it follows.
static void correctBaseHeight(CSetupManager &manager, const QString &point)
{
    Workbench &bench = manager.bench();
    std::vector<BaseRecords::Base> bases;
    if (const auto failure = BaseRecords(bench.project).basesOn({point}, bases); failure || bases.empty())
        return bench.questions.tell(
            CLoadStr(text::FieldAntennaHeight), failure ? failure->text : CLoadStr(text::HeightNotMeasured));
    MeasuredHeightDlg(manager, bases.back()).DoModal();
}

void correctHeights(CSetupManager &manager, const QStringList &points)
{
    using enum MeasuredHeight::Of;
    Workbench &bench = manager.bench();
    const auto found = findHeightsInFiles(bench.project.rawFile(), points);
    const bool isOne = points.size() == 1 && !found.isEmpty();
    if (isOne && found.begin()->of == Base)
        return correctBaseHeight(manager, points.first());
    HeightChange change;
    QStringList measured, others;
    for (const QString &point : points) {
        const MeasuredHeight height = found.value(point);
        const bool isMeasured = height.line > 0 && (isOne || height.of == Target || height.of == Antenna);
        if (measured.isEmpty() && isMeasured)
            change = {height.of, height.height};
        const bool isAlike = isMeasured && height.of == change.of;
        (isAlike ? measured : others) << point;
        if (!isAlike)
            continue;
        change.lines.push_back(height.line - 1);
        change.height = change.height == height.height ? change.height : undefined;
    }
    if (measured.isEmpty())
        return bench.questions.tell(CLoadStr(text::DatabaseHeight), CLoadStr(text::HeightNotMeasured));
    MeasuredHeightDlg dialog(manager, change, measured);
    dialog.tellLeftOut(others);
    if (isOne && change.of == Target) {
        RawFiles files;
        if (const auto failure = files.read(bench.project.rawFile()))
            return bench.questions.tell(dialog.title(), failure->text);
        dialog.offerInstrument({Instrument, instrumentHeightAt(files.lines, change.lines.front()), change.lines});
    }
    dialog.DoModal();
}
