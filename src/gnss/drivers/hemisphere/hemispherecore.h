#pragma once

#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/common/sentences.h"
#include "gnss/drivers/nmea/nmeadecoder.h"
#include <QMap>

/// What both generations of Hemisphere receivers share: "$J" commands, answered by lines that begin "$>".
class HemisphereCore : public G2Commanded {
public:
    G2Verdict QueryLBandStatus() override { return QueryLinkStatus(); }

protected:
    /// The generation's own words are added to those that both speak.
    HemisphereCore(G2Setup setup, CommandSet own);

    /// Makes the receiver run the firmware application of this name; NotSupported when it has none.
    G2Verdict runApplication(const QByteArray &name);
    /// The replies that both generations give, to the command of this name.
    Reply readCommonReply(const QByteArray &line, QByteArrayView command);

private:
    G2Verdict SetElevationMask(int degrees) override;
    void readApplications(const MessageFields &fields);

    int m_currentApplication = -1;
    QMap<QByteArray, int> m_applications;
};
