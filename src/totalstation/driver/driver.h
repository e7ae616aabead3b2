#pragma once

#include "link/gpsserial.h"
#include "link/instrumentclock.h"
#include "totalstation/driver/driverstate.h"
#include "totalstation/driver/rotator.h"
#include <atomic>

class WorkerThread;

namespace t2 {

class Protocol;
struct SearchPlan;

enum class Awaited { Nothing, Angles, Distance, Observation };

/// A command to the instrument. `text` may hold several parts, which are exchanged one after the other.
struct Command {
    enum Manner {
        Strict, // stops at the first part that fails; PartRole has the exceptions
        Lenient, // sends all parts and succeeds if one is answered: for greetings and commands that a model may lack
        Urgent, // like Lenient, but also sent after a cancel: for commands that stop or reset something
    };
    QByteArray text;
    int timeoutSeconds = 0; // 0: the model's default
    int progressText = 0;
    Manner manner = Strict;
    Awaited awaited = Awaited::Nothing;
    bool isWritten = true; // false: `text` is not sent, it only tells the parser which message to wait for
    int resendSeconds = 0;
    // Splits `text` into parts; nullopt: the model's separator, 0: no split
    std::optional<char> separator = std::nullopt;
    bool toSecondPort = false;
};

/// The clock, ports and trace file that a driver works with.
struct DriverSetup {
    InstrumentClock clock;
    CGPSSerial::PortNames portNames;
    QString tracePath;
    std::function<bool()> isTraceWanted; // called on the driver's thread
};

/// The callbacks of a driver. They run on the owner's thread.
struct DriverListeners {
    std::function<void(const DriverState &)> stateChanged;
    std::function<void(const Notice &)> notice;
    std::function<void(const CTarget &)> targetCloned;
    std::function<void(const T2DistoReading &, bool isDirection)> distoRead;
    std::function<void()> measureKeyPressed;
};

/// Drives a total station on the instrument's thread. Operations block until they end or are cancelled. What differs
/// between instrument families is in the ModelRecord and in the Protocol, which calls these operations in turn.
class Driver {
public:
    Driver(WorkerThread &thread, DriverSetup setup, DriverListeners listeners);
    ~Driver();

    DriverState state;
    DriverSettings settings;
    CRotator rotator;
    ModelRecord &record() { return state.record; }
    Protocol &protocol() { return *m_protocol; }

    // connection.cpp
    [[nodiscard]] Outcome Connect();
    void Disconnect();
    [[nodiscard]] Outcome GetInstrumentInfo();

    // transaction.cpp
    [[nodiscard]] Outcome SendCommand(const Command &command);
    /// Sends the command of `slot`. A slot without a text to send is skipped, which counts as success.
    [[nodiscard]] Outcome send(const Slot &slot, int progressText = 0, Command::Manner manner = Command::Strict);
    /// Waits, and handles what the instrument sends meanwhile. Fails only if cancelled or disconnected.
    [[nodiscard]] Outcome pause(int milliseconds);
    CGPSSerial &port(bool second = false) { return m_ports[second]; }
    void progress(int text);
    void progress(const QString &text);
    void notify(const Notice &notice);
    void markTargetCloned();
    void publish();
    bool isCancelled() const;
    qint64 nowMs() const { return m_setup.clock.nowMs(); }

    // measuring.cpp
    /// Takes a measurement. `shot` then includes the prism constant and the target height.
    [[nodiscard]] Outcome Measure(MeasureKind kind, Shot &shot);
    /// Takes a measurement as the instrument reports it: without the target height and without the prism constant that
    /// the program adds.
    [[nodiscard]] Outcome measureRaw(MeasureKind kind, Shot &shot);
    [[nodiscard]] Outcome SetEDMMode();
    [[nodiscard]] Outcome SendPrismDefinition();
    [[nodiscard]] Outcome SetContinuousMeasure(bool on, bool force);
    [[nodiscard]] Outcome SetMeasureRunning(bool on);
    /// Reads a shot of the running measurement into the state. Set `isTaken` if the shot is used: the next call then
    /// restarts the instrument's measurement.
    [[nodiscard]] Outcome ReadRunningMeasurement(bool isTaken);

