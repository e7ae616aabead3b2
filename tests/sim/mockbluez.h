#pragma once

#include <QProcess>

/// Runs mockbluez.py as the system bus of this process. Its devices lead to a TCP port of this machine. The D-Bus
/// library reads the bus address only once, so a test program can have only one of these.
class MockBlueZ {
public:
    explicit MockBlueZ(int tcpPort);
    ~MockBlueZ();

    bool isRunning() const { return m_isRunning; }

private:
    QProcess m_process;
    bool m_isRunning = false;
};
