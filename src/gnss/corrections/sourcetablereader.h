#pragma once

#include "gnss/data/g2lists.h"

/// Parses an "STR;" line of a caster's source table. Returns nullopt if its mountpoint or format is missing.
std::optional<G2DataNTRIPMountpoint> ParseSourceTableLine(QByteArrayView line);

/// Processes one line of a source table: adds its mountpoint, or clears `table` if it is the first line. Returns true
/// if it is the last line.
bool readSourceTableLine(QByteArrayView line, G2DataNTRIPSourcetable &table);

/// Collects the mountpoints of a source table while it arrives. Lines that cannot be parsed are skipped.
class SourceTableReader {
public:
    void feed(QByteArrayView bytes);

    bool isComplete() const { return m_isComplete; }
    /// Returns true if more data have arrived than any source table has.
    bool isEndless() const;
    const G2DataNTRIPSourcetable &table() const { return m_table; }

private:
    void endLine();

    G2DataNTRIPSourcetable m_table;
    QByteArray m_line;
    qsizetype m_bytes = 0;
    bool m_isComplete = false;
};
