#pragma once

#include "gnss/corrections/g2internet.h"
#include "gnss/data/epochclock.h"
#include "gnss/data/g2data.h"
#include "gnss/data/g2lists.h"
#include "gnss/drivers/g2report.h"
#include "gnss/drivers/g2setup.h"
#include "gnss/drivers/g2verdict.h"
#include <QDeadlineTimer>
#include <QElapsedTimer>

class G2Bridge;

enum G2LinkState { LinkIsClosed = 0, LinkIsFoundWorking = 1, LinkIsSetUp = 2 };

/// What a base was started with.
struct G2GivenPosition {
    G2DataPosGeod Mark;
    int AntennaId = 0;
    double AntennaHeight = 0; // metres from the mark to the L1 phase centre
    bool IsUncertain = false; // nobody can tell whether it still sends
};

/// What windows may know of a driver besides the receiver's data.
struct G2DriverState {
    bool Responding = true; // data arrive
    bool PortLost = false; // the port or the other end is gone; only connecting again helps
    int FoundBaud = 0; // by the search for the speed, to be kept in the profile
    int OutputRate = 0; // 1, 2, 4: 1 Hz, 2 Hz, 5 Hz; 0 unknown
    int ElevationMask = 0;
    int LoggingState = 0; // raw data in the receiver: 0 unknown, 1 not logging, 2 logging
    QString CurrentLogFile;
    int LinkState = LinkIsClosed;
    std::optional<G2GivenPosition> Given; // until the receiver has confirmed that it is no base any more
    bool Measures = false; // it reports where it stands; a base may report what it was told, also by others
    InternetState Internet = InternetState::Idle; // of the handheld's own link
    int TrackedSystems = SYSTEM_GPS | SYSTEM_GLONASS | SYSTEM_SBAS;
    int SelectedConstellations = 0;
    int SupportedConstellations = 0;
    int DamagedMessages = 0; // dropped because their check value was wrong

    G2DataFileList Files;
    G2DataNTRIPSourcetable SourceTable;
    G2DataLBandConfig LBandConfig;
    G2DataRadioConfig RadioConfig;

    // What the family can do; see the operations of the same names.
    bool SupportsLinkSettings = false;
    bool SupportsRtkReset = false;
    bool SupportsGlonassBias = false;
    bool AsksSourceTableRoute = false;
    bool EventsTakeNames = false;
    int LinkInfoFields = 127;

    bool HasConstellations(int systems) const; // 0 asks whether none is supported
};

/// Whoever runs a driver. Called on the driver's thread.
class G2DriverHost {
public:
    virtual ~G2DriverHost() = default;
    virtual void published(const G2Data &data, bool isNewPosition) = 0;
    virtual void stateChanged(const G2DriverState &state) = 0;
    virtual void progressed(const QString &text) = 0; // of the running request
    virtual void failed(const QString &message) = 0; // why; the first of a request counts
    virtual void noted(const QString &line) = 0; // belongs into the job's raw data file
    virtual void reported(const G2Report &report) = 0;
    virtual bool isCancelled() = 0; // the running request
};

enum class G2LinkTask { Rover = 1, Reference = 2, ReadRadio = 3, WriteRadio = 4 };
enum class G2Seed { Clear = 0, Position = 1, CancelQuickStart = 2, ResetQuickStart = 3 };
enum class G2Event { Begin = 0, End = 1, Cancel = 2 }; // of an occupation, in the receiver's log

struct G2LinkRequest {
    G2LinkTask Task = G2LinkTask::Rover;
    std::optional<G2DataRadioConfig> Radio; // to write
    double ReferenceLatitude = 0;
    double ReferenceLongitude = 0;
    double ReferenceHeight = 0;
    int ReferenceID = -1;
};

/// A receiver driver. Each receiver family derives one and overrides what its receivers can do; the rest answers
/// NotSupported. A driver lives on one thread, which also owns the port: operations talk to the receiver with
/// SendCommand, which waits for the answer while everything else that arrives is parsed as always.
/// Other threads reach it only through G2Receiver.
class G2Base {
public:
    explicit G2Base(G2Setup setup);
    virtual ~G2Base();
    G2Base(const G2Base &) = delete;
    G2Base &operator=(const G2Base &) = delete;

