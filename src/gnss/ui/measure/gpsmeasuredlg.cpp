#include "gnss/ui/measure/gpsmeasuredlg.h"

#include "foundation/text.h"
#include "gnss/ui/gnssmenupages.h"
#include "gnss/ui/receiverwait.h"
#include "gnss/ui/services/gpslogdlg.h"
#include "job/points/pointreport.h"
#include "text_gnss.h"
#include "text_gnss_ui.h"
#include "text_uikit.h"
#include "uikit/ui/bars/readout.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/limitslist.h"
#include "uikit/ui/forms/panes.h"
#include "uikit/ui/forms/valuecard.h"
#include "units/coordinateorder.h"

CGPSMeasureDlg::CGPSMeasureDlg(GnssContext &context, QWidget *parent)
    : CXGDialog(parent),
      m_context(context),
      m_progress(new ProgressCard),
      m_logging(new ProgressCard),
      m_limits(new LimitsList),
      m_place(new ValueCard)
{
    SetTitle(CLoadStr(text::MeasureTitle));
    SetHelpPage(QStringLiteral("gps_measurement.htm"));
    auto *panes = new Panes;
    panes->addLeft(m_progress, 1);
    panes->addLeft(m_logging);
    panes->addRight(m_limits);
    panes->addLeft(m_place);
    setContent(panes);
    setFirstField(panes); // Enter does nothing until there is something to store
    for (const int name :
        {text::Solution, text::HorizontalShort, text::VerticalShort, text::Pdop, text::SatellitesShort})
        m_limits->addRow({CLoadStr(name)});
}

int CGPSMeasureDlg::RunForKind(const Want &want, Instrument::ReadingHandler take)
{
    m_want = want;
    m_take = std::move(take);
    m_measure = std::make_unique<GnssMeasure>(m_context.gnss, m_context.host, want.isForStaking);
    if (m_measure->NeedsBefore().realTimeTolerances) {
        CPrompt(title()).ShowMessage(CLoadStr(text::StakeOutNeedsTolerances));
        EditProfiles(m_context);
    }
    checkLogging();
    connect(m_measure.get(), &GnssMeasure::changed, this, &CGPSMeasureDlg::show);
    // Queued, because windows may open now, and must not interrupt the handling of the receiver's data.
    connect(
        m_measure.get(), &GnssMeasure::completed, this,
        [this] {
            okButton()->setEnabled(true);
            if (content()->hasFocus()) // not if the surveyor is using another control or answering a question
                okButton()->setFocus();
            // Does not store while the surveyor is asked whether to end the measurement: a page would open over the
            // question, for a point that he may be giving up.
            if (m_context.gnss.Settings.GPSAutoStats && PageStack::of(this).top() == this)
                OnOK();
        },
        Qt::QueuedConnection);
    connect(m_measure.get(), &GnssMeasure::nameWanted, this, &CGPSMeasureDlg::nameForLog, Qt::QueuedConnection);
    const int result = m_isAbandoned ? Cancel : DoModal();
    m_measure.reset();
    return result;
}

void CGPSMeasureDlg::checkLogging()
{
    G2 &gnss = m_context.gnss;
    if (m_measure->NeedsBefore().rawLogging && gnss.DriverState().LoggingState == LoggingUnknown)
        RunReceiverTask(gnss, g2tasks::queryLogging());
    if (!m_measure->NeedsBefore().rawLogging)
        return;
    const bool isTimed = gnss.Config.Profile.activeTolerance().PostProcess;
    CPrompt(title()).ShowMessage(CLoadStr(isTimed ? text::LoggingNeeded : text::TaggingNeedsLogging));
    if (gnss.Config.Model.RawFormats)
        CGPSDlgLogCtrl(m_context).DoModal();
}

void CGPSMeasureDlg::OnInitDialog()
{
    // The button says "Store" only if no page follows that asks for the name of the point.
    const bool storesAtOnce = m_context.gnss.Settings.GPSAutoStore && !m_want.isForStaking;
    const QString defaultCaption = CLoadStr(storesAtOnce ? text::StoreButton : text::Accept);
    SetOkButton(m_want.acceptCaption.isEmpty() ? defaultCaption : m_want.acceptCaption);
    SetSubtitle(
        m_want.title.isEmpty() ? CLoadStr(text::PointNamed).arg(m_context.host.GetNextPointId()) : m_want.title);
    begin();
}

void CGPSMeasureDlg::begin()
{
    okButton()->setEnabled(false);
    m_measure->Begin();
    const GnssMeasure::View &view = m_measure->GetView();
    SetHeaderStyle(view.hasStartButton ? OkExtraCancel : OkCancel);
    SetExtraButton(CLoadStr(text::StartLogging));
    m_logging->setVisible(view.hasLogging);
    m_progress->setVisible(view.hasRealTime || !view.hasLogging);
    show();
}

