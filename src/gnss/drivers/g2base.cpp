#include "gnss/drivers/g2base.h"

#include "foundation/text.h"
#include "gnss/drivers/g2bridge.h"
#include "text_gnss.h"
#include <QScopedValueRollback>
#include <algorithm>
#include <limits>

namespace {

constexpr int anyBaud[] = {115200, 57600, 38400, 19200, 9600, 4800};
constexpr int graceMs = 1000;
constexpr int readingMs = 2000;
constexpr int positionComesMs = 10000;
constexpr int linkShowsMs = 3000; // within this time, a working correction link shows in the solution

} // namespace

bool G2DriverState::HasConstellations(int systems) const
{
    return systems ? (SupportedConstellations & systems) == systems : SupportedConstellations == 0;
}

G2Base::G2Base(G2Setup setup)
{
    SetSetup(std::move(setup));
    Port.SetInactivityInterval(5);
    Port.SetCancelQuestion([this] { return IsCancelled(); });
}

G2Base::~G2Base() = default;

void G2Base::SetSetup(G2Setup setup)
{
    const bool sameTrace = m_setup.TraceFile == setup.TraceFile && m_setup.IsTraceWanted && setup.IsTraceWanted;
    m_setup = std::move(setup);
    if (!sameTrace)
        Port.Trace().setUp(m_setup.TraceFile, m_setup.IsTraceWanted);
    Port.SetPortNames(m_setup.PortNames);
    Port.SetBluetoothOff(m_setup.SwitchesBluetoothOff);
}

G2Verdict G2Base::SendAntenna()
{
    const G2Verdict verdict = SetAntenna();
    return isAccepted(verdict) || verdict == G2Verdict::Cancelled ? verdict : SetAntenna();
}

G2Verdict G2Base::ConnectReceiver()
{
    Port.ClearInterrupt();
    m_state.Measures
        // A base may still report a position that it was given earlier.
        = m_setup.InstrumentType != InstrumentKind::GnssReference;
    m_state.Given.reset();
    m_epochClock = {};
    G2Verdict verdict = openPort();
    Port.SetInactivityReporting(true);
    if (!isAccepted(verdict))
        return IsCancelled() ? G2Verdict::Cancelled : verdict;
    if (m_setup.InstrumentType != InstrumentKind::GnssDemo && m_setup.IsTraceWanted && m_setup.IsTraceWanted()) {
        Progress(CLoadStr(text::TracingPort));
        Pause(readingMs);
    }
    Progress(CLoadStr(text::InitialisingReceiver));
    verdict = Prepare();
    if (!isAccepted(verdict))
        return verdict;
    m_sincePosition.start();
    PublishState();
    if (m_setup.InstrumentType == InstrumentKind::GnssRover && !hasTrait(m_setup.Profile.GNSSModel, Trait::PlainNmea)
        && SupportsLinkSettings() && m_setup.SkipModemSetting) {
        Progress(CLoadStr(text::WaitingForSolution));
        Pause(linkShowsMs);
    }
    m_isConnected = !IsCancelled();
    return m_isConnected ? G2Verdict::Accepted : G2Verdict::Cancelled;
}

G2Verdict G2Base::Prepare()
{
    const int chosen = m_state.SelectedConstellations;
    Port.SetInactivityReporting(false);
    const G2Verdict initialised = Initialise(); // selects all satellite systems
    Port.SetInactivityReporting(true);
    const bool isOtherChoice = m_isConnected && std::exchange(m_state.SelectedConstellations, chosen) != chosen;
    if (!isAccepted(initialised))
        return initialised;
    if (isOtherChoice && SetConstellations(chosen) == G2Verdict::NoAnswer)
        return G2Verdict::NoAnswer;
    // Families without these operations start by themselves.
    const auto hasFailed = [](G2Verdict step) { return !isAccepted(step) && step != G2Verdict::NotSupported; };
    const bool isRover = m_setup.InstrumentType == InstrumentKind::GnssRover;
    if (const G2Verdict started = isRover ? StartRover(-1) : G2Verdict::Accepted; hasFailed(started))
        return started;
    if (const G2Verdict output = StartOutput(); hasFailed(output))
        return output;
    m_needsPreparation = false;
    return G2Verdict::Accepted;
}

