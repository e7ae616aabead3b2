#pragma once

#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/common/sentences.h"
#include "gnss/drivers/nmea/nmeadecoder.h"
#include <QMap>

/// Base class for both generations of Hemisphere receivers. They take "$J" commands and answer with lines that begin
/// with "$>".
class HemisphereCore : public G2Commanded {
protected:
    /// `own` are the commands of one generation. Those that both share are added.
    HemisphereCore(G2Setup setup, CommandSet own);

    /// Makes the receiver run the firmware application with this name. Returns NotSupported if the receiver does not
    /// have it.
    G2Verdict runApplication(const QByteArray &name);
    /// Parses the replies that both generations give. `command` is the name of the waiting command.
    Reply readCommonReply(const QByteArray &line, QByteArrayView command);

private:
    G2Verdict SetElevationMask(int degrees) override;
    void readApplications(const MessageFields &fields);

    int m_currentApplication = -1;
    QMap<QByteArray, int> m_applications;
};
