#include "totalstation/ui/connectedstation.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "shell/livesettings.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_totalstation.h"
#include "text_totalstation_ui.h"
#include "totalstation/levelbubble.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QPointer>

namespace {

constexpr int progressIntervalMs = 300; // shorter measurements show no progress
constexpr int progressSteps = 12;

} // namespace

MeasureMode defaultModeFor(const TotalStationTools &tools, bool isOriented)
{
    return isOriented ? MeasureMode(tools.bench().settings->program.defaultMeasureMode) : MeasureMode::Idle;
}

ConnectedStation::ConnectedStation(TotalStationTools &tools)
    : TotalStationInstrument(tools.station(), tools.bench().job),
      m_tools(tools)
{
    setAsker([this](const QString &question) {
        hideProgress();
        return CPrompt(CLoadStr(text::T2Caption)).confirmAction(question, text::AnswerStart, text::AnswerCancel);
    });
    m_progressTimer.setInterval(progressIntervalMs);
    connect(&m_progressTimer, &QTimer::timeout, this, &ConnectedStation::showProgress);
    connect(&tools.station(), &T2::progress, this, [this](int, const QString &text) { m_progressText = text; });
    connect(this, &Instrument::measured, this, &ConnectedStation::hideProgress);
    connect(this, &Instrument::changed, this, [this] {
        if (!isMeasuring())
            hideProgress();
    });
    connect(this, &TotalStationInstrument::measuringFailed, this, &ConnectedStation::ReportMeasureResult);
}

ConnectedStation::~ConnectedStation() = default;

MeasureMode ConnectedStation::defaultMode() const { return defaultModeFor(m_tools, isOriented()); }

void ConnectedStation::startMeasuring(const Want &want)
{
    T2 &station = m_tools.station();
    prepareFor(want);
    const int check = m_levelCheck;
    const bool hasHeight = want.quantity == Want::AnglesOnly || m_tools.ensureTargetHeight();
    if (check != m_levelCheck) // cancelled while the height was asked for
        return;
    if (!hasHeight)
        return finish(Failure());
    if (station.state().isMeasureRunning)
        station.SetMeasureRunning(false);
    m_progressText.clear();
    m_progressTimer.start();
    if (station.model().HasLevel() && station.GetProfile().CheckLevel && !(want.isForScan && m_isTiltAllowed))
        CheckLevel(want);
    else
        TotalStationInstrument::startMeasuring(want);
}

void ConnectedStation::stopMeasuring()
{
    ++m_levelCheck;
    // Cancel the level check, because the next measurement would wait for it.
    m_tools.station().Cancel(std::exchange(m_levelRequest, 0));
    TotalStationInstrument::stopMeasuring();
}

void ConnectedStation::CheckLevel(const Want &want)
{
    T2 &station = m_tools.station();
    const bool wasTracking = station.state().isTracking;
    if (wasTracking)
        station.SetContinuousMeasure(false);
    const auto take = [this, alive = QPointer(this), check = ++m_levelCheck, want](const T2Result &result) {
        if (!alive || check != m_levelCheck)
            return;
        // Without an answer, nothing is known about the level.
        if (result.error && result.error->status == t2::Status::TimedOut)
            return finish(Failure{result.message});
        if (!result.isGood() || CLevelBubbleLogic().Update(m_tools.station())) {
            offerLevel();
            m_isTiltAllowed = true;
        }
        if (check == m_levelCheck)
            TotalStationInstrument::startMeasuring(want);
    };
    m_levelRequest = station.ReadLevelOnce(take);
    if (wasTracking)
        station.SetContinuousMeasure(true);
}

void ConnectedStation::offerLevel()
{
    const bool showsProgress = m_progressTimer.isActive();
    hideProgress();
    if (CPrompt(CLoadStr(text::T2Caption))
            .confirmAction(CLoadStr(text::StationOutOfLevel), text::StationLevel, text::StationMeasureAnyway))
        m_tools.ShowLevel();
    if (showsProgress && isMeasuring())
        m_progressTimer.start();
}

/// Hides the progress. If the instrument was not level, opens the level page once the message about the failure is
/// closed. If the level is checked before each shot anyway, the page does not open.
void ConnectedStation::ReportMeasureResult(const T2Result &result)
{
    hideProgress();
    const T2 &station = m_tools.station();
    if (result.error->status != t2::Status::NotLevel || !station.model().HasLevel() || station.GetProfile().CheckLevel)
        return;
    connect(
        &m_tools.bench().frame, &CMainFrame::becameIdle, this, [this] { m_tools.ShowLevel(); },
        Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
}

void ConnectedStation::showProgress()
{
    CMainFrame &frame = m_tools.bench().frame;
    if (!m_progress) {
        if (frame.pages().top()) // a dialog that measures shows its own progress
            return;
        m_progress = std::make_unique<CProgressWnd>(&frame, CLoadStr(text::StationMeasuring));
        m_progress->SetRange(0, progressSteps);
        connect(m_progress.get(), &CProgressWnd::cancelled, this, &ConnectedStation::cancel);
    }
    m_progress->SetText(m_progressText);
    if (m_progress->StepIt() >= progressSteps)
        m_progress->SetPos(0);
}

void ConnectedStation::hideProgress()
{
    m_progressTimer.stop();
    if (!m_progress)
        return;
    m_progress->Hide();
    m_progress.release()->deleteLater(); // deleted later, because its Cancel button may be calling this function
}

TypedInstrument::TypedInstrument(TotalStationTools &tools, Ask ask)
    : TotalStationInstrument(tools.station(), tools.bench().job),
      m_tools(tools),
      m_askShot(std::move(ask))
{
}

void TypedInstrument::setConnected(bool isConnected)
{
    m_isConnected = isConnected;
    emit m_tools.station().changed();
}

std::optional<Failure> TypedInstrument::whyNotReady(const Want &want) const
{
    if (!m_isConnected)
        return Failure{CLoadStr(text::T2NotConnected)};
    return whyNotReadyWithSetup(want);
}

MeasureMode TypedInstrument::defaultMode() const { return defaultModeFor(m_tools, isOriented()); }

void TypedInstrument::startMeasuring(const Want &want)
{
    prepareFor(want);
    const CProfileT2 &profile = m_tools.station().GetProfile();
    const std::optional<Shot> shot = m_askShot(want);
    if (!shot)
        return finish(Failure());
    if (shot->slope < profile.EDMDistMin || shot->slope > profile.EDMDistMax)
        return finish(Failure{t2::GetErrorText({t2::Status::OutsideLimits}, profile.ModelId)});
    describeToRecords();
    m_tools.bench().job.instrument.prismOffset = 0; // a typed distance already includes the prism constant
    deliverShot(*shot);
    finish();
}