G2Verdict G2Base::BecomeBase(const G2LinkRequest &request)
{
    if (const G2Verdict prepared = m_needsPreparation ? Prepare() : G2Verdict::Accepted; !isAccepted(prepared))
        return prepared;
    m_state.Measures = false;
    m_state.Given = {{request.ReferenceLatitude, request.ReferenceLongitude, request.ReferenceHeight},
        m_setup.Profile.Antenna.AntModel, m_setup.GetAntennaHeight(HeightToPhaseCentre)};
    const G2Verdict verdict = SetupCorrectionLink(request);
    if (!isAccepted(verdict))
        RunEvenIfCancelled([this] { BecomeRover(); });
    return verdict;
}

G2Verdict G2Base::BecomeRover()
{
    const G2Verdict started = StartRover(-1);
    const G2Verdict closed = CloseCorrectionLink();
    const G2Verdict verdict = started == G2Verdict::NotSupported ? closed : both(started, closed);
    if (isAccepted(verdict)) {
        m_hasOldPosition |= !std::exchange(m_state.Measures, true);
        m_state.Given.reset();
        PublishState();
    } else if (m_state.Given) {
        m_state.Given->IsUncertain = true;
        SetLinkState(LinkIsSetUp); // so that it can be closed again
    }
    return verdict;
}

G2Verdict G2Base::MeasureOwnPosition()
{
    const G2Verdict verdict = m_state.Measures ? G2Verdict::Accepted : BecomeRover();
    if (!isAccepted(verdict))
        return verdict;
    const auto isKnown = [this] {
        return WorkingData.Position.IsMeasured && WorkingData.Position.SolutionType >= SOLUTION_AUTONOMOUS;
    };
    WaitUntil(isKnown, positionComesMs);
    return IsCancelled() ? G2Verdict::Cancelled : G2Verdict::Accepted;
}

G2Verdict G2Base::openPort()
{
    const SerialPortSettings &settings = m_setup.Profile.ReceiverPort;
    if (m_setup.Profile.GNSSMode == InstrumentKind::GnssDemo) {
        if (const auto failure = Port.OpenPlayback(m_setup.DemoFile)) {
            ReportFailure(failure->text);
            return G2Verdict::Refused;
        }
        return G2Verdict::Accepted;
    }
    Port.SetInactivityReporting(false);
    if (settings.Port == SerialPortSettings::bluetoothPort)
        Progress(CLoadStr(text::ConnectingBluetooth));
    else if (settings.Baud == SearchBaud || settings.Baud == SearchAndSetBaud)
        return searchBaud();
    if (const auto failure = Port.OpenSerial(settings, KeepPortSettings)) {
        ReportFailure(failure->text);
        return G2Verdict::Refused;
    }
    Progress(CLoadStr(text::LookingForReceiver));
    const G2Verdict verdict = Identify();
    if (!isAccepted(verdict) && !IsCancelled())
        ReportFailure(CLoadStr(text::ReceiverNotIdentified));
    return IsCancelled() ? G2Verdict::Cancelled : verdict;
}

G2Verdict G2Base::searchBaud()
{
    SerialPortSettings settings = m_setup.Profile.ReceiverPort;
    const int wanted = settings.Baud == SearchAndSetBaud ? m_setup.Model.AutoBaud : 0;
    for (const int baud : anyBaud) {
        settings.Baud = baud;
        if (const auto failure = Port.OpenSerial(settings, KeepPortSettings)) {
            ReportFailure(failure->text);
            return G2Verdict::Refused;
        }
        Progress(CLoadStr(text::TryingBaud).arg(baud));
        const G2Verdict verdict = Identify();
        if (IsCancelled())
            return G2Verdict::Cancelled;
        if (!isAccepted(verdict)) {
            Port.Close();
            continue;
        }
        m_state.FoundBaud = baud;
        if (wanted && wanted != baud) {
            Progress(CLoadStr(text::SettingBaud).arg(wanted));
            if (isAccepted(SetPortBaud(wanted))) {
                // From now on the receiver uses the new speed only.
                m_state.FoundBaud = wanted;
                const auto failure = Port.OpenPort(wanted, settings.DataBits, settings.StopBits, settings.Parity);
                if (failure || !isAccepted(Identify())) {
                    ReportFailure(failure ? failure->text : CLoadStr(text::ReceiverNotIdentified));
                    Port.Close();
                    return G2Verdict::NoAnswer;
                }
            }
        }
        return G2Verdict::Accepted;
    }
    ReportFailure(CLoadStr(text::ReceiverNotIdentified));
    return G2Verdict::NoAnswer;
}

