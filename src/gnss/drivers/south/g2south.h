#pragma once

#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/common/sentences.h"
#include "gnss/drivers/nmea/nmeadecoder.h"

/// The driver for South receivers that take "#sic" commands. The output of sentences is switched on once and never
/// stopped.
class G2South : public G2Commanded {
public:
    explicit G2South(G2Setup setup);

    G2Verdict Identify() override;
    G2Verdict Initialise() override;
    G2Verdict SetPositionMode() override { return G2Verdict::Accepted; } // it takes no elevation mask
    G2Verdict QueryReceiverInfo() override;
    G2Verdict ConnectMountpoint(const QString &mountpoint, int format, bool sendPosition) override;
    G2Verdict StartRover(int correctionFormat) override;
    G2Verdict StartBase(double latitude, double longitude, double height, int stationId) override;
    Reply ParseMessage(const QByteArray &message) override;

private:
    enum class Mode { Other, Rover, Base, Static };
    enum class NetworkStep { None, Mountpoint, LinkSetUp };

    G2Verdict SendCommandLine(const CommandText &command); // up to three attempts
    G2Verdict WaitModeSpacing();
    G2Verdict enterMode(Mode mode);
    G2Verdict chooseDataLink(const char *link);
    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict closeLink() override;
    G2Verdict readTableByModem(bool withDetails) override;
    G2Verdict connectByModem(const QString &mountpoint, int format, bool sendPosition) override;
    G2Verdict setUpDevice(const G2LinkRequest &request);
    G2Verdict readRadio();
    G2Verdict setUpModem();
    G2Verdict setUpInternet();
    G2Verdict closeNetwork();
    G2Verdict sendModemParameters(NetworkStep step, const QString &mountpoint);

    // southreplies.cpp
    Reply readReply(const QByteArray &line);
    Reply readValue(const QByteArray &line);
    Reply readFrequencies(QByteArray line);
    Reply readNetworkReply(const QByteArray &line);
    Reply readParameterReply(const QByteArray &line);
    void readSentence(QByteArray line);

    NmeaDecoder m_decoder{NmeaDecoder::AwaitsFirstGst};
    qint64 m_lastModeChangeMs;
    Mode m_sysMode = Mode::Other;
    NetworkStep m_networkStep = NetworkStep::None;
};
