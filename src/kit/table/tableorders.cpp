#include "kit/table/parallelfor.h"
#include "kit/table/table.h"

#include <QtEndian>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

// The orders of a table: the keys of its records, and the functions for walking through them. They exist only in
// memory.

namespace {

// Appends eight bytes that are sorted like the number. A blank field comes before all numbers.
void addNumber(const char *begin, const char *end, std::vector<char> &key)
{
    begin = std::find_if_not(begin, end, [](char c) { return c == ' ' || c == '+'; });
    double number = 0;
    std::uint64_t bits = 0;
    if (std::from_chars(begin, end, number).ec == std::errc() && !std::isnan(number)) {
        number += 0.0; // -0 is 0
        std::memcpy(&bits, &number, sizeof bits);
        bits = bits >> 63 ? ~bits : bits | std::uint64_t(1) << 63;
    }
    char bytes[8];
    qToBigEndian(bits, bytes);
    key.insert(key.end(), bytes, bytes + 8);
}

} // namespace

/// The results of reading some records.
struct Table::Scanned {
    std::uint64_t print = 0;
    int damaged = 0;
    std::vector<std::vector<char>> entries = {}; // of each order
    bool isRead = true;
};

void Table::scanForOrders(std::uint32_t first, std::uint32_t last, bool isAlone, Scanned &found) const
{
    const auto visit = [&](std::uint32_t number, const char *record) {
        found.print += recordHash(number, record);
        const bool isDamaged = !isIntact(number, record);
        found.damaged += isDamaged;
        if (isDamaged || *record != ' ')
            return;
        for (std::size_t i = 0; i < m_orders.size(); ++i) {
            const Order &order = m_orders[i];
            std::vector<char> &entries = found.entries[i];
            if (order.definition.filter
                && !order.definition.filter(TableRecord(m_layout, QByteArray(record, m_layout->recordLength))))
                continue;
            if (entries.empty())
                entries.reserve((last - number + 1) * std::size_t(order.keys.entryLength()));
            addKey(order.fields, record, entries);
            KeyOrder::addEntry(entries, {}, number);
        }
    };
    found.isRead = scan(first, last, visit, isAlone);
}

TableError Table::setOrders(std::vector<TableOrder> orders)
{
    for (TableOrder &definition : orders) {
        std::vector<int> fields;
        int keyLength = 0;
        for (const QString &name : std::as_const(definition.fields)) {
            const int index = field(name);
            if (index < 0)
                return TableError::NotATable;
            fields.push_back(index);
            keyLength += isNumeric(this->fields()[index]) ? 8 : this->fields()[index].width;
        }
        m_orders.push_back({std::move(definition), std::move(fields), KeyOrder(keyLength)});
    }

    const Scanned nothing{.entries = std::vector<std::vector<char>>(m_orders.size())};
    std::vector<Scanned> found(maxThreads, nothing);
    parallelForRanges(m_count, [&](std::size_t share, std::size_t begin, std::size_t end) {
        scanForOrders(static_cast<std::uint32_t>(begin) + 1, static_cast<std::uint32_t>(end), false, found[share]);
    });
    if (!std::ranges::all_of(found, &Scanned::isRead)) {
        found.assign(1, nothing);
        scanForOrders(1, m_count, true, found[0]);
    }
    for (const Scanned &share : found) {
        m_recordsHash += share.print;
        m_damaged += share.damaged;
    }
    for (std::size_t i = 0; i < m_orders.size(); ++i) {
        std::size_t size = 0;
        for (const Scanned &share : found)
            size += share.entries[i].size();
        std::vector<char> entries;
        entries.reserve(size);
        for (Scanned &share : found) {
            entries.insert(entries.end(), share.entries[i].begin(), share.entries[i].end());
            share.entries[i] = {};
        }
        m_orders[i].keys.assign(std::move(entries));
    }
    return found[0].isRead ? TableError::None : TableError::ReadFailed;
}

void Table::addKey(const std::vector<int> &fields, const char *record, std::vector<char> &key) const
{
    for (const int index : fields) {
        const TableField &field = m_layout->fields[index];
        const char *begin = record + field.offset;
        if (isNumeric(field))
            addNumber(begin, begin + field.width, key);
        else
            key.insert(key.end(), begin, begin + field.width);
    }
}

