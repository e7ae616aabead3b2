#pragma once

#include "corrections/editedrecords.h"
#include "corrections/rawfiles.h"

#include <memory>

/// One change to the raw data file in use.
struct RawEdit {
    enum Kind { Replace, InsertHeights, InsertComment, AppendComment };
    Kind kind = Replace;
    qsizetype line = 0; // counted from 0; what is inserted stands before it
    QString text = {};
    /// Converts as the records name the systems. Without one, only the height of a point measured by GNSS follows its
    /// position.
    std::shared_ptr<PositionConverter> positions = {};

    /// The text as it goes into the file: on one line, and a comment marked as such.
    QString record() const;
    bool changesPoints() const { return kind == Replace || kind == InsertHeights; }
};

/// All that the edit changes: what tells the corrected values again, and what is computed from them. Its line is one of
/// the file in use.
Corrected correctedBy(const CTDSRaw &raw, const RawFiles &files, const RawEdit &edit);

/// Writes the new file whole, with a comment that tells what the record was. The old one stays as a backup, unless an
/// earlier change has made one. `lines` become those of the new file, and `staying` gets the points that no record
/// gives anew.
[[nodiscard]] std::optional<Failure> applyRawEdit(
    CTDSRaw &raw, const RawEdit &edit, QStringList &lines, bool hasBackup = false, QStringList *staying = nullptr);

/// The comment with the sight or the depth by which a replay finds this record's point; -1 for none.
qsizetype finderOf(const QStringList &lines, qsizetype line);
/// Whether a record of this kind has a bearing on points.
bool isEditableRecord(const QString &record);
