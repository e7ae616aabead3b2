#include "survey/control/rawedit.h"

#include "job/notes/recordwords.h"
#include "job/notes/replaynote.h"
#include "job/raw/recordline.h"
#include "survey/control/heightcorrection.h"

#include <algorithm>

namespace {

const QString commentMark = QStringLiteral("--");

constexpr int backsightField = 2, azimuthField = 3; // in BK records

/// Returns the field with the reading of the backsight in a BK or BR record.
int readingFieldOf(const QString &record) { return isRecord(record, "BK") ? 4 : 3; }

QString withField(const QString &record, int field, QStringView value)
{
    QStringList fields = record.split(u',');
    if (field < fields.size())
        fields[field] = fields[field].left(2) + value.toString();
    return fields.join(u',');
}

/// Returns a BK or BR record with the values that `edited`, another record of the same set-up, has instead of those in
/// `before`.
QString withBacksightOf(QString record, const QString &before, const QString &edited)
{
    const auto follow = [&](int field, int editedField) {
        if (fieldOf(record, field) == fieldOf(before, editedField))
            record = withField(record, field, fieldIn(edited, editedField));
    };
    follow(backsightField, backsightField);
    follow(readingFieldOf(record), readingFieldOf(before));
    if (isRecord(record, "BK") && isRecord(before, "BK"))
        follow(azimuthField, azimuthField);
    return record;
}

/// Returns the lines of the set-up that contains `line`: the first one, and the one after the last. Includes the
/// repetition of the set-up above the mean of a reciprocal leg.
std::pair<qsizetype, qsizetype> wholeSetup(const QStringList &lines, qsizetype line)
{
    const auto [first, last] = setupAround(lines, line);
    for (qsizetype above = last - 1; last < lines.size() && isRemark(lines[above]); --above) {
        if (lines[above] == commentMark + recordWords::reciprocalLeg)
            return {first, setupAround(lines, last).second};
    }
    return {first, last};
}

} // namespace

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

RecordEdits editsOf(const QStringList &lines, const RawEdit &edit)
{
    const QString record = edit.record();
    if (edit.kind == RawEdit::AppendComment)
        return {.inserted = {{lines.size(), record}}};
    if (edit.kind != RawEdit::Replace)
        return {.inserted = {{edit.kind == RawEdit::InsertHeights ? aboveNotes(lines, edit.line) : edit.line, record}}};
    const QString &before = lines[edit.line];
    constexpr QLatin1String roverAntenna("AH,DC2");
    if (before.startsWith(roverAntenna) && record.startsWith(roverAntenna))
        return withAntenna(lines, edit.line, record);
    constexpr int heightField = 4; // of a position, and of the point that was measured there
    const double lower = numberIn(before, heightField) - numberIn(record, heightField);
    RecordEdits edits;
    if (isRecord(before, {"EP", "GS"}) && isDefined(lower) && lower != 0)
        edits = lowerPosition(lines, edit.line, lower);
    // The instrument height is the same in the whole set-up, whose records may be repeated.
    if (isRecord(before, "LS") && numberIn(before, instrumentField) != numberIn(record, instrumentField))
        edits = withHeight(lines, {MeasuredHeight::Instrument, {}, {edit.line}}, numberIn(record, instrumentField));
    edits.changed[edit.line] = record;
    if (!isRecord(before, {"OC", "BK", "BR"}) || before.left(2) != record.left(2))
        return edits;
    const auto [first, last] = wholeSetup(lines, edit.line);
    const QString station = fieldOf(before, 1);
    for (qsizetype line = first; line < last; ++line) {
        if (line == edit.line)
            continue;
        QString same = lines[line];
        if (isRecord(same, {"OC", "BK", "BR", "SS", "TR", "SK", "RE", "RB", "RF"}) && fieldOf(same, 1) == station)
            same = withField(same, 1, fieldIn(record, 1));
        if (isRecord(before, {"BK", "BR"}) && isRecord(same, {"BK", "BR"}))
            same = withBacksightOf(same, before, record);
        if (same != lines[line])
            edits.changed.emplace(line, same);
    }
    return edits;
}

bool isEditableRecord(const QString &record)
{
    constexpr const char *kinds[] = {"MO", "SP", "OC", "GS", "AP", "BK", "BR", "LS", "HA", "VA", "CT", "RP", "SS", "OB",
        "SK", "TR", "EP", "BP", "AH", "CS", "DP", "RS", "RE"};
    return std::ranges::any_of(kinds, [&](const char *kind) { return record.startsWith(QLatin1String(kind)); });
}