G2Verdict G2Base::SendCommand(QByteArrayView command, int timeoutSeconds, int attempts, int pauseMs)
{
    return SendCommand(MarkedBytes(command), timeoutSeconds, attempts, pauseMs);
}

G2Verdict G2Base::SendCommand(const MarkedBytes &command, int timeoutSeconds, int attempts, int pauseMs)
{
    const QScopedValueRollback sending(m_isSending, true);
    G2Verdict verdict = G2Verdict::NoAnswer;
    for (int attempt = 1; attempt <= attempts; ++attempt) {
        const G2Verdict answer = exchange(command, timeoutSeconds < 0 ? ResponseTimeout : timeoutSeconds);
        if (answer != G2Verdict::NoAnswer)
            verdict = answer;
        if (answer == G2Verdict::Accepted || answer == G2Verdict::Cancelled)
            return answer;
        if (attempt < attempts && !Pause(pauseMs))
            return G2Verdict::Cancelled;
    }
    return verdict;
}

G2Verdict G2Base::exchange(const MarkedBytes &command, int timeoutSeconds)
{
    const bool reportsSilence = Port.InactivityReporting();
    const bool isSlow = timeoutSeconds > Port.InactivityInterval();
    if (isSlow)
        Port.SetInactivityReporting(false);
    LastCommand = command.bytes;
    m_reply = Reply::None;
    if (Port.Write(command.bytes, command.secrets))
        takeMessages(
            Deadline::timeout(m_setup.Clock, timeoutSeconds * 1000), [this] { return m_reply != Reply::None; });
    LastCommand.clear();
    if (isSlow)
        Port.SetInactivityReporting(reportsSilence);
    if (m_reply != Reply::None)
        return verdictOf(m_reply == Reply::Accepted);
    return IsCancelled() ? G2Verdict::Cancelled : G2Verdict::NoAnswer;
}

G2Verdict G2Base::SendRaw(QByteArrayView bytes) { return verdictOf(Port.Write(bytes)); }

G2Verdict G2Base::SendRaw(const MarkedBytes &bytes) { return verdictOf(Port.Write(bytes.bytes, bytes.secrets)); }

void G2Base::RunEvenIfCancelled(const std::function<void()> &steps)
{
    const QScopedValueRollback grace(m_grace, m_grace ? m_grace : QDeadlineTimer(QDeadlineTimer::Forever));
    steps();
}

bool G2Base::IsCancelled() const
{
    if (!m_host || !m_host->isCancelled())
        return false;
    if (m_grace && m_grace->isForever())
        m_grace->setRemainingTime(graceMs);
    return !m_grace || m_grace->hasExpired();
}

bool G2Base::Pause(int milliseconds)
{
    takeMessages(Deadline::pause(m_setup.Clock, milliseconds), [] { return false; });
    return !IsCancelled();
}

bool G2Base::WaitUntil(const std::function<bool()> &condition, int timeoutMs)
{
    takeMessages(Deadline::timeout(m_setup.Clock, timeoutMs), condition);
    return condition();
}

void G2Base::takeMessages(const Deadline &deadline, const std::function<bool()> &isDone)
{
    while (!isDone() && !IsCancelled() && !deadline.hasExpired())
        processMessagesOnce(deadline.nextWaitMs());
}

void G2Base::ProcessMessages(int timeoutMs)
{
    processMessagesOnce(timeoutMs);
    if (m_needsPreparation && !m_state.Given) // a base that was started may still be working
        Prepare();
    if (std::exchange(m_mayHaveLostLog, false)) {
        m_state.LoggingState = LoggingUnknown;
        IsLoggingActive();
    }
    DoDeferredWork();
}

