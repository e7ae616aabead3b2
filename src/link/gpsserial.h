#pragma once

#include "link/bytelink.h"
#include "link/framing.h"
#include "link/porttrace.h"
#include "link/waker.h"
#include <QElapsedTimer>
#include <deque>
#include <functional>
#include <optional>

/// What comes from an instrument: its messages, and what the connection itself has to report.
struct PortMessage {
    enum Kind {
        Data, // a whole message
        Silent, // nothing for so many seconds; repeated at every interval
        Lost, // the port or the other end is gone; reported once, the surveyor connects again
        TooLong, // a message longer than any that exists
    };
    Kind kind = Data;
    QByteArray bytes;
    int silentSeconds = 0;
};

/// One instrument's connection: a serial port, a TCP socket or a recording. Opened, used and closed by one thread,
/// the instrument's own; only Interrupt may be called from others.
class CGPSSerial {
public:
    /// Opens the port of the settings. keepLineSettings leaves handshake lines and waiting bytes alone.
    [[nodiscard]] std::optional<Failure> OpenSerial(const SerialPortSettings &settings, bool keepLineSettings = false);
    [[nodiscard]] std::optional<Failure> OpenTcp(quint16 port, const QString &host);
    [[nodiscard]] std::optional<Failure> OpenPlayback(const QString &path);
    /// Opens the same port again with another speed or format.
    [[nodiscard]] std::optional<Failure> OpenPort(int baud, int dataBits, int stopBits, int parity);
    void Close();
    bool IsOpen() const { return m_link != nullptr; }

    /// True when every byte left. Not possible to a recording.
    bool Write(QByteArrayView bytes);
    void SetBreak(bool on);

    /// The next message, waiting for it at most so many milliseconds (-1: without end) or until interrupted.
    std::optional<PortMessage> TakeMessage(int timeoutMs);
    /// Ends the wait of TakeMessage, or the next one when none is running. From any thread.
    void Interrupt() { m_waker.wake(); }
    void ClearInterrupt() { m_waker.clear(); }

    /// The pause in milliseconds comes before each read and only counts for FRAMING_CHUNK and sockets.
    void SetFramingMode(int mode, int pauseMs = 0);
    void SetTerminators(QByteArrayView terminators) { m_framer.setTerminators(terminators); }
    QByteArray GetTerminators() const { return m_framer.terminators(); }

    void SetInactivityReporting(bool on);
    bool InactivityReporting() const { return m_reportsSilence; }
    void SetInactivityInterval(int seconds) { m_silenceSeconds = seconds; }
    int InactivityInterval() const { return m_silenceSeconds; }
    void SetPostWritePause(int milliseconds) { m_postWritePauseMs = milliseconds; }

    PortTrace &Trace() { return m_trace; }

    /// The ports that a profile can name.
    static QList<int> ListPortNumbers();
    /// What port number n is on this machine: a device path, or tcp:HOST:PORT.
    using PortNames = std::function<QString(int port)>;
    void SetPortNames(PortNames names) { m_portNames = std::move(names); }

private:
    [[nodiscard]] std::optional<Failure> take(Opened<ByteLink> opened);
    std::optional<PortMessage> silence();
    int untilSilenceMs() const;
    void accept(QByteArrayView bytes);
    PortMessage handOver(PortMessage message);

    std::unique_ptr<ByteLink> m_link;
    Waker m_waker;
    Framer m_framer;
    PortTrace m_trace;
    PortNames m_portNames;
    SerialPortSettings m_settings;
    bool m_keepsLineSettings = false;
    bool m_isSocket = false;
    bool m_isLost = false;
    std::deque<PortMessage> m_messages;
    int m_pauseMs = 0;
    int m_postWritePauseMs = 0;
    bool m_reportsSilence = true;
    int m_silenceSeconds = 4;
    QElapsedTimer m_sinceData;
    qint64 m_lastReportMs = 0; // of silence, counted from the last data
};
