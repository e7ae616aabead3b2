#pragma once

#include "link/markedbytes.h"
#include <QString>
#include <QtEndian>
#include <numeric>
#include <optional>

// Functions for building binary commands.

/// Returns the low byte of each number.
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

/// Returns header, data, checksum and trailer. The checksum is the exclusive-or of header and data, without the first
/// `unchecked` bytes.
MarkedBytes packetWithChecksum(
    QByteArrayView header, const MarkedBytes &data, int unchecked, QByteArrayView trailer = {});

/// Returns the four bytes of a host's IPv4 address; nullopt if it has none. Resolving a name may take seconds.
std::optional<QByteArray> addressNumbers(const QString &host);
