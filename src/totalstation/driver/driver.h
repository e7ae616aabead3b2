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

/// One request to the instrument. Its text may have several parts, each with an answer of its own.
struct Command {
    enum Manner {
        Strict, // it fails with the first part that is refused or not answered
        Lenient, // every part is sent, and any answer is enough: for greeting and trying out
        Urgent, // it ends something: sent at once, even after a cancel or to a busy instrument
    };
    QByteArray text;
    int timeoutSeconds = 0; // 0: the model's
    int progressText = 0;
    Manner manner = Strict;
    Awaited awaited = Awaited::Nothing;
    bool isWritten = true; // false: the text only names what the instrument will send by itself
    int resendSeconds = 0;
    std::optional<char> separator = std::nullopt; // none: the model's; 0: the text is one part
    bool toSecondPort = false;
};

/// What a driver works with. The listeners are called on the owner's thread.
struct DriverSetup {
    InstrumentClock clock;
    CGPSSerial::PortNames portNames;
    QString tracePath;
    std::function<bool()> isTraceWanted; // called on the driver's thread
};

struct DriverListeners {
    std::function<void(const DriverState &)> stateChanged;
    std::function<void(const Notice &)> notice;
    std::function<void(const CTarget &)> targetCloned;
    std::function<void(const T2DistoReading &, bool isDirection)> distoRead;
    std::function<void()> measureKeyPressed;
};

/// The total station on its own thread. Every operation blocks until it has ended or was cancelled. What differs
/// between the families lies in the model's record and in its Protocol, which calls back into these operations.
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
    /// A slot without a text to send needs nothing done.
    [[nodiscard]] Outcome send(const Slot &slot, int progressText = 0, Command::Manner manner = Command::Strict);
    /// Takes what the instrument sends meanwhile. Fails only when cancelled or cut off.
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
    /// The shot has the prism constant in it and the target's height.
    [[nodiscard]] Outcome Measure(MeasureKind kind, Shot &shot);
    /// As the instrument reports it.
    [[nodiscard]] Outcome measureRaw(MeasureKind kind, Shot &shot);
    [[nodiscard]] Outcome SetEDMMode();
    [[nodiscard]] Outcome SendPrismDefinition();
    [[nodiscard]] Outcome SetContinuousMeasure(bool on, bool force);
    [[nodiscard]] Outcome SetMeasureRunning(bool on);
    /// With isTaken, the next step starts the instrument's measurement anew.
    [[nodiscard]] Outcome ReadRunningMeasurement(bool isTaken);

    // motion.cpp
    [[nodiscard]] Outcome TurnToAngles(double horizontal, double zenith, bool isPrecise);
    [[nodiscard]] Outcome TurnByAngles(double horizontal, double zenith, bool isPrecise);
    /// Sends a composed turn with the time-out of the model's turn slot.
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
    /// Degrees that the telescope is turned by at every poll.
    void setTurnRates(double horizontal, double zenith) { m_turnRates = {horizontal, zenith}; }

    // polling.cpp
    void idle();
    /// The only function for other threads.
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
    /// Stops tracking for the time of an operation, and starts it again whatever happens.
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

    std::atomic<bool> m_isWanted = false; // a request or a cancel has come since the last idle step
    bool m_isPolling = false;
    bool m_ignoresCancel = false;
    std::optional<Deadline> m_afterCancelDeadline; // set while something is said after a cancel
    bool m_skipsAnswers = false; // commands are written without waiting for any answer, older ones included
    Awaited m_awaited = Awaited::Nothing;
    Deadline m_nextPoll;
    std::optional<qint64> m_answerMayComeUntilMs; // set while an answer is outstanding
    std::optional<qint64> m_silentSinceMs;
    std::optional<int> m_edmModeSet; // lock and tracking were switched for it
    std::optional<int> m_edmModeSent; // the instrument took its command
    bool m_isConstantZeroed = false;
    bool m_restartsRunning = true;
    std::pair<double, double> m_turnRates;
    bool m_isOnFaceTwo = false; // when the telescope was last steered
};

} // namespace t2