void CGPSMeasureDlg::show()
{
    const GnssMeasure::View &view = m_measure->GetView();
    const MeasureValue *values[]
        = {&view.solution, &view.horizontalPrecision, &view.verticalPrecision, &view.pdop, &view.satellites};
    const int names[] = {text::Solution, text::HorizontalShort, text::VerticalShort, text::Pdop, text::SatellitesShort};
    constexpr LimitsList::State states[] = {LimitsList::Waiting, LimitsList::Good, LimitsList::Bad};
    for (int row = 0; row < 5; ++row)
        m_limits->setRow(row,
            {CLoadStr(names[row]), values[row]->limit, values[row]->text,
                view.hasRealTime ? states[values[row]->mark] : LimitsList::Unlimited});
    showPlace(view);
    showProgress(view);
    if (view.hasLogging) {
        m_logging->setTexts(CLoadStr(text::RawDataLogging),
            view.loggingTime.text + QStringLiteral(", ") + view.logging.text, QStringLiteral("record-circle"));
        m_logging->setReady(view.logging.mark == MeasureValue::Good);
    }
}

/// Shows the measured coordinates and the antenna height, so that the surveyor notices a wrong height before he moves
/// the pole.
void CGPSMeasureDlg::showPlace(const GnssMeasure::View &view)
{
    const CSurveyUtility &units = m_context.host.Units();
    Reading stored = view.average.value_or(Reading());
    m_context.base.follow(stored);
    QVector<ValueCard::Row> rows;
    const auto add = [&](const QString &label, double length) {
        const ShownLength shown = shownLength(length, units);
        rows.append({label, isDefined(length) ? shown.number : QString(), shown.unit});
    };
    for (int which = 0; which < 3; ++which)
        add(which == 2 && m_context.hasEllipsoidalHeights() ? CLoadStr(text::EllipsoidalHeight)
                                                            : units.GetCoordinateLabel(which),
            coordinateOf(stored.place, which, units));
    add(CLoadStr(text::MeasuredAntennaHeight), view.antennaHeight);
    m_place->setRows(rows);
}

void CGPSMeasureDlg::showProgress(const GnssMeasure::View &view)
{
    const bool isWaiting = view.epochs < view.epochsNeeded || view.tolerance.mark == MeasureValue::Good;
    // If epochs do not count, or if the average is not good enough yet, shows why.
    const QString reason = view.tolerance.text;
    const bool isHeld = !view.isComplete
        && (!isWaiting
            || (!reason.isEmpty() && reason != CLoadStr(text::EpochsNeeded).arg(view.epochsNeeded - view.epochs)));
    const QString count = view.isComplete && view.isRough
        ? CLoadStr(text::RoughPosition)
        : CLoadStr(text::EpochsAveraged).arg(view.epochs).arg(view.epochsNeeded);
    m_progress->setReady(view.isComplete, view.isRough);
    m_progress->setProgress(view.epochs, view.epochsNeeded);
    m_progress->setTexts(view.isComplete ? CLoadStr(text::ReadyToStore)
            : isHeld                     ? reason
                                         : CLoadStr(text::HoldThePoleStill),
        count, QString::fromLatin1(isHeld ? "exclamation-triangle-fill" : "hourglass-split"));
}

void CGPSMeasureDlg::OnOK()
{
    if (m_isBusy || !m_measure->GetView().isComplete)
        return;
    m_isBusy = true;
    const bool isUsed = !m_isAbandoned && deliverReading();
    m_isBusy = false;
    // The measured position is kept until it is stored or given up. In a stake-out, refusing it means giving it up,
    // because the pole is moved next.
    if (isUsed) {
        m_measure->Stored(m_point);
        CXGDialog::OnOK();
    } else if (m_isAbandoned || m_want.isForStaking) {
        abandon();
    }
}

bool CGPSMeasureDlg::deliverReading()
{
    const std::optional<Reading> reading = m_measure->Result();
    if (!reading) {
        CPrompt(title()).ShowMessage(CLoadStr(text::PositionNotConverted));
        return false;
    }
    m_point.name = reading->name;
    m_point.code = reading->code;
    return m_take(*reading);
}

void CGPSMeasureDlg::abandon()
{
    m_isAbandoned = true;
    if (m_isBusy) // the dialog ends when the open question has been answered
        return;
    m_measure->Cancel();
    CXGDialog::OnCancel();
}

void CGPSMeasureDlg::nameForLog()
{
    Pnt point;
    point.name = m_context.host.GetNextPointId();
    point.code = m_context.host.GetTopoDescription();
    m_isBusy = true;
    const bool isNamed = m_context.namePoint(point);
    m_isBusy = false;
    if (m_isAbandoned)
        return abandon();
    if (isNamed)
        return m_measure->NameAtStart(point.name, point.code);
    m_measure->Cancel();
    CXGDialog::OnCancel();
}

void CGPSMeasureDlg::OnCancel()
{
    if (m_isBusy
        || !CPrompt(title()).confirmDestructive(
            CLoadStr(text::CancelMeasurement), text::EndMeasurement, text::GoOnMeasuring))
        return;
    m_measure->Cancel();
    CXGDialog::OnCancel();
}

void CGPSMeasureDlg::OnCommand(int command)
{
    if (command != Extra)
        return CXGDialog::OnCommand(command);
    m_measure->StartPressed();
    SetHeaderStyle(OkCancel);
}
