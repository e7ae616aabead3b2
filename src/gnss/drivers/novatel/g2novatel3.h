#pragma once

#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/common/satellitesentences.h"

/// The driver for receivers with an OEM3 board. The board streams nothing, so it is polled every second. It cannot
/// refuse a command: a prompt follows every one.
class G2Novatel3 : public G2Commanded {
public:
    explicit G2Novatel3(G2Setup setup);

    G2Verdict Identify() override;
    G2Verdict Initialise() override;
    G2Verdict QueryReceiverInfo() override;
    G2Verdict StopOutput() override;
    G2Verdict StartBase(double latitude, double longitude, double height, int stationId) override;
    Reply ParseMessage(const QByteArray &message) override;

private:
    G2Verdict SetElevationMask(int degrees) override;
    G2Verdict sendDynamics(bool kinematic) override;
    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict closeLink() override;
    const char *correctionPortName() const { return Profile().CorrectionPort.Port == 1 ? "com2" : "com1"; }
    bool isOwnPort() const { return QByteArrayView(m_connectedPortName) == QByteArrayView(correctionPortName()); }
    G2Verdict tuneRadio();
    G2Verdict acceptCorrections();

    /// Returns the part of the command that this log answers; nullptr if the line is not a log or is incomplete.
    const char *readLog(const MessageFields &fields);
    const char *readHardware(const MessageFields &fields);
    const char *readSatellites(const MessageFields &fields);
    void readPosition(const MessageFields &fields);
    void readCounts(int rtcm, int cmr);

    const char *m_connectedPortName = nullptr;
    SatelliteSentences m_satellites;
    int m_lastRtcmCount = 0;
};
