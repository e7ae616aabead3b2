#pragma once

#include "link/markedbytes.h"
#include <QString>
#include <QtEndian>
#include <numeric>
#include <optional>

// Pieces of binary commands.

/// The low byte of each number.
inline QByteArray bytesOf(std::initializer_list<int> numbers)
{
    QByteArray bytes;
    for (const int number : numbers)
        bytes += char(number);
    return bytes;
}

template <class Number> QByteArray bigEndian(Number number)
{
    QByteArray bytes(sizeof number, 0);
    qToBigEndian(number, bytes.data());
    return bytes;
}

template <class Number> QByteArray littleEndian(Number number)
{
    QByteArray bytes(sizeof number, 0);
    qToLittleEndian(number, bytes.data());
    return bytes;
}

inline char exclusiveOrOf(QByteArrayView bytes)
{
    return std::accumulate(bytes.begin(), bytes.end(), char(0), std::bit_xor<char>());
}

/// The header, the data, the exclusive-or of both without so many first bytes, and the trailer.
MarkedBytes packetWithChecksum(
    QByteArrayView header, const MarkedBytes &data, int unchecked, QByteArrayView trailer = {});

/// The four numbers of a host's IPv4 address. A name is looked up, which may take seconds.
std::optional<QByteArray> addressNumbers(const QString &host);
