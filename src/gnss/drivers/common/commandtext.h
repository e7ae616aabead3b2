#pragma once

#include "link/markedbytes.h"
#include <QString>
#include <optional>
#include <variant>

/// A PIN or a password, which no trace may show.
struct Secret {
    QString text;
};

/// How long a command waits for its answer, and how often it is sent.
struct RetryPolicy {
    int timeoutSeconds = -1; // -1 takes the driver's ResponseTimeout
    int attempts = 1;
    int pauseMs = 1000;
};

/// A command with its values: CommandText("fix %.8f %d \"%s\"", latitude, station, name).
/// It knows %d, %X, %f (each with a width of leading zeros, %f with its decimals), %s and %%. The decimal mark is
/// always ".", and -0.0 keeps its sign. A `const char *` is the driver's own word and goes in as it is; every other
/// text comes from outside and is checked.
class CommandText {
public:
    template <class... Values> CommandText(const char *format, const Values &...values)
        : m_format(format),
          m_values{valueOf(values)...}
    {
    }

    CommandText waiting(int timeoutSeconds, int attempts = 1, int pauseMs = 1000) const;
    const RetryPolicy &retryPolicy() const { return m_retryPolicy; }

    /// Returns nothing when a number is not finite, or when a text holds a control character, a double quote, a
    /// character beyond Latin-1 or, where it stands outside quotes, one of the separators.
    std::optional<MarkedBytes> build(QByteArrayView separators) const;

private:
    using Value = std::variant<qint64, double, const char *, QString, Secret>;
    static Value valueOf(std::integral auto number) { return qint64(number); }
    static Value valueOf(double number) { return number; }
    static Value valueOf(const char *word) { return word; }
    static Value valueOf(const QString &text) { return text; }
    static Value valueOf(const QByteArray &text) { return QString::fromLatin1(text); }
    static Value valueOf(const Secret &secret) { return secret; }
    static bool append(MarkedBytes &command, QByteArrayView placeholder, const Value &value, QByteArrayView refused);

    const char *m_format;
    std::vector<Value> m_values;
    RetryPolicy m_retryPolicy;
};

/// For a description in a log, which is better sent changed than not at all: what a command cannot carry, and each of
/// the separators, becomes "_".
QString sanitisedText(QString text, QByteArrayView separators);
