#include "gnss/drivers/common/packetbytes.h"

#include <QHostInfo>

MarkedBytes packetWithChecksum(QByteArrayView header, const MarkedBytes &data, int unchecked, QByteArrayView trailer)
{
    MarkedBytes packet(header);
    for (const SecretSpan &secret : data.secrets)
        packet.secrets.push_back({header.size() + secret.start, secret.length});
    packet.plain(data.bytes);
    packet.bytes += exclusiveOrOf(QByteArrayView(packet.bytes).sliced(unchecked));
    return packet.plain(trailer);
}

std::optional<QByteArray> addressNumbers(const QString &host)
{
    const QHostAddress numbers(host.trimmed());
    for (const QHostAddress &address : numbers.isNull() ? QHostInfo::fromName(host).addresses() : QList{numbers})
        if (address.protocol() == QAbstractSocket::IPv4Protocol)
            return bigEndian(address.toIPv4Address());
    return std::nullopt;
}
