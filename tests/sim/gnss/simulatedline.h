#pragma once

#include <QString>

/// The device's end of a virtual serial port, or of a TCP connection that it waits for.
class SimulatedLine {
public:
    enum Kind { Pty, Tcp };
    explicit SimulatedLine(Kind kind);
    ~SimulatedLine();
    SimulatedLine(const SimulatedLine &) = delete;
    SimulatedLine &operator=(const SimulatedLine &) = delete;

    /// What to open: a device path, or tcp:127.0.0.1:port.
    QString name() const { return m_name; }
    int descriptor() const { return m_device >= 0 ? m_device : m_listener; } // to wait on
    QByteArray read(); // never waits
    void write(const QByteArray &bytes); // what nobody reads is lost
    void interrupt(); // a TCP connection; the next one is taken
    /// A socket has every speed, and the speed 0 is any.
    bool hasBaud(int baud) const;

private:
    QString m_name;
    int m_listener = -1;
    int m_device = -1;
    int m_otherEnd = -1; // keeps a virtual port open while nobody uses it
};
