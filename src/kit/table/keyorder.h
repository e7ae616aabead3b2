#pragma once

#include <QByteArrayView>

#include <cstdint>
#include <vector>

/// Record numbers in the order of their keys, all keys of one length. An entry is the key followed by the record
/// number, so that equal keys follow the order of the records. Entries lie in short runs: a new one moves a few
/// kilobytes whatever the size of the table.
class KeyOrder {
public:
    explicit KeyOrder(int keyLength) : m_keyLength(keyLength), m_entryLength(keyLength + 4) { }

    /// Takes entries made by addEntry in any order.
    void assign(std::vector<char> entries);
    static void addEntry(std::vector<char> &entries, QByteArrayView key, std::uint32_t record);

    void insert(QByteArrayView key, std::uint32_t record);
    void remove(QByteArrayView key, std::uint32_t record);
    /// Forgets every record above this one.
    void removeAbove(std::uint32_t record);

    int entryLength() const { return static_cast<int>(m_entryLength); }
    int size() const { return m_size; }
    /// The record at a position from 0 to size() - 1.
    std::uint32_t at(int position) const;
    /// The position of an entry, or where it would stand.
    int position(QByteArrayView key, std::uint32_t record) const;
    /// The first record whose key begins like this, 0 when there is none.
    std::uint32_t find(QByteArrayView beginning) const;
    /// The first record whose key is the same as that of the record before it; 0 when all keys differ.
    std::uint32_t firstDuplicate() const;

private:
    using Run = std::vector<char>;
    struct Place {
        std::size_t run = 0;
        std::size_t entry = 0;
    };

    const char *entry(const Run &run, std::size_t index) const { return run.data() + index * m_entryLength; }
    std::size_t count(const Run &run) const { return run.size() / m_entryLength; }
    Place lowerBound(QByteArrayView beginning) const;
    std::uint32_t record(const char *entry) const;
    void fill(const std::vector<char> &sorted);

    std::size_t m_keyLength;
    std::size_t m_entryLength;
    int m_size = 0;
    std::vector<Run> m_runs;
    // Where the last at() was, since lists and walks ask for neighbours.
    mutable std::size_t m_lastRun = 0;
    mutable int m_lastStart = 0;
};
