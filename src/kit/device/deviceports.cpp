#include "kit/device/deviceports.h"

#include <QDir>
#include <QUrl>

static const char *const defaultDevices[DevicePorts::count] = {"/dev/ttyS0", "/dev/ttyS1", "/dev/ttyS2", "/dev/ttyS3",
    "/dev/ttyUSB0", "/dev/ttyUSB1", "/dev/ttyACM0", "/dev/ttyACM1", "/dev/rfcomm0", "/dev/rfcomm1"};

static bool isPort(int number) { return number >= 1 && number <= DevicePorts::count; }

DevicePorts::Place DevicePorts::parse(const QString &address)
{
    static const QString network = QStringLiteral("tcp:");
    if (address.startsWith(network)) {
        const qsizetype colon = address.lastIndexOf(':');
        const QString host = address.mid(network.size(), colon - network.size());
        const quint16 port = address.mid(colon + 1).toUShort();
        return host.isEmpty() || port == 0 ? Place() : Place(NetworkAddress{host, port});
    }
    const bool isDevice = address.startsWith("/dev/") && address.size() > 5 && QDir::cleanPath(address) == address;
    return isDevice ? Place(address) : Place();
}

QString DevicePorts::address(int number) const
{
    if (!isPort(number))
        return {};
    const QString &address = m_addresses[number - 1];
    return address.isEmpty() ? QString::fromLatin1(defaultDevices[number - 1]) : address;
}

bool DevicePorts::setAddress(int number, const QString &address)
{
    if (!isPort(number) || (!address.isEmpty() && std::holds_alternative<std::monostate>(parse(address))))
        return false;
    m_addresses[number - 1] = address.isEmpty() ? QString::fromLatin1(defaultDevices[number - 1]) : address;
    return true;
}

DevicePorts::Lookup DevicePorts::lookup(const Lookup &others) const
{
    return [*this, others](int number) {
        const bool isSet = isPort(number) && !m_addresses[number - 1].isEmpty();
        return isSet || !others ? address(number) : others(number);
    };
}

/// Returns entries such as 1=/dev/ttyUSB0, separated by "|".
QString DevicePorts::text() const
{
    QStringList entries;
    for (int number = 1; number <= count; ++number)
        if (const QString &address = m_addresses[number - 1]; !address.isEmpty())
            entries += QString::number(number) + '=' + QString::fromLatin1(address.toUtf8().toPercentEncoding("/:"));
    return entries.join('|');
}

DevicePorts DevicePorts::fromText(const QString &text)
{
    DevicePorts ports;
    for (const QString &entry : text.split('|', Qt::SkipEmptyParts))
        ports.setAddress(entry.section('=', 0, 0).toInt(), QUrl::fromPercentEncoding(entry.section('=', 1).toLatin1()));
    return ports;
}

DevicePorts::Place DevicePorts::place(int number) const { return parse(address(number)); }
