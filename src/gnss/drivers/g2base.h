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

/// The position and antenna with which a base was started.
struct G2GivenPosition {
    G2DataPosGeod Mark;
    int AntennaId = 0;
    double AntennaHeight = 0; // metres from the mark to the L1 phase centre
    bool IsUncertain = false; // it may or may not still be sending
};

/// Whether the receiver logs raw data.
enum G2LoggingState { LoggingUnknown, LoggingOff, LoggingOn };

/// What the rest of the program can see of a driver, besides the receiver's data.
struct G2DriverState {
    bool Responding = true; // data arrive
    bool PortLost = false; // the port or the connection is lost; the receiver must be connected again
    int FoundBaud = 0; // baud rate found by the search, to be stored in the profile
    int OutputRate = 0; // a G2OutputRate; 0 if unknown
    int ElevationMask = 0;
    G2LoggingState LoggingState = LoggingUnknown;
    QString CurrentLogFile;
    int LinkState = LinkIsClosed;
    std::optional<G2GivenPosition> Given; // kept until the receiver has confirmed that it is no longer a base
    bool Measures = false; // reports measured positions; a base may report the one it was given, even by others
    InternetState Internet = InternetState::Idle; // of the handheld's internet connection
    int TrackedSystems = SYSTEM_GPS | SYSTEM_GLONASS | SYSTEM_SBAS;
    int SelectedConstellations = 0;
    int SupportedConstellations = 0;
    int DamagedMessages = 0; // discarded because of a wrong checksum

    G2DataFileList Files;
    G2DataNTRIPSourcetable SourceTable;
    G2DataLBandConfig LBandConfig;
    G2DataRadioConfig RadioConfig;

    // Operations that the family supports; see the functions with the same names.
    bool SupportsLinkSettings = false;
    bool SupportsRtkReset = false;
    bool SupportsGlonassBias = false;
    bool AsksSourceTableRoute = false;
    bool EventsTakeNames = false;
    int LinkInfoFields = 127;

    bool HasConstellations(int systems) const; // for 0: whether none can be selected
};

/// Receives what a driver reports. All functions are called on the driver's thread.
class G2DriverHost {
public:
    virtual ~G2DriverHost() = default;
    virtual void published(const G2Data &data, bool isNewPosition) = 0;
    virtual void stateChanged(const G2DriverState &state) = 0;
    virtual void progressed(const QString &text) = 0; // progress of the running request
    virtual void failed(const QString &message) = 0; // why the running request failed; the first reason counts
    virtual void noted(const QString &line) = 0; // a line for the job's raw data file
    virtual void reported(const G2Report &report) = 0;
    virtual bool isCancelled() = 0; // whether the running request was cancelled
};

enum class G2LinkTask { Rover = 1, Reference = 2, ReadRadio = 3, WriteRadio = 4 };
enum class G2Seed { Clear = 0, Position = 1, CancelQuickStart = 2, ResetQuickStart = 3 };
enum class G2Event { Begin = 0, End = 1, Cancel = 2 }; // marks of an occupation in the receiver's log

struct G2LinkRequest {
    G2LinkTask Task = G2LinkTask::Rover;
    std::optional<G2DataRadioConfig> Radio; // settings to be written
    double ReferenceLatitude = 0;
    double ReferenceLongitude = 0;
    double ReferenceHeight = 0;
    int ReferenceID = -1;
};

