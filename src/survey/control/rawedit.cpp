#include "survey/control/rawedit.h"

#include "foundation/text.h"
#include "job/notes/depthnote.h"
#include "job/notes/replaynote.h"
#include "job/notes/sightnote.h"
#include "job/raw/rawfile.h"
#include "job/raw/recordedunits.h"
#include "survey/control/editreach.h"
#include "survey/control/editrepeats.h"
#include "survey/control/recordline.h"
#include "survey/control/storedresults.h"
#include "survey/control/toldplaces.h"
#include "text_control.h"

#include <QFile>

#include <algorithm>

namespace {

const QString commentMark = QStringLiteral("--");

QString editedMark() { return commentMark + CLoadStr(text::RawReplacedNote) + u' '; }

/// The old record stays as a comment.
void replaceRecord(QStringList &lines, qsizetype line, const QString &record)
{
    lines.insert(line + 1, record);
    lines[line].prepend(editedMark());
}

/// What the replay was told about the record in this line.
std::optional<ReplayNote::Kind> noteAbove(const QStringList &lines, qsizetype line)
{
    bool isRenamed = false; // a point with another name has a DP under the old one first
    while (--line >= 0) {
        if (const auto note = ReplayNote::read(lines[line].toUtf8()))
            return isRenamed && note->kind != ReplayNote::Rename ? std::nullopt : std::optional(note->kind);
        if (isRecord(lines[line], "DP") && !isRenamed)
            isRenamed = true;
        else if (!isRemark(lines[line]))
            break;
    }
    return std::nullopt;
}

/// Of the coordinates in this line, the last one that its note makes the replay pass over; 0 for none.
int lastPassedOver(const QStringList &lines, qsizetype line)
{
    const auto note = noteAbove(lines, line);
    const bool isToldAgain = note == ReplayNote::Keep || note == ReplayNote::Rename || note == ReplayNote::TakeBack;
    const bool isElevation = note == ReplayNote::Elevation || note == ReplayNote::Benchmark;
    return isToldAgain ? elevationField : isElevation ? eastField : 0;
}

bool hasOtherCoordinates(const QString &before, const QString &now, int last)
{
    return before.section(u',', northField, last) != now.section(u',', northField, last);
}

/// After another name or code, or a step taken back, a record only tells its point again, and the replay passes over
/// its coordinates. Once they are corrected they hold, as if they had been typed for the point.
void putInForce(QStringList &lines, qsizetype corrected)
{
    if (isRecord(lines[corrected], "EP")) { // whose height has corrected that of its point
        const auto isComment = [](const QString &line) { return line.startsWith(commentMark); };
        corrected = std::find_if_not(lines.begin() + corrected + 1, lines.end(), isComment) - lines.begin();
        if (corrected == lines.size())
            return;
    }
    const QString mark = editedMark(), &record = lines[corrected];
    const int last = lastPassedOver(lines, corrected);
    if (last == 0 || !lines[corrected - 1].startsWith(mark))
        return;
    const QString before = lines[corrected - 1].sliced(mark.size()), name = fieldOf(record, 1);
    const bool isMoved = hasOtherCoordinates(before, record, last);
    if (record.startsWith(commentMark) || fieldOf(before, 1) != name)
        return;
    if (isMoved || noteAbove(lines, corrected) == ReplayNote::TakeBack)
        lines.insert(corrected, ReplayNote{isMoved ? ReplayNote::Replace : ReplayNote::Keep, name}.line());
}

/// With all that repeats the edited record, or tells again what follows from it.
QStringList withFollowers(const CTDSRaw &raw, const QStringList &lines, const RawEdit &edit)
{
    const WithRepeats repeats = withRepeats(lines, edit);
    const RecordChange edited = changeOf(lines, repeats, edit);
    RecordChange told = edited;
    followResults(raw, told, edit.positions.get());
    followToldPlaces(raw, told, edit.positions.get());
    QStringList changed = repeats.lines;
    for (qsizetype line = 0; line < changed.size(); ++line) {
        if (told.after[line] != edited.after[line])
            changed[line] = told.after[line];
    }
    return changed;
}

/// Returns where the edited record stands then.
qsizetype changeRepeats(const CTDSRaw &raw, QStringList &lines, const RawEdit &edit)
{
    qsizetype edited = edit.line;
    const QStringList changed = withFollowers(raw, lines, edit);
    for (qsizetype line = changed.size() - 1; line >= 0; --line) {
        if (changed[line] != lines[line]) {
            replaceRecord(lines, line, changed[line]);
            edited += line < edit.line;
        }
    }
    return edited;
}

} // namespace

QString editedComment(const QString &record) { return editedMark() + record; }

QString RawEdit::record() const
{
    QString record = text;
    record.remove(u'\r').remove(u'\n');
    if (changesPoints())
        return record;
    if (!record.startsWith(commentMark))
        record.prepend(commentMark);
    return ReplayNote::isNote(record.toUtf8()) ? record.insert(commentMark.size(), u' ') : record;
}

std::optional<Failure> readRawLines(const CTDSRaw &raw, QStringList &lines)
{
    lines.clear();
    return raw.readRecords([&lines](qint64, QByteArrayView record, bool) { lines.append(recordText(record)); });
}

