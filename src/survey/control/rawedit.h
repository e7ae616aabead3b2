#pragma once

#include "foundation/failure.h"

#include <QStringList>

#include <memory>
#include <optional>

class CSurveyUtility;
class CTDSRaw;
class PositionConverter;

/// One change to the raw data file.
struct RawEdit {
    enum Kind { Replace, InsertHeights, InsertComment, AppendComment, TakeOut };
    Kind kind = Replace;
    qsizetype line = 0; // counted from 0; what is inserted stands before it
    QString text = {};
    qsizetype count = 1; // the records in so many lines from there on are taken out
    /// Converts as the records name the systems. Without one, the place of a point measured by GNSS is only corrected
    /// in the record at hand.
    std::shared_ptr<PositionConverter> positions = {};
    bool endsSetup = false; // the one in force stands on a point that stays wrong

    /// The text as it goes into the file: on one line, and a comment marked as such.
    QString record() const;
    bool changesPoints() const { return kind == Replace || kind == InsertHeights || kind == TakeOut; }
    /// Whether the record in this line is another one afterwards.
    bool changesLine(qsizetype at) const
    {
        return (kind == Replace && at == line) || (kind == TakeOut && at >= line && at < line + count);
    }
};

/// What stays of a record that is taken out or replaced.
QString editedComment(const QString &record);

[[nodiscard]] std::optional<Failure> readRawLines(const CTDSRaw &raw, QStringList &lines);

/// Writes the new file whole, with comments that tell of the change to this record and to those that repeat it. `lines`
/// become those of the new file. The old one stays as a backup, unless an earlier change has made one.
[[nodiscard]] std::optional<Failure> applyRawEdit(
    CTDSRaw &raw, const RawEdit &edit, QStringList &lines, bool hasBackup = false);

/// All that the adjustment wrote that this record belongs to, to be taken out with it; a single record otherwise.
RawEdit wholeAdjustment(const QStringList &lines, qsizetype line);
/// Without the comments between them.
qsizetype countTakenOut(const QStringList &lines, const RawEdit &edit);

/// After another name or code, or a step taken back, a record gives its point no place.
bool onlyTellsAgain(const QStringList &lines, qsizetype line);
/// Likewise it gives none, or only an elevation, and this correction would not count without another note.
bool isPassedOver(const QStringList &lines, qsizetype line, const QString &corrected);
/// Where heights for this record go: above the notes that tell a replay of it. Other comments may be about what was
/// before.
qsizetype aboveNotes(const QStringList &lines, qsizetype line);
/// The comment with the sight or the depth by which a replay finds this record's point; -1 for none.
qsizetype finderOf(const QStringList &lines, qsizetype line);
/// The nearest record of this kind at or above the line; empty when there is none.
QString recordAbove(const QStringList &lines, qsizetype line, QLatin1String kind);
/// In which the numbers there are written.
CSurveyUtility unitsAt(const QStringList &lines, qsizetype line);
/// Whether a record of this kind has a bearing on points.
bool isEditableRecord(const QString &record);
