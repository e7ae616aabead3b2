#pragma once

#include "gnss/drivers/altus/altusreplies.h"
#include "gnss/drivers/altus/sbfblock.h"
#include "gnss/drivers/common/atdialogue.h"
#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/common/satellitesentences.h"
#include "gnss/drivers/g2bridge.h"

/// The driver for receivers whose engine takes keyword commands and sends SBF blocks. The handheld is connected to the
/// engine's COM3, the power board to COM1, and the modem, the radio or a cable to COM2.
class G2Altus : public G2Commanded {
public:
    explicit G2Altus(G2Setup setup);

    G2Verdict Identify() override;
    G2Verdict Initialise() override;
    G2Verdict Shutdown(bool powerOff) override;
    G2Verdict SetAntenna() override;
    G2Verdict QueryReceiverInfo() override;
    G2Verdict RequestSatellites() override;
    G2Verdict StartOutput() override;
    G2Verdict LeaveWorkMode() override { return StopOutput(); }
    G2Verdict SeedPosition(const std::optional<G2DataPosGeod> &position, G2Seed seed) override;
    G2Verdict ResetRtkEngine() override;
    Reply ParseMessage(const QByteArray &message) override;

    // altuslogging.cpp
    G2Verdict ListLoggedFiles() override { return QueryMemory(); }
    G2Verdict StartLogging(const QString &name, int rate, int option) override;
    G2Verdict StopLogging() override;
    G2Verdict MarkEvent(G2Event event, const QString &pointName, const QString &description) override;
    G2Verdict DeleteLoggedFiles(const QString &name) override;

    // altuslinks.cpp
    G2Verdict SetupCorrectionLink(const G2LinkRequest &request) override;
    G2Verdict RequestSourceTable(bool throughReceiver) override;
    G2Verdict ConnectMountpoint(const QString &mountpoint, int format, bool sendPosition) override;
    G2Verdict StartRover(int correctionFormat) override;
    G2Verdict StartBase(double latitude, double longitude, double height, int stationId) override;
    G2Verdict QueryBasePosition(G2DataPosGeod &position) override;
    int GetLinkInfoFields() const override;

    // altuslband.cpp
    G2Verdict ConfigureLBand() override;
    G2Verdict QueryLBand() override;

protected:
    G2Verdict Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy) override;

private:
    /// The device that the housing connects to COM2.
    enum class Path { InternalUhf, Modem, RadioOrCable };
    enum class ModemKind { Unknown, E2, Gsm, Cdma };
    static constexpr char builtInAntenna[] = "APS_APS-3       NONE";

    G2Verdict waitForStart();
    G2Verdict sendAntenna();
    G2Verdict sendAntennaHeight(const QString &type);
    QString antennaType() const;
    QString antennaInLog() const;
    G2Verdict SetElevationMask(int degrees) override;
    G2Verdict sendConstellations(int systems) override;
    G2Verdict UpdateRoverModes(const QByteArray &add, const QByteArray &remove = {});
    Reply parseBlock(const QByteArray &block);
    void offerPreciseService();

    // altusports.cpp
    G2Verdict enterPort(const char *port);
    G2Verdict leavePort(const char *port);
    G2Verdict restorePort(const char *port, const char *defaultModes);
    G2Verdict throughPort(const char *port, G2Bridge::DeviceAccess access, const Operation &operation);
    G2Verdict withPowerBoard(const Operation &operation);
    G2Verdict SetPowerSwitch(bool on);
    G2Verdict SetGpioLevels(Path path);

    // altuslinks.cpp
    void applyInternalPortSettings();
    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict closeLink() override;
    G2Verdict setUpPort();
    G2Verdict setUpDevice(const G2LinkRequest &request);
    G2Verdict setUpRadio(const G2LinkRequest &request);
    G2Verdict setUpInternet();
    G2Verdict openInternalUhf();
    G2Verdict startRtcm2Base(int stationId);
    G2Verdict sendBaseOutput(const char *format, int stationId, const char *messages);
    G2Verdict sendGgaToModem(bool on);
    void allowRtk() { UpdateRoverModes("RTKFloat+RTKFixed", "SBAS"); }

    // altusmodem.cpp
    bool hasOlderModem() const;
    G2Verdict withModem(const Operation &operation);
    G2Verdict sendAt(const CommandText &command, const char *success = "OK", const char *failure = "");
    G2Verdict breakIntoModem();
    G2Verdict setUpModem(G2LinkTask task);
    G2Verdict attachOlderModem();
    G2Verdict attachNewerModem();
    G2Verdict unlockSim();
    G2Verdict waitForSignal(const CommandText &question);
    G2Verdict connectSource(G2LinkTask task);
    G2Verdict closeSocket();
    G2Verdict openSocket(const QString &host, quint16 port, int attempts = 30);
    G2Verdict logInToNetwork();
    G2Verdict askCaster(const std::optional<MarkedBytes> &request, const RetryPolicy &retryPolicy);
    G2Verdict readSourceTableByModem();
    G2Verdict connectMountpointByModem(const QString &mountpoint);
    Reply readModem(const QByteArray &line);
    Reply readCaster(const QByteArray &line);

    AltusReplies m_replies;
    sbf::Epoch m_epoch;
    SatelliteSentences m_satellites;
    AtDialogue m_modem;
    ModemKind m_modemKind = ModemKind::Unknown;
    const char *m_correctionPortName = nullptr;
    std::optional<qint64> m_lastPowerSwitchMs;
    quint32 m_receiverUptime = 0; // seconds
    double m_subtractedAntennaHeight; // by the receiver, from the height of the phase centre; NaN if unknown
    bool m_antennaFromReceiver = false;
    bool m_isInitialising = false;
    bool m_isTalkingToCaster = false;
    bool m_isUhfOpen = false; // the port stays bridged to the radio, so that another program can use it
};
