#pragma once

#include "gnss/data/modelids.h"
#include "gnss/drivers/hemisphere/hemispherecore.h"

/// The driver for the second generation: RTK, binary positions and, in one model, a modem, a radio and a memory card
/// behind port C.
class G2Hemisphere2 : public HemisphereCore {
public:
    explicit G2Hemisphere2(G2Setup setup);

    G2Verdict Identify() override;
    G2Verdict Initialise() override;
    G2Verdict SetPortBaud(int baud) override;
    G2Verdict QueryLinkStatus() override;
    G2Verdict QueryLBandStatus() override;
    G2Verdict RequestSatellites() override;
    G2Verdict StartOutput() override;
    G2Verdict SetStaticInit(bool off) override;
    G2Verdict SeedPosition(const std::optional<G2DataPosGeod> &position, G2Seed seed) override;
    G2Verdict ResetRtkEngine() override;
    G2Verdict StartRover(int correctionFormat) override;
    G2Verdict StartBase(double latitude, double longitude, double height, int stationId) override;
    G2Verdict QueryBasePosition(G2DataPosGeod &position) override;

    // hemispherelogging.cpp
    G2Verdict QueryMemory() override;
    G2Verdict ListLoggedFiles() override;
    G2Verdict GetCurrentLogFile(QString &name) override;
    G2Verdict StartLogging(const QString &name, int rate, int option) override;
    G2Verdict StopLogging() override;

    // hemispherelinks.cpp
    G2Verdict ForwardCorrections(QByteArrayView corrections) override;

    Reply ParseMessage(const QByteArray &message) override; // hemisphereparser.cpp

private:
    /// Fields 3, 5 and 6 of the modem's status.
    struct ModemStatus {
        int signal = -1;
        int state = -1;
        int error = -1;
    };

    G2Verdict sendConstellations(int systems) override;
    bool hasPortC() const { return Setup().is(receiver::HemisphereWithPortC); }
    G2Verdict sendOwnBaud();

    const char *storage() const { return hasPortC() ? "$JRELAY,PORTC,$JSD" : "$JFLASH"; }
    const char *logPort() const { return hasPortC() ? "M" : "T"; }
    G2Verdict startLogMessages(double rate);
    Reply readStorageReply(const QByteArray &line, const MessageFields &command);

    // hemispherelinks.cpp
    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict closeLink() override;
    G2Verdict readTableByModem(bool withDetails) override;
    G2Verdict connectByModem(const QString &mountpoint, int format, bool sendPosition) override;
    G2Verdict setUpDevice(const G2LinkRequest &request);
    G2Verdict takeRtkCorrections();
    QString correctionPortName() const;
    G2Verdict chooseCorrectionPort();
    G2Verdict SetUhfRadioPower(bool on);
    void switchDevicesOff();
    G2Verdict setUpRadio(const G2LinkRequest &request);
    G2Verdict writeRadio(const G2DataRadioConfig &radio);
    G2Verdict setUpModem();
    G2Verdict connectModem(const CommandText &configuration, bool isNtrip);
    G2Verdict setUpLBand(const G2LinkRequest &request);
    G2Verdict startLBand();
    G2Verdict setUpInternet();

    void readBlock(const QByteArray &message);
    void updateBaseline();
    void pollBasePosition();
    Reply readSentence(const QByteArray &line);
    Reply readReply(const QByteArray &line);
    Reply readRtkReply(const MessageFields &fields, const MessageFields &command);
    Reply readModemReply(const QByteArray &line, const MessageFields &fields, const MessageFields &command);
    Reply readRadioReply(const MessageFields &fields, const MessageFields &command);

    NmeaDecoder m_decoder;
    int m_solution = SOLUTION_NONE; // of the last GGA
    int m_blocksSinceGga = 0;
    G2DataPosGeod m_deviations; // of the last GST
    std::optional<Deadline> m_nextBasePoll; // nullopt if the base's position is not polled
    QString m_portName; // receiver port that the handheld is connected to
    ModemStatus m_modem;
    bool m_isStorageConnected = false;
    bool m_isListingFiles = false;
    QString m_logFileName;
};
