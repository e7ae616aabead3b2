#include "gnss/drivers/common/g2commanded.h"

#include "foundation/text.h"
#include "text_gnss_drivers.h"
#include <QScopedValueRollback>

namespace {

constexpr int lateAnswersMs = 300;

} // namespace

G2Commanded::G2Commanded(G2Setup setup, CommandSet commandSet)
    : G2Base(std::move(setup)),
      m_commandSet(std::move(commandSet))
{
    Port.SetFramingMode(m_commandSet.framing);
    Port.SetTerminators(m_commandSet.terminators);
    m_state.TrackedSystems = m_commandSet.trackedSystems;
    m_state.SupportedConstellations = m_commandSet.supportedSystems;
}

// ---- Operations for which the CommandSet is sufficient

G2Verdict G2Commanded::sendCommands(const CommandSet::Commands &commands, G2Verdict withoutAny)
{
    G2Steps steps;
    for (const CommandText &command : commands)
        steps.count(SendLine(command));
    return commands.empty() ? withoutAny : steps;
}

G2Verdict G2Commanded::Shutdown(bool powerOff)
{
    G2Steps steps(StopOutput());
    return powerOff ? steps.count(sendCommands(m_commandSet.powerOff, G2Verdict::Accepted)) : steps;
}

G2Verdict G2Commanded::QueryReceiverInfo() { return sendCommands(m_commandSet.receiverInfo, G2Verdict::NotSupported); }

G2Verdict G2Commanded::QueryLinkStatus()
{
    return m_isOutputOn ? sendCommands(m_commandSet.linkStatus, G2Verdict::Accepted) : G2Verdict::Accepted;
}

G2Verdict G2Commanded::QueryLBandStatus() { return sendCommands(m_commandSet.lBandStatus, G2Verdict::NotSupported); }

G2Verdict G2Commanded::RequestSatellites() { return sendCommands(m_commandSet.satellites, G2Verdict::Accepted); }

G2Verdict G2Commanded::StartOutput()
{
    m_isOutputOn = true;
    std::vector<QByteArray> polls;
    for (const CommandText &poll : m_commandSet.polls)
        if (std::optional<MarkedBytes> line = Build(poll))
            polls.push_back(line->plain(m_commandSet.lineEnd).bytes);
    SetPollCommands(std::move(polls));
    return sendCommands(m_commandSet.startOutput, G2Verdict::Accepted);
}

G2Verdict G2Commanded::StopOutput()
{
    m_isOutputOn = false;
    SetPollCommands({});
    return sendCommands(m_commandSet.stopOutput, G2Verdict::Accepted);
}

G2Verdict G2Commanded::ResetReceiver() { return sendCommands(m_commandSet.reset, G2Verdict::NotSupported); }

G2Verdict G2Commanded::LeaveWorkMode() { return sendCommands(m_commandSet.leaveWorkMode, G2Verdict::Accepted); }

G2Verdict G2Commanded::QueryMemory() { return sendCommands(m_commandSet.memory, G2Verdict::NotSupported); }

G2Verdict G2Commanded::GetCurrentLogFile(QString &name)
{
    const G2Verdict verdict = ListLoggedFiles();
    if (isAccepted(verdict))
        name = m_state.Files.GetCurrentFileName();
    return verdict;
}

G2Verdict G2Commanded::StopLogging() { return sendCommands(m_commandSet.stopLogging, G2Verdict::NotSupported); }

G2Verdict G2Commanded::ResetRtkEngine() { return sendCommands(m_commandSet.resetRtk, G2Verdict::NotSupported); }

G2Verdict G2Commanded::StartRover(int) { return sendCommands(m_commandSet.startRover, G2Verdict::Accepted); }

// ---- Operations that a family completes

G2Verdict G2Commanded::SetElevationMask(int) { return G2Verdict::NotSupported; }
G2Verdict G2Commanded::sendDynamics(bool) { return G2Verdict::Accepted; }
G2Verdict G2Commanded::sendConstellations(int) { return G2Verdict::NotSupported; }
G2Verdict G2Commanded::setUpLink(const G2LinkRequest &) { return G2Verdict::NotSupported; }
G2Verdict G2Commanded::closeLink() { return G2Verdict::Accepted; }
G2Verdict G2Commanded::readTableByModem(bool) { return G2Verdict::NotSupported; }
G2Verdict G2Commanded::connectByModem(const QString &, int, bool) { return G2Verdict::NotSupported; }

