#pragma once

#include "job/raw/recordedits.h"

/// A change to the raw data file as the surveyor types it.
struct RawEdit {
    enum Kind { Replace, InsertHeights, InsertComment, AppendComment };
    Kind kind = Replace;
    qsizetype line = 0; // counted from 0; new records are inserted above it
    QString text = {};

    /// Returns the text as it is written to the file: in one line, and with the mark of a comment if it is one.
    QString record() const;
    bool changesPoints() const { return kind == Replace || kind == InsertHeights; }
};

/// Returns the typed change, with changes to other records that belong to it: those of a set-up repeat the name of its
/// station and the reading of its backsight.
RecordEdits editsOf(const QStringList &lines, const RawEdit &edit);

/// Returns whether records of this kind can affect points.
bool isEditableRecord(const QString &record);
