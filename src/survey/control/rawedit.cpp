#include "survey/control/rawedit.h"

#include "coordsys/localtransformation.h"
#include "corrections/giver.h"
#include "corrections/recordline.h"
#include "foundation/text.h"
#include "job/notes/depthnote.h"
#include "job/notes/recordwords.h"
#include "job/notes/sightnote.h"
#include "job/points/codechange.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "text_control.h"
#include "text_setup.h"

#include <QFile>

#include <algorithm>

namespace {

const QString commentMark = QStringLiteral("--");

Correction correctionBy(const CTDSRaw &raw, const QStringList &lines, const RawEdit &edit)
{
    Correction correction;
    if (edit.kind == RawEdit::InsertHeights)
        correction.inserted.emplace_back(aboveNotes(lines, edit.line), edit.record());
    for (qsizetype line = edit.line; edit.kind == RawEdit::TakeOut && line < edit.line + edit.count; ++line) {
        if (line < lines.size() && !lines[line].startsWith(commentMark))
            correction.given.emplace(line, QString());
    }
    if (edit.kind != RawEdit::Replace)
        return correction;
    correction = correctionOf(raw, lines, edit.line, edit.record(), edit.positions.get());
    if (const qsizetype finder = finderOf(lines, edit.line); finder >= 0) // the corrected place holds
        correction.given.emplace(finder, QString());
    return correction;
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

Corrected correctedBy(const CTDSRaw &raw, const RawFiles &files, RawEdit edit)
{
    edit.line += files.begin;
    Correction correction = correctionBy(raw, files.lines, edit);
    correction.takesAlike = edit.takesAlike;
    correction.takesMarks = edit.takesMarks;
    return correct(raw, files.lines, correction, edit.positions.get());
}

std::optional<Failure> writeRawEdit(CTDSRaw &raw, const RawEdit &edit, AskedEdit &asked, bool hasBackup)
{
    auto &[files, size, corrected] = asked;
    if (raw.size() != size) { // records were added while the surveyor was asked
        corrected.reset();
        if (auto failure = files.read(raw))
            return failure;
    }
    QStringList changed = files.inUse();
    if (edit.kind != RawEdit::AppendComment && (edit.line < 0 || edit.line >= changed.size()))
        return Failure{CLoadStr(text::RawLineGone)};
    QString backup;
    if (edit.changesPoints() && !corrected)
        corrected = correctedBy(raw, files, edit);
    if (!edit.changesPoints())
        changed.insert(edit.kind == RawEdit::AppendComment ? changed.size() : edit.line, edit.record());
    if (auto failure = edit.changesPoints()
            ? files.write(raw, *corrected, recordWords::heightsInserted, edit.endsSetup, backup)
            : raw.BackupFile(changed, &backup))
        return failure;
    if (hasBackup)
        QFile::remove(backup);
    return std::nullopt;
}

std::optional<Failure> applyRawEdit(CTDSRaw &raw, const RawEdit &edit, QStringList &lines, bool hasBackup)
{
    AskedEdit unasked{.size = -1};
    if (auto failure = writeRawEdit(raw, edit, unasked, hasBackup))
        return failure;
    return readRawLines(raw, lines);
}

// Only an adjustment writes such records without a note, one after the other, for points that were there before.
RawEdit wholeAdjustment(const QStringList &lines, qsizetype line)
{
    const QString mark = editedComment({}); // of those that were corrected since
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

bool isEditableRecord(const QString &record)
{
    constexpr const char *kinds[] = {"MO", "SP", "OC", "GS", "AP", "BK", "BR", "LS", "HA", "VA", "CT", "RP", "SS", "OB",
        "SK", "TR", "EP", "BP", "AH", "CS", "DP", "RS", "RE"};
    return std::ranges::any_of(kinds, [&](const char *kind) { return record.startsWith(QLatin1String(kind)); });
}

// ---- What stays behind

namespace {

QString field(const RawFields &fields, int index, const char (&key)[3])
{
    QString text;
    fields.text(index, key, text);
    return text.trimmed();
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

std::map<qsizetype, qsizetype> otherPlacesOf(const QStringList &lines, const std::vector<qsizetype> &places)
{
    struct Point {
        qsizetype line;
        bool isPast = false; // its name is another one's
        std::vector<qsizetype> others = {};
    };
    QHash<QString, Point> points;
    for (const qsizetype line : places) {
        if (isRecord(lines[line], "SP"))
            points.insert(fieldOf(lines[line], 1).trimmed(), {line});
    }
    const auto isElsewhere = [&](const QString &record, qsizetype place) {
        return std::ranges::any_of(std::initializer_list<int>{northField, eastField, elevationField}, [&](int field) {
            return std::abs(numberIn(record, field) - numberIn(lines[place], field)) > 2 * recordedPrecision;
        });
    };
    for (qsizetype other = 0; !points.isEmpty() && other < lines.size(); ++other) {
        const QString &record = lines[other];
        const auto note = ReplayNote::isNote(record.toUtf8()) ? ReplayNote::read(record.toUtf8()) : std::nullopt;
        const bool isPlace = isRecord(record, "SP"), isEnd = isRecord(record, "DP"),
                   isTakenBack = note && note->kind == ReplayNote::TakeBack;
        const auto point = isPlace || isEnd ? points.find(fieldOf(record, 1).trimmed())
            : isTakenBack                   ? points.find(note->name)
                                            : points.end();
        if (point == points.end() || point->isPast)
            continue;
        if (isEnd && other > point->line)
            point->isPast = true;
        else if (isEnd)
            point->others.clear();
        else if (isTakenBack && !point->others.empty())
            point->others.pop_back();
        else if (isPlace && isElsewhere(record, point->line))
            point->others.push_back(other);
    }
    std::map<qsizetype, qsizetype> found;
    for (const Point &point : std::as_const(points)) {
        for (const qsizetype other : point.others)
            found.emplace(other, point.line);
    }
    return found;
}

QStringList noteFormerPlaces(RecordChange &change, const Correction &correction)
{
    std::vector<qsizetype> given;
    std::map<QString, QStringList> places;
    bool isElevation = false; // the next record only gives that, in place of a benchmark's
    for (const auto &[line, record] : correction.given) {
        given.push_back(line);
        const QString &now = change.after[line];
        const QStringList fields = now.split(u',');
        if (const auto note = ReplayNote::read(now.toUtf8()))
            isElevation = note->isGivenSince();
        else if (isRecord(now, "SP") || (std::exchange(isElevation, false) && isRecord(now, "AP")))
            places.try_emplace(fieldOf(now, 1), fields).first->second[elevationField] = fields[elevationField];
    }
    QHash<QString, qsizetype> levelled; // by the point's name
    for (const qsizetype line : correction.levelled)
        levelled.insert(fieldOf(change.after[line], 1), line);
    QStringList typedOver;
    for (const auto [line, place] : otherPlacesOf(change.after, given)) {
        const QString name = fieldOf(change.after[place], 1);
        QStringList fields = change.after[line].split(u',');
        for (const int field : {northField, eastField, elevationField})
            fields[field] = places[name][field];
        if (const auto level = levelled.constFind(name); level != levelled.cend() && *level < line)
            fields[elevationField] = change.after[*level].section(u',', elevationField, elevationField);
        const QString right = fields.join(u',');
        if (right == change.after[line]) // a new raw data file has told it again
            continue;
        typedOver << name.trimmed();
        change.alike.emplace_back(line, right);
    }
    typedOver.removeDuplicates();
    return typedOver;
}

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

QStringList pairsOutOfReach(const RecordChange &change)
{
    constexpr double rounding = 0.001;
    const QStringList &lines = change.before, &after = change.after;
    QList<Pnt> corrected;
    QMap<QString, bool> pairs; // as they were recorded last
    bool isMeasuredAnew = false; // the position that the next pair was taken from
    bool isConverted = false; // the next pair is only told again, in another coordinate system
    bool isOfOtherSystem = false, isOfOtherGeoid = false; // than its record names from now on
    const auto isRenamed
        = [&](qsizetype line, int field) { return fieldOf(after[line], field) != fieldOf(lines[line], field); };
    const auto nameIn = [&lines](qsizetype line) { return nameSince(lines, line, fieldOf(lines[line], 1)); };
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (isRecord(lines[line], "CS"))
            isOfOtherSystem = isRenamed(line, 3);
        else if (isRecord(lines[line], "VA"))
            isOfOtherGeoid = isRenamed(line, 7);
        isConverted = isRecord(lines[line], {"CS", "VA"})
            || (isConverted && (isRecord(lines[line], "RP") || lines[line].startsWith("--")));
        if (isRecord(lines[line], "CT") && fieldOf(lines[line], 2) == QString::number(PairDeleted))
            pairs.remove(nameIn(line));
        if (isRecord(lines[line], "EP"))
            isMeasuredAnew = after[line] != lines[line];
        else if (isRecord(lines[line], {"GS", "GK"}) || lines[line].startsWith(u"--Checked,")) // its own
            isMeasuredAnew = false;
        const bool isPair = isRecord(lines[line], "RP");
        const auto before = isPair || after[line] != lines[line] ? placeIn(lines[line]) : std::nullopt;
        if (!before)
            continue;
        if (isPair && std::exchange(isMeasuredAnew, false))
            corrected << *before;
        if (isPair) {
            const auto isOfPair = [&before](const Pnt &place) { return place.IsNear(*before, rounding); };
            bool &isHeld = pairs[nameIn(line)];
            isHeld = after[line] == lines[line]
                && (isOfOtherSystem || isOfOtherGeoid || (isConverted && isHeld)
                    || std::ranges::any_of(corrected, isOfPair));
        } else if (const auto now = placeIn(after[line]); !now || !now->IsNear(*before, rounding)) {
            corrected << *before;
        }
    }
    return pairs.keys(true);
}

QString pointWithoutRecord(const QStringList &lines, const RawEdit &edit)
{
    const QString name = edit.kind == RawEdit::Replace ? givenPoint(lines.value(edit.line)) : QString();
    if (name.isEmpty() || givenPoint(edit.record()) == name)
        return {};
    return isGivenElsewhere(name, lines, edit.line) ? QString() : name;
}

std::optional<std::pair<QString, QString>> recodedPoint(
    const QStringList &lines, const RawEdit &edit, const CSvPnts &points)
{
    const QString record = lines.value(edit.line), name = points.nameInRecords(givenPoint(record));
    const auto codeIn = [](const QString &text) {
        Pnt point;
        takeTypedCode(point, text.section(QStringLiteral(",--"), 1));
        return point.code;
    };
    const QString before = codeIn(record), now = codeIn(edit.record());
    const auto stored = edit.kind == RawEdit::Replace ? points.pointRecord(name) : std::nullopt;
    const bool isRecoded
        = stored && stored->code == before && now != before && givenPoint(edit.record()) == givenPoint(record);
    return isRecoded ? std::optional(std::pair(name, now)) : std::nullopt;
}

/// The station and the backsight that the edit gives to a record.
static QStringList otherSetupPoints(const QStringList &lines, const RawEdit &edit)
{
    const QByteArray before = lines.value(edit.line).toUtf8(), now = edit.record().toUtf8();
    const RawFields old(before), fields(now);
    if (edit.kind != RawEdit::Replace || now.startsWith("--"))
        return {};
    QStringList names;
    const QString station = field(fields, 1, "OP"), backsight = field(fields, 2, "BP");
    if (station != field(old, 1, "OP"))
        names << station;
    if (backsight != field(old, 2, "BP") && backsight != u"0") // the records' word for a set-up by azimuth
        names << backsight;
    return names;
}

QStringList newSetupPoints(const QStringList &lines, const RawEdit &edit)
{
    QStringList names = isRecord(edit.record(), "OC") ? QStringList() : otherSetupPoints(lines, edit);
    names.removeIf([&](const QString &name) { return isGivenElsewhere(name, lines, edit.line); });
    return names;
}

std::vector<qsizetype> placesOfSetup(const QStringList &lines, const RawEdit &edit)
{
    std::vector<qsizetype> places;
    for (const QString &name : otherSetupPoints(lines, edit)) {
        qsizetype line = edit.line - 1;
        while (line >= 0 && !(isRecord(lines[line], "SP") && fieldOf(lines[line], 1).trimmed() == name))
            --line;
        if (line >= 0)
            places.push_back(line);
    }
    return places;
}
