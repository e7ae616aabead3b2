#include "datamodel/xml/fstream.h"

#include "datamodel/xml/xmlnumber.h"
#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "text_document.h"

#include <QFileInfo>

#include <charconv>

namespace {
constexpr qsizetype fileBuffer = 256 * 1024;
constexpr qsizetype memoryBuffer = 4 * 1024;
constexpr qsizetype maxNumberLength = 32;
} // namespace

FStream::FStream(const QString &path)
    : m_file(std::make_unique<QSaveFile>(path)),
      m_size(fileBuffer),
      m_buffer(new char[fileBuffer])
{
    m_failed = !m_file->open(QIODevice::WriteOnly);
}

FStream::FStream(std::function<void(QByteArrayView)> receiver)
    : m_receiver(std::move(receiver)),
      m_size(memoryBuffer),
      m_buffer(new char[memoryBuffer])
{
}

FStream::FStream(QByteArray &memory) : FStream([&memory](QByteArrayView bytes) { memory.append(bytes); }) { }

FStream::~FStream()
{
    if (m_receiver)
        flush();
}

void FStream::passOn(QByteArrayView bytes)
{
    if (m_receiver)
        m_receiver(bytes);
    else if (!m_failed)
        m_failed = m_file->write(bytes.data(), bytes.size()) != bytes.size();
}

void FStream::flush()
{
    if (m_used)
        passOn({m_buffer.get(), m_used});
    m_used = 0;
}

void FStream::writeLarge(QByteArrayView xml)
{
    flush();
    if (xml.size() > m_size)
        passOn(xml);
    else
        write(xml);
}

void FStream::write(double number)
{
    if (m_size - m_used < maxNumberLength)
        flush();
    m_used += formatNumber(m_buffer.get() + m_used, number);
}

void FStream::write(qint64 number)
{
    if (m_size - m_used < maxNumberLength)
        flush();
    m_used = std::to_chars(m_buffer.get() + m_used, m_buffer.get() + m_size, number).ptr - m_buffer.get();
}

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
    auto failure = m_failed ? Failure() : finishWholeFile(*m_file, Failure());
    if (!failure || !failure->text.isEmpty())
        return failure;
    // Read the reason before cancelWriting(), which replaces it by an error of its own.
    const QString reason = m_file->error() == QFileDevice::NoError ? qt_error_string() : m_file->errorString();
    m_file->cancelWriting();
    return Failure{CLoadStr(text::DesignFileNotWritten).arg(QFileInfo(m_file->fileName()).fileName(), reason)};
}

void StringObject::streamOut(const QString &text, FStream &out) { out.writeText(text.toUtf8()); }
void BooleanObject::streamOut(bool value, FStream &out) { out.write(value ? "true" : "false"); }
void DoubleObject::streamOut(double value, FStream &out) { out.write(value); }
void IntegerObject::streamOut(int value, FStream &out) { out.write(qint64(value)); }
