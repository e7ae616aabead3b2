#pragma once

#include "foundation/failure.h"

#include <QStringList>

#include <map>

class CTDSRaw;

/// Records that take the place of others in the raw data file. Lines count from 0.
struct RecordEdits {
    std::map<qsizetype, QString> changed = {}; ///< without a text: taken out
    std::map<qsizetype, QString> inserted = {}; ///< above such a line

    bool isEmpty() const { return changed.empty() && inserted.empty(); }
    /// Above each record that was changed stands what it was, as a comment.
    QStringList appliedTo(const QStringList &lines) const;
};

[[nodiscard]] std::optional<Failure> readRawLines(const CTDSRaw &raw, QStringList &lines);

/// Where heights for this record go: above the notes that tell a replay of it.
qsizetype aboveNotes(const QStringList &lines, qsizetype line);
