#pragma once

#include <QByteArrayView>

#include <cstdint>
#include <vector>

/// Record numbers in the order of their keys, which all have the same length. An entry is the key followed by the
/// record number, so that equal keys are in the order of the records. The entries are stored in short runs, so that
/// inserting one moves only a few kilobytes in a table of any size.
class KeyOrder {
public:
    explicit KeyOrder(int keyLength) : m_keyLength(keyLength), m_entryLength(keyLength + 4) { }

    /// Replaces the contents by entries that were made with addEntry(), in any order.
    void assign(std::vector<char> entries);
    static void addEntry(std::vector<char> &entries, QByteArrayView key, std::uint32_t record);

    void insert(QByteArrayView key, std::uint32_t record);
    void remove(QByteArrayView key, std::uint32_t record);
    /// Removes all records with a higher number.
    void removeAbove(std::uint32_t record);

    int entryLength() const { return static_cast<int>(m_entryLength); }
    int size() const { return m_size; }
    /// Returns the record at a position from 0 to size() - 1.
    std::uint32_t at(int position) const;
    /// Returns the position of an entry, or the one at which it would be inserted.
    int position(QByteArrayView key, std::uint32_t record) const;
    /// Returns the first record whose key begins with these bytes; 0 if there is none.
    std::uint32_t find(QByteArrayView beginning) const;
    /// Returns the first record that has the same key as the record before it; 0 if all keys differ.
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
    // The run in which at() last found a record, and its first position. The next call often asks for a neighbour.
    mutable std::size_t m_lastRun = 0;
    mutable int m_lastStart = 0;
};