    // Connection
    virtual G2Verdict Identify() { return G2Verdict::NotSupported; }
    virtual G2Verdict Initialise() { return G2Verdict::NotSupported; }
    virtual G2Verdict Shutdown(bool /*powerOff*/) { return G2Verdict::NotSupported; }
    /// Of the receiver's port; the caller reopens ours.
    virtual G2Verdict SetPortBaud(int /*baud*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict SetAntenna() { return G2Verdict::NotSupported; }
    virtual G2Verdict SetPositionMode() { return G2Verdict::NotSupported; } // elevation mask of the active tolerances
    // Questions, answered in the data or the state
    virtual G2Verdict QueryReceiverInfo() { return G2Verdict::NotSupported; }
    virtual G2Verdict QueryLinkStatus() { return G2Verdict::NotSupported; }
    virtual G2Verdict QueryLBandStatus() { return G2Verdict::NotSupported; }
    /// The flags: 1 link, 2 subscription output, 4 quick start.
    virtual G2Verdict QueryServiceStatus(unsigned /*flags*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict RequestSatellites() { return G2Verdict::NotSupported; }
    // Output and measuring
    virtual G2Verdict StartOutput() { return G2Verdict::NotSupported; }
    virtual G2Verdict QueryOptionalCapability() { return G2Verdict::NotSupported; }
    virtual G2Verdict StopOutput() { return G2Verdict::NotSupported; }
    virtual G2Verdict SetDynamics(bool /*kinematic*/, bool /*apply*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict SetStaticInit(bool /*off*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict SetOutputRate(int /*rate*/) { return G2Verdict::NotSupported; } // 1, 2, 4: 1 Hz, 2 Hz, 5 Hz
    virtual G2Verdict SetConstellations(int /*systems*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict QueryConstellations(int &systems)
    {
        systems = m_state.SelectedConstellations;
        return G2Verdict::Accepted;
    }
    virtual G2Verdict SetGlonassCompatibility(int /*kind*/, double /*value*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict GetGlonassCompatibility(int & /*kind*/, double & /*value*/) { return G2Verdict::NotSupported; }
    virtual bool SupportsGlonassBias() const { return false; }
    virtual G2Verdict ResetReceiver() { return G2Verdict::NotSupported; }
    virtual G2Verdict LeaveWorkMode() { return G2Verdict::NotSupported; }
    // The receiver's memory and its raw data
    virtual G2Verdict QueryMemory() { return G2Verdict::NotSupported; }
    virtual G2Verdict ListLoggedFiles() { return G2Verdict::NotSupported; }
    virtual G2Verdict GetCurrentLogFile(QString & /*name*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict FormatStorage() { return G2Verdict::NotSupported; }
    virtual G2Verdict StartLogging(const QString & /*name*/, int /*rate*/, int /*option*/)
    {
        return G2Verdict::NotSupported;
    }
    virtual G2Verdict StopLogging() { return G2Verdict::NotSupported; }
    virtual G2Verdict SetLogAutoStart(bool /*on*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict GetLogAutoStart(bool & /*on*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict MarkEvent(G2Event /*event*/, const QString & /*pointName*/, const QString & /*description*/)
    {
        return G2Verdict::NotSupported;
    }
    virtual bool EventsTakeNames() const { return false; }
    virtual G2Verdict DeleteLoggedFiles(const QString & /*name*/) { return G2Verdict::NotSupported; } // "*" all
    // Position engine and correction services
    virtual G2Verdict SeedPosition(const std::optional<G2DataPosGeod> & /*position*/, G2Seed /*seed*/)
    {
        return G2Verdict::NotSupported;
    }
    virtual G2Verdict ResetRtkEngine() { return G2Verdict::NotSupported; }
    virtual bool SupportsRtkReset() const { return false; }
    virtual G2Verdict ConfigureLBand() { return G2Verdict::NotSupported; }
    virtual G2Verdict QueryLBand() { return G2Verdict::NotSupported; }
    virtual bool AsksSourceTableRoute() const { return false; }
    virtual G2Verdict RequestSourceTable(bool /*throughReceiver*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict ConnectMountpoint(const QString & /*mountpoint*/, int /*format*/, bool /*sendPosition*/)
    {
        return G2Verdict::NotSupported;
    }
    // Correction link, rover and base
    virtual bool SupportsLinkSettings() const { return false; }
    virtual G2Verdict SetupCorrectionLink(const G2LinkRequest & /*request*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict CloseCorrectionLink() { return G2Verdict::NotSupported; }
    virtual G2Verdict StartRover(int /*correctionFormat*/) { return G2Verdict::NotSupported; } // -1 the profile's
    virtual G2Verdict StartBase(double /*latitude*/, double /*longitude*/, double /*height*/, int /*stationId*/)
    {
        return G2Verdict::NotSupported;
    }
    virtual G2Verdict QueryBasePosition(G2DataPosGeod & /*position*/) { return G2Verdict::NotSupported; }
    virtual int GetLinkInfoFields() const { return 127; } // rows of the link information, as bits
    /// These two are called in the midst of any wait, also that for an answer: they send raw bytes and await nothing.
    virtual G2Verdict ForwardCorrections(QByteArrayView /*corrections*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict ForwardServiceCorrections(QByteArrayView /*corrections*/) { return G2Verdict::NotSupported; }
    /// Takes one message into WorkingData and publishes, and returns whether it answers LastCommand.
    virtual Reply ParseMessage(const QByteArray & /*message*/) { return Reply::None; }
    virtual G2Verdict ConfigureReceiverPort() { return G2Verdict::NotSupported; }

