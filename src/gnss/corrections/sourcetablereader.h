#pragma once

#include "gnss/data/g2lists.h"

/// Reads one "STR;" line of a caster's source table. Returns nothing when its mountpoint or format is missing.
std::optional<G2DataNTRIPMountpoint> ParseSourceTableLine(QByteArrayView line);

/// Takes a line that a receiver's modem hands on; the table's first line empties it. Returns true at its end.
bool readSourceTableLine(QByteArrayView line, G2DataNTRIPSourcetable &table);

/// Collects the mountpoints of a source table as its bytes arrive. Lines that cannot be read are skipped.
class SourceTableReader {
public:
    void feed(QByteArrayView bytes);

    bool isComplete() const { return m_isComplete; }
    /// True when more has arrived than any source table holds.
    bool isEndless() const;
    const G2DataNTRIPSourcetable &table() const { return m_table; }

private:
    void endLine();

    G2DataNTRIPSourcetable m_table;
    QByteArray m_line;
    qsizetype m_bytes = 0;
    bool m_isComplete = false;
};