    // motion.cpp
    [[nodiscard]] Outcome TurnToAngles(double horizontal, double zenith, bool isPrecise);
    [[nodiscard]] Outcome TurnByAngles(double horizontal, double zenith, bool isPrecise);
    /// Sends a turn command composed by a protocol, with the time-out and the resending of the model's turn slot.
    [[nodiscard]] Outcome sendTurn(const QByteArray &text);
    [[nodiscard]] Outcome SetHorizontalAngle(double angle);
    [[nodiscard]] Outcome SearchPrism(SearchKind kind);
    [[nodiscard]] Outcome EndSearch();
    [[nodiscard]] Outcome SetLockMode(bool on);
    [[nodiscard]] Outcome SetATR(bool on);
    [[nodiscard]] Outcome FineAdjust();
    [[nodiscard]] Outcome SetLaserPointer(bool on);
    [[nodiscard]] Outcome SetGuideLight(bool on);
    [[nodiscard]] Outcome Joystick(Direction direction, int speed);
    /// Sets the angles in degrees by which each poll turns the telescope; zeros end the movement.
    void setTurnRates(double horizontal, double zenith) { m_turnRates = {horizontal, zenith}; }

    // polling.cpp
    void idle();
    /// Wakes the driver for a new request, a cancel or the shutdown. The only function that other threads may call.
    void interrupt();
    [[nodiscard]] Outcome PollStatus();
    [[nodiscard]] Outcome LevelMode(LevelKind kind);
    [[nodiscard]] Outcome ReadLevelOnce();

private:
    Outcome establish();
    Outcome openPort(bool second, const SerialPortSettings &line);
    Outcome RunInitSequence();
    Outcome wake(const Slot &init, bool second);
    Outcome greet(const Slot &init, bool second);
    Outcome InitSecondPort();
    Outcome ConfigureAfterConnect();
    void SendExitCommands();

    Outcome ExchangeCommand(const Command &command);
    Outcome exchangeLeniently(const Command &command, const QByteArrayList &parts);
    Outcome exchangePart(const Command &command, const QByteArray &part);
    Outcome awaitAnswer(const Command &command, const QByteArray &part, int seconds);
    Outcome resynchronise();
    Outcome stopReason() const;
    void drainMessages();
    bool listen(const QByteArray &waiting, int milliseconds);
    bool ParseResponse(const PortMessage &message, const QByteArray &waiting, bool fromSecondPort);
    void loseConnection();

    Outcome measureOnce(MeasureKind kind, Shot &shot);
    Outcome measureSteps(MeasureKind kind, Shot &shot);
    Outcome takeTracked(Shot &shot);
    Outcome awaitTracked();
    Outcome MeasureAngles(Shot &shot);
    Outcome MeasureDistance(Shot &shot);
    Outcome MeasureAll(Shot &shot);
    Outcome sendDistanceCommand(Command command, double delaySeconds, bool isFinished);
    Outcome PrepareDistance();
    Outcome SendEDMModeCommand();
    bool zeroesConstant() const;
    Outcome SendPrismConstant(bool atConnect);
    Outcome switchReflectorless(bool isReflectorless);
    /// Stops tracking, runs `operation`, and starts tracking again even if the operation failed or was cancelled.
    /// Without tracking, just runs the operation.
    Outcome withoutTracking(const std::function<Outcome()> &operation);

    Outcome readFace();
    Outcome search(SearchKind kind);
    Outcome runSearch(const SearchPlan &plan);

    void poll();
    bool PollTracking();
    void PollEDMReading();
    Outcome PollLevel();
    Outcome readTracked();
    bool isTrackingFresh() const;
    void watch();

    WorkerThread &m_thread;
    DriverSetup m_setup;
    DriverListeners m_listeners;
    std::array<CGPSSerial, 2> m_ports;
    std::unique_ptr<Protocol> m_protocol;

    std::atomic<bool> m_isWanted = false; // a request or a cancel has arrived since the last idle step
    bool m_isPolling = false;
    bool m_ignoresCancel = false;
    // Limits the wait for answers to commands that are sent after a cancel.
    std::optional<Deadline> m_afterCancelDeadline;
    bool m_skipsAnswers = false; // commands are sent at once, without waiting for their answers or for outstanding ones
    Awaited m_awaited = Awaited::Nothing;
    Deadline m_nextPoll;
    std::optional<qint64> m_answerMayComeUntilMs; // set while an answer is outstanding
    std::optional<qint64> m_silentSinceMs;
    std::optional<int> m_edmModeSet; // the EDM mode for which SetEDMMode last prepared lock, tracking and target type
    std::optional<int> m_edmModeSent; // the EDM mode whose command the instrument last accepted
    bool m_isConstantZeroed = false;
    bool m_restartsRunning = true;
    std::pair<double, double> m_turnRates;
    bool m_isOnFaceTwo = false; // when the last vertical joystick movement began
};

} // namespace t2