    // For the thread that runs the driver
    void SetHost(G2DriverHost *host) { m_host = host; }
    G2Verdict ConnectReceiver();
    /// Tells the receiver how it is to work. Switched off, it forgets that, and a base's height may then count from
    /// somewhere else.
    G2Verdict Prepare();
    /// Starts a base. After a failure it has ended whatever was begun.
    G2Verdict BecomeBase(const G2LinkRequest &request);
    /// Closes the link and ends the work of a base. Only then do positions count as measured.
    G2Verdict BecomeRover();
    /// Becomes a rover, and waits a while for a position that was measured. Accepted also when none came.
    G2Verdict MeasureOwnPosition();
    bool IsConnected() const { return m_isConnected; }
    /// Takes what arrives, and sends the poll commands that are due, for at most so many milliseconds or until
    /// interrupted.
    void ProcessMessages(int timeoutMs);
    void Interrupt() { Port.Interrupt(); } // from any thread
    void SetSetup(G2Setup setup);
    /// SetAntenna, a second time when the receiver does not accept.
    G2Verdict SendAntenna();
    const G2Setup &Setup() const { return m_setup; }
    const G2DriverState &State() const { return m_state; }
    void SetLinkState(int linkState); // 1 when the solution shows that corrections arrive
    void SetSelectedConstellations(int systems) { m_state.SelectedConstellations = systems; }
    void SetLBandConfig(const G2DataLBandConfig &config) { m_state.LBandConfig = config; } // for ConfigureLBand
    void ClearCorrection() { WorkingData.Correction = {}; } // of another station
    /// Lets time pass while messages are taken; false when the request was cancelled.
    bool Pause(int milliseconds);
    void Progress(const QString &text); // for the waiting surveyor
    void ReportFailure(const QString &failure); // why the running request fails
    void Notify(const QString &title, const QString &text); // for a surveyor who does not wait

    // Raw data logging, with its note in the job's raw data file
    G2Verdict StartRawLogging(const QString &name, int rate, int option);
    G2Verdict StopRawLogging(const QString &name);
    bool IsLoggingActive();
    QString GetCurrentLogFileName();
    static int LogRateToMilliseconds(int rate); // 0: no such rate

    // The surveyor's terminal: while it is open the output rests, and every line that arrives is reported
    void OpenTerminal();
    G2Verdict SendTerminalLine(const QByteArray &line);
    G2Verdict CloseTerminal();

    using Parser = std::function<Reply(const QByteArray &message)>; // as ParseMessage

protected:
    /// Sends and waits for the answer; again after a pause while it is not accepted. -1 takes ResponseTimeout.
    G2Verdict SendCommand(QByteArrayView command, int timeoutSeconds = -1, int attempts = 1, int pauseMs = 1000);
    G2Verdict SendRaw(QByteArrayView bytes);
    /// For what holds a PIN or a password, which the trace then leaves out.
    G2Verdict SendCommand(const MarkedBytes &command, int timeoutSeconds = -1, int attempts = 1, int pauseMs = 1000);
    G2Verdict SendRaw(const MarkedBytes &bytes);
    /// For commands that put the receiver back as it was. After a cancel they have a second.
    void RunEvenIfCancelled(const std::function<void()> &steps);
    /// Waits until a condition holds that arriving messages can bring about.
    bool WaitUntil(const std::function<bool()> &condition, int timeoutMs);
    /// Commands that are sent again and again, PollRate times a second.
    void SetPollCommands(std::vector<QByteArray> commands, int timeoutSeconds = 2);

    /// Called between requests, for what a message has made necessary: ParseMessage itself must not wait for answers.
    virtual void DoDeferredWork() { }

