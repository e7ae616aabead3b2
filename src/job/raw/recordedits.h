#pragma once

#include "foundation/failure.h"

#include <QStringList>

#include <map>

class CTDSRaw;

/// Changes to the lines of the raw data file. Lines count from 0.
struct RecordEdits {
    std::map<qsizetype, QString> changed = {}; ///< the new text of a line; empty to remove the record
    std::map<qsizetype, QString> inserted = {}; ///< new records, by the line above which they go

    bool isEmpty() const { return changed.empty() && inserted.empty(); }
    /// Returns the lines with these edits. Above each changed record, a comment keeps its former text; another comment
    /// marks inserted heights.
    QStringList appliedTo(const QStringList &lines) const;
};

[[nodiscard]] std::optional<Failure> readRawLines(const CTDSRaw &raw, QStringList &lines);

/// Returns the line above which heights for this record must be inserted, so that they stand above its notes and
/// rounds, too.
qsizetype aboveNotes(const QStringList &lines, qsizetype line);
