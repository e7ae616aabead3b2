#include "link/porttrace.h"

#include <QCoreApplication>
#include <QDateTime>
#include <algorithm>

namespace {

constexpr qsizetype longestLead = 12;

QByteArray masked(QByteArrayView bytes, SecretSpans spans)
{
    std::sort(spans.begin(), spans.end(), [](const auto &a, const auto &b) { return a.start < b.start; });
    QByteArray shown;
    qsizetype done = 0;
    for (const SecretSpan &span : spans) {
        if (span.start >= done)
            shown += bytes.sliced(done, span.start - done).toByteArray() + "***";
        done = std::max(done, span.start + span.length);
    }
    return shown += bytes.sliced(done);
}

} // namespace

void PortTrace::setUp(const QString &path, std::function<bool()> isWanted)
{
    m_file.close();
    m_file.setFileName(path);
    m_isWanted = std::move(isWanted);
}

void PortTrace::connected(const QString &description)
{
    m_description = description;
    start();
}

void PortTrace::disconnected()
{
    m_description.clear();
    m_file.close();
}

bool PortTrace::start()
{
    if (!m_isWanted || !m_isWanted()) {
        m_file.close();
        return false;
    }
    if (m_file.isOpen())
        return true;
    if (m_file.fileName().isEmpty() || m_description.isEmpty()
        || !m_file.open(QIODevice::WriteOnly | QIODevice::Append | QIODevice::Unbuffered))
        return false;
    m_file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    m_file.write(QStringLiteral("** TRACE STARTED %1 ** %2 ** %3 v%4 **\n")
                     .arg(QDateTime::currentDateTime().toString(u"yyyy-MM-dd HH:mm"), m_description,
                         QCoreApplication::applicationName(), QCoreApplication::applicationVersion())
                     .toUtf8());
    m_sinceStart.start();
    m_lastLineMs = 0;
    return true;
}

void PortTrace::expectEchoes(QByteArrayView bytes, const SecretSpans &secrets)
{
    for (const SecretSpan &span : secrets) {
        // An echo may lack the control characters of the message, and starts on a new line after each line end. So only
        // the printable bytes directly before the secret are used to recognise it.
        qsizetype from = span.start;
        while (from > 0 && span.start - from < longestLead && quint8(bytes[from - 1]) >= ' ')
            --from;
        const Echo echo{
            bytes.sliced(from, span.start - from).toByteArray(), bytes.sliced(span.start, span.length).toByteArray()};
        if (!m_echoes.contains(echo))
            m_echoes.append(echo);
    }
}

SecretSpans PortTrace::echoesIn(QByteArrayView bytes) const
{
    if (m_hidesReceived)
        return {{0, bytes.size()}};
    SecretSpans spans;
    for (const Echo &echo : m_echoes) {
        const QByteArray whole = echo.lead + echo.secret;
        // If no bytes stood before the secret, only the beginning of a message can be the echo.
        for (qsizetype at = bytes.indexOf(whole); at == 0 || (at > 0 && !echo.lead.isEmpty());
             at = bytes.indexOf(whole, at + 1))
            spans.push_back({at + echo.lead.size(), echo.secret.size()});
    }
    return spans;
}

void PortTrace::write(Kind kind, QByteArrayView bytes, const SecretSpans &secrets)
{
    expectEchoes(bytes, secrets);
    if (!start() || bytes.isEmpty())
        return;
    const QByteArray shown = masked(bytes, kind == Received ? echoesIn(bytes) : secrets);
    const char *direction = kind == Sent ? "TX" : kind == Received ? "RX" : "US";
    const qint64 now = m_sinceStart.elapsed();
    const double pause = std::min((now - m_lastLineMs) * 0.001, 99.999);
    m_lastLineMs = now;
    m_file.write(QByteArray(direction) + QString::asprintf(":%08.2f:%05.2f:", now * 0.001, pause).toLatin1()
        + readable(shown) + '\n');
}

QByteArray PortTrace::readable(QByteArrayView bytes)
{
    QByteArray text;
    for (const char c : bytes) {
        if (c >= 0x20 && c <= 0x7E)
            text += c;
        else
            text += "[0x" + QByteArray::number(quint8(c), 16).rightJustified(2, '0').toUpper() + ']';
    }
    return text;
}
