#pragma once

#include "gnss/drivers/chc/chcpackets.h"
#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/common/satellitesentences.h"
#include "gnss/drivers/stx/stxpackets.h"

/// The driver for CHC receivers. The handheld only communicates with their controller, which passes commands on to an
/// STX or an OEM board.
class G2CHC : public G2Commanded {
public:
    explicit G2CHC(G2Setup setup);

    G2Verdict Identify() override;
    G2Verdict Initialise() override;
    G2Verdict SetAntenna() override;
    G2Verdict QueryReceiverInfo() override;
    G2Verdict StartOutput() override;
    G2Verdict StopOutput() override;
    G2Verdict SetOutputRate(int rate) override;
    G2Verdict GetCurrentLogFile(QString &name) override;
    G2Verdict MarkEvent(G2Event event, const QString &pointName, const QString &description) override;

    // chclinks.cpp
    G2Verdict ConnectMountpoint(const QString &mountpoint, int format, bool sendPosition) override;
    G2Verdict StartRover(int correctionFormat) override;
    G2Verdict StartBase(double latitude, double longitude, double height, int stationId) override;
    int GetLinkInfoFields() const override;
    G2Verdict ForwardCorrections(QByteArrayView corrections) override;

    // chcparser.cpp
    Reply ParseMessage(const QByteArray &message) override;

private:
    static constexpr int OutputRequestCount = 100; // frames that the board sends after one request
    static constexpr int boardPort = 1;

    MarkedBytes packetOf(const char *name, const MarkedBytes &data, chc::Address addressee = chc::Controller) const;
    G2Verdict SendControllerCommand(const char *name, const QByteArray &data = {}, const RetryPolicy &retryPolicy = {});
    G2Verdict sendToRadio(chc::RadioCommand command, const MarkedBytes &data = {}, const RetryPolicy &retryPolicy = {});
    G2Verdict sendToBoard(const QByteArray &bytes);
    G2Verdict sendRecords(const QByteArray &records);
    G2Verdict sendTexts(std::initializer_list<CommandText> commands);
    G2Verdict Resynchronise() override { return SendControllerCommand("ST", bytesOf({0})); }
    G2Verdict SetElevationMask(int degrees) override;
    G2Verdict StartBoardOutput(int rate);
    void renewOutput();

    // chclinks.cpp
    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict closeLink() override;
    G2Verdict setUpDevice(const G2LinkRequest &request);
    G2Verdict routeCorrections(bool byRadio);
    G2Verdict setUpGsm();
    G2Verdict connectCaster(const QString &mountpoint);
    G2Verdict readRadio();
    G2Verdict writeRadio(const G2DataRadioConfig &radio);
    G2Verdict StopCorrectionOutput(int port);
    G2Verdict sendOemCorrections(int stationId);

    // chcparser.cpp
    Reply readAnswer(const chc::Packet &packet);
    bool readSystemPart(QByteArrayView part);
    Reply readRadioAnswer(QByteArrayView reply);
    void readStream(QByteArrayView piece);
    void countStream(QByteArrayView piece);
    void readFrame(const QByteArray &frame);
    void readOemLog(const QByteArray &frame);
    void readSentence(const QByteArray &line);

    chc::Board BoardType = chc::UnknownBoard;
    chc::RadioKind RadioFamily = chc::UnknownRadio;
    QByteArray SystemInfo;
    chc::PassThrough m_stream;
    bool m_isStreamCounted = false; // the data arrive in RH packets, not in RG packets
    int PassThroughCountdown = 0;
    stx::ReportReader m_report{stx::ReportReader::AllSystems};
    SatelliteSentences m_satellites;
    QDateTime EventStartTime;
    QString m_mountpoint; // that the GSM module is connected to
};
