#pragma once

#include "link/bytelink.h"
#include "link/framing.h"
#include "link/porttrace.h"
#include "link/waker.h"
#include <QElapsedTimer>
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

/// One instrument's connection: a serial port, Bluetooth, a TCP socket or a recording. Opened, used and closed by one
/// thread, the instrument's own; only Interrupt may be called from others.
class CGPSSerial {
public:
    /// Opens the port of the settings, which may be Bluetooth.
    /// keepLineSettings leaves handshake lines and waiting bytes alone.
    [[nodiscard]] std::optional<Failure> OpenSerial(const SerialPortSettings &settings, bool keepLineSettings = false);
    [[nodiscard]] std::optional<Failure> OpenBluetooth(const SerialPortSettings &settings);
    [[nodiscard]] std::optional<Failure> OpenTcp(quint16 port, const QString &host);
    [[nodiscard]] std::optional<Failure> OpenPlayback(const QString &path);
    /// Opens the same port again with another speed or format.
    [[nodiscard]] std::optional<Failure> OpenPort(int baud, int dataBits, int stopBits, int parity);
    void Close();
    bool IsOpen() const { return m_link != nullptr; }
    /// Asked whenever the opening of a connection is interrupted. Without it every interruption gives up.
    void SetCancelQuestion(std::function<bool()> isCancelled) { m_isCancelled = std::move(isCancelled); }
    /// Switches the handheld's Bluetooth radio off when the next Bluetooth connection closes.
    void SetBluetoothOff(bool whenClosed) { m_switchesBluetoothOff = whenClosed; }

    /// True when every byte left. Not possible to a recording.
    bool Write(QByteArrayView bytes, const SecretSpans &secrets = {});
    void SetBreak(bool on);

    /// The next message, waiting for it at most so many milliseconds (-1: without end) or until interrupted.
    std::optional<PortMessage> TakeMessage(int timeoutMs);
    /// Ends the wait of TakeMessage, or the next one when none is running. From any thread.
    void Interrupt() { m_waker.wake(); }
    void ClearInterrupt() { m_waker.clear(); }

    /// The pause in milliseconds comes before each read and only counts for FRAMING_CHUNK and sockets.
    void SetFramingMode(int mode, int pauseMs = 0);
    int GetFramingMode() const { return m_framer.mode(); }
    int GetFramingPause() const { return m_pauseMs; }
    void SetTerminators(QByteArrayView terminators) { m_framer.setTerminators(terminators); }
    QByteArray GetTerminators() const { return m_framer.terminators(); }

    void SetInactivityReporting(bool on);
    bool InactivityReporting() const { return m_reportsSilence; }
    void SetInactivityInterval(int seconds) { m_silenceSeconds = seconds; }
    int InactivityInterval() const { return m_silenceSeconds; }

    // A second socket, over which some receivers take their corrections.
    static constexpr quint16 dataSocketPort = 48888;
    /// Tries three times whether the receiver can be reached at that address, and leaves the socket closed.
    bool OpenDataSocket(const QString &address, quint16 port = dataSocketPort);
    bool ConnectDataSocket(const QString &address, quint16 port = dataSocketPort);
    /// A failure closes the socket.
    bool SendDataSocket(QByteArrayView bytes);
    void CloseDataSocket() { m_dataSocket.reset(); }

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
    qint64 m_lastReportMs = 0; // of silence, counted from the last data
};