/// A receiver driver. Each family of receivers derives one and overrides the operations that its receivers support; all
/// others return NotSupported. A driver lives on one thread, which also owns the port. Operations send commands with
/// SendCommand(), which waits for the answer and meanwhile processes all other messages. Other threads use G2Receiver.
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
    /// Sets the baud rate of the receiver's port. The caller then reopens the handheld's port.
    virtual G2Verdict SetPortBaud(int /*baud*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict SetAntenna() { return G2Verdict::NotSupported; }
    /// Sends the elevation mask of the active tolerances.
    virtual G2Verdict SetPositionMode() { return G2Verdict::NotSupported; }
    // Queries; the answers appear in the data or the state
    virtual G2Verdict QueryReceiverInfo() { return G2Verdict::NotSupported; }
    virtual G2Verdict QueryLinkStatus() { return G2Verdict::NotSupported; }
    virtual G2Verdict QueryLBandStatus() { return G2Verdict::NotSupported; }
    enum ServiceStatus { ServiceLink = 1, ServiceSubscription = 2, ServiceQuickStart = 4 };
    virtual G2Verdict QueryServiceStatus(unsigned /*ServiceStatus*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict RequestSatellites() { return G2Verdict::NotSupported; }
    // Output and measuring
    virtual G2Verdict StartOutput() { return G2Verdict::NotSupported; }
    virtual G2Verdict QueryOptionalCapability() { return G2Verdict::NotSupported; }
    virtual G2Verdict StopOutput() { return G2Verdict::NotSupported; }
    virtual G2Verdict SetDynamics(bool /*kinematic*/, bool /*apply*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict SetStaticInit(bool /*off*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict SetOutputRate(int /*rate*/) { return G2Verdict::NotSupported; } // takes a G2OutputRate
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
    virtual G2Verdict DeleteLoggedFiles(const QString & /*name*/) { return G2Verdict::NotSupported; } // "*" deletes all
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
    /// A `correctionFormat` of -1 stands for the format in the profile.
    virtual G2Verdict StartRover(int /*correctionFormat*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict StartBase(double /*latitude*/, double /*longitude*/, double /*height*/, int /*stationId*/)
    {
        return G2Verdict::NotSupported;
    }
    virtual G2Verdict QueryBasePosition(G2DataPosGeod & /*position*/) { return G2Verdict::NotSupported; }
    virtual int GetLinkInfoFields() const { return 127; } // bits: the rows of link information that the receiver fills
    /// These two functions are called during any wait, even while a command awaits its answer. They must only send raw
    /// bytes and never wait.
    virtual G2Verdict ForwardCorrections(QByteArrayView /*corrections*/) { return G2Verdict::NotSupported; }
    virtual G2Verdict ForwardServiceCorrections(QByteArrayView /*corrections*/) { return G2Verdict::NotSupported; }
    /// Processes one message: updates WorkingData and publishes it. Returns whether the message accepts or refuses
    /// LastCommand; None if it does neither.
    virtual Reply ParseMessage(const QByteArray & /*message*/) { return Reply::None; }
    virtual G2Verdict ConfigureReceiverPort() { return G2Verdict::NotSupported; }

    // For the thread that runs the driver
    void SetHost(G2DriverHost *host) { m_host = host; }
    G2Verdict ConnectReceiver();
    /// Sets up the receiver for its work. This must be repeated after it was switched off, because it loses its
    /// settings; the height of a base could then refer to another point of the antenna.
    G2Verdict Prepare();
    /// Starts a base. After a failure, whatever was started is ended again.
    G2Verdict BecomeBase(const G2LinkRequest &request);
    /// Starts a rover and closes the correction link, which also ends the work of a base. Positions count as measured
    /// only after both have succeeded.
    G2Verdict BecomeRover();
    /// Ends the work of a base and waits up to 10 seconds for a position that the receiver measures. Returns Accepted
    /// even if none arrives.
    G2Verdict MeasureOwnPosition();
    bool IsConnected() const { return m_isConnected; }
    /// Processes the next message and sends the poll commands that are due. Waits for at most `timeoutMs`, or until
    /// interrupted. Sets up a receiver again that may have been switched off.
    void ProcessMessages(int timeoutMs);
    void Interrupt() { Port.Interrupt(); } // thread-safe
    void SetSetup(G2Setup setup);
    /// Calls SetAntenna(), a second time if the receiver does not accept.
    G2Verdict SendAntenna();
    const G2Setup &Setup() const { return m_setup; }
    const G2DriverState &State() const { return m_state; }
    void SetLinkState(int linkState); // a G2LinkState; LinkIsFoundWorking if the solution shows that corrections arrive
    void SetSelectedConstellations(int systems) { m_state.SelectedConstellations = systems; }
    void SetLBandConfig(const G2DataLBandConfig &config) { m_state.LBandConfig = config; } // used by ConfigureLBand()
    void ClearCorrection() { WorkingData.Correction = {}; } // after the reference station has changed
    /// Waits while messages are processed. Returns false if the request was cancelled.
    bool Pause(int milliseconds);
    void Progress(const QString &text); // for a surveyor who waits for the running request
    void ReportFailure(const QString &failure); // reason for the failure of the running request
    void Notify(const QString &title, const QString &text); // for a surveyor who does not wait for a request

    // Raw data logging, with a note in the job's raw data file
    G2Verdict StartRawLogging(const QString &name, int rate, int option);
    G2Verdict StopRawLogging(const QString &name);
    bool IsLoggingActive();
    void SetCurrentLogFile(const QString &name); // as reported by the receiver; empty if it is not logging
    QString GetCurrentLogFileName();
    static int LogRateToMilliseconds(int rate); // 0 if there is no such rate

    // The surveyor's terminal. While it is open, the output is stopped and every received line is reported.
    void OpenTerminal();
    G2Verdict SendTerminalLine(const QByteArray &line);
    G2Verdict CloseTerminal();

    using Parser = std::function<Reply(const QByteArray &message)>; // same contract as ParseMessage()

