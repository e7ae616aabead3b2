#pragma once

#include "gnss/data/modelids.h"
#include "gnss/drivers/leica/leicacore.h"

/// The driver for the GS10, GS14, GS15 and Zenith25. They send positions continuously, and subtract the antenna height
/// themselves.
class G2Leica2 : public LeicaCore {
public:
    explicit G2Leica2(G2Setup setup);

    G2Verdict Initialise() override;
    G2Verdict SetAntenna() override;
    G2Verdict QueryLinkStatus() override;
    G2Verdict QueryConstellations(int &systems) override;
    int GetLinkInfoFields() const override;

    // leica2logging.cpp
    G2Verdict ListLoggedFiles() override;
    G2Verdict GetCurrentLogFile(QString &name) override;
    G2Verdict StartLogging(const QString &name, int rate, int option) override;
    G2Verdict StopLogging() override;
    G2Verdict MarkEvent(G2Event event, const QString &pointName, const QString &description) override;
    bool EventsTakeNames() const override { return m_isRinex; }
    G2Verdict DeleteLoggedFiles(const QString &name) override;

    // leica2links.cpp
    bool AsksSourceTableRoute() const override { return Profile().CorrectionMode != LinkInternet; }
    G2Verdict RequestSourceTable(bool withDetails) override;
    G2Verdict ConnectMountpoint(const QString &mountpoint, int format, bool sendPosition) override;
    G2Verdict StartRover(int correctionFormat) override;
    G2Verdict StartBase(double latitude, double longitude, double height, int stationId) override;
    G2Verdict QueryBasePosition(G2DataPosGeod &position) override;
    G2Verdict ForwardCorrections(QByteArrayView corrections) override;
    G2Verdict ConfigureReceiverPort() override;

private:
    static constexpr int throughDataPort = 1, throughDataSocket = 2; // bits of a model's InternetDataRoutes

    /// What the receiver's messages have reported about its modem.
    struct ModemState {
        bool isInitialised = false;
        bool isOnline = false;
        bool hasCaster = false;
        bool hasCall = false;
    };

    G2Verdict Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy) override;
    bool hasInternalDevices() const { return Setup().is(receiver::Gs14) || Setup().is(receiver::Zenith25); }
    double referencePointHeight() const { return Setup().GetAntennaHeight(HeightToReferencePoint); }
    G2Verdict identifyComponents();
    G2Verdict describeAntenna(G2Antenna antenna);
    G2Verdict endOccupation(const QString &name);

    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict closeLink() override;
    void stopAllRtk();
    const char *deviceClass() const { return IsBase() ? "101" : "102"; }
    bool switchesAntenna(int option) const;
    G2Verdict ConfigureDevicePort();
    G2Verdict attachDevice(const CommandText &command);
    G2Verdict setUpRadio(const G2LinkRequest &request);
    bool usesDataSocket() const;
    G2Verdict setUpInternet();
    G2Verdict prepareDataSocket();
    G2Verdict reachDataSocket(bool staysConnected);

    // leica2modem.cpp
    G2Verdict setUpModem(const G2LinkRequest &request);
    G2Verdict setUpCall(const G2LinkRequest &request, const QByteArray &name);
    G2Verdict goOnline(const QByteArray &name, int internetSeconds);
    G2Verdict setUpServer(const G2LinkRequest &request);
    G2Verdict connectCaster(const QString &mountpoint, int format);
    G2Verdict waitForModemState(const bool &hasChanged, int seconds);
    void ShowReceiverMessage();

    // leica2parser.cpp
    Reply readOwnReply(const QByteArray &line, const MessageFields &fields) override;
    Reply readSentence(const MessageFields &fields) override;
    Reply readLinkReply(const QByteArray &line, const MessageFields &fields);
    Reply readComponents(const QByteArray &line, int count);
    void readMessage(const MessageFields &fields);

    const char *m_port = "3"; // receiver port for corrections
    QByteArray m_radioName;
    QByteArray m_modemName;
    QByteArray m_modemCode;
    ModemState m_modem;
    QString m_lastMessage; // received since the last command
    bool m_isRinex = false;

    // Answers to queries
    std::optional<std::array<double, 4>> m_antennaOffsets; // metres
    int m_reportedSystems = 0;
    bool m_isLogging = false;
    QString m_logFileName;
};
