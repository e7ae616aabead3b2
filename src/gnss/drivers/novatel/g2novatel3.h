#pragma once

#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/common/satellitesentences.h"

/// Receivers with an OEM3 board. It streams nothing but is asked every second, and refuses nothing: a prompt follows
/// every command.
class G2Novatel3 : public G2Commanded {
public:
    explicit G2Novatel3(G2Setup setup) : G2Commanded(std::move(setup), " ,") { }

    G2Verdict Identify() override;
    G2Verdict Initialise() override;
    G2Verdict Shutdown(bool powerOff) override;
    G2Verdict SetAntenna() override { return G2Verdict::Accepted; }
    G2Verdict SetPositionMode() override;
    G2Verdict QueryReceiverInfo() override;
    G2Verdict QueryLinkStatus() override;
    G2Verdict RequestSatellites() override { return SendAll({"log gpgsa,once", "log gpgsv,once"}); }
    G2Verdict StartOutput() override;
    G2Verdict StopOutput() override;
    G2Verdict SetDynamics(bool kinematic, bool apply) override;
    G2Verdict ResetReceiver() override { return Send("reset"); }
    G2Verdict LeaveWorkMode() override { return Send("unfix"); }
    bool SupportsLinkSettings() const override { return true; }
    G2Verdict SetupCorrectionLink(const G2LinkRequest &request) override;
    G2Verdict CloseCorrectionLink() override;
    G2Verdict StartRover(int) override { return Send("unfix"); }
    G2Verdict StartBase(double latitude, double longitude, double height, int stationId) override;
    int GetLinkInfoFields() const override { return IsBase() ? 0 : 0x67; }
    Reply ParseMessage(const QByteArray &message) override;

private:
    G2Verdict GetInStep() override { return Send("log vera,once"); }
    const char *correctionPortName() const { return Profile().CorrectionPort.Port == 1 ? "com2" : "com1"; }
    bool isOwnPort() const { return QByteArrayView(m_connectedPortName) == QByteArrayView(correctionPortName()); }
    G2Verdict tuneRadio();
    G2Verdict acceptCorrections();

    /// Returns the word of the command that this log answers; null for a line that is no log or not a whole one.
    const char *readLog(const MessageFields &fields);
    const char *readHardware(const MessageFields &fields);
    const char *readSatellites(const MessageFields &fields);
    void readPosition(const MessageFields &fields);
    void readCounts(int rtcm, int cmr);

    const char *m_connectedPortName = nullptr;
    SatelliteSentences m_satellites;
    int m_lastRtcmCount = 0;
    bool m_isOutputOn = false;
};
