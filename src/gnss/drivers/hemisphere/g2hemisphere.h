#pragma once

#include "gnss/drivers/hemisphere/hemispherecore.h"

/// The driver for the Crescent. Its positions are NMEA sentences, corrected by SBAS or L-band. Each of these services
/// has its own firmware application.
class G2Hemisphere : public HemisphereCore {
public:
    explicit G2Hemisphere(G2Setup setup);

    G2Verdict Identify() override;
    G2Verdict Initialise() override;
    G2Verdict QueryReceiverInfo() override;
    G2Verdict QueryLBandStatus() override;
    G2Verdict StartOutput() override;
    Reply ParseMessage(const QByteArray &message) override;

private:
    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict closeLink() override { return Send("$JDIFF,NONE"); }
    G2Verdict useService(const char *name);
    G2Verdict runRadioTask(const G2LinkRequest &request);
    Reply readReply(const QByteArray &line);

    NmeaDecoder m_decoder{NmeaDecoder::NeverEstimates};
};