    void PublishData(bool isNewPosition);
    void PublishState();
    void Note(const QString &line); // into the job's raw data file
    /// Changes the driver's profile and the surveyor's, which is then saved.
    void ReportProfile(const G2ProfileChange &change);
    void Beep() { report(G2Beep()); }
    void ReportModel(const G2ModelChange &change);
    /// The dimensions that the receiver has for the profile's antenna; heights are reduced with them from now on.
    void ReportAntenna(const G2Antenna &antenna);
    bool IsCancelled() const;
    const structProfileG2 &Profile() const { return m_setup.Profile; }

    // The handheld's internet connection with the profile's source. Set Internet.ForwardTarget first.
    /// Connects the network server or starts the NTRIP server. For an NTRIP client it reads the source table.
    G2Verdict SetupInternetLink();
    G2Verdict RequestInternetSourceTable();
    G2Verdict ConnectInternetMountpoint(const QString &mountpoint, bool sendPosition);

    // Radios, see drivers/radio. The family first makes its port reach the radio. What is read goes into RadioConfig.
    G2Verdict QueryRadioSettings(int radioType) { return QueryRadioSettingsEx(radioType); }
    G2Verdict ApplyRadioSettings(int radioType, const G2DataRadioConfig &radio)
    {
        return ApplyRadioSettingsEx(radioType, {}, radio);
    }
    /// The prefix is the receiver's command that hands a text on to the radio.
    G2Verdict QueryRadioSettingsEx(int radioType, const QByteArray &prefix = {});
    G2Verdict ApplyRadioSettingsEx(
        int radioType, const QByteArray &prefix, const G2DataRadioConfig &radio, int hoppingType = 0);
    /// A '^' packet to the controller in front of the receiver. More than 255 bytes of data are refused.
    G2Verdict SendRadioPacket(
        int command, const MarkedBytes &data = {}, int timeoutSeconds = -1, QByteArray *reply = nullptr);

    // The receiver's own GPRS modem, see drivers/modem
    G2Verdict SendModemPacket(int command, QByteArrayView data = {});
    G2Verdict ModemSetup();
    G2Verdict ModemClose();
    G2Verdict ModemConnectTcp(); // reads the caster's source table
    G2Verdict ModemConnectNtrip(const QString &mountpoint, bool sendPosition); // without a mountpoint it only closes
    /// While it is off, the handheld's corrections stay away from a receiver that takes commands on the same port.
    void SetInternetCorrectionInput(bool on);

    CGPSSerial Port;
    G2Data WorkingData;
    G2DriverState m_state;
    QByteArray LastCommand; // the one whose answer is awaited, else empty
    int ResponseTimeout = 5; // seconds
    double PollRate = 1.0;
    bool KeepPortSettings = false;
    /// A position older than this is none: the solution ends, whatever else arrives.
    int LongestWithoutPositionMs = 5000;

private:
    friend class G2Bridge;
    friend class G2Internet;
    friend class ModemExchange;
    friend class RadioExchange;

    bool IsBridged() const { return m_bridges > 0; }
    void report(const G2Report &report);
    G2Verdict openPort();
    G2Verdict searchBaud();
    G2Verdict exchange(const MarkedBytes &command, int timeoutSeconds);
    void takeMessages(const Deadline &deadline, const std::function<bool()> &isDone);
    void processMessagesOnce(int timeoutMs);
    void handle(const PortMessage &message);
    void endOldSolution();
    void sendPollCommands();
    int untilPollMs() const;

    G2Setup m_setup;
    G2DriverHost *m_host = nullptr;
    EpochClock m_epochClock;
    QElapsedTimer m_sincePosition; // invalid: there is none to end
    bool m_hasOldPosition = false; // one that it computed as a base may still be on its way
    bool m_isConnected = false;
    bool m_needsPreparation = false; // it was silent, perhaps switched off, and is to be prepared again
    Reply m_reply = Reply::None; // to LastCommand
    bool m_isSending = false;
    std::vector<QByteArray> m_pollCommands;
    int m_pollTimeoutSeconds = 2;
    std::optional<Deadline> m_nextPoll;
    int m_bridges = 0;
    Parser m_parser; // of a bridged device
    mutable std::optional<QDeadlineTimer> m_grace; // for RunEvenIfCancelled; it begins to run with the cancel
    std::vector<G2Internet *> m_internetLinks; // a family may have a second one
    std::unique_ptr<G2Bridge> m_terminal;

protected:
    G2Internet Internet{*this}; // the last member, so that its thread ends first
};

/// Answers every request with what G2Base does by itself.
class G2Icon : public G2Base {
public:
    using G2Base::G2Base;
};
