#pragma once

#include "gnss/drivers/greis/g2greis.h"

/// A receiver whose parameter tree includes a UHF and a GSM modem.
class G2Javad : public G2Greis {
public:
    explicit G2Javad(G2Setup setup);

    G2Verdict SetAntenna() override;
    G2Verdict ListLoggedFiles() override;
    int GetLinkInfoFields() const override;

private:
    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict closeLink() override;
    QByteArray ProfilePort() const override;
    G2Verdict ReadModemSourceTable() override;
    G2Verdict ConnectModemMountpoint(const QString &mountpoint, bool sendPosition) override;

    G2Verdict SetModemUhf(bool on);
    G2Verdict switchModemOff();
    G2Verdict setUpRadio(const G2LinkRequest &request);
    G2Verdict readUhf();
    G2Verdict writeUhf(const G2DataRadioConfig &radio);
    G2Verdict joinMobileNetwork();
    G2Verdict setUpTcpClient();
    G2Verdict stopTcpClient();
};
