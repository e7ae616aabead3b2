#pragma once

#include "foundation/undefined.h"

#include <QByteArray>
#include <QString>

#include <array>

/// One record of the raw data file, split at its commas. Field 0 is the record code; every other field begins with a
/// two-letter key. Borrows the bytes, which must outlive this object.
///
/// The reading functions return false if the field is missing, has another key, or holds no valid number. An empty
/// field is read as an undefined `double`.
class RawFields {
public:
    explicit RawFields(QByteArrayView line);

    bool isComment() const { return m_line.startsWith("--"); }
    QByteArrayView comment() const { return m_line.sliced(2); }

    bool is(const char (&code)[3]) const
    {
        return m_fields[0].size() == 2 && m_fields[0][0] == code[0] && m_fields[0][1] == code[1];
    }
    QByteArrayView code() const { return m_fields[0]; }
    /// Returns whether the record begins with a record code that exists.
    bool hasKnownCode() const;

    bool text(int index, const char (&key)[3], QByteArrayView &value) const;
    bool text(int index, const char (&key)[3], QString &value) const;
    bool number(int index, const char (&key)[3], double &value) const;
    bool number(int index, const char (&key)[3], int &value) const;
    /// Reads the text behind "--" in a field of that key, such as a point's code.
    bool description(int index, QString &value) const { return text(index, "--", value); }
    bool has(int index, const char (&key)[3]) const;

private:
    static constexpr int maxFields = 24;
    QByteArrayView m_line;
    std::array<QByteArrayView, maxFields> m_fields;
    int m_count = 0;
};
