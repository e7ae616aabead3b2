#pragma once

#include "gnss/drivers/g2base.h"
#include "gnss/drivers/nmea/nmeadecoder.h"

/// Receivers that only send NMEA sentences: nothing is sent to them.
class G2NMEA : public G2Base {
public:
    explicit G2NMEA(G2Setup setup);

    G2Verdict Identify() override; // accepted once a sentence that we know has arrived
    G2Verdict Initialise() override;
    G2Verdict SetAntenna() override { return G2Verdict::Accepted; }
    G2Verdict SetDynamics(bool, bool) override { return G2Verdict::Accepted; }
    int GetLinkInfoFields() const override { return 4 | 32; } // age of corrections, reference station
    bool ParseMessage(const QByteArray &message, int &status) override;

private:
    NmeaDecoder m_decoder;
    bool m_hasData = false;
};
