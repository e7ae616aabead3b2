#pragma once

#include "link/bytelink.h"
#include "link/framing.h"
#include "link/porttrace.h"
#include "link/waker.h"
#include <QElapsedTimer>
#include <functional>
#include <optional>

/// A message from an instrument, or a report about its connection.
struct PortMessage {
    enum Kind {
        Data, // a complete message
        Silent, // no data for `silentSeconds`; repeated at each interval
        Lost, // the port or the other end has disappeared; reported once, and the surveyor must connect again
        TooLong, // a message that exceeds longestFrame; its content is lost
    };
    Kind kind = Data;
    QByteArray bytes;
    int silentSeconds = 0;
};

/// The connection to one instrument: a serial port, Bluetooth, a TCP socket or a recording. It is opened, used and
/// closed on the instrument's thread. Only Interrupt() may be called from other threads.
class CGPSSerial {
public:
    /// Opens the port in `settings`, which may be Bluetooth or stand for a network address. With `keepLineSettings`,
    /// the lines DTR and RTS are not set, and waiting bytes are not discarded.
    [[nodiscard]] std::optional<Failure> OpenSerial(const SerialPortSettings &settings, bool keepLineSettings = false);
    [[nodiscard]] std::optional<Failure> OpenBluetooth(const SerialPortSettings &settings);
    [[nodiscard]] std::optional<Failure> OpenTcp(quint16 port, const QString &host);
    [[nodiscard]] std::optional<Failure> OpenPlayback(const QString &path);
    /// Closes the port and opens it again with another speed or format. Does nothing on a Bluetooth connection.
    [[nodiscard]] std::optional<Failure> OpenPort(int baud, int dataBits, int stopBits, int parity);
    void Close();
    bool IsOpen() const { return m_link != nullptr; }
    /// Sets a function that is asked whether to give up, whenever the opening of a connection is interrupted. Without
    /// it, each interruption cancels the opening.
    void SetCancelQuestion(std::function<bool()> isCancelled) { m_isCancelled = std::move(isCancelled); }
    /// Sets whether the handheld's Bluetooth radio is switched off when the next Bluetooth connection closes.
    void SetBluetoothOff(bool whenClosed) { m_switchesBluetoothOff = whenClosed; }

    /// Returns true if all bytes were sent. A recording cannot send.
    bool Write(QByteArrayView bytes, const SecretSpans &secrets = {});
    void SetBreak(bool on);

    /// Returns the next message. Waits for it for at most `timeoutMs` milliseconds (-1: without a limit); returns
    /// nullopt if none arrives or the wait is interrupted.
    std::optional<PortMessage> TakeMessage(int timeoutMs);
    /// Ends the current wait of TakeMessage(), or the next one if none is running. Thread-safe.
    void Interrupt() { m_waker.wake(); }
    void ClearInterrupt() { m_waker.clear(); }

    /// `pauseMs` is a pause before each read. It applies only to FRAMING_CHUNK and to TCP sockets.
    void SetFramingMode(int mode, int pauseMs = 0);
    int GetFramingMode() const { return m_framer.mode(); }
    int GetFramingPause() const { return m_pauseMs; }
    void SetTerminators(QByteArrayView terminators) { m_framer.setTerminators(terminators); }
    QByteArray GetTerminators() const { return m_framer.terminators(); }

    void SetInactivityReporting(bool on);
    bool InactivityReporting() const { return m_reportsSilence; }
    void SetInactivityInterval(int seconds) { m_silenceSeconds = seconds; }
    int InactivityInterval() const { return m_silenceSeconds; }

    // A second socket, through which some receivers get their corrections.
    static constexpr quint16 dataSocketPort = 48888;
    /// Tries up to three times to reach the receiver at `address`. Returns whether that succeeded, and leaves the
    /// socket closed.
    bool OpenDataSocket(const QString &address, quint16 port = dataSocketPort);
    bool ConnectDataSocket(const QString &address, quint16 port = dataSocketPort);
    /// Returns false if the socket is not open. An error closes it.
    bool SendDataSocket(QByteArrayView bytes);
    void CloseDataSocket() { m_dataSocket.reset(); }

    PortTrace &Trace() { return m_trace; }

    /// Returns the port numbers that a profile can contain.
    static QList<int> ListPortNumbers();
    /// Returns what a port number stands for on this machine: a device path, or tcp:HOST:PORT. Empty for unknown ports.
    using PortNames = std::function<QString(int port)>;
    void SetPortNames(PortNames names) { m_portNames = std::move(names); }

private:
    [[nodiscard]] std::optional<Failure> take(Opened<ByteLink> opened);
    std::optional<PortMessage> silence();
    int untilSilenceMs() const;
    std::optional<PortMessage> nextFramed();
    PortMessage handOver(PortMessage message);

    std::unique_ptr<ByteLink> m_link;
    std::unique_ptr<ByteLink> m_dataSocket;
    Waker m_waker;
    Framer m_framer;
    PortTrace m_trace;
    PortNames m_portNames;
    SerialPortSettings m_settings;
    bool m_keepsLineSettings = false;
    bool m_isSocket = false;
    bool m_isLost = false;
    bool m_switchesBluetoothOff = false;
    std::function<bool()> m_isCancelled;
    int m_pauseMs = 0;
    bool m_reportsSilence = true;
    int m_silenceSeconds = 4;
    QElapsedTimer m_sinceData;
    qint64 m_lastReportMs = 0; // time of the last report of silence, counted from the last data
};
