#pragma once

#include "gnss/drivers/common/g2controlled.h"
#include "gnss/drivers/common/satellitesentences.h"
#include "gnss/drivers/novatel/oemlogs.h"

/// The driver for receivers with an OEM4 board or a later one.
class G2Novatel5 : public G2Controlled {
public:
    explicit G2Novatel5(G2Setup setup);

    G2Verdict Identify() override;
    G2Verdict Initialise() override;
    G2Verdict SetPortBaud(int baud) override { return Send("com thisport %d", baud); }
    G2Verdict SetAntenna() override;
    G2Verdict QueryReceiverInfo() override;
    G2Verdict RequestSatellites() override;
    /// Each call of StopOutput() needs a call of StartOutput() before the logs start again.
    G2Verdict StartOutput() override;
    G2Verdict StopOutput() override;
    G2Verdict ResetRtkEngine() override;
    Reply ParseMessage(const QByteArray &message) override;

    // novatelservices.cpp
    G2Verdict ListLoggedFiles() override;
    G2Verdict GetCurrentLogFile(QString &name) override;
    G2Verdict StartLogging(const QString &name, int rate, int option) override;
    G2Verdict StopLogging() override;
    G2Verdict MarkEvent(G2Event event, const QString &pointName, const QString &description) override;
    G2Verdict DeleteLoggedFiles(const QString &name) override;
    G2Verdict SetStaticInit(bool off) override { return Send("hpstaticinit %s", off ? "disable" : "enable"); }
    G2Verdict SeedPosition(const std::optional<G2DataPosGeod> &position, G2Seed seed) override;
    G2Verdict ConfigureLBand() override;
    G2Verdict QueryLBand() override;

    // novatellinks.cpp
    G2Verdict RequestSourceTable(bool throughReceiver) override;
    G2Verdict ConnectMountpoint(const QString &mountpoint, int format, bool sendPosition) override;
    G2Verdict StartRover(int correctionFormat) override;
    G2Verdict StartBase(double latitude, double longitude, double height, int stationId) override;
    G2Verdict QueryBasePosition(G2DataPosGeod &position) override;

protected:
    /// How the commands reach the board.
    enum class Path {
        Plain,
        Modem, // directly, in a housing whose modem takes packets of its own
        Packet, // in packets of a controller, which also sets up the links
    };
    static CommandSet commandSetOf(Path path);
    G2Novatel5(G2Setup setup, Path path, CommandSet commandSet);

    G2Verdict Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy) override;
    G2Verdict askVersion();
    G2Verdict sendBasicSettings();
    void sendSurveySettings();
    G2Verdict askPackets(std::initializer_list<int> commands);
    G2Verdict endReceiverInfo(G2Verdict verdict);
    virtual G2Verdict switchLogsOn();
    virtual int cmrPlusBaseCode() const { return 3; }

private:
    static Path pathOf(const G2Setup &setup);
    G2Verdict SetElevationMask(int degrees) override;
    G2Verdict sendDynamics(bool kinematic) override;
    G2Verdict sendConstellations(int systems) override;
    void checkWorkMode();
    bool isAskedFor(QByteArrayView log) const;
    Reply readLine(const QByteArray &line);
    Reply readLog(const oem::TextLog &log);

    // novatellinks.cpp
    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict closeLink() override;
    G2Verdict setUpPlainLink(const G2LinkRequest &request);
    G2Verdict setUpModemLink();
    G2Verdict tuneRadioBehindPort(const G2LinkRequest &request);
    G2Verdict startBoardRover(int format);
    G2Verdict sendSources(bool byService);
    G2Verdict startBoardBase(int stationId);
    G2Verdict startControllerBase(const G2DataPosGeod &antenna, int stationId);

    const Path m_path;
    const char *m_correctionPortName = "";
    QByteArray m_connectedPortName; // the board's port that the handheld uses; empty until the first prompt
    SatelliteSentences m_satellites;
    oem::PassThroughReplies m_passThrough;
    QString m_logFileName;
    std::optional<G2DataPosGeod> m_fixPosition;
    int m_outputStopCount = 0;
};

/// The boards' words for the parity and the handshake of a port.
inline const char *oemParity(const SerialPortSettings &port)
{
    return port.Parity == OddParity ? "o" : port.Parity == EvenParity ? "e" : "n";
}
inline const char *oemHandshake(const SerialPortSettings &port)
{
    return port.Flow == SoftwareFlow ? "xon" : port.Flow == HardwareFlow ? "cts" : "n";
}
/// The bits of a profile's CorrectionMsgRTCM that select RTCM 2 carrier phases and code corrections.
enum OemRtcm2Content { OemRtcm2Phase = Rtcm2Rtk | Rtcm2Both, OemRtcm2Code = Rtcm2Dgps | Rtcm2Both };
