#pragma once

#include "gnss/driverfactory.h"
#include "gnss/drivers/g2tasks.h"
#include "gnss/gnsshost.h"
#include "gnss/measure/autorecordgate.h"
#include "gnss/profile/g2config.h"
#include <QElapsedTimer>
#include <QObject>

/// The program's GNSS settings.
struct GnssSettings {
    bool GPSAutoStats = false; // store a point as soon as its occupation is complete
    bool GPSAutoStore = false; // store points without asking for name and description
    double GPSRealTimeMaxAge = 5.0; // oldest corrections accepted, in seconds
    bool GPSSkipModemSetting = true; // skip the correction link page if a rover already has a float or fixed solution
    bool GPSPositionTagging = false;
    bool GPSPromptRawLogging = true;
    bool ShowGPSRefSetup = true;
    bool BluetoothOff = false; // switch off the handheld's Bluetooth radio after disconnecting
};

/// What the window should offer after connecting.
struct G2ConnectionOffers {
    bool rawLogging = false; // ask whether to log raw data
    bool correctionLink = false; // open the correction link page
    bool baseSetup = false; // tell the surveyor that the base needs its position
};

/// What a connected base sends, as far as BaseController can tell.
enum class BaseTransmission {
    Silent,
    Uncertain, // it may be sending, or it sends with an outdated position or antenna
    Sends
};

/// The GNSS receiver for the rest of the program: connects it, passes on each position, describes its state in words
/// and decides when to record points automatically. Lives on the GUI thread; requests to the receiver return at once
/// and report their outcome by signal.
class G2 : public QObject {
    Q_OBJECT
public:
    G2(GnssHost &host, G2DriverFactory factory = {}, QObject *parent = nullptr);
    ~G2() override;

    CGPSConfig Config;
    GnssSettings Settings;
    BaseTransmission Base() const { return m_baseTransmission; }
    void SetBaseTransmission(BaseTransmission work);
    bool StaticInitOff = true; // static initialisation of an L-band service is off
    InstrumentClock Clock; // used by the driver for all its waits
    /// Sets where the next connection finds its ports and files: the devices of port numbers that a profile does not
    /// assign itself, the folder of the demo recording and the trace file, and whether to write a trace.
    void SetPlaces(CGPSSerial::PortNames portNames, const QString &startFolder, std::function<bool()> isTraceWanted);

    /// Returns the device that a port number of the handheld stands for in the working profile.
    QString DeviceOf(int port) const { return Config.Profile.Devices.lookup(m_portNames)(port); }

    // Connection
    /// Disconnects, then starts connecting the working profile's receiver; connected() reports the outcome. Returns
    /// false if that cannot start; the surveyor has then been told why.
    bool Connect();
    void Disconnect();
    bool IsConnected() const { return m_isConnected; }
    bool IsReceiverResponding() const;
    /// Starts a task; taskFinished() reports its outcome. Returns false without a receiver or while another task is
    /// running.
    bool StartTask(G2Task task);
    void CancelTask();
    /// Queues an operation whose outcome is not reported.
    void Request(G2Receiver::Operation operation);
    /// Passes the working profile on to the driver. A changed antenna or antenna height is also sent to the receiver,
    /// and the surveyor is told if that fails.
    void ProfileChanged();
    /// Sends the antenna to the receiver as a task, even if it has not changed. If the receiver does not respond or
    /// another task is running, only calls ProfileChanged().
    void SendAntenna();
    /// Stores the mountpoint, its format and whether to send the position in the working profile.
    void SetModemNtripTarget(const QString &mountpoint, int format, bool sendPosition);

    /// Forgets what was checked and reported for the previous project.
    void BeginProject();

