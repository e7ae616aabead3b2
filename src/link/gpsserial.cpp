#include "link/gpsserial.h"

#include "foundation/text.h"
#include "link/bluetooth/bluetoothlink.h"
#include "link/waker.h"
#include "text_link.h"
#include <QThread>
#include <algorithm>

namespace {

constexpr int dataSocketAttempts = 3;

/// Returns host and port of a name such as tcp:HOST:PORT; nullopt for other names.
std::optional<std::pair<QString, quint16>> networkName(const QString &name)
{
    const QStringList parts = name.split(u':');
    if (parts.size() != 3 || parts[0] != u"tcp")
        return std::nullopt;
    return std::pair(parts[1], parts[2].toUShort());
}

} // namespace

std::optional<Failure> CGPSSerial::take(Opened<ByteLink> opened)
{
    if (const auto *failure = std::get_if<Failure>(&opened))
        return *failure;
    m_link = std::get<std::unique_ptr<ByteLink>>(std::move(opened));
    m_isLost = false;
    m_framer.dropAll();
    m_sinceData.start();
    m_lastReportMs = 0;
    m_trace.connected(m_link->description());
    return std::nullopt;
}

std::optional<Failure> CGPSSerial::OpenSerial(const SerialPortSettings &settings, bool keepLineSettings)
{
    if (settings.Port == SerialPortSettings::bluetoothPort)
        return OpenBluetooth(settings);
    Close();
    const QString name = m_portNames ? m_portNames(settings.Port) : QString();
    if (name.isEmpty())
        return Failure{CLoadStr(text::PortUnknown).arg(settings.Port)};
    m_settings = settings;
    m_keepsLineSettings = keepLineSettings;
    if (const auto network = networkName(name))
        return OpenTcp(network->second, network->first);
    return take(openSerialLink(name, settings, keepLineSettings));
}

std::optional<Failure> CGPSSerial::OpenBluetooth(const SerialPortSettings &settings)
{
    Close();
    m_settings = settings;
    CancellableWait wait(m_waker, m_isCancelled);
    return take(openBluetoothLink(settings, m_switchesBluetoothOff, wait));
}

std::optional<Failure> CGPSSerial::OpenTcp(quint16 port, const QString &host)
{
    Close();
    m_isSocket = true;
    CancellableWait wait(m_waker, m_isCancelled);
    return take(openTcpLink(host, port, wait));
}

std::optional<Failure> CGPSSerial::OpenPlayback(const QString &path)
{
    Close();
    SetFramingMode(FRAMING_TEXT_LINE);
    return take(openPlayback(path));
}

std::optional<Failure> CGPSSerial::OpenPort(int baud, int dataBits, int stopBits, int parity)
{
    if (m_settings.Port == SerialPortSettings::bluetoothPort && m_link)
        return std::nullopt; // Bluetooth has no speed to change
    SerialPortSettings settings = m_settings;
    settings.Baud = baud;
    settings.DataBits = dataBits;
    settings.StopBits = stopBits;
    settings.Parity = parity;
    return OpenSerial(settings, m_keepsLineSettings);
}

void CGPSSerial::Close()
{
    m_trace.disconnected();
    m_link.reset();
    m_isSocket = false;
    m_framer.dropAll();
}

bool CGPSSerial::Write(QByteArrayView bytes, const SecretSpans &secrets)
{
    if (!m_link || m_isLost)
        return false;
    const bool sent = m_link->write(bytes, m_waker);
    m_trace.write(PortTrace::Sent, bytes, secrets);
    return sent;
}

void CGPSSerial::SetBreak(bool on)
{
    if (m_link)
        m_link->setBreak(on);
}

void CGPSSerial::SetFramingMode(int mode, int pauseMs)
{
    m_framer.setMode(mode);
    m_pauseMs = pauseMs;
}

void CGPSSerial::SetInactivityReporting(bool on)
{
    m_reportsSilence = on;
    m_sinceData.start();
    m_lastReportMs = 0;
}

