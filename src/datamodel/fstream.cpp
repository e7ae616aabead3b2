#include "fstream.h"

#include "text.h"
#include "text_document.h"
#include "xmlnumber.h"

#include <QFileInfo>

#include <unistd.h>

namespace {
constexpr qsizetype bufferSize = 256 * 1024;
}

FStream::FStream(const QString &path) : m_file(std::make_unique<QSaveFile>(path))
{
    m_buffer.reserve(bufferSize + 4096);
    m_failed = !m_file->open(QIODevice::WriteOnly);
}

FStream::FStream(std::function<void(QByteArrayView)> receiver) : m_receiver(std::move(receiver)) {}

FStream::FStream(QByteArray &memory) : FStream([&memory](QByteArrayView bytes) { memory.append(bytes); }) {}

FStream::~FStream()
{
    if (m_receiver)
        flush();
}

void FStream::flush()
{
    if (m_receiver)
        m_receiver(m_buffer);
    else if (!m_failed)
        m_failed = m_file->write(m_buffer) != m_buffer.size();
    m_buffer.resize(0);
}

void FStream::write(QByteArrayView xml)
{
    m_buffer.append(xml);
    if (m_buffer.size() > bufferSize)
        flush();
}

void FStream::write(double number)
{
    char text[32];
    write(QByteArrayView(text, formatNumber(text, number)));
}

void FStream::write(qint64 number) { write(QByteArrayView(QByteArray::number(number))); }

void FStream::writeText(QByteArrayView utf8) { escape(utf8, false); }

void FStream::writeAttribute(const char *name, QByteArrayView utf8)
{
    write(" ");
    write(name);
    write("=\"");
    escape(utf8, true);
    write("\"");
}

void FStream::escape(QByteArrayView utf8, bool attribute)
{
    qsizetype done = 0;
    const auto replace = [&](qsizetype at, qsizetype length, const char *with) {
        write(utf8.sliced(done, at - done));
        write(with);
        done = at + length;
    };
    for (qsizetype i = 0; i < utf8.size(); ++i) {
        const auto c = uchar(utf8[i]);
        if (c == '&')
            replace(i, 1, "&amp;");
        else if (c == '<')
            replace(i, 1, "&lt;");
        else if (c == '>')
            replace(i, 1, "&gt;");
        else if (c == '\r')
            replace(i, 1, "&#13;");
        else if (attribute && c == '"')
            replace(i, 1, "&quot;");
        else if (attribute && c == '\n')
            replace(i, 1, "&#10;");
        else if (attribute && c == '\t')
            replace(i, 1, "&#9;");
        else if (c < 0x20 && c != '\n' && c != '\t')
            replace(i, 1, "\xEF\xBF\xBD");
        else if (c == 0xEF && i + 2 < utf8.size() && uchar(utf8[i + 1]) == 0xBF && uchar(utf8[i + 2]) >= 0xBE)
            replace(i, 3, "\xEF\xBF\xBD");
    }
    write(utf8.sliced(done));
}

std::optional<Failure> FStream::commit()
{
    flush();
    if (m_receiver)
        return std::nullopt;
    // A full disk may only show when the last bytes leave the cache.
    if (!m_failed && m_file->flush() && fsync(m_file->handle()) == 0 && m_file->commit())
        return std::nullopt;
    m_file->cancelWriting();
    return Failure{CLoadStr(text::DesignFileNotWritten).arg(QFileInfo(m_file->fileName()).fileName(), m_file->errorString())};
}

void StringObject::streamOut(const QString &text, FStream &out) { out.writeText(text.toUtf8()); }
void BooleanObject::streamOut(bool value, FStream &out) { out.write(value ? "true" : "false"); }
void DoubleObject::streamOut(double value, FStream &out) { out.write(value); }
void IntegerObject::streamOut(int value, FStream &out) { out.write(qint64(value)); }
