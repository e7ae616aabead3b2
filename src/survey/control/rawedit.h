#pragma once

#include "corrections/correction.h"
#include "corrections/editedrecords.h"
#include "corrections/rawfiles.h"

#include <memory>

/// One change to the raw data file.
struct RawEdit {
    enum Kind { Replace, InsertHeights, InsertComment, AppendComment, TakeOut };
    Kind kind = Replace;
    qsizetype line = 0; // counted from 0; what is inserted stands before it
    QString text = {};
    qsizetype count = 1; // the records in so many lines from there on are taken out
    /// Converts as the records name the systems. Without one, only the height of a point measured by GNSS follows its
    /// position.
    std::shared_ptr<PositionConverter> positions = {};
    bool endsSetup = false; // the one in force stands on a point that stays wrong
    bool takesAlike = false, takesMarks = false; // see Correction

    /// The text as it goes into the file: on one line, and a comment marked as such.
    QString record() const;
    bool changesPoints() const { return kind == Replace || kind == InsertHeights || kind == TakeOut; }
};

/// All that the edit changes: what tells the corrected values again, and what is computed from them. Its line is one of
/// the file in use.
Corrected correctedBy(const CTDSRaw &raw, const RawFiles &files, RawEdit edit);

/// What the surveyor was asked about, so that a large file is read and corrected only once for it.
struct AskedEdit {
    RawFiles files = {};
    qint64 size = 0; // of the file in use then
    std::optional<Corrected> corrected = {}; // none where no point changes
};
/// Writes the new file whole, with comments that tell of the change to this record and to those that repeat it. The old
/// one stays as a backup, unless an earlier change has made one.
[[nodiscard]] std::optional<Failure> writeRawEdit(
    CTDSRaw &raw, const RawEdit &edit, AskedEdit &asked, bool hasBackup = false);
/// Without asking. `lines` become those of the new file.
[[nodiscard]] std::optional<Failure> applyRawEdit(
    CTDSRaw &raw, const RawEdit &edit, QStringList &lines, bool hasBackup = false);

/// All that the adjustment wrote that this record belongs to, to be taken out with it; a single record otherwise.
RawEdit wholeAdjustment(const QStringList &lines, qsizetype line);
/// Without the comments between them.
qsizetype countTakenOut(const QStringList &lines, const RawEdit &edit);

/// The control points whose pairs in the local transformation have coordinates that the change corrects. These stay, so
/// that the transformation would no longer put what was measured on the control.
QStringList pairsOutOfReach(const RecordChange &change);
/// The point that the edited record gave and that no record gives any more. It stays as it is, whatever is corrected.
/// Empty when there is none.
QString pointWithoutRecord(const QStringList &lines, const RawEdit &edit);
/// The point of the edited record and the code that it gets by it. Nothing where it keeps its code, or has it from a
/// later correction.
std::optional<std::pair<QString, QString>> recodedPoint(
    const QStringList &lines, const RawEdit &edit, const CSvPnts &points);
/// Other lines, counted from 0, that give the points of these records other places, each with that record's line. They
/// were typed anew since, or before, and what was measured from there keeps to that one.
std::map<qsizetype, qsizetype> otherPlacesOf(const QStringList &lines, const std::vector<qsizetype> &places);
/// Of the points that this correction places, those that were typed elsewhere before. The records of that are noted as
/// alike.
QStringList noteFormerPlaces(RecordChange &change, const Correction &correction);
/// The station and the backsight that the edit gives to a record, as far as no record tells where they are.
QStringList newSetupPoints(const QStringList &lines, const RawEdit &edit);
/// The records above that give these points their places, with which the set-up counts. The project may have others by
/// now.
std::vector<qsizetype> placesOfSetup(const QStringList &lines, const RawEdit &edit);

/// The comment with the sight or the depth by which a replay finds this record's point; -1 for none.
qsizetype finderOf(const QStringList &lines, qsizetype line);
/// The nearest record of this kind at or above the line; empty when there is none.
QString recordAbove(const QStringList &lines, qsizetype line, QLatin1String kind);
/// Whether a record of this kind has a bearing on points.
bool isEditableRecord(const QString &record);