void G2Base::processMessagesOnce(int timeoutMs)
{
    // No polling while a command awaits its answer, not even between attempts.
    int wait = m_isSending ? timeoutMs : std::min(timeoutMs, untilPollMs());
    if (m_sincePosition.isValid())
        wait = std::min<int>(wait, int(std::max<qint64>(0, LongestWithoutPositionMs - m_sincePosition.elapsed()) + 1));
    if (const auto message = Port.TakeMessage(wait))
        handle(*message);
    for (G2Internet *link : m_internetLinks)
        link->attend();
    endOldSolution();
    if (!m_isSending && untilPollMs() == 0)
        sendPollCommands();
}

void G2Base::handle(const PortMessage &message)
{
    if (message.kind == PortMessage::Silent || message.kind == PortMessage::Lost) {
        const bool isLost = message.kind == PortMessage::Lost;
        if (m_state.Responding || isLost) {
            m_state.Responding = false;
            m_state.PortLost |= isLost;
            PublishState();
        }
        if (isLost && m_sincePosition.isValid()) {
            m_sincePosition.invalidate();
            WorkingData.ResetSolution();
            PublishData(true);
            m_sincePosition.invalidate();
        }
        return;
    }
    if (!m_state.Responding) {
        m_state.Responding = true;
        m_needsPreparation |= !m_pollCommands.empty(); // one that sends without being polled was not switched off
        m_mayHaveLostLog |= m_state.LoggingState == LoggingOn;
        if (m_state.Given)
            m_state.Given->IsUncertain |= m_needsPreparation;
        PublishState();
    }
    if (message.kind != PortMessage::Data)
        return;
    if (const Reply reply = m_parser ? m_parser(message.bytes) : ParseMessage(message.bytes); reply != Reply::None)
        m_reply = reply;
}

void G2Base::endOldSolution()
{
    if (!m_sincePosition.isValid() || m_sincePosition.elapsed() < LongestWithoutPositionMs)
        return;
    WorkingData.ResetSolution();
    PublishData(true);
    m_sincePosition.invalidate(); // until the next position
}

void G2Base::SetPollCommands(std::vector<QByteArray> commands, int timeoutSeconds)
{
    m_pollCommands = std::move(commands);
    m_pollTimeoutSeconds = timeoutSeconds;
    m_nextPoll.reset(); // the first round is due at once
}

int G2Base::untilPollMs() const
{
    if (m_pollCommands.empty() || !Port.IsOpen() || IsBridged())
        return std::numeric_limits<int>::max();
    return m_nextPoll ? m_nextPoll->nextWaitMs() : 0;
}

void G2Base::sendPollCommands()
{
    m_nextPoll = Deadline::pause(m_setup.Clock, qint64(1000 / PollRate));
    for (const QByteArray &command : std::vector<QByteArray>(m_pollCommands))
        SendCommand(command, m_pollTimeoutSeconds);
}

void G2Base::PublishData(bool isNewPosition)
{
    if (isNewPosition && m_needsPreparation && !m_state.Given && WorkingData.Position.SolutionType > SOLUTION_NONE)
        return; // it may refer to another point of the antenna
    if (isNewPosition) {
        WorkingData.Position.IsMeasured = m_state.Measures && !std::exchange(m_hasOldPosition, false);
        WorkingData.Position.MeasuredAtMs = m_epochClock.measuredAtMs(WorkingData.Position.Time, EpochClock::nowMs());
        m_sincePosition.start();
        for (G2Internet *link : m_internetLinks)
            link->positionChanged();
    }
    if (m_host)
        m_host->published(WorkingData, isNewPosition);
}

void G2Base::PublishState()
{
    m_state.SupportsLinkSettings = SupportsLinkSettings();
    m_state.SupportsRtkReset = SupportsRtkReset();
    m_state.SupportsGlonassBias = SupportsGlonassBias();
    m_state.AsksSourceTableRoute = AsksSourceTableRoute();
    m_state.EventsTakeNames = EventsTakeNames();
    m_state.LinkInfoFields = GetLinkInfoFields();
    if (m_host)
        m_host->stateChanged(m_state);
}

void G2Base::Progress(const QString &text)
{
    if (m_host)
        m_host->progressed(text);
}

