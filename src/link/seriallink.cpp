#include "link/bytelink.h"

#include "foundation/text.h"
#include "link/waker.h"
#include "text_link.h"
#include <QDeadlineTimer>
#include <QSerialPort>

namespace {

QSerialPort::Parity parityOf(int parity)
{
    return parity == OddParity ? QSerialPort::OddParity
        : parity == EvenParity ? QSerialPort::EvenParity
                               : QSerialPort::NoParity;
}

class SerialLink : public ByteLink {
public:
    SerialLink(const QString &device, const SerialPortSettings &settings) : m_settings(settings)
    {
        m_port.setPortName(device);
    }

    bool open(bool keepLineSettings)
    {
        m_port.setBaudRate(m_settings.Baud);
        m_port.setDataBits(m_settings.DataBits == 7 ? QSerialPort::Data7 : QSerialPort::Data8);
        m_port.setStopBits(m_settings.StopBits == 2 ? QSerialPort::TwoStop : QSerialPort::OneStop);
        m_port.setParity(parityOf(m_settings.Parity));
        m_port.setFlowControl(QSerialPort::NoFlowControl); // cables to instruments often lack the wires for a handshake
        if (!m_port.open(QIODevice::ReadWrite))
            return false;
        if (!keepLineSettings) {
            // Virtual ports do not have these lines, so errors are ignored.
            m_port.setDataTerminalReady(true);
            m_port.setRequestToSend(true);
            m_port.clear();
        }
        m_port.clearError();
        return true;
    }

    QString problem() const { return m_port.errorString(); }

    Arrival read(QByteArray &bytes, int timeoutMs, Waker &waker) override
    {
        if (!m_port.bytesAvailable()) {
            const auto ended = waker.waitFor(int(m_port.handle()), timeoutMs);
            if (ended != Waker::Ready)
                return ended == Waker::Woken ? Interrupted : Nothing;
            if (!m_port.waitForReadyRead(0) && !m_port.bytesAvailable())
                return Lost;
        }
        bytes = m_port.read(1999);
        return bytes.isEmpty() ? Nothing : Bytes;
    }

    bool write(QByteArrayView bytes, Waker &) override
    {
        if (bytes.isEmpty() || m_port.write(bytes.data(), bytes.size()) != bytes.size())
            return false;
        // Twice the time for ten bits per byte, and two seconds more. A device that blocks the line for longer is not
        // waited for.
        const QDeadlineTimer deadline(2000 + bytes.size() * 20000 / qMax(m_settings.Baud, 300));
        while (m_port.bytesToWrite() > 0) {
            if (!m_port.waitForBytesWritten(int(deadline.remainingTime()))) {
                m_port.clear(QSerialPort::Output);
                return false;
            }
        }
        return true;
    }

    void setBreak(bool on) override { m_port.setBreakEnabled(on); }

    QString description() const override
    {
        const char parity = m_settings.Parity == OddParity ? 'O' : m_settings.Parity == EvenParity ? 'E' : 'N';
        return QString::asprintf(
            "COM%d-%d-%d-%c-%d", m_settings.Port, m_settings.Baud, m_settings.DataBits, parity, m_settings.StopBits);
    }

private:
    QSerialPort m_port;
    SerialPortSettings m_settings;
};

} // namespace

Opened<ByteLink> openSerialLink(const QString &device, const SerialPortSettings &settings, bool keepLineSettings)
{
    auto link = std::make_unique<SerialLink>(device, settings);
    if (!link->open(keepLineSettings))
        return Failure{CLoadStr(text::PortNotOpened).arg(device, link->problem())};
    return link;
}