// Writes the key of a record to `m_key`. Returns false if the record does not belong to the order.
bool Table::hasKey(const Order &order, const QByteArray &record) const
{
    if (record[0] != ' ' || (order.definition.filter && !order.definition.filter(TableRecord(m_layout, record))))
        return false;
    m_key.clear();
    addKey(order.fields, record.constData(), m_key);
    return true;
}

bool Table::isTaken(const QByteArray &record, std::uint32_t except) const
{
    return std::any_of(m_orders.begin(), m_orders.end(), [&](const Order &order) {
        if (!order.definition.isUnique || !hasKey(order, record))
            return false;
        const std::uint32_t holder = order.keys.find(m_key);
        return holder != 0 && holder != except;
    });
}

bool Table::haveSameKeys(const QByteArray &record, const QByteArray &other) const
{
    return std::ranges::all_of(m_orders, [&](const Order &order) {
        const bool isIn = hasKey(order, record);
        const std::vector<char> key = m_key;
        return isIn == hasKey(order, other) && (!isIn || key == m_key);
    });
}

void Table::enter(const QByteArray &record, std::uint32_t number)
{
    for (Order &order : m_orders)
        if (hasKey(order, record))
            order.keys.insert(m_key, number);
}

void Table::leave(const QByteArray &record, std::uint32_t number)
{
    for (Order &order : m_orders)
        if (hasKey(order, record))
            order.keys.remove(m_key, number);
}

int Table::first(int order) const { return orderCount(order) > 0 ? at(order, 0) : 0; }

int Table::last(int order) const { return orderCount(order) > 0 ? at(order, orderCount(order) - 1) : 0; }

// Returns the position of a record in the order, or the one that it would have.
int Table::position(int order, int number) const
{
    const Order &wanted = m_orders[order];
    if (wanted.position < wanted.keys.size() && at(order, wanted.position) == number)
        return wanted.position;
    const auto record = read(number);
    if (!record)
        return wanted.keys.size();
    std::vector<char> key;
    addKey(wanted.fields, record->bytes().constData(), key);
    return wanted.keys.position(key, static_cast<std::uint32_t>(number));
}

int Table::next(int order, int number) const
{
    int place = position(order, number);
    if (place < orderCount(order) && at(order, place) == number)
        ++place;
    if (place >= orderCount(order))
        return 0;
    m_orders[order].position = place;
    return at(order, place);
}

int Table::previous(int order, int number) const
{
    const int place = position(order, number) - 1;
    if (place < 0)
        return 0;
    m_orders[order].position = place;
    return at(order, place);
}

QByteArray Table::key(int order, const TableRecord &record, int fieldCount) const
{
    std::vector<int> fields = m_orders[order].fields;
    fields.resize(std::min<std::size_t>(fields.size(), fieldCount));
    std::vector<char> key;
    addKey(fields, record.bytes().constData(), key);
    return QByteArray(key.data(), key.size());
}

int Table::find(int order, const QByteArray &keyOrBeginning) const
{
    return static_cast<int>(m_orders[order].keys.find(keyOrBeginning));
}

int Table::duplicate(int order) const { return static_cast<int>(m_orders[order].keys.firstDuplicate()); }

std::vector<int> Table::sorted(int field, bool isDescending) const
{
    KeyOrder keys(isNumeric(fields().at(field)) ? 8 : fields()[field].width);
    std::vector<char> entries;
    entries.reserve(std::size_t(m_count) * keys.entryLength());
    scan(1, m_count + m_spilled, [&](std::uint32_t number, const char *record) {
        if (*record != ' ')
            return;
        addKey({field}, record, entries);
        KeyOrder::addEntry(entries, {}, number);
    });
    keys.assign(std::move(entries));
    std::vector<int> numbers(keys.size());
    for (int i = 0; i < keys.size(); ++i)
        numbers[isDescending ? keys.size() - 1 - i : i] = static_cast<int>(keys.at(i));
    return numbers;
}
