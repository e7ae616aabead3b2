#pragma once

#include <QByteArray>
#include <QDate>
#include <QString>

#include <memory>
#include <optional>
#include <vector>

/// One column of a table.
struct TableField {
    QString name; // up to ten ASCII characters
    char type = 'C'; // C text, N number, L yes or no, D date
    int width = 0; // in bytes
    int decimals = 0;
    int offset = 0; // in the record; set by the table
};

inline bool isNumeric(const TableField &field) { return field.type == 'N' || field.type == 'F'; }

/// Returns the number in a field, which may have blanks around it; nullopt if the field contains anything else.
std::optional<double> numberInField(QByteArrayView bytes);

struct TableLayout {
    std::vector<TableField> fields;
    int recordLength = 1;
    bool isUtf8 = true; // else Windows-1252

    /// Returns the index of a field in any letter case; -1 if there is none.
    int field(const QString &name) const;
};

/// The fields of one record, by their index in the table. The setters return false and change nothing if a value is too
/// long or has characters that the table's code page lacks.
class TableRecord {
public:
    explicit TableRecord(std::shared_ptr<const TableLayout> layout);
    TableRecord(std::shared_ptr<const TableLayout> layout, QByteArray bytes);

    bool isDeleted() const { return m_bytes.at(0) == '*'; }
    void setDeleted(bool isDeleted) { m_bytes[0] = isDeleted ? '*' : ' '; }

    bool isBlank(int field) const;
    /// Returns the text without trailing blanks.
    QString text(int field) const;
    /// Returns the text in UTF-8, without trailing blanks. Plain ASCII text is not copied, so it is only valid as long
    /// as the record.
    QByteArray utf8(int field) const;
    /// Returns nullopt if the field is blank or contains no number.
    std::optional<double> number(int field) const;
    /// Returns 0 if the field is blank.
    int integer(int field) const;
    std::optional<bool> flag(int field) const;
    QDate date(int field) const;

    void clear();
    void clear(int field);
    /// Writes the text left-aligned.
    bool setText(int field, const QString &text);
    /// Writes the text right-aligned. Names are stored like this, so that numbers are sorted by value.
    bool setRightText(int field, const QString &text);
    /// Writes the number right-aligned, with the field's decimals. A missing number (NaN) leaves the field blank.
    bool setNumber(int field, double value);
    bool setInteger(int field, int value);
    bool setFlag(int field, bool value);
    bool setDate(int field, QDate date);

    /// Returns the bytes as in the file.
    const QByteArray &bytes() const { return m_bytes; }
    QByteArrayView bytes(int field) const;
    /// Replaces the contents by those of another record of the same length.
    void setBytes(const char *bytes) { std::copy(bytes, bytes + m_bytes.size(), m_bytes.begin()); }
    const std::shared_ptr<const TableLayout> &layout() const { return m_layout; }
    /// Returns the record in the form for changed fields of the table. New fields are blank.
    TableRecord inLayout(std::shared_ptr<const TableLayout> layout) const;

private:
    std::optional<QByteArray> encoded(const QString &text) const;
    QByteArrayView letters(int field) const;
    bool set(int field, QByteArrayView bytes, bool isRight);

    std::shared_ptr<const TableLayout> m_layout;
    QByteArray m_bytes;
};