std::optional<Failure> applyRawEdit(CTDSRaw &raw, const RawEdit &edit, QStringList &lines, bool hasBackup)
{
    QStringList changed; // read again: records may have been added since the surveyor saw the file
    if (auto failure = readRawLines(raw, changed))
        return failure;
    if (edit.kind != RawEdit::AppendComment && (edit.line < 0 || edit.line >= changed.size()))
        return Failure{CLoadStr(text::RawLineGone)};
    const qsizetype edited = edit.changesPoints() ? changeRepeats(raw, changed, edit) : edit.line;
    switch (edit.kind) {
    case RawEdit::Replace:
        if (const qsizetype finder = finderOf(changed, edited); finder >= 0) // the corrected place holds
            changed[finder].prepend(editedMark());
        replaceRecord(changed, edited, edit.record());
        putInForce(changed, edited + 1);
        break;
    case RawEdit::InsertHeights: {
        const qsizetype line = aboveNotes(changed, edited);
        changed.insert(line, edit.record());
        changed.insert(line, commentMark + CLoadStr(text::RawHeightsNote));
        break;
    }
    case RawEdit::InsertComment:
        changed.insert(edit.line, edit.record());
        break;
    case RawEdit::AppendComment:
        changed.append(edit.record());
        break;
    case RawEdit::TakeOut:
        for (qsizetype line = edited; line < std::min(edited + edit.count, changed.size()); ++line) {
            if (!changed[line].startsWith(commentMark))
                changed[line].prepend(editedMark());
        }
    }
    if (edit.endsSetup)
        changed << ReplayNote{ReplayNote::EndSetup}.line();
    QString backup;
    if (auto failure = raw.BackupFile(changed, &backup))
        return failure;
    if (hasBackup)
        QFile::remove(backup);
    lines = changed;
    return std::nullopt;
}

// Only an adjustment writes such records without a note, one after the other, for points that were there before.
RawEdit wholeAdjustment(const QStringList &lines, qsizetype line)
{
    const QString mark = editedMark(); // of those that were corrected since
    const auto isAdjusted = [&](qsizetype at) {
        return at >= 0 && at < lines.size() && (isRecord(lines[at], "AP") || lines[at].startsWith(mark));
    };
    RawEdit edit{.kind = RawEdit::TakeOut, .line = line};
    if (!isRecord(lines.value(line), "AP"))
        return edit;
    while (isAdjusted(edit.line - 1))
        --edit.line;
    edit.count = line - edit.line + 1;
    while (isAdjusted(edit.line + edit.count))
        ++edit.count;
    const QString name = fieldOf(lines[line], 1);
    const bool isKnown = std::any_of(lines.begin(), lines.begin() + edit.line, [&name](const QString &record) {
        return record.contains("FP" + name + u',') || record.contains("PN" + name + u',');
    });
    return isKnown ? edit : RawEdit{.kind = RawEdit::TakeOut, .line = line};
}

qsizetype countTakenOut(const QStringList &lines, const RawEdit &edit)
{
    const auto first = lines.begin() + edit.line;
    return std::count_if(first, first + edit.count, [](const QString &line) { return !line.startsWith(commentMark); });
}

bool onlyTellsAgain(const QStringList &lines, qsizetype line) { return lastPassedOver(lines, line) == elevationField; }

bool isPassedOver(const QStringList &lines, qsizetype line, const QString &corrected)
{
    const int last = lastPassedOver(lines, line);
    return last == elevationField || (last != 0 && hasOtherCoordinates(lines[line], corrected, last));
}

// Nothing but a time stamp or a comment may come between a note and its record.
qsizetype aboveNotes(const QStringList &lines, qsizetype line)
{
    for (qsizetype above = line - 1; above >= 0 && isRemark(lines[above]); --above) {
        if (isRecord(lines[above], "JB") || lines[above].startsWith(u"--VS,") || isOwnComment(lines[above].toUtf8()))
            line = above;
    }
    return line;
}

qsizetype finderOf(const QStringList &lines, qsizetype line)
{
    const QString name = isRecord(lines[line], "SP") ? fieldOf(lines[line], 1) : QString();
    for (qsizetype above = line - 1; !name.isEmpty() && above >= 0 && isRemark(lines[above]); --above) {
        const QByteArray comment = lines[above].toUtf8();
        const auto sight = SightNote::read(comment);
        const auto depth = DepthNote::read(comment);
        if ((sight && sight->point == name) || (depth && depth->point == name))
            return above;
    }
    return -1;
}

QString recordAbove(const QStringList &lines, qsizetype line, QLatin1String kind)
{
    for (line = std::min(line, lines.size() - 1); line >= 0; --line) {
        if (lines[line].startsWith(kind))
            return lines[line];
    }
    return {};
}

CSurveyUtility unitsAt(const QStringList &lines, qsizetype line)
{
    constexpr int lengthField = 2, angleField = 6;
    const QString modes = recordAbove(lines, line, QLatin1String("MO")), length = fieldOf(modes, lengthField);
    const int angle = fieldOf(modes, angleField).toInt();
    CSurveyUtility units;
    units.SetDistanceUnits(length.isEmpty() ? unit::Metre : lengthUnitOfRecord(length.toInt()));
    units.SetAngleUnits(angle == 1 ? unit::Gon : angle == 2 ? unit::Radian : unit::Dms);
    return units;
}

bool isEditableRecord(const QString &record)
{
    constexpr const char *kinds[] = {"MO", "SP", "OC", "GS", "AP", "BK", "BR", "LS", "HA", "VA", "CT", "RP", "SS", "OB",
        "SK", "TR", "EP", "BP", "AH", "CS", "DP", "RS"};
    return std::ranges::any_of(kinds, [&](const char *kind) { return record.startsWith(QLatin1String(kind)); });
}
