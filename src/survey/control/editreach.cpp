#include "survey/control/editreach.h"

#include "coordsys/localtransformation.h"
#include "foundation/geometry/cogorecords.h"
#include "job/notes/replaynote.h"
#include "job/raw/rawfields.h"
#include "survey/control/lastingnames.h"
#include "survey/control/recordline.h"
#include "survey/control/storedresults.h"

namespace {

QString field(const RawFields &fields, int index, const char (&key)[3])
{
    QString text;
    fields.text(index, key, text);
    return text.trimmed();
}

/// The name of the point that the record puts in its place; a set-up only repeats its station.
QString givenPoint(const QString &line)
{
    const QByteArray record = line.toUtf8();
    const RawFields fields(record);
    if (fields.is("SS") || fields.is("TR") || fields.is("OB"))
        return field(fields, 2, "FP");
    return fields.is("SP") || fields.is("GS") || fields.is("AP") ? field(fields, 1, "PN") : QString();
}

bool isGivenElsewhere(const QString &name, const QStringList &lines, qsizetype edited)
{
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (line != edited && givenPoint(lines[line]) == name)
            return true;
    }
    return false;
}

} // namespace

/// Nothing for records without coordinates.
static std::optional<Pnt> placeIn(const QString &line)
{
    const QByteArray record = line.toUtf8();
    const RawFields fields(record);
    Pnt place;
    const bool isPlace = isRecord(line, {"GS", "GK", "AP", "RP"}) && fields.number(2, "N ", place.y)
        && fields.number(3, "E ", place.x) && fields.number(4, "EL", place.z);
    return isPlace ? std::optional(place) : std::nullopt;
}

QStringList pairsOutOfReach(const QStringList &lines, const WithRepeats &after, const RawEdit &edit)
{
    if (!edit.changesPoints())
        return {};
    constexpr double rounding = 0.001;
    const LastingNames names(lines);
    const auto lineAfter = [&](qsizetype line) {
        return edit.kind == RawEdit::Replace && line == edit.line ? edit.record() : after.lines[line];
    };
    QList<Pnt> corrected;
    QMap<QString, bool> pairs; // as they were recorded last
    bool isConverted = false; // the next pair is only told again, in another coordinate system
    bool isOfOtherSystem = false, isOfOtherGeoid = false; // than its record names from now on
    const auto isRenamed
        = [&](qsizetype line, int field) { return fieldOf(lineAfter(line), field) != fieldOf(lines[line], field); };
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (isRecord(lines[line], "CS"))
            isOfOtherSystem = isRenamed(line, 3);
        else if (isRecord(lines[line], "VA"))
            isOfOtherGeoid = isRenamed(line, 7);
        isConverted = isRecord(lines[line], {"CS", "VA"})
            || (isConverted && (isRecord(lines[line], "RP") || lines[line].startsWith("--")));
        if (isRecord(lines[line], "CT") && fieldOf(lines[line], 2) == QString::number(PairDeleted))
            pairs.remove(fieldOf(names.lines()[line], 1));
        const bool isPair = isRecord(lines[line], "RP");
        const auto before = isPair || lineAfter(line) != lines[line] ? placeIn(lines[line]) : std::nullopt;
        if (!before)
            continue;
        if (isPair) {
            const auto isOfPair = [&before](const Pnt &place) { return place.IsNear(*before, rounding); };
            bool &isHeld = pairs[fieldOf(names.lines()[line], 1)];
            isHeld = isOfOtherSystem || isOfOtherGeoid || (isConverted && isHeld)
                || std::ranges::any_of(corrected, isOfPair);
        } else if (const auto now = placeIn(lineAfter(line)); !now || !now->IsNear(*before, rounding)) {
            corrected << *before;
        }
    }
    QStringList held = pairs.keys(true);
    for (QString &name : held)
        name = names.now(name);
    return held;
}

RecordChange changeOf(const QStringList &lines, const WithRepeats &after, const RawEdit &edit)
{
    RecordChange change{.before = lines, .after = after.lines, .alike = after.alike};
    for (qsizetype line = 0; line < lines.size() && edit.kind != RawEdit::InsertHeights; ++line) {
        if (edit.changesLine(line))
            change.after[line] = edit.kind == RawEdit::Replace ? edit.record() : QLatin1String("--") + lines[line];
    }
    if (const qsizetype finder = edit.kind == RawEdit::Replace ? finderOf(lines, edit.line) : -1; finder >= 0)
        change.after[finder] = QStringLiteral("--");
    // Corrected, a record that only told its point again gives it.
    if (edit.kind == RawEdit::Replace && edit.line > 0 && isPassedOver(lines, edit.line, edit.record()))
        change.after[edit.line - 1] = ReplayNote{ReplayNote::Replace, fieldOf(edit.record(), 1)}.line();
    if (edit.kind == RawEdit::InsertHeights)
        change.inserted.emplace_back(aboveNotes(lines, edit.line), edit.record());
    return change;
}

Consequences consequencesOf(const CTDSRaw &raw, const QStringList &lines, const WithRepeats &after, const RawEdit &edit,
    FollowedResults *followed)
{
    if (!edit.changesPoints())
        return {};
    RecordChange change = changeOf(lines, after, edit);
    FollowedResults results = followResults(raw, change, edit.positions.get());
    if (followed)
        *followed = std::move(results);
    return findConsequences(raw, change, edit.positions.get());
}

QString pointWithoutRecord(const QStringList &lines, const RawEdit &edit)
{
    const QString name = edit.kind == RawEdit::Replace ? givenPoint(lines.value(edit.line)) : QString();
    if (name.isEmpty() || givenPoint(edit.record()) == name)
        return {};
    return isGivenElsewhere(name, lines, edit.line) ? QString() : name;
}

QStringList newSetupPoints(const QStringList &lines, const RawEdit &edit)
{
    const QByteArray before = lines.value(edit.line).toUtf8(), now = edit.record().toUtf8();
    const RawFields old(before), fields(now);
    if (edit.kind != RawEdit::Replace || now.startsWith("--") || fields.is("OC"))
        return {};
    QStringList names;
    const QString station = field(fields, 1, "OP"), backsight = field(fields, 2, "BP");
    if (station != field(old, 1, "OP"))
        names << station;
    if (backsight != field(old, 2, "BP") && backsight != u"0") // the records' word for a set-up by azimuth
        names << backsight;
    names.removeIf([&](const QString &name) { return isGivenElsewhere(name, lines, edit.line); });
    return names;
}
