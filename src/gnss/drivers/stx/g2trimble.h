#pragma once

#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/stx/stxpackets.h"

/// Receivers that take STX packets directly, and log.
class G2Trimble : public G2Commanded {
public:
    explicit G2Trimble(G2Setup setup) : G2Commanded(std::move(setup), {}) { }

    G2Verdict Identify() override;
    G2Verdict Initialise() override;
    G2Verdict Shutdown(bool powerOff) override;
    G2Verdict SetAntenna() override { return SendPacket(stx::Application, stx::antennaRecord()); }
    G2Verdict SetPositionMode() override { return SetElevationMask(Profile().activeTolerance().SVMask); }
    G2Verdict QueryReceiverInfo() override;
    G2Verdict QueryLinkStatus() override { return G2Verdict::Accepted; }
    G2Verdict RequestSatellites() override { return G2Verdict::Accepted; } // they come with every report
    G2Verdict StartOutput() override { return askReports({0, 1, 6, 8, 9, 11, 12, 14, 2}); }
    G2Verdict StopOutput() override { return askReports({0}); }
    G2Verdict SetDynamics(bool kinematic, bool apply) override;
    G2Verdict QueryMemory() override { return SendPacket(stx::AskOptions); }
    G2Verdict ListLoggedFiles() override { return SendPacket(stx::AskFiles, bytesOf({1, 0})); }
    G2Verdict GetCurrentLogFile(QString &name) override;
    G2Verdict StartLogging(const QString &name, int rate, int option) override;
    G2Verdict StopLogging() override { return SendPacket(stx::EndLog, bytesOf({0})); }
    G2Verdict MarkEvent(G2Event event, const QString &pointName, const QString &description) override;
    G2Verdict DeleteLoggedFiles(const QString &name) override;
    bool SupportsLinkSettings() const override { return true; }
    G2Verdict SetupCorrectionLink(const G2LinkRequest &request) override;
    G2Verdict CloseCorrectionLink() override;
    G2Verdict StartRover(int) override { return G2Verdict::Accepted; } // with the link
    int GetLinkInfoFields() const override { return IsBase() ? 0 : 0x14; }
    Reply ParseMessage(const QByteArray &message) override;

private:
    G2Verdict SendPacket(int type, const QByteArray &data = {}, int attempts = 3);
    G2Verdict Transmit(const MarkedBytes &packet, const Patience &patience) override;
    G2Verdict GetInStep() override { return SendPacket(stx::AskIdentity, {}, 1); }
    G2Verdict SetElevationMask(int mask);
    G2Verdict askReports(std::initializer_list<int> types);
    G2Verdict setUpPort();
    G2Verdict setUpBase(const G2LinkRequest &request);
    Reply readReply(const stx::Packet &packet);

    int ReceiverPortIndex = 0;
    stx::ReportReader m_report{stx::ReportReader::GpsOnly};
    std::vector<G2DataFile> m_listed; // of the pages so far
};
