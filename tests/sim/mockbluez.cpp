#include "mockbluez.h"

MockBlueZ::MockBlueZ(int tcpPort)
{
    constexpr int longestStartMs = 60000;
    m_process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    m_process.start("/usr/bin/python3", {SIM_FOLDER "/mockbluez.py", QString::number(tcpPort)});
    m_isRunning = m_process.waitForReadyRead(longestStartMs);
    qputenv("DBUS_SYSTEM_BUS_ADDRESS", m_process.readLine().trimmed());
}

MockBlueZ::~MockBlueZ()
{
    m_process.closeWriteChannel();
    m_process.waitForFinished();
}