protected:
    /// Sends a command and waits for the answer. Until it is accepted, it is sent up to `attempts` times, with pauses.
    /// A timeout of -1 means ResponseTimeout.
    G2Verdict SendCommand(QByteArrayView command, int timeoutSeconds = -1, int attempts = 1, int pauseMs = 1000);
    G2Verdict SendRaw(QByteArrayView bytes);
    /// For commands that contain a PIN or a password, which the trace must not show.
    G2Verdict SendCommand(const MarkedBytes &command, int timeoutSeconds = -1, int attempts = 1, int pauseMs = 1000);
    G2Verdict SendRaw(const MarkedBytes &bytes);
    /// For commands that restore the receiver's state. After a cancel, they have one second.
    void RunEvenIfCancelled(const std::function<void()> &steps);
    /// Processes messages until the condition holds. Returns false after a timeout or a cancel.
    bool WaitUntil(const std::function<bool()> &condition, int timeoutMs);
    /// Sets commands that are sent repeatedly, PollRate times a second.
    void SetPollCommands(std::vector<QByteArray> commands, int timeoutSeconds = 2);

    /// Called between requests, for work that a message has made necessary. ParseMessage() itself must not wait for
    /// answers.
    virtual void DoDeferredWork() { }

    void PublishData(bool isNewPosition);
    void PublishState();
    void Note(const QString &line); // a line for the job's raw data file
    /// Changes the driver's copy of the profile and the surveyor's profile, which is then saved.
    void ReportProfile(const G2ProfileChange &change);
    void Beep() { report(G2Beep()); }
    void ReportModel(const G2ModelChange &change);
    /// Reports the dimensions that the receiver has stored for the profile's antenna. Heights are reduced with them
    /// from now on.
    void ReportAntenna(const G2Antenna &antenna);
    bool IsCancelled() const;
    const structProfileG2 &Profile() const { return m_setup.Profile; }

    // The handheld's internet connection, with the source in the profile. Set Internet.ForwardTarget first.
    /// Connects to the network server, or starts the NTRIP server. For an NTRIP client, only reads the source table.
    G2Verdict SetupInternetLink();
    G2Verdict RequestInternetSourceTable();
    G2Verdict ConnectInternetMountpoint(const QString &mountpoint, bool sendPosition);

    // Radios, see drivers/radio. The family must first connect its port to the radio. Settings that are read go into
    // RadioConfig.
    G2Verdict QueryRadioSettings(int radioType) { return QueryRadioSettingsEx(radioType); }
    G2Verdict ApplyRadioSettings(int radioType, const G2DataRadioConfig &radio)
    {
        return ApplyRadioSettingsEx(radioType, {}, radio);
    }
    /// `prefix` is the receiver's command that passes a text on to the radio.
    G2Verdict QueryRadioSettingsEx(int radioType, const QByteArray &prefix = {});
    G2Verdict ApplyRadioSettingsEx(
        int radioType, const QByteArray &prefix, const G2DataRadioConfig &radio, int hoppingType = 0);
    /// Sends a '^' packet to the controller in front of the receiver. Refuses more than 255 bytes of data.
    G2Verdict SendRadioPacket(
        int command, const MarkedBytes &data = {}, int timeoutSeconds = -1, QByteArray *reply = nullptr);

    // The receiver's own GPRS modem, see drivers/modem
    G2Verdict SendModemPacket(int command, QByteArrayView data = {});
    G2Verdict ModemSetup();
    G2Verdict ModemClose();
    G2Verdict ModemConnectTcp(); // reads the caster's source table
    /// Without a mountpoint, only closes the connection.
    G2Verdict ModemConnectNtrip(const QString &mountpoint, bool sendPosition);
    /// Pauses or resumes the handheld's corrections, for a receiver that takes corrections and commands on the same
    /// port.
    void SetInternetCorrectionInput(bool on);

    CGPSSerial Port;
    G2Data WorkingData;
    G2DriverState m_state;
    QByteArray LastCommand; // the command that awaits its answer, otherwise empty
    int ResponseTimeout = 5; // seconds
    double PollRate = 1.0;
    bool KeepPortSettings = false;
    /// If there is no new position for this time, the solution is reset, even if other messages arrive.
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
    QElapsedTimer m_sincePosition; // invalid while there is no solution to reset
    bool m_hasOldPosition = false; // the next position may still be the one that a base was given
    bool m_isConnected = false;
    bool m_needsPreparation = false; // it was silent, so it may have been switched off and must be set up again
    bool m_mayHaveLostLog = false; // it was silent while it logged raw data
    Reply m_reply = Reply::None; // to LastCommand
    bool m_isSending = false;
    std::vector<QByteArray> m_pollCommands;
    int m_pollTimeoutSeconds = 2;
    std::optional<Deadline> m_nextPoll;
    int m_bridges = 0;
    Parser m_parser; // used instead of ParseMessage() while a device is bridged
    mutable std::optional<QDeadlineTimer> m_grace; // for RunEvenIfCancelled(); starts to run with the cancel
    std::vector<G2Internet *> m_internetLinks; // some families have a second one
    std::unique_ptr<G2Bridge> m_terminal;

protected:
    G2Internet Internet{*this}; // the last member, so that its thread ends first
};

/// A driver without any operations of its own.
class G2Icon : public G2Base {
public:
    using G2Base::G2Base;
};
