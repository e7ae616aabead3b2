#pragma once

#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/nmea/nmeadecoder.h"

/// The driver for ProMark 500 and 800. "$PASHS" sets and "$PASHQ" queries. Nothing is streamed, so each position is
/// polled.
class G2Thales : public G2Commanded {
public:
    explicit G2Thales(G2Setup setup);

    G2Verdict Identify() override { return Send("$PASHQ,PWR"); }
    G2Verdict Initialise() override;
    G2Verdict SetAntenna() override;

    G2Verdict QueryMemory() override;
    G2Verdict ListLoggedFiles() override;
    G2Verdict GetCurrentLogFile(QString &name) override;
    G2Verdict StartLogging(const QString &name, int rate, int option) override;
    G2Verdict MarkEvent(G2Event event, const QString &pointName, const QString &description) override;
    G2Verdict DeleteLoggedFiles(const QString &name) override;

    G2Verdict RequestSourceTable(bool throughReceiver) override;
    G2Verdict ConnectMountpoint(const QString &mountpoint, int format, bool sendPosition) override;
    G2Verdict StartBase(double latitude, double longitude, double height, int stationId) override;
    G2Verdict QueryBasePosition(G2DataPosGeod &position) override;
    Reply ParseMessage(const QByteArray &message) override;

private:
    G2Verdict SetElevationMask(int degrees) override;
    G2Verdict sendDynamics(bool kinematic) override;
    G2Verdict sendConstellations(int systems) override;
    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict closeLink() override;
    G2Verdict setUpPort();
    G2Verdict setUpRadio(const G2LinkRequest &request);
    G2Verdict setUpModem();
    G2Verdict sendServer();
    G2Verdict sendBaseMessages();

    Reply readSentence(const QByteArray &line);
    Reply readReply(const QByteArray &line, const MessageFields &fields);
    Reply readNetworkReply(const MessageFields &fields);
    Reply readSourceTable(const QByteArray &line);
    Reply answerTo(QByteArrayView question, bool isAccepted = true);
    void readPosition(const MessageFields &fields);
    void readFile(const MessageFields &fields);

    NmeaDecoder m_vectors;
    G2DataPosGeod m_deviations; // from the GST that is polled before each position
    QByteArray m_portLetter; // the receiver port for corrections
    int m_fileCount = 0;
    int m_fileIndex = -1; // -1 while only the count is read
    G2DataPosGeod m_basePosition;
};
