#include "survey/control/ui/multisetobsdlg.h"

#include "instrument/instruments.h"
#include "instrument/readingrecords.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "shell/livesettings.h"
#include "shell/ui/workbench.h"
#include "survey/control/ui/multisetlistdlg.h"
#include "survey/setup/ui/orientateresultdlg.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_answers.h"
#include "text_control.h"
#include "text_setup.h"
#include "text_uikit.h"
#include "totalstation/totalstationinstrument.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/gridview.h"

namespace {

QString orMissing(const QString &value) { return value.isEmpty() ? CLoadStr(text::ControlMissing) : value; }

/// Formats an angle with one decimal more than circle readings have.
QString fineAngle(const CSurveyUtility &units, double degrees)
{
    return units.FormatAngle(degrees, false, 0, 0, units.GetAngleDecimals() + 1);
}

/// Returns the question to ask if a deviation exceeds its tolerance; otherwise an empty text.
QString excessOf(const Shot &deviation, const CProfileT2 &profile, const CSurveyUtility &units)
{
    constexpr double secondsPerDegree = 3600;
    return CheckSetTolerances(
        profile, deviation.horizontal * secondsPerDegree, deviation.zenith * secondsPerDegree, deviation.slope, units);
}

} // namespace

CMultiSetObsDlg::CMultiSetObsDlg(CSetupManager &manager, MultiSetWork &work)
    : m_manager(manager),
      m_bench(manager.bench()),
      m_work(work),
      m_sets(work.sets),
      m_target(work.target()),
      m_rows({CLoadStr(text::SetsColumnUse), CLoadStr(text::SetsColumnFace), CLoadStr(text::SetsColumnReading),
          CLoadStr(text::SetsColumnZenith), CLoadStr(text::SetsColumnDistance)}),
      m_summary(new CStaticEx),
      m_fit(new LimitsList)
{
    SetTitle(CLoadStr(text::SetsObservations));
    SetHelpPage(QStringLiteral("measurement_mode_muti_set.htm"));
    SetOkButton(CLoadStr(m_target.isBacksight ? text::SetsStoreBacksight : text::SetsStorePoint));
    SetCancelButton(CLoadStr(text::Back), "arrow-left");
    if (m_sets.isInForce && manager.IsInstrumentOriented()) // the height may have been corrected since
        m_sets.orientation.instrumentHeight = m_bench.job.orientation.instrumentHeight;
    m_summary->setTextFormat(Qt::PlainText);
    m_summary->setWordWrap(true);
    m_fit->addRow({});
    m_fit->addRow({});
    for (const structMultiSetObsRec &observation : m_target.observations)
        m_rows.setChecked(
            m_rows.addRow({{}, QString::number(observation.isFaceTwo ? 2 : 1), {}, {}, {}}), Use, observation.isActive);
    Refresh();
    auto *grid = new GridView(&m_rows);
    grid->setWideColumn(DistanceResidual);
    setContent({m_summary, m_fit, grid}, grid);
    connect(&m_rows, &RowModel::dataChanged, this, [this](const QModelIndex &cell) {
        const bool isOn = m_rows.isChecked(cell.row(), Use);
        if (std::exchange(m_target.observations[std::size_t(cell.row())].isActive, isOn) != isOn)
            Refresh();
    });
}

void CMultiSetObsDlg::Refresh()
{
    const CSurveyUtility &units = m_bench.units;
    const SetMean set = m_target.ReduceTarget();
    const Shot &mean = set.mean;
    m_summary->setText(summary(set));
    okButton()->setEnabled(
        m_target.isBacksight ? CanStoreBacksight() : !m_target.isStored && isDefined(mean.horizontal + mean.slope));
    int row = 0;
    for (const LimitsList::Row &fit :
        fitRows(backsightCheck(), m_bench.job, m_manager.station().station().GetProfile()))
        m_fit->setRow(row++, fit);
    row = 0;
    for (const structMultiSetObsRec &observation : m_target.observations) {
        const Shot &shot = observation.shot;
        m_rows.setText(row, ReadingResidual, orMissing(units.FormatAngle(difazm(mean.horizontal, shot.horizontal))));
        m_rows.setText(row, ZenithResidual, orMissing(units.FormatAngle(difazm(mean.zenith, shot.zenith))));
        m_rows.setText(row++, DistanceResidual, orMissing(units.FormatDistance(mean.slope - shot.slope)));
    }
}

