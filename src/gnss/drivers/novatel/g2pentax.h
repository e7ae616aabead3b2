#pragma once

#include "gnss/corrections/sourcetablereader.h"
#include "gnss/drivers/novatel/g2novatel5.h"

/// The driver for an OEM board behind a controller whose packets begin with '#'. No model in the table uses it.
class G2Pentax : public G2Novatel5 {
public:
    explicit G2Pentax(G2Setup setup);

    G2Verdict Initialise() override;
    G2Verdict QueryReceiverInfo() override { return endReceiverInfo(askPackets({1, 2, 3, 4, 5})); }
    Reply ParseMessage(const QByteArray &message) override;

    // Without L-band, these are not supported.
    G2Verdict SetStaticInit(bool) override { return G2Verdict::NotSupported; }
    G2Verdict SeedPosition(const std::optional<G2DataPosGeod> &, G2Seed) override { return G2Verdict::NotSupported; }
    G2Verdict ConfigureLBand() override { return G2Verdict::NotSupported; }
    G2Verdict QueryLBand() override { return G2Verdict::NotSupported; }

    /// Returns nullopt when the data are too long for their length to fit into one byte.
    static std::optional<MarkedBytes> packetOf(int command, const MarkedBytes &data);

private:
    static CommandSet commandSet();
    G2Verdict Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy) override;
    G2Verdict switchLogsOn() override;
    G2Verdict sendPacket(int command, const MarkedBytes &data = {}, QByteArray *reply = nullptr) override;
    G2Verdict tuneControllerRadio(const G2LinkRequest &request) override;
    G2Verdict setUpControllerModem() override;
    G2Verdict startControllerRover(int link, int format) override;
    int cmrPlusBaseCode() const override { return 4; }

    G2Verdict SendPacket(int command, const MarkedBytes &data, int timeoutSeconds, int attempts);
    Reply readPacket(int command, const QByteArray &data);
    Reply readRadio(MessageBytes data);

    SourceTableReader m_sourceTable;
    QByteArray m_packetReply;
};