G2Verdict G2Commanded::SetPositionMode() { return ApplyElevationMask(); }

G2Verdict G2Commanded::ApplyElevationMask()
{
    const int mask = Profile().activeTolerance().SVMask;
    const G2Verdict verdict = SetElevationMask(mask);
    if (isAccepted(verdict))
        m_state.ElevationMask = mask;
    return verdict;
}

G2Verdict G2Commanded::SetDynamics(bool kinematic, bool apply)
{
    return apply ? sendDynamics(kinematic) : G2Verdict::Accepted;
}

G2Verdict G2Commanded::SetConstellations(int systems)
{
    const G2Verdict verdict = sendConstellations(systems);
    if (isAccepted(verdict))
        m_state.SelectedConstellations = systems;
    return verdict;
}

G2Verdict G2Commanded::SetupCorrectionLink(const G2LinkRequest &request)
{
    const G2Verdict verdict = WithReceiverQuiet([&] { return setUpLink(request); });
    SetLinkState(LinkIsSetUp); // also after a failure, so that it can be closed
    return verdict;
}

G2Verdict G2Commanded::CloseCorrectionLink()
{
    Internet.Close();
    const G2Verdict verdict = closeLink();
    SetLinkState(LinkIsClosed);
    return verdict;
}

G2Verdict G2Commanded::RequestSourceTable(bool withDetails)
{
    const int link = Profile().CorrectionMode;
    return link == LinkInternet ? RequestInternetSourceTable()
        : link == LinkModem     ? readTableByModem(withDetails)
                                : G2Verdict::Accepted;
}

G2Verdict G2Commanded::ConnectMountpoint(const QString &mountpoint, int format, bool sendPosition)
{
    if (Profile().CorrectionMode == LinkModem)
        return connectByModem(mountpoint, format, sendPosition);
    if (Profile().CorrectionMode != LinkInternet)
        return G2Verdict::Accepted;
    return G2Steps(ConnectInternetMountpoint(mountpoint, sendPosition)).then([this] {
        return StartRover(Profile().CorrectionMsg);
    });
}

// ---- Commands

std::optional<MarkedBytes> G2Commanded::Build(const CommandText &command)
{
    std::optional<MarkedBytes> bytes = command.build(m_commandSet.separators);
    if (!bytes)
        ReportFailure(CLoadStr(text::ValueNotSendable));
    return bytes;
}

G2Verdict G2Commanded::SendLine(const CommandText &command)
{
    std::optional<MarkedBytes> line = Build(command);
    return line ? sendSynchronised(line->plain(m_commandSet.lineEnd), command.retryPolicy()) : G2Verdict::Refused;
}

G2Verdict G2Commanded::SendFrame(const MarkedBytes &frame, const RetryPolicy &retryPolicy)
{
    for (int attempt = 1;; ++attempt) {
        const G2Verdict verdict = sendSynchronised(frame, {retryPolicy.timeoutSeconds});
        if (isAccepted(verdict) || verdict == G2Verdict::Cancelled || attempt >= retryPolicy.attempts)
            return verdict;
        Pause(retryPolicy.pauseMs);
    }
}

G2Verdict G2Commanded::sendSynchronised(const MarkedBytes &command, const RetryPolicy &retryPolicy)
{
    const bool isInStep = m_isResynchronising || resynchroniseIfNeeded();
    if (IsCancelled() && !m_isRestoring)
        return G2Verdict::Cancelled;
    // Until the answers are synchronised again, none can be trusted, so none is awaited.
    const G2Verdict verdict = Transmit(command, isInStep ? retryPolicy : RetryPolicy{0});
    if (isUndecided(verdict))
        ++m_unanswered;
    return verdict;
}

bool G2Commanded::resynchroniseIfNeeded()
{
    if (m_unanswered == 0)
        return true;
    const QScopedValueRollback gettingInStep(m_isResynchronising, true);
    const G2Verdict verdict = Resynchronise();
    if (isUndecided(verdict))
        return false;
    // The wait may have ended with a late refusal, or with the answer to an earlier query of this kind.
    if (!isAccepted(verdict) || m_unanswered > 1)
        waitForLateAnswers();
    m_unanswered = 0;
    return true;
}

