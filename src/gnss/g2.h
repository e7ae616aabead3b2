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
    bool GPSAutoStats = false; // store as soon as the occupation is complete
    bool GPSAutoStore = false; // without asking for name and description
    double GPSRealTimeMaxAge = 5.0; // of corrections, seconds
    bool GPSSkipModemSetting = true; // a rover that is fixed already needs no correction link page
    bool GPSPositionTagging = false;
    bool GPSPromptRawLogging = true;
    bool ShowGPSRefSetup = true;
    bool BluetoothOff = false; // the handheld's radio is switched off when the connection closes
};

/// What the window shows after a connection was made.
struct G2ConnectionOffers {
    bool rawLogging = false; // ask whether to log raw data
    bool correctionLink = false; // open the correction link page
    bool baseSetup = false; // tell that the base needs its position
};

/// What a connected base does, as its course knows it.
enum class BaseTransmission {
    Silent,
    Uncertain, // whether it sends, or whether its place and antenna are still right
    Sends
};

/// The GNSS receiver for the rest of the program: connects it, hands every position on, shows its state in words,
/// and records points by itself. Lives on the window's thread and never waits.
class G2 : public QObject {
    Q_OBJECT
public:
    G2(GnssHost &host, G2DriverFactory factory = {}, QObject *parent = nullptr);
    ~G2() override;

    CGPSConfig Config;
    GnssSettings Settings;
    BaseTransmission Base() const { return m_baseTransmission; }
    void SetBaseTransmission(BaseTransmission work);
    bool StaticInitOff = true; // of an L-band service
    InstrumentClock Clock; // the driver waits by it
    /// Devices of profiles that name none, demo recording and trace for the next connection.
    void SetPlaces(CGPSSerial::PortNames portNames, const QString &startFolder, std::function<bool()> isTraceWanted);

    /// What a number of the handheld's ports stands for in the working profile.
    QString DeviceOf(int port) const { return Config.Profile.Devices.lookup(m_portNames)(port); }

    // Connection
    /// Begins to connect the working profile's receiver; connected() tells how it ended. False, with a notice, when
    /// it cannot even begin.
    bool Connect();
    void Disconnect();
    bool IsConnected() const { return m_isConnected; }
    bool IsReceiverResponding() const;
    /// One after the other; taskFinished() tells how it ended. False without a receiver.
    bool StartTask(G2Task task);
    void CancelTask();
    /// Without anyone waiting.
    void Request(G2Receiver::Operation operation);
    /// The driver works with the new one from now on. A changed antenna or height is sent to the receiver, and the
    /// surveyor is told when that fails.
    void ProfileChanged();
    /// Sends the antenna whether it has changed or not, as a task.
    void SendAntenna();
    /// Keeps the mountpoint to connect in the profile.
    void SetModemNtripTarget(const QString &mountpoint, int format, bool sendPosition);
    void QueryLinkSoon() { m_linkQueryCounter = 0; } // with the next measurement

    /// Forgets what it has learnt of, and told about, the project before.
    void BeginProject();

    // State
    std::optional<G2Data> GetDataCopy() const;
    G2DriverState DriverState() const;
    /// The solution type, with corrections that are too old taken into account.
    int GetSolutionStatus() const;
    QString GetSolutionStatusText() const;
    bool IsMeasureAllowed() const;
    QString FormatSatelliteCount() const;
    QString GetDopText();
    void NextDopKind() { m_dopKind = (m_dopKind + 1) % 3; }
    /// Before a task that sends the position; tells the surveyor when there is none.
    bool RequirePosition();

    // Measuring
    /// Before each measurement; a rover is asked how its correction link is at every fifteenth.
    void QueryLinkPeriodically();
    /// From now on recordDue() tells the epochs that the profile wants stored.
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
    /// The position lies outside the area that the project's coordinate system is made for.
    bool IsOutsideSystem() const { return m_isOutsideSystem; }

signals:
    void refreshed(); // buttons and status fields
    void notified(const QString &title, const QString &text, bool isAboutLink = false);
    void taskStarted(const QString &title, const QString &text);
    void taskProgressed(const QString &text);
    void taskFinished(bool isDone, const QString &message); // no message when the surveyor cancelled
    void connected(bool isConnected, const G2ConnectionOffers &offers);
    void newData(const G2Data &data); // each position, speed and course completed
    void recordDue(const G2Data &data);
    void recordingHeld(const QString &reason); // once a second, while the position is not good enough
    void driverChanged(const G2DriverState &state); // also when the connection has ended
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
    void completeTrack(G2Data &data, const PntXYZ &point);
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
    std::pair<int, int> m_lastReferenceCheck{-1, -1}; // configured and received station of the last mismatch
    int m_dopKind = 0; // PDOP, HDOP, VDOP
    int m_linkQueryCounter = 0;
    AutoRecordGate m_gate;
    qint64 m_recordingSinceMs = 0; // by EpochClock
    std::optional<qint64> m_holdReportedMs;
    QElapsedTimer m_clock;
    BaseTransmission m_baseTransmission = BaseTransmission::Silent;
    std::optional<qint64> m_lastStatusPressMs;
    bool m_followsPosition = false;
    bool m_isOutsideSystem = false;
    std::optional<std::pair<PntXYZ, qint64>> m_lastTrackPoint; // metres, milliseconds
};
