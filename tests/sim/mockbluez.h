#pragma once

#include <QProcess>

/// Runs mockbluez.py and makes it this process's system bus. Its devices lead to a TCP port of this machine.
/// The D-Bus library reads the bus address once, so a test program can have only one.
class MockBlueZ {
public:
    explicit MockBlueZ(int tcpPort);
    ~MockBlueZ();

    bool isRunning() const { return m_isRunning; }

private:
    QProcess m_process;
    bool m_isRunning = false;
};