G2Verdict G2Commanded::Resynchronise()
{
    return m_commandSet.syncQuery.empty() ? waitForLateAnswers()
                                          : sendCommands(m_commandSet.syncQuery, G2Verdict::Accepted);
}

G2Verdict G2Commanded::waitForLateAnswers()
{
    WaitUntil([] { return false; }, lateAnswersMs);
    return IsCancelled() ? G2Verdict::Cancelled : G2Verdict::Accepted;
}

G2Verdict G2Commanded::Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy)
{
    return SendCommand(line, retryPolicy.timeoutSeconds, retryPolicy.attempts, retryPolicy.pauseMs);
}

G2Verdict G2Commanded::SendAll(std::initializer_list<CommandText> commands)
{
    G2Steps steps;
    for (const CommandText &command : commands)
        steps.count(SendLine(command));
    return steps;
}

G2Verdict G2Commanded::SendWhileAccepted(std::initializer_list<CommandText> commands)
{
    G2Steps steps;
    for (const CommandText &command : commands)
        steps.then([&] { return SendLine(command); });
    return steps;
}

G2Verdict G2Commanded::SendToDevice(const CommandText &command)
{
    if (IsCancelled() && !m_isRestoring)
        return G2Verdict::Cancelled;
    const std::optional<MarkedBytes> bytes = Build(command);
    return bytes ? G2Commanded::Transmit(*bytes, command.retryPolicy()) : G2Verdict::Refused;
}

G2Verdict G2Commanded::WithOutputStopped(const Operation &operation)
{
    if (m_isOutputStopped)
        return operation();
    const QScopedValueRollback stopped(m_isOutputStopped, true);
    StopOutput();
    const G2Verdict verdict = operation();
    const G2Verdict restarted
        = Restore([this] { return isAccepted(StartOutput()) ? G2Verdict::Accepted : StartOutput(); });
    return IsCancelled() ? G2Verdict::Cancelled : both(verdict, restarted);
}

G2Verdict G2Commanded::WithReceiverQuiet(const Operation &operation)
{
    Port.SetInactivityReporting(false);
    const G2Verdict verdict = WithOutputStopped(operation);
    Port.SetInactivityReporting(true);
    return verdict;
}

G2Verdict G2Commanded::Restore(const Operation &operation)
{
    const QScopedValueRollback restoring(m_isRestoring, true);
    G2Verdict verdict = G2Verdict::NoAnswer;
    RunEvenIfCancelled([&] { verdict = operation(); });
    return verdict;
}

G2Verdict G2Commanded::SendSimPin(const std::function<G2Verdict(const Secret &)> &send)
{
    if (Profile().Gsm.GSMPIN.isEmpty())
        return G2Verdict::Accepted;
    const G2Verdict verdict = send({Profile().Gsm.GSMPIN});
    if (verdict != G2Verdict::Refused)
        return verdict;
    ReportProfile([](structProfileG2 &profile) { profile.Gsm.GSMPIN.clear(); });
    return Refuse(CLoadStr(text::SimPinRefused));
}

G2Verdict G2Commanded::Refuse(const QString &why)
{
    ReportFailure(why);
    return G2Verdict::Refused;
}

void G2Commanded::TakePosition(const ReportedPosition &position)
{
    takePosition(position, PhaseCentreHeight(), WorkingData);
}

void G2Commanded::PublishPosition(const ReportedPosition &position)
{
    TakePosition(position);
    PublishData(true);
}

Reply G2Commanded::DropDamaged()
{
    ++m_state.DamagedMessages;
    return Reply::None;
}

G2Verdict G2Commanded::StartRoverOrBase(const G2LinkRequest &request)
{
    if (request.Task != G2LinkTask::Rover && request.Task != G2LinkTask::Reference)
        return G2Verdict::Accepted;
    Progress(CLoadStr(text::StartingCorrections));
    if (request.Task == G2LinkTask::Rover)
        return StartRover(Profile().CorrectionMsg);
    return StartBase(
        request.ReferenceLatitude, request.ReferenceLongitude, request.ReferenceHeight, request.ReferenceID);
}
