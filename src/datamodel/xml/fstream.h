#pragma once

#include "foundation/failure.h"

#include <QByteArrayView>
#include <QSaveFile>
#include <QString>

#include <algorithm>
#include <functional>
#include <memory>
#include <optional>

/// The XML file being written, in UTF-8. The file of that name is replaced when everything is on the disk, not before:
/// without commit() the old one stays.
class FStream {
public:
    explicit FStream(const QString &path);
    /// Hands the bytes on instead, in pieces; the last one when the stream ends.
    explicit FStream(std::function<void(QByteArrayView)> receiver);
    explicit FStream(QByteArray &memory);
    ~FStream();

    /// As it stands: tags, and content that is already XML.
    void write(QByteArrayView xml)
    {
        if (xml.size() > m_size - m_used)
            return writeLarge(xml);
        std::copy(xml.begin(), xml.end(), m_buffer.get() + m_used);
        m_used += xml.size();
    }
    void write(double number);
    void write(qint64 number);
    /// Text of an element or, with quotes and line ends escaped as well, of an attribute. Characters XML cannot carry
    /// become the replacement character.
    void writeText(QByteArrayView utf8);
    void writeAttribute(const char *name, QByteArrayView utf8);

    /// Everything is on the disk under its name. Says why not, and leaves the old file then.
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

/// Writers of single values, for elements that write themselves.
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
