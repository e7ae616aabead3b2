#pragma once

#include "foundation/failure.h"

#include <QStringList>

#include <optional>

class CTDSRaw;

/// One change to the raw data file.
struct RawEdit {
    enum Kind { Replace, InsertHeights, InsertComment, AppendComment };
    Kind kind = Replace;
    qsizetype line = 0; // counted from 0; what is inserted stands before it
    QString text = {};

    /// The text as it goes into the file: on one line, and a comment marked as such.
    QString record() const;
    bool changesPoints() const { return kind == Replace || kind == InsertHeights; }
};

[[nodiscard]] std::optional<Failure> readRawLines(const CTDSRaw &raw, QStringList &lines);

/// Keeps the old file as a backup and writes the new one whole, with comments that tell of the change to this record
/// and to those that repeat it. `lines` become those of the new file.
[[nodiscard]] std::optional<Failure> applyRawEdit(CTDSRaw &raw, const RawEdit &edit, QStringList &lines);

/// The nearest record of this kind at or above the line; empty when there is none.
QString recordAbove(const QStringList &lines, qsizetype line, QLatin1String kind);
/// Whether a record of this kind has a bearing on points.
bool isEditableRecord(const QString &record);
