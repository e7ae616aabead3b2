#pragma once

#include <QString>

/// The device's end of a virtual serial port, or of a TCP connection that another program opens.
class SimulatedLine {
public:
    enum Kind { Pty, Tcp };
    explicit SimulatedLine(Kind kind);
    ~SimulatedLine();
    SimulatedLine(const SimulatedLine &) = delete;
    SimulatedLine &operator=(const SimulatedLine &) = delete;

    /// Returns what to open: a device path, or tcp:127.0.0.1:port.
    QString name() const { return m_name; }
    int descriptor() const { return m_device >= 0 ? m_device : m_listener; } // for poll()
    QByteArray read(); // does not block
    void write(const QByteArray &bytes); // bytes that nobody reads are lost
    void interrupt(); // drops a TCP connection; the next one is accepted
    /// Returns whether the other program uses this speed. A socket has every speed, and 0 stands for any.
    bool hasBaud(int baud) const;

private:
    QString m_name;
    int m_listener = -1;
    int m_device = -1;
    int m_otherEnd = -1; // keeps a virtual port open while no program uses it
};
