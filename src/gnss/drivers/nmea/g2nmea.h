#pragma once

#include "gnss/drivers/g2base.h"
#include "gnss/drivers/nmea/nmeadecoder.h"

/// The driver for receivers that only send NMEA sentences. It sends them no commands.
class G2NMEA : public G2Base {
public:
    explicit G2NMEA(G2Setup setup);

    G2Verdict Identify() override; // accepted once a known sentence has arrived
    G2Verdict Initialise() override { return G2Verdict::Accepted; }
    G2Verdict SetAntenna() override { return G2Verdict::Accepted; }
    G2Verdict SetDynamics(bool, bool) override { return G2Verdict::Accepted; }
    bool SupportsLinkSettings() const override;
    G2Verdict SetupCorrectionLink(const G2LinkRequest &request) override;
    G2Verdict CloseCorrectionLink() override;
    G2Verdict RequestSourceTable(bool throughReceiver) override;
    G2Verdict ConnectMountpoint(const QString &mountpoint, int format, bool sendPosition) override;
    int GetLinkInfoFields() const override { return 4 | 32; } // age of corrections, reference station
    Reply ParseMessage(const QByteArray &message) override;

private:
    bool usesInternet() const { return Profile().CorrectionMode == LinkInternet; }
    void warnOfMissingSeparation();

    NmeaDecoder m_decoder{NmeaDecoder::AwaitsFirstGst};
    bool m_hasData = false;
    bool m_isSeparationReported = false;
};
