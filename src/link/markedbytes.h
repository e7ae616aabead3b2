#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <vector>

/// The part of a message that contains a PIN, a password or something derived from one.
struct SecretSpan {
    qsizetype start = 0;
    qsizetype length = 0;
};
using SecretSpans = std::vector<SecretSpan>;

/// Bytes to send, of which some must not be written into a trace.
///     MarkedBytes("at+cpin=\"").secret(pin).plain("\"\r")
struct MarkedBytes {
    QByteArray bytes;
    SecretSpans secrets;

    MarkedBytes() = default;
    explicit MarkedBytes(QByteArrayView beginning) : bytes(beginning.toByteArray()) { }

    MarkedBytes &plain(QByteArrayView more)
    {
        bytes += more;
        return *this;
    }
    MarkedBytes &secret(QByteArrayView more)
    {
        if (!more.isEmpty())
            secrets.push_back({bytes.size(), more.size()});
        return plain(more);
    }
};
