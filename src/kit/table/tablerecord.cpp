#include "kit/table/tablerecord.h"

#include "kit/table/codepage.h"
#include "kit/table/readdecimal.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

int TableLayout::field(const QString &name) const
{
    const auto found = std::find_if(fields.begin(), fields.end(),
        [&](const TableField &field) { return field.name.compare(name, Qt::CaseInsensitive) == 0; });
    return found == fields.end() ? -1 : static_cast<int>(found - fields.begin());
}

TableRecord::TableRecord(std::shared_ptr<const TableLayout> layout)
    : m_layout(std::move(layout)),
      m_bytes(m_layout->recordLength, ' ')
{
}

TableRecord::TableRecord(std::shared_ptr<const TableLayout> layout, QByteArray bytes)
    : m_layout(std::move(layout)),
      m_bytes(std::move(bytes))
{
    Q_ASSERT(m_bytes.size() == m_layout->recordLength);
}

QByteArrayView TableRecord::bytes(int field) const
{
    const TableField &place = m_layout->fields.at(field);
    return QByteArrayView(m_bytes).sliced(place.offset, place.width);
}

bool TableRecord::isBlank(int field) const
{
    const QByteArrayView value = bytes(field);
    // Some programs fill a missing number with stars.
    const char filler = isNumeric(m_layout->fields[field]) ? '*' : ' ';
    return std::all_of(value.begin(), value.end(), [&](char c) { return c == ' ' || c == '\0' || c == filler; });
}

QByteArrayView TableRecord::letters(int field) const
{
    QByteArrayView value = bytes(field);
    if (value.back() == '*' && isBlank(field))
        return {};
    while (!value.isEmpty() && (value.back() == ' ' || value.back() == '\0'))
        value.chop(1);
    return value;
}

QString TableRecord::text(int field) const
{
    return m_layout->isUtf8 ? QString::fromUtf8(letters(field)) : fromWindows1252(letters(field));
}

QByteArray TableRecord::utf8(int field) const
{
    const QByteArrayView value = letters(field);
    const bool isAscii = std::all_of(value.begin(), value.end(), [](char c) { return static_cast<uchar>(c) < 128; });
    return isAscii ? QByteArray::fromRawData(value.data(), value.size()) : text(field).toUtf8();
}

std::optional<double> numberInField(QByteArrayView bytes)
{
    const char *begin = std::find_if_not(bytes.begin(), bytes.end(), [](char c) { return c == ' ' || c == '+'; });
    double number = 0;
    const auto [end, error] = readDecimal(begin, bytes.end(), number);
    const bool isAlone = std::all_of(end, bytes.end(), [](char c) { return c == ' ' || c == '\0'; });
    return error == std::errc() && std::isfinite(number) && isAlone ? std::optional(number) : std::nullopt;
}

std::optional<double> TableRecord::number(int field) const { return numberInField(bytes(field)); }

int TableRecord::integer(int field) const
{
    const double value = number(field).value_or(0);
    return std::abs(value) < 2147483648.0 ? static_cast<int>(value) : 0;
}

std::optional<bool> TableRecord::flag(int field) const
{
    const char value = bytes(field).front();
    if (std::strchr("TtYy", value))
        return true;
    return std::strchr("FfNn", value) ? std::optional(false) : std::nullopt;
}

QDate TableRecord::date(int field) const { return QDate::fromString(text(field), "yyyyMMdd"); }

void TableRecord::clear() { m_bytes.fill(' '); }

void TableRecord::clear(int field)
{
    const TableField &place = m_layout->fields.at(field);
    std::memset(m_bytes.data() + place.offset, ' ', place.width);
}

std::optional<QByteArray> TableRecord::encoded(const QString &text) const
{
    return m_layout->isUtf8 ? std::optional(text.toUtf8()) : toWindows1252(text);
}

bool TableRecord::set(int field, QByteArrayView value, bool isRight)
{
    const TableField &place = m_layout->fields.at(field);
    if (value.size() > place.width)
        return false;
    clear(field);
    const qsizetype indent = isRight ? place.width - value.size() : 0;
    std::copy(value.begin(), value.end(), m_bytes.begin() + place.offset + indent);
    return true;
}

TableRecord TableRecord::inLayout(std::shared_ptr<const TableLayout> layout) const
{
    if (layout == m_layout)
        return *this;
    TableRecord record(std::move(layout));
    record.setDeleted(isDeleted());
    const std::size_t count = std::min(m_layout->fields.size(), record.m_layout->fields.size());
    for (int field = 0; field < int(count); ++field)
        record.set(field, bytes(field), isNumeric(m_layout->fields[std::size_t(field)]));
    return record;
}

bool TableRecord::setText(int field, const QString &text)
{
    const auto value = encoded(text);
    return value && set(field, *value, false);
}

bool TableRecord::setRightText(int field, const QString &text)
{
    const auto value = encoded(text);
    return value && set(field, *value, true);
}

bool TableRecord::setNumber(int field, double value)
{
    if (std::isnan(value)) {
        clear(field);
        return true;
    }
    char digits[400];
    const auto [end, error] = std::to_chars(
        digits, digits + sizeof digits, value, std::chars_format::fixed, m_layout->fields.at(field).decimals);
    return std::isfinite(value) && error == std::errc() && set(field, {digits, end}, true);
}

bool TableRecord::setInteger(int field, int value)
{
    char digits[16];
    return set(field, {digits, std::to_chars(digits, digits + sizeof digits, value).ptr}, true);
}

bool TableRecord::setFlag(int field, bool value) { return set(field, value ? "T" : "F", false); }

bool TableRecord::setDate(int field, QDate date) { return set(field, date.toString("yyyyMMdd").toLatin1(), false); }
