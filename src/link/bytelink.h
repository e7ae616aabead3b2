#pragma once

#include "foundation/failure.h"
#include "link/serialportsettings.h"
#include <QByteArray>
#include <QByteArrayView>
#include <memory>
#include <variant>

class CancellableWait;
class Waker;

/// An open connection that carries bytes. Only the thread that opened it may use it.
class ByteLink {
public:
    virtual ~ByteLink() = default;

    enum Arrival { Bytes, Nothing, Interrupted, Lost };
    /// Waits for bytes for at most `timeoutMs` milliseconds (-1: without a limit), or until `waker` is woken.
    virtual Arrival read(QByteArray &bytes, int timeoutMs, Waker &waker) = 0;
    /// Returns true if all bytes were handed to the device.
    virtual bool write(QByteArrayView bytes, Waker &waker) = 0;
    virtual void setBreak(bool) { }

    /// Returns what is connected, for the trace.
    virtual QString description() const = 0;
};

/// An open connection, or the reason why it could not be opened.
template <class LinkKind> using Opened = std::variant<std::unique_ptr<LinkKind>, Failure>;

/// Opens a device such as /dev/ttyUSB0. With `keepLineSettings`, the lines DTR and RTS are not set, and waiting bytes
/// are not discarded.
Opened<ByteLink> openSerialLink(const QString &device, const SerialPortSettings &settings, bool keepLineSettings);

/// `host` is a name or an IPv4 address.
Opened<ByteLink> openTcpLink(const QString &host, quint16 port, CancellableWait &wait);

/// Opens a recording of NMEA sentences. It is repeated endlessly, at the pace of its ZDA sentences.
Opened<ByteLink> openPlayback(const QString &path);
