#pragma once

#include "foundation/undefined.h"

#include <QByteArray>
#include <QString>

#include <array>

/// One record of the raw data file, split into its fields. Field 0 is the record code; every other field begins with
/// a two-letter key. Nothing is copied: the bytes must outlive this object.
///
/// The readers answer false when the field is missing, has another key, or holds no number where one belongs. An
/// empty number is missing (undefined), but was read.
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
    /// Two capital letters that some record begins with.
    bool hasKnownCode() const;

    bool text(int index, const char (&key)[3], QByteArrayView &value) const;
    bool text(int index, const char (&key)[3], QString &value) const;
    bool number(int index, const char (&key)[3], double &value) const;
    bool number(int index, const char (&key)[3], int &value) const;
    /// The text after "--", which only names and notes can make invalid.
    bool description(int index, QString &value) const { return text(index, "--", value); }
    bool has(int index, const char (&key)[3]) const;

private:
    static constexpr int maxFields = 24;
    QByteArrayView m_line;
    std::array<QByteArrayView, maxFields> m_fields;
    int m_count = 0;
};
