#pragma once

#include "link/markedbytes.h"
#include <QString>
#include <optional>
#include <variant>

/// A PIN or a password, which must not appear in any trace.
struct Secret {
    QString text;
};

/// How long to wait for the answer to a command, and how often to send it.
struct RetryPolicy {
    int timeoutSeconds = -1; // -1 takes the driver's ResponseTimeout
    int attempts = 1;
    int pauseMs = 1000;
};

/// A command with its values: CommandText("fix %.8f %d \"%s\"", latitude, station, name).
/// The formats are %d, %X, %f, %s and %%. A width fills a number with leading zeros; %f also takes a number of
/// decimals. The decimal point is always ".", and -0.0 keeps its sign. A `const char *` comes from the driver and is
/// inserted as it is; all other texts come from outside and are checked.
class CommandText {
public:
    template <class... Values> CommandText(const char *format, const Values &...values)
        : m_format(format),
          m_values{valueOf(values)...}
    {
    }

    CommandText waiting(int timeoutSeconds, int attempts = 1, int pauseMs = 1000) const;
    const RetryPolicy &retryPolicy() const { return m_retryPolicy; }

    /// Returns nullopt if a number is not finite, if the values do not match the format, or if a text contains a
    /// control character, a double quote, a character beyond Latin-1 or, outside quotes, one of the separators.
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

/// Replaces the separators, and characters that no command can contain, by "_". For descriptions in a log, where a
/// changed text is better than none.
QString sanitisedText(QString text, QByteArrayView separators);