QString CMultiSetObsDlg::summary(const SetMean &set) const
{
    const CSurveyUtility &units = m_bench.units;
    const auto &[mean, deviation] = set;
    QStringList lines{
        CLoadStr(text::SetsSummaryTarget)
            .arg(m_target.isBacksight ? "BS" : "FS", m_target.name, QString::number(m_target.countOnFace(false)),
                QString::number(m_target.countOnFace(true)))};
    if (!isDefined(mean.horizontal))
        return lines.first() + u'\n' + CLoadStr(text::SetsNoMean);
    lines += CLoadStr(text::SetsSummaryDeviation)
                 .arg(fineAngle(units, deviation.horizontal), fineAngle(units, deviation.zenith),
                     orMissing(units.FormatDistance(deviation.slope)));
    lines += CLoadStr(text::SetsSummaryMean)
                 .arg(units.FormatAngle(mean.horizontal), units.FormatAngle(mean.zenith),
                     orMissing(units.FormatDistance(mean.slope)));
    if (!m_target.isBacksight) {
        const double angle = std::abs(difazm(m_sets.meanOrientation().backsightShot.horizontal, mean.horizontal));
        lines += isDefined(angle) ? CLoadStr(text::SetsSummaryAngle).arg(units.FormatAngle(angle))
                                  : CLoadStr(text::SetsSummaryNoBacksight);
    }
    return lines.join(u'\n');
}

SetupRecord CMultiSetObsDlg::backsightCheck() const
{
    SetupRecord check{.orientation = m_sets.meanOrientation()};
    ComputeOrientationResult(check, m_bench.job);
    return check;
}

bool CMultiSetObsDlg::CanStoreBacksight() const
{
    return m_target.isBacksight && !m_target.isStored && m_bench.settings->program.traverseReciprocate
        && m_sets.meanOrientation().observationSet && backsightCheck().isTraverseStation;
}

void CMultiSetObsDlg::OnOK()
{
    m_target.isBacksight ? StoreMultiSetBacksight() : storeForesight();
    emit m_manager.instruments().changed();
    Refresh();
}

void CMultiSetObsDlg::StoreMultiSetBacksight()
{
    SetupRecord check = backsightCheck();
    check.storesTraversePoint = true;
    if (const auto failure = activateSetup(check, {}, m_bench.points, m_bench.job))
        return CPrompt(title()).ShowMessage(failure->text);
    m_target.isStored = m_sets.isInForce = true;
    m_manager.rememberSetupInstrument();
}

QString CMultiSetObsDlg::deviationNote(const Shot &deviation) const
{
    const CSurveyUtility &units = m_bench.units;
    const CProfileT2 &profile = m_manager.station().station().GetProfile();
    const auto flag = [&](const Shot &part) {
        return excessOf(part, profile, units).isEmpty() ? QString() : u' ' + CLoadStr(text::SetsOverTolerance);
    };
    return CLoadStr(text::SetsDeviationNote)
        .arg(fineAngle(units, deviation.horizontal), flag({.horizontal = deviation.horizontal}),
            fineAngle(units, deviation.zenith), flag({.zenith = deviation.zenith}),
            units.FormatDistance(deviation.slope), flag({.slope = deviation.slope}));
}

void CMultiSetObsDlg::storeForesight()
{
    JobState &job = m_bench.job;
    if (!m_sets.meanOrientation().observationSet)
        return CPrompt(title()).ShowMessage(CLoadStr(text::SetsNeedsBacksight));
    COrientate orientation = m_sets.meanOrientation();
    const SetMean set = m_target.ReduceTarget();
    const auto place = reduceObservation(set.mean, orientation, reductionRules(job));
    if (!place)
        return CPrompt(title()).ShowMessage(CLoadStr(text::SetupPointGone));
    const QString excess = excessOf(set.deviation, m_manager.station().station().GetProfile(), job.units);
    if (!excess.isEmpty() && !CPrompt(title()).confirmDestructive(excess, text::AnswerUseAnyway, text::AnswerCancel))
        return;

    const auto writeRecords = [&](RawWriter &records, const Pnt &point, const Reading &typed, bool isTraverse) {
        records.WriteLine(deviationNote(set.deviation));
        m_sets.WriteRawRecords(records, m_target, point, typed.shot->targetHeight);
        writeReading(records, job, point, typed, isTraverse);
    };
    const bool hasEnded = m_sets.isInForce && !m_manager.IsInstrumentOriented();
    if (!m_sets.isInForce)
        // the instrument has left the previous station, whether or not the point gets stored
        m_manager.ClearOrientation();
    // The mean orientation is in force while the point is stored, and only stays if that succeeds.
    const COrientate before = std::exchange(job.orientation, orientation);
    m_manager.station().instrument().prepareFor(m_work.sight());
    const auto stored = m_manager.StoreMeasuredPoint({.place = *place, .shot = set.mean},
        {.origin = PointOrigin::measuredAuxiliary(), .name = m_target.name, .writeRecords = writeRecords});
    if (!stored) {
        job.orientation = before;
        return;
    }
    m_bench.points.rememberSetup(before);
    hasEnded ? m_manager.ClearOrientation() : m_manager.rememberSetupInstrument();
    m_target.name = stored->point.name;
    m_target.isStored = m_sets.isInForce = true;
    EndDialog(Cancel);
}
