#pragma once

#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/common/sentences.h"
#include "gnss/drivers/nmea/nmeadecoder.h"
#include <QMap>

/// What both generations of Hemisphere receivers share: "$J" commands, answered by lines that begin "$>".
class HemisphereCore : public G2Commanded {
public:
    G2Verdict Shutdown(bool powerOff) override;
    G2Verdict SetPositionMode() override;
    G2Verdict SetElevationMask(int degrees);
    G2Verdict QueryLBandStatus() override { return QueryLinkStatus(); }
    G2Verdict StopOutput() override;
    bool SupportsLinkSettings() const override { return true; }

    // These need no command.
    G2Verdict SetAntenna() override { return G2Verdict::Accepted; }
    G2Verdict SetDynamics(bool, bool) override { return G2Verdict::Accepted; }
    G2Verdict LeaveWorkMode() override { return G2Verdict::Accepted; }

protected:
    explicit HemisphereCore(G2Setup setup);

    G2Verdict GetInStep() override;
    /// Makes the receiver run the firmware application of this name; NotSupported when it has none.
    G2Verdict runApplication(const QByteArray &name);
    /// The replies that both generations give, to the command of this name.
    Reply readCommonReply(const QByteArray &line, QByteArrayView command);

    bool m_isOutputOn = false;

private:
    void readApplications(const MessageFields &fields);

    int m_currentApplication = -1;
    QMap<QByteArray, int> m_applications;
};
