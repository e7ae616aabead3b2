#pragma once

#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/nmea/nmeadecoder.h"

/// ProMark 500 and 800: "$PASHS" sets, "$PASHQ" asks. Nothing is streamed; each position is polled.
class G2Thales : public G2Commanded {
public:
    explicit G2Thales(G2Setup setup) : G2Commanded(std::move(setup), ",*$") { }

    G2Verdict Identify() override;
    G2Verdict Initialise() override;
    G2Verdict Shutdown(bool powerOff) override;
    G2Verdict SetAntenna() override;
    G2Verdict SetPositionMode() override { return ApplyElevationMask(); }
    G2Verdict QueryReceiverInfo() override { return SendAll({"$PASHQ,PWR", "$PASHQ,RID"}); }
    G2Verdict QueryLinkStatus() override { return m_isPolling ? Send("$PASHQ,CPD,POS") : G2Verdict::Accepted; }
    G2Verdict RequestSatellites() override { return Send("$PASHQ,SAT"); }
    G2Verdict StartOutput() override;
    G2Verdict StopOutput() override;
    G2Verdict SetDynamics(bool kinematic, bool apply) override;
    G2Verdict SetConstellations(int systems) override;
    G2Verdict ResetReceiver() override { return Send("$PASHS,RST"); }
    G2Verdict LeaveWorkMode() override { return G2Verdict::Accepted; }

    G2Verdict QueryMemory() override;
    G2Verdict ListLoggedFiles() override;
    G2Verdict GetCurrentLogFile(QString &name) override;
    G2Verdict StartLogging(const QString &name, int rate, int option) override;
    G2Verdict StopLogging() override { return Send("$PASHS,REC,N"); }
    G2Verdict MarkEvent(G2Event event, const QString &pointName, const QString &description) override;
    bool EventsTakeNames() const override { return true; }
    G2Verdict DeleteLoggedFiles(const QString &name) override;

    G2Verdict ResetRtkEngine() override { return Send("$PASHS,CPD,RST"); }
    bool SupportsRtkReset() const override { return true; }
    G2Verdict RequestSourceTable(bool throughReceiver) override;
    G2Verdict ConnectMountpoint(const QString &mountpoint, int format, bool sendPosition) override;
    bool SupportsLinkSettings() const override { return true; }
    G2Verdict SetupCorrectionLink(const G2LinkRequest &request) override;
    G2Verdict CloseCorrectionLink() override;
    G2Verdict StartRover(int correctionFormat) override;
    G2Verdict StartBase(double latitude, double longitude, double height, int stationId) override;
    G2Verdict QueryBasePosition(G2DataPosGeod &position) override;
    int GetLinkInfoFields() const override { return IsBase() ? 0 : 4 | 32 | 64; } // age, station, its position
    Reply ParseMessage(const QByteArray &message) override;

protected:
    G2Verdict GetInStep() override { return Send("$PASHQ,RID"); }

private:
    G2Verdict ApplyElevationMask();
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
    G2DataPosGeod m_deviations; // the sigmas of the GST that is polled before each position
    QByteArray m_portLetter; // of the corrections
    int m_fileCount = 0;
    int m_fileIndex = -1; // -1 while only the count is read
    G2DataPosGeod m_basePosition;
    bool m_isPolling = false;
};
