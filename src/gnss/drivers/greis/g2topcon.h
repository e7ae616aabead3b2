#pragma once

#include "gnss/drivers/greis/g2greis.h"

/// A receiver with a radio and a GSM modem in one device behind a serial port.
class G2Topcon : public G2Greis {
public:
    explicit G2Topcon(G2Setup setup)
        : G2Greis(std::move(setup), Topcon, {.resetRtk = {"%%ack%%set,/par/pos/pd/reset,on"}})
    {
    }

    G2Verdict Identify() override;
    G2Verdict SetAntenna() override { return Set("ref/ant/offs,{0,0,0}"); }
    G2Verdict StartOutput() override;
    G2Verdict StartLogging(const QString &name, int rate, int option) override;
    int GetLinkInfoFields() const override { return IsBase() ? 0 : Profile().CorrectionMode == LinkModem ? 127 : 111; }

private:
    enum RfSwitch { ToRadio = 0, ToGsm = 1 };

    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict closeLink() override;
    QByteArray ProfilePort() const override;
    G2Verdict ReadModemSourceTable() override;
    G2Verdict ConnectModemMountpoint(const QString &mountpoint, bool sendPosition) override;
    void PositionMessageReceived() override;

    void enableMessages();
    void usePort(const QByteArray &letter);
    void powerPorts();
    G2Verdict setUpRadio(const G2LinkRequest &request);
    G2Verdict SetRadioRfSwitch(RfSwitch setting);
    G2Verdict waitForSignal();
    G2Verdict joinMobileNetwork();
    G2Verdict switchOff(const char *service, int attempts = 30);
    G2Verdict connectNetworkServer();
    G2Verdict setUpCaster();
    Reply readDevice(const QByteArray &line);

    int LastSolutionType = SOLUTION_NONE;
    bool m_hasReported = false; // a position has arrived since the output was started
    std::optional<int> RfSwitchState;
    bool m_hasSignal = false;
};
