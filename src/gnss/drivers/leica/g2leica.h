#pragma once

#include "gnss/drivers/leica/leicacore.h"

/// The driver for the SR500 and 1200 series. It polls them for positions. Their antenna height is set to 0, because the
/// program subtracts it.
class G2Leica : public LeicaCore {
public:
    explicit G2Leica(G2Setup setup);

    G2Verdict Initialise() override;
    G2Verdict SetAntenna() override;
    G2Verdict StartOutput() override;
    G2Verdict LeaveWorkMode() override;
    G2Verdict QueryMemory() override;
    G2Verdict ListLoggedFiles() override;
    G2Verdict StartLogging(const QString &name, int rate, int option) override;
    G2Verdict MarkEvent(G2Event event, const QString &pointName, const QString &description) override;
    G2Verdict DeleteLoggedFiles(const QString &name) override;

    // leicalinks.cpp
    bool AsksSourceTableRoute() const override { return true; }
    G2Verdict RequestSourceTable(bool withDetails) override;
    G2Verdict ConnectMountpoint(const QString &mountpoint, int format, bool sendPosition) override;
    G2Verdict StartRover(int correctionFormat) override;
    G2Verdict QueryBasePosition(G2DataPosGeod &position) override;

private:
    bool isSr500() const;
    G2Verdict closeLink() override;
    Reply readOwnReply(const QByteArray &line, const MessageFields &fields) override;

    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict setUpRadio(const G2LinkRequest &request);
    G2Verdict setUpModem(const G2LinkRequest &request);
    G2Verdict goOnline(const char *device);
    G2Verdict awaitInternet();
    G2Verdict startRtk(const G2LinkRequest &request, const char *port, bool namesStationTwice);
    G2Verdict sendUntilAccepted(const CommandText &command);
    void goOffline();
    const char *anyStation() const { return isSr500() ? "65534" : "65535"; }

    const char *m_port = ""; // receiver port for corrections
    QByteArray m_expectedMessage; // in lower case; a "MSG" reply without this text counts as a refusal
};
