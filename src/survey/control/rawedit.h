#pragma once

#include "job/raw/recordedits.h"

/// One change to the raw data file, as somebody types it.
struct RawEdit {
    enum Kind { Replace, InsertHeights, InsertComment, AppendComment };
    Kind kind = Replace;
    qsizetype line = 0; // counted from 0; what is inserted stands before it
    QString text = {};

    /// The text as it goes into the file: on one line, and a comment marked as such.
    QString record() const;
    bool changesPoints() const { return kind == Replace || kind == InsertHeights; }
};

/// With the records that only repeat what is changed: those of a set-up have its station's name and its reading of the
/// backsight more than once.
RecordEdits editsOf(const QStringList &lines, const RawEdit &edit);

/// Of a kind that has a bearing on points.
bool isEditableRecord(const QString &record);
