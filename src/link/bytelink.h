#pragma once

#include "foundation/failure.h"
#include "link/serialportsettings.h"
#include <QByteArray>
#include <QByteArrayView>
#include <memory>
#include <variant>

class CancellableWait;
class Waker;

/// An open connection that carries bytes. It belongs to the thread that opened it.
class ByteLink {
public:
    virtual ~ByteLink() = default;

    enum Arrival { Bytes, Nothing, Interrupted, Lost };
    /// Waits for bytes, at most the given milliseconds, or until woken.
    virtual Arrival read(QByteArray &bytes, int timeoutMs, Waker &waker) = 0;
    /// True when every byte was handed to the device.
    virtual bool write(QByteArrayView bytes, Waker &waker) = 0;
    virtual void setBreak(bool) { }

    /// For the trace: what is connected.
    virtual QString description() const = 0;
};

/// Opened, or why not.
template <class LinkKind> using Opened = std::variant<std::unique_ptr<LinkKind>, Failure>;

/// The device is a path such as /dev/ttyUSB0. With its line settings kept, only speed and format are changed:
/// no handshake is set and nothing is thrown away.
Opened<ByteLink> openSerialLink(const QString &device, const SerialPortSettings &settings, bool keepLineSettings);

/// The host is a name or an address.
Opened<ByteLink> openTcpLink(const QString &host, quint16 port, CancellableWait &wait);

/// A recording of NMEA sentences, played again and again at the pace of its ZDA sentences.
Opened<ByteLink> openPlayback(const QString &path);
