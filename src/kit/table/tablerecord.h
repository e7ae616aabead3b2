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
    int offset = 0; // in the record, filled by the table
};

inline bool isNumeric(const TableField &field) { return field.type == 'N' || field.type == 'F'; }

/// The number that a field's bytes hold between blanks; nothing when they hold anything else, or anything more.
std::optional<double> numberInField(QByteArrayView bytes);

struct TableLayout {
    std::vector<TableField> fields;
    int recordLength = 1;
    bool isUtf8 = true; // else Windows-1252

    /// -1 when there is no such field. Names match without regard to case.
    int field(const QString &name) const;
};

/// The fields of one record, by their place in the table. The setters refuse (false, the field stays as it was) what
/// the field cannot hold: too long, or characters that the table's code page does not have.
class TableRecord {
public:
    explicit TableRecord(std::shared_ptr<const TableLayout> layout);
    TableRecord(std::shared_ptr<const TableLayout> layout, QByteArray bytes);

    bool isDeleted() const { return m_bytes.at(0) == '*'; }
    void setDeleted(bool isDeleted) { m_bytes[0] = isDeleted ? '*' : ' '; }

    bool isBlank(int field) const;
    /// Without trailing blanks.
    QString text(int field) const;
    /// Without trailing blanks, in UTF-8. Plain ASCII is not copied: it is valid as long as the record.
    QByteArray utf8(int field) const;
    /// nullopt for a blank field and for one that holds no number.
    std::optional<double> number(int field) const;
    /// 0 for a blank field.
    int integer(int field) const;
    std::optional<bool> flag(int field) const;
    QDate date(int field) const;

    void clear();
    void clear(int field);
    /// Left-justified.
    bool setText(int field, const QString &text);
    /// With leading blanks up to the field's width, as names are stored so that numbers sort by size.
    bool setRightText(int field, const QString &text);
    /// Right-justified with the field's decimals; a missing number (NaN) leaves the field blank.
    bool setNumber(int field, double value);
    bool setInteger(int field, int value);
    bool setFlag(int field, bool value);
    bool setDate(int field, QDate date);

    /// The bytes as they stand in the file.
    const QByteArray &bytes() const { return m_bytes; }
    QByteArrayView bytes(int field) const;
    /// Another record of the same length.
    void setBytes(const char *bytes) { std::copy(bytes, bytes + m_bytes.size(), m_bytes.begin()); }
    const std::shared_ptr<const TableLayout> &layout() const { return m_layout; }
    /// The record after the table's fields were changed; new ones are blank.
    TableRecord inLayout(std::shared_ptr<const TableLayout> layout) const;

private:
    std::optional<QByteArray> encoded(const QString &text) const;
    QByteArrayView letters(int field) const;
    bool set(int field, QByteArrayView bytes, bool isRight);

    std::shared_ptr<const TableLayout> m_layout;
    QByteArray m_bytes;
};
