#include "datamodel/xml/objectattributes.h"

#include <cstdlib>
#include <new>

int AttributeTable::find(QByteArrayView name) const
{
    const std::string_view wanted(name.data(), std::size_t(name.size()));
    for (const AttributeTable *table = this; table; table = table->base)
        for (std::size_t i = 0; i < table->rows.size(); ++i)
            if (table->rows[i].name.size() == wanted.size() && table->rows[i].name[0] == wanted[0]
                && table->rows[i].name == wanted)
                return table->begin + int(i);
    for (const AttributeTable *table = this; table; table = table->base)
        for (std::size_t i = 0; i < table->rows.size(); ++i)
            if (table->rows[i].name.size() == wanted.size()
                && qstrnicmp(table->rows[i].name.data(), name.data(), name.size()) == 0)
                return table->begin + int(i);
    return -1;
}

// An entry consists of the attribute's number in one byte, the length of its value in one byte (or 255 and the length
// in four bytes), and the value.
namespace {

int headSize(qsizetype length) { return length < 255 ? 2 : 6; }

char *writeHead(char *to, int number, quint32 length)
{
    to[0] = char(number);
    if (length < 255) {
        to[1] = char(length);
        return to + 2;
    }
    to[1] = char(255);
    memcpy(to + 2, &length, 4);
    return to + 6;
}

} // namespace

QByteArrayView AttributeStore::Entry::bytes() const
{
    quint32 length = uchar(at[1]);
    if (length < 255)
        return {at + 2, length};
    memcpy(&length, at + 2, 4);
    return {at + 6, length};
}

AttributeStore::Entry AttributeStore::Entry::next() const
{
    const QByteArrayView value = bytes();
    return {value.data() + value.size(), end};
}

quint32 AttributeStore::size() const
{
    quint32 size = 0;
    if (m_block)
        memcpy(&size, m_block, 4);
    return size;
}

AttributeStore::Entry AttributeStore::first() const
{
    return m_block ? Entry{m_block + 4, m_block + 4 + size()} : Entry{};
}

const char *AttributeStore::find(int number) const
{
    for (Entry entry = first(); entry; entry = entry.next())
        if (entry.number() == number)
            return entry.at;
    return nullptr;
}

QByteArrayView AttributeStore::bytes(int number) const
{
    const char *entry = find(number);
    return entry ? Entry{entry, nullptr}.bytes() : QByteArrayView();
}

/// Keeps the first `before` bytes of the stored entries and puts `entries` behind them. The rest is dropped.
void AttributeStore::adopt(quint32 before, QByteArrayView entries)
{
    const quint32 after = before + quint32(entries.size());
    const auto block = static_cast<char *>(std::realloc(m_block, 4 + after));
    if (!block)
        throw std::bad_alloc();
    m_block = block;
    memcpy(m_block, &after, 4);
    memcpy(m_block + 4 + before, entries.data(), std::size_t(entries.size()));
}

void AttributeStore::set(int number, QByteArrayView value)
{
    if (const char *entry = find(number)) {
        const QByteArrayView old = Entry{entry, nullptr}.bytes();
        if (old.size() == value.size()) {
            if (!value.isEmpty())
                memmove(const_cast<char *>(old.data()), value.data(), std::size_t(value.size()));
            return;
        }
    }
    Builder builder; // copies the value first, because it may lie in the block that changes below
    builder.add(number, value);
    reset(number);
    builder.addTo(*this);
}

void AttributeStore::reset(int number)
{
    const char *entry = find(number);
    if (!entry)
        return;
    const quint32 total = size();
    const QByteArrayView value = Entry{entry, nullptr}.bytes();
    const char *after = value.data() + value.size();
    const auto left = quint32(total - (after - entry));
    memmove(const_cast<char *>(entry), after, std::size_t(m_block + 4 + total - after));
    memcpy(m_block, &left, 4);
    if (left == 0)
        clear();
}

void AttributeStore::clear()
{
    std::free(m_block);
    m_block = nullptr;
}

AttributeStore &AttributeStore::operator=(const AttributeStore &other)
{
    const Entry all = other.first();
    if (!all)
        clear();
    else if (this != &other)
        adopt(0, {all.at, all.end});
    return *this;
}

void AttributeStore::Builder::add(int number, QByteArrayView value)
{
    const qsizetype before = m_bytes.size();
    m_bytes.resize(before + headSize(value.size()) + value.size());
    char *to = writeHead(m_bytes.data() + before, number, quint32(value.size()));
    if (!value.isEmpty())
        memcpy(to, value.data(), std::size_t(value.size()));
}

void AttributeStore::Builder::addTo(AttributeStore &store) const
{
    if (!m_bytes.isEmpty())
        store.adopt(store.size(), {m_bytes.data(), m_bytes.size()});
}

void AttributeStore::Builder::putInto(AttributeStore &store) const
{
    if (m_bytes.isEmpty())
        store.clear();
    else
        store.adopt(0, {m_bytes.data(), m_bytes.size()});
}
