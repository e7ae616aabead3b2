#include "corrections/traversestart.h"

#include "corrections/editedrecords.h"
#include "corrections/giver.h"
#include "corrections/recordline.h"
#include "job/orientate.h"
#include "job/raw/rawwriter.h"

namespace {

/// A point on the way up through the records, where it may have had another name.
struct PointAbove {
    QString now;
    QString then = inRecord(now);

    bool isIn(const QString &line, int field) const { return fieldOf(line, field).trimmed() == then; }
};

void passRename(const QString &line, std::initializer_list<PointAbove *> points)
{
    const auto note = renameIn(line);
    for (PointAbove *point : points) {
        if (note && inRecord(note->text) == point->then)
            point->then = inRecord(note->name);
    }
}

/// The last shot from the one to the other, with the names that they had then; -1 for none.
qsizetype shotBetween(const QStringList &lines, PointAbove &from, PointAbove to)
{
    qsizetype line = lines.size() - 1;
    for (; line >= 0; --line) {
        const QString &record = lines[line];
        if (!isRemark(record) && record.section(u',', 2, 2).startsWith(u"FP") && from.isIn(record, 1)
            && to.isIn(record, 2))
            break;
        passRename(record, {&from, &to});
    }
    return line;
}

/// The line in which the office had given the point then; nothing for another one.
std::optional<qsizetype> typedPlaceAbove(const QStringList &lines, qsizetype line, PointAbove point)
{
    while (--line >= 0) {
        passRename(lines[line], {&point});
        if (point.isIn(lines[line], 1) && isRecord(lines[line], "SP"))
            return line;
        if (point.isIn(lines[line], 1) && isRecord(lines[line], {"AP", "DP", "GS", "GK"}))
            break;
    }
    return std::nullopt;
}

enum class Since { AsBefore, TypedAnew, Elsewhere };

/// What has become of a point behind that line. Whatever moved it with others has moved the traverse, too.
Since sinceThen(const QStringList &lines, qsizetype line, QString name)
{
    Since since = Since::AsBefore;
    bool isAnew = false; // a new file tells all points again
    for (; line < lines.size(); ++line) {
        const QString &record = lines[line];
        if (const auto note = record.startsWith(u"--QM:") ? ReplayNote::read(record.toUtf8()) : std::nullopt) {
            if (note->kind == ReplayNote::Rename && inRecord(note->name) == name)
                name = inRecord(note->text);
            else if (note->kind == ReplayNote::Replace || note->kind == ReplayNote::Move
                || note->kind == ReplayNote::Elevation)
                isAnew = inRecord(note->name) == name;
        }
        if (isRemark(record))
            continue;
        if (fieldOf(record, 1).trimmed() == name) {
            if (isRecord(record, "AP") && since == Since::TypedAnew) // its place is not the one that was typed
                since = Since::Elsewhere;
            if (isAnew && isRecord(record, {"SP", "GS", "GK"}))
                since = isRecord(record, "SP") ? Since::TypedAnew : Since::Elsewhere;
        }
        isAnew = false;
    }
    return since;
}

QString withPlace(const QString &record, const PntXYZ &place)
{
    constexpr int decimals = 4;
    QStringList fields = record.split(u',');
    for (const auto &[field, value] :
        {std::pair(northField, place.y), {eastField, place.x}, {elevationField, place.z}}) {
        if (isDefined(value))
            fields[field] = fields[field].left(2) + QString::number(value, 'f', decimals);
    }
    return fields.join(u',');
}

} // namespace

RevisedStart revisedStartOf(const CTDSRaw &raw, const QStringList &traverse, const QString &closingStation,
    const QStringList &lines, const PointSource &points, PositionConverter *positions)
{
    RevisedStart revised;
    if (traverse.size() < 3) // a single shot is no traverse yet
        return revised;
    PointAbove start{traverse.front()}, last{closingStation};
    const qsizetype leg = shotBetween(lines, start, {traverse[1]}),
                    closing = closingStation.isEmpty() ? -1 : shotBetween(lines, last, {traverse.back()});
    qsizetype line = leg;
    while (line >= 0 && !isRecord(lines[line], "BK"))
        --line;
    if (line < 0 || !start.isIn(lines[line], 1))
        return revised;
    const QString to = fieldOf(lines[line], 2).trimmed();
    const bool hasBacksight
        = to != u"0" || (line > 0 && lines[line - 1] == ReplayNote{ReplayNote::BacksightZero}.line());
    std::vector<std::pair<PointAbove, qsizetype>> known{{start, leg}};
    if (hasBacksight)
        known.push_back({{nameSince(lines, line, to), to}, leg});
    if (closing >= 0 && closingStation != start.now)
        known.push_back({last, closing});
    for (const auto &[point, shot] : known) {
        const auto place = points.pointRecord(points.nameInRecords(point.now));
        const Since since = place ? sinceThen(lines, shot, point.then) : Since::AsBefore;
        const auto given = since == Since::TypedAnew ? typedPlaceAbove(lines, shot, point) : std::nullopt;
        if (since != Since::AsBefore && !given)
            revised.elsewhere << place->name;
        if (!given)
            continue;
        const QString &record = lines[*given];
        if (isAtPlace(
                {numberIn(record, eastField), numberIn(record, northField), numberIn(record, elevationField)}, *place))
            continue;
        revised.points << place->name;
        Correction correction = correctionOf(raw, lines, *given, withPlace(record, *place), positions);
        revised.correction.given.merge(correction.given);
        std::ranges::move(correction.inserted, std::back_inserter(revised.correction.inserted));
    }
    return revised;
}