std::optional<PortMessage> CGPSSerial::TakeMessage(int timeoutMs)
{
    QElapsedTimer waited;
    waited.start();
    for (;;) {
        if (auto message = nextFramed())
            return handOver(std::move(*message));
        if (auto report = silence())
            return handOver(std::move(*report));
        const int left = timeoutMs < 0 ? -1 : int(std::max<qint64>(0, timeoutMs - waited.elapsed()));
        if (!m_link || m_isLost) // nothing can arrive any more, so only the time passes
            return m_waker.waitFor(-1, left), std::nullopt;
        if (m_pauseMs > 0 && (m_isSocket || m_framer.mode() == FRAMING_CHUNK))
            QThread::msleep(ulong(m_pauseMs));
        const int untilSilence = untilSilenceMs();
        const int wait = left < 0 ? untilSilence : untilSilence < 0 ? left : std::min(left, untilSilence);
        QByteArray bytes;
        switch (m_link->read(bytes, wait, m_waker)) {
        case ByteLink::Bytes:
            m_framer.add(bytes);
            break;
        case ByteLink::Interrupted:
            return std::nullopt;
        case ByteLink::Lost:
            m_isLost = true;
            return handOver(PortMessage{.kind = PortMessage::Lost, .bytes = {}});
        case ByteLink::Nothing:
            if (timeoutMs >= 0 && waited.elapsed() >= timeoutMs)
                return std::nullopt;
        }
    }
}

std::optional<PortMessage> CGPSSerial::nextFramed()
{
    std::optional<Framer::Message> message = m_framer.next();
    if (!message)
        return std::nullopt;
    m_sinceData.start();
    m_lastReportMs = 0;
    return PortMessage{message->tooLong ? PortMessage::TooLong : PortMessage::Data, std::move(message->bytes)};
}

int CGPSSerial::untilSilenceMs() const
{
    if (!m_link || !m_reportsSilence || m_isLost)
        return -1;
    return int(std::max<qint64>(0, m_lastReportMs + m_silenceSeconds * 1000LL - m_sinceData.elapsed()));
}

std::optional<PortMessage> CGPSSerial::silence()
{
    if (untilSilenceMs() != 0)
        return std::nullopt;
    m_lastReportMs = m_sinceData.elapsed();
    m_framer.dropUnfinished();
    return PortMessage{PortMessage::Silent, {}, int(m_lastReportMs / 1000)};
}

PortMessage CGPSSerial::handOver(PortMessage message)
{
    switch (message.kind) {
    case PortMessage::Data:
        m_trace.write(PortTrace::Received, message.bytes);
        break;
    case PortMessage::Silent:
        m_trace.write(PortTrace::Received, "COM_INACTIVE " + QByteArray::number(message.silentSeconds));
        break;
    case PortMessage::Lost:
        m_trace.write(PortTrace::Received, "COM_DEAD");
        break;
    case PortMessage::TooLong:
        m_trace.write(PortTrace::Received, "COM_OVERRUN_MESSAGE");
        break;
    }
    return message;
}

bool CGPSSerial::OpenDataSocket(const QString &address, quint16 port)
{
    bool isReachable = false;
    for (int attempt = 0; attempt < dataSocketAttempts && !isReachable; ++attempt)
        isReachable = ConnectDataSocket(address, port);
    CloseDataSocket();
    return isReachable;
}

bool CGPSSerial::ConnectDataSocket(const QString &address, quint16 port)
{
    CloseDataSocket();
    CancellableWait wait(m_waker, m_isCancelled);
    Opened<ByteLink> opened = openTcpLink(address, port, wait);
    if (auto *link = std::get_if<std::unique_ptr<ByteLink>>(&opened))
        m_dataSocket = std::move(*link);
    return m_dataSocket != nullptr;
}

bool CGPSSerial::SendDataSocket(QByteArrayView bytes)
{
    if (m_dataSocket && !m_dataSocket->write(bytes, m_waker))
        CloseDataSocket();
    return m_dataSocket != nullptr;
}

QList<int> CGPSSerial::ListPortNumbers() { return {1, 2, 3, 4, 5, 6, 7, 8, 9, 10}; }