void G2Base::ReportFailure(const QString &failure)
{
    if (m_host)
        m_host->failed(failure);
}

void G2Base::Note(const QString &line)
{
    if (m_host)
        m_host->noted(line);
}

void G2Base::report(const G2Report &report)
{
    if (m_host)
        m_host->reported(report);
}

void G2Base::Notify(const QString &title, const QString &text) { report(G2Notice{title, text}); }

void G2Base::ReportProfile(const G2ProfileChange &change)
{
    change(m_setup.Profile);
    report(change);
}

void G2Base::ReportModel(const G2ModelChange &change)
{
    change(m_setup.Model);
    report(change);
}

void G2Base::ReportAntenna(const G2Antenna &antenna)
{
    m_setup.Antenna = antenna;
    report(antenna);
}

void G2Base::SetLinkState(int linkState)
{
    m_state.LinkState = linkState;
    PublishState();
}

G2Verdict G2Base::StartRawLogging(const QString &name, int rate, int option)
{
    m_state.CurrentLogFile = name; // replaced if the receiver chooses the name itself
    const G2Verdict verdict = StartLogging(name, rate, option);
    m_state.LoggingState = isAccepted(verdict) ? LoggingOn : isUndecided(verdict) ? LoggingUnknown : LoggingOff;
    m_state.CurrentLogFile = isAccepted(verdict) ? m_state.CurrentLogFile : QString();
    if (isAccepted(verdict))
        Note(QStringLiteral("GNSS Raw Data Logging Started: File=%1,Rate=%2mSec")
                 .arg(m_state.CurrentLogFile)
                 .arg(LogRateToMilliseconds(rate)));
    PublishState();
    return verdict;
}

G2Verdict G2Base::StopRawLogging(const QString &name)
{
    const G2Verdict verdict = StopLogging();
    if (isUndecided(verdict))
        m_state.LoggingState = LoggingUnknown;
    if (!isAccepted(verdict))
        return verdict;
    Note(QStringLiteral("GNSS Raw Data Logging Stopped: File=%1").arg(name));
    SetCurrentLogFile({});
    return verdict;
}

bool G2Base::IsLoggingActive()
{
    if (m_state.LoggingState != LoggingUnknown)
        return m_state.LoggingState == LoggingOn;
    const structRawLoggingG2 &kept = Profile().RawLogging;
    QString name = kept.RawLoggingActive ? kept.RawLoggingFilename : QString();
    // Without LogCurrentFile, only the profile tells whether the receiver is logging.
    const G2Verdict verdict = m_setup.Model.LogCurrentFile ? GetCurrentLogFile(name) : G2Verdict::Accepted;
    if (!isUndecided(verdict))
        SetCurrentLogFile(isAccepted(verdict) ? name : QString());
    return m_state.LoggingState == LoggingOn;
}

void G2Base::SetCurrentLogFile(const QString &name)
{
    m_state.CurrentLogFile = name;
    m_state.LoggingState = name.isEmpty() ? LoggingOff : LoggingOn;
    PublishState();
}

QString G2Base::GetCurrentLogFileName()
{
    IsLoggingActive();
    return m_state.CurrentLogFile;
}

int G2Base::LogRateToMilliseconds(int rate)
{
    static constexpr int milliseconds[] = {50, 100, 200, 500, 1000, 2000, 5000, 10000, 15000, 30000, 60000};
    for (int bit = 0; bit < 11; ++bit)
        if (rate == 1 << bit)
            return milliseconds[bit];
    return 0;
}

void G2Base::OpenTerminal()
{
    if (m_terminal)
        return;
    StopOutput();
    const auto show = [this](const QByteArray &line) {
        report(G2TerminalLine{line});
        return Reply::None;
    };
    m_terminal = std::make_unique<G2Bridge>(*this, G2Bridge::DeviceAccess{.parse = show, .framing = FRAMING_TEXT_LINE});
}

G2Verdict G2Base::SendTerminalLine(const QByteArray &line) { return SendRaw(QByteArray(line + "\r\n")); }

G2Verdict G2Base::CloseTerminal()
{
    m_terminal.reset();
    StopOutput(); // stops what the surveyor may have started
    StartOutput(); // twice, because some families count stops and starts
    return StartOutput();
}