    // State
    std::optional<G2Data> GetDataCopy() const;
    G2DriverState DriverState() const;
    /// Returns the SolutionType to show: SOLUTION_AGED if the corrections are too old, SOLUTION_UNAVAILABLE if the
    /// receiver does not respond.
    int GetSolutionStatus() const;
    QString GetSolutionStatusText() const;
    bool IsMeasureAllowed() const;
    QString FormatSatelliteCount() const;
    QString GetDopText();
    void NextDopKind() { m_dopKind = (m_dopKind + 1) % DopKindCount; }
    /// Returns whether there is a position, and tells the surveyor if not. Call before a task that sends it.
    bool RequirePosition();

    // Measuring
    /// Asks a rover that has a base for the state of its correction link and the base's position. Call before each
    /// measurement, because the base may have been moved.
    void QueryLink();
    /// Starts automatic recording. recordDue() then reports each epoch to store, as the profile's distance or time
    /// requires.
    void StartRecording();
    void SetRecording(bool on);
    bool IsRecording() const { return m_isRecording; }
    void SetMeasuring(bool on);
    bool IsMeasuring() const { return m_isMeasuring; }
    ToGrid Conversion() const;
    EpochConditions Conditions() const;

    // Map
    void OnStatusButton();
    bool FollowsPosition() const { return m_followsPosition; }
    /// Returns whether the position lies outside the area for which the project's coordinate system is made.
    bool IsOutsideSystem() const { return m_isOutsideSystem; }

signals:
    void refreshed(); // buttons and status fields must be updated
    void notified(const QString &title, const QString &text, bool isAboutLink = false);
    void taskStarted(const QString &title, const QString &text);
    void taskProgressed(const QString &text);
    void taskFinished(bool isDone, const QString &message); // no message if it succeeded or the surveyor cancelled
    void connected(bool isConnected, const G2ConnectionOffers &offers);
    /// Emitted for each new position, and when the solution is lost. Speed and course are computed if the receiver
    /// reports neither.
    void newData(const G2Data &data);
    void recordDue(const G2Data &data);
    void recordingHeld(const QString &reason); // at most once a second, while the position is not good enough
    void driverChanged(const G2DriverState &state); // also after disconnecting
    void panned(const PntXYZ &point);
    void trackCleared();
    void terminalLine(const QByteArray &bytes);

private:
    ProjectPositions::ProjectPoint placeOf(const G2Data &data) const;
    G2Setup makeSetup() const;
    void onFinished(const G2Result &result);
    void onConnected();
    void onState(const G2DriverState &state);
    void onReport(const G2Report &report);
    void onNewData(G2Data data);
    bool checkReferenceStation(const G2Data &data);
    void followAntenna(G2DataPosition &position) const;
    void completeTrack(G2DataPosition &position);
    void panToPosition();
    void recordWhenDue(const G2Data &data);

    GnssHost &m_host; // borrowed: the program outlives this object
    G2DriverFactory m_factory;
    std::unique_ptr<G2Receiver> m_receiver;
    CGPSSerial::PortNames m_portNames;
    QString m_startFolder;
    std::function<bool()> m_isTraceWanted;

    std::optional<G2Task> m_task;
    int m_taskRequest = 0;
    bool m_isConnecting = false;
    bool m_isConnected = false;
    bool m_isMeasuring = false;
    bool m_isRecording = false;
    bool m_isConversionChecked = false;
    bool m_isLossReported = false;
    std::pair<int, int> m_lastReferenceCheck{-1, -1}; // configured and received station at the last check
    enum { Pdop, Hdop, Vdop, DopKindCount };
    int m_dopKind = Pdop;
    AutoRecordGate m_gate;
    qint64 m_recordingSinceMs = 0; // EpochClock time at which recording started
    std::optional<qint64> m_holdReportedMs;
    QElapsedTimer m_clock;
    BaseTransmission m_baseTransmission = BaseTransmission::Silent;
    std::optional<qint64> m_lastStatusPressMs;
    bool m_followsPosition = false;
    bool m_isOutsideSystem = false;
    std::optional<std::pair<GeodeticPosition, qint64>> m_lastTrackPoint; // with the time in milliseconds
};
