#pragma once

#include "foundation/failure.h"

#include <QByteArrayView>
#include <QSaveFile>
#include <QString>

#include <algorithm>
#include <functional>
#include <memory>
#include <optional>

/// Writes XML in UTF-8, to a file, a callback or a byte array. An existing file is replaced only by commit(), when all
/// bytes are on the disk; without commit() it stays.
class FStream {
public:
    explicit FStream(const QString &path);
    /// Passes the bytes to `receiver` in pieces; the last piece follows when the stream is destroyed at the latest.
    explicit FStream(std::function<void(QByteArrayView)> receiver);
    explicit FStream(QByteArray &memory);
    ~FStream();

    /// Writes tags, or content that is already valid XML, without escaping anything.
    void write(QByteArrayView xml)
    {
        if (xml.size() > m_size - m_used)
            return writeLarge(xml);
        std::copy(xml.begin(), xml.end(), m_buffer.get() + m_used);
        m_used += xml.size();
    }
    void write(double number);
    void write(qint64 number);
    /// Writes a text as the content of an element; writeAttribute() also escapes quotes, tabs and line feeds.
    /// Characters that XML does not allow are replaced by U+FFFD.
    void writeText(QByteArrayView utf8);
    void writeAttribute(const char *name, QByteArrayView utf8);

    /// Puts the finished file in the place of the old one. If that fails, returns the reason and leaves the old file as
    /// it is.
    [[nodiscard]] std::optional<Failure> commit();

private:
    void writeLarge(QByteArrayView xml);
    void flush();
    void passOn(QByteArrayView bytes);
    void escape(QByteArrayView utf8, bool attribute);

    std::unique_ptr<QSaveFile> m_file;
    std::function<void(QByteArrayView)> m_receiver;
    qsizetype m_size;
    qsizetype m_used = 0;
    std::unique_ptr<char[]> m_buffer;
    bool m_failed = false;
};

/// Functions that write a single value as element content.
struct StringObject {
    static void streamOut(const QString &text, FStream &out);
};
struct BooleanObject {
    static void streamOut(bool value, FStream &out);
};
struct DoubleObject {
    static void streamOut(double value, FStream &out);
};
struct IntegerObject {
    static void streamOut(int value, FStream &out);
};
