#pragma once

#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/stx/stxpackets.h"

/// The driver for receivers that accept STX packets directly and can log raw data.
class G2Trimble : public G2Commanded {
public:
    explicit G2Trimble(G2Setup setup)
        : G2Commanded(std::move(setup), {.framing = FRAMING_STX, .terminators = "\x03", .linkInfo = 0x14})
    {
    }

    G2Verdict Identify() override;
    G2Verdict Initialise() override;
    G2Verdict Shutdown(bool powerOff) override;
    G2Verdict SetAntenna() override { return SendPacket(stx::Application, stx::antennaRecord()); }
    G2Verdict QueryReceiverInfo() override;
    G2Verdict StartOutput() override { return askReports({0, 1, 6, 8, 9, 11, 12, 14, 2}); }
    G2Verdict StopOutput() override { return askReports({0}); }
    G2Verdict QueryMemory() override { return SendPacket(stx::AskOptions); }
    G2Verdict ListLoggedFiles() override { return SendPacket(stx::AskFiles, bytesOf({1, 0})); }
    G2Verdict StartLogging(const QString &name, int rate, int option) override;
    G2Verdict StopLogging() override { return SendPacket(stx::EndLog, bytesOf({0})); }
    G2Verdict MarkEvent(G2Event event, const QString &pointName, const QString &description) override;
    G2Verdict DeleteLoggedFiles(const QString &name) override;
    Reply ParseMessage(const QByteArray &message) override;

private:
    G2Verdict SendPacket(int type, const QByteArray &data = {}, int attempts = 3);
    G2Verdict Transmit(const MarkedBytes &packet, const RetryPolicy &retryPolicy) override;
    G2Verdict Resynchronise() override { return SendPacket(stx::AskIdentity, {}, 1); }
    G2Verdict SetElevationMask(int degrees) override;
    G2Verdict sendDynamics(bool kinematic) override;
    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict closeLink() override;
    G2Verdict askReports(std::initializer_list<int> types);
    G2Verdict setUpPort();
    G2Verdict setUpBase(const G2LinkRequest &request);
    Reply readReply(const stx::Packet &packet);

    int ReceiverPortIndex = 0;
    stx::ReportReader m_report{stx::ReportReader::GpsOnly};
    std::vector<G2DataFile> m_listed; // files from the pages received so far
};
