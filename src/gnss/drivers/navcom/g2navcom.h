#pragma once

#include "gnss/data/modelids.h"
#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/navcom/navcomblocks.h"
#include "gnss/drivers/navcom/navcomtext.h"

/// The driver for the SF-3040 and SF-3050: commands in brackets, binary blocks, and the StarFire service.
/// Of LBandConfig it uses PppEnabled (StarFire RTG), ServiceSource (1: over IP), PppService (1: RTK-X) and the Options.
class G2Navcom : public G2Commanded {
public:
    explicit G2Navcom(G2Setup setup);

    G2Verdict Identify() override;
    G2Verdict Initialise() override;
    G2Verdict Shutdown(bool powerOff) override;
    G2Verdict SetPortBaud(int baud) override;
    G2Verdict SetAntenna() override;
    G2Verdict QueryReceiverInfo() override;
    G2Verdict QueryLinkStatus() override;
    G2Verdict QueryServiceStatus(unsigned flags) override;
    G2Verdict StartOutput() override;
    G2Verdict StopOutput() override;
    G2Verdict SetGlonassCompatibility(int kind, double value) override;
    G2Verdict GetGlonassCompatibility(int &kind, double &value) override;
    bool SupportsGlonassBias() const override { return true; }

    G2Verdict ListLoggedFiles() override;
    G2Verdict GetCurrentLogFile(QString &name) override;
    G2Verdict FormatStorage() override;
    /// The receiver chooses the name of the file, which is then in the state's CurrentLogFile.
    G2Verdict StartLogging(const QString &name, int rate, int option) override;
    G2Verdict SetLogAutoStart(bool on) override { return Send(on ? "[LOGFILEAUTOSTART]ON" : "[LOGFILEAUTOSTART]OFF"); }
    G2Verdict GetLogAutoStart(bool &on) override;
    G2Verdict DeleteLoggedFiles(const QString &name) override;

    /// Starts the quick start of StarFire at a position. With CancelQuickStart or ResetQuickStart it is cancelled or
    /// reset.
    G2Verdict SeedPosition(const std::optional<G2DataPosGeod> &position, G2Seed seed) override;
    G2Verdict ConfigureLBand() override;
    G2Verdict QueryLBand() override;
    G2Verdict StartRover(int correctionFormat) override;
    G2Verdict StartBase(double latitude, double longitude, double height, int stationId) override;
    int GetLinkInfoFields() const override;
    G2Verdict ForwardCorrections(QByteArrayView corrections) override;
    G2Verdict ForwardServiceCorrections(QByteArrayView corrections) override;
    Reply ParseMessage(const QByteArray &message) override;

protected:
    void DoDeferredWork() override;

private:
    /// The receiver's names for the modes of the GLONASS bias. The first one is mode 1.
    static inline const QByteArrayList biasModes{"UNKNOWN", "MANUAL", "NAV", "NOV", "TRI", "JVD", "TOP", "LEI"};
    static constexpr int manualBias = 2;

    bool hasOwnHousing() const { return Setup().is(receiver::Sf3040); } // with batteries and a radio
    bool usesInternalRadio() const;
    void selectProfile();
    G2Verdict SetElevationMask(int degrees) override;
    G2Verdict sendDynamics(bool kinematic) override;
    G2Verdict sendConstellations(int systems) override;

    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict closeLink() override;
    G2Verdict setUpDataLink(const G2LinkRequest &request);
    G2Verdict sendPortSettings();
    G2Verdict setUpRadio(const G2LinkRequest &request);
    G2Verdict setUpInternet();

    G2Verdict sendServiceDefaults();
    G2Verdict sendAlternativeSatellite();
    std::array<G2InternetNTRIPClient, 2> serviceCasters() const;
    void probeCasters();
    G2Verdict startServiceOverIp();
    void restartLockTimer();
    QDate dayOfReceiver() const;

    G2Verdict awaitLogState(int pauseMs);
    double licensedInterval(int rate);
    G2Verdict sendLogOutputs(double seconds);

    void readBlock(const navcom::Block &block);
    Reply readAcknowledgement(const navcom::Line &line, const navcom::Line &command) const;
    Reply readStatusLine(const navcom::Line &line);
    Reply readServiceLine(const navcom::Line &line);
    Reply readAskedLine(const navcom::Line &line, const navcom::Line &command);
    Reply readFileLine(const navcom::Line &line, const navcom::Line &command);
    bool readGlonassBias(const navcom::Line &line);

    double m_subtractedAntennaHeight; // by the receiver; NaN until it has confirmed a height
    std::vector<int> m_usedSatellites;
    QByteArray m_correctionPortName; // receiver port for corrections
    QByteArray m_lastRtkModeText;
    QString m_profileName = QStringLiteral("NONE");
    bool m_logAutoStart = false;
    int m_glonassBiasMode = 1;
    double m_glonassBias = 0;
    int m_linkQueryCount = 0;

    std::array<QString, 2> m_productTexts; // together with the GPS week, the login for StarFire over IP
    int m_week = 0;
    std::optional<std::array<bool, 2>> m_castersReachable; // primary and backup; nullopt until they have been probed
    std::optional<Deadline> m_lockLostAt;
    bool m_isSwitchToIpDue = false;
    G2Internet m_serviceLinks{*this};
};
