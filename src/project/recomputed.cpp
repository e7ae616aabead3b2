#include "project/recomputed.h"

#include "coordsys/localtransformation.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "job/notes/computednote.h"
#include "job/points/pointstore.h"
#include "job/raw/valuesbypoint.h"
#include "job/replay/rawreplay.h"
#include "text_project_records.h"

#include <algorithm>

Recomputed compareRecomputed(const CSvPnts &project, const ReplayResult &replayed, const ReplayResult &before)
{
    Recomputed found;
    QSet<QString> moved;
    for (const ReplayedPoint &point : replayed.points) {
        const auto stored = project.pointRecord(point.record.name);
        if (!stored)
            found.returned << point.record.name;
        if (!stored || isAtPlace(*stored, point.record))
            continue;
        found.moved << point.record.name;
        moved.insert(point.record.name);
    }
    const auto hasMoved = [&moved](const QString &name) { return moved.contains(name); };
    for (const auto &[name, place] : replayed.observed.asKeyValueRange()) {
        if (!hasMoved(name) && !isAtPlace(before.observed.value(name, place), place))
            found.stayed << name;
    }
    for (std::size_t i = 0; i < replayed.stakes.size() && replayed.stakes.size() == before.stakes.size(); ++i) {
        if (!isAtPlace(before.stakes[i].place, replayed.stakes[i].place))
            found.stakes << i;
    }
    found.isTransformationOutdated = std::ranges::any_of(replayed.state.localizationPoints,
        [&](const structPntPairs &pair) { return pair.usage != PairNotUsed && hasMoved(pair.point.name); });
    return found;
}

void Recomputed::add(const Recomputed &other)
{
    moved << other.moved;
    moved.removeDuplicates();
    returned << other.returned;
    stayed << other.stayed;
    stayed.removeDuplicates();
    stakes |= other.stakes;
    isTransformationOutdated |= other.isTransformationOutdated;
}

QString Recomputed::text() const
{
    QStringList parts;
    if (!moved.isEmpty())
        parts << (moved.size() == 1
                ? CLoadStr(text::PointHasMoved).arg(moved.first())
                : CLoadStr(text::PointsHaveMoved).arg(withThousands(moved.size()), shortList(moved)));
    if (!returned.isEmpty())
        parts << CLoadStr(text::PointsAreBack).arg(shortList(returned));
    if (!stayed.isEmpty())
        parts << CLoadStr(text::PointsHaveStayed).arg(shortList(stayed));
    if (!stakes.isEmpty())
        parts << CLoadStr(text::StakesAreOff).arg(withThousands(stakes.size()));
    if (isTransformationOutdated)
        parts << CLoadStr(text::FitHasStayed);
    return parts.join(QStringLiteral("\n\n"));
}

namespace {

/// One reading of the records, to find what rests on moved points.
struct RestSearch {
    QHash<QString, Moved> moved;
    QSet<QString> names; // of the points to follow, from their beginnings
    QHash<qint64, Moved> off; // how points have moved or are off, by the lines with which they begin

    ValuesByPoint<qint64> lines = {}; // with which the points begin; -1 if no record does
    QHash<QString, Moved> computed = {}; // how the next record of a point is off
    Moved setup = Moved::Not, base = Moved::Not, sights = Moved::Not;
    QByteArray last = {}; // code of the last record

    Moved of(const QString &name) const { return off.value(lines.value(name.trimmed())); }
    void add(const QString &name, Moved how);
    void readComment(QByteArrayView comment);
    void readPoint(qint64 line, const RawFields &fields, bool isNew);
    void read(qint64 line, QByteArrayView record);
};

void RestSearch::add(const QString &name, Moved how)
{
    names.insert(name);
    if (const qint64 line = lines.value(name); line != 0)
        off[line] = std::max(off[line], how);
}

void RestSearch::readComment(QByteArrayView comment)
{
    const auto note = ReplayNote::read(comment);
    if (note && note->kind == ReplayNote::Rename && names.contains(asRecordText(note->text).trimmed()))
        names.insert(note->name);
    if (note && note->kind == ReplayNote::Typed && last == "AP" && !moved.contains(note->name))
        lines.remove(note->name); // its place was typed, and rests on nothing
    const auto result = ComputedNote::read(comment);
    for (const QString &from : result ? result->bases : QStringList())
        if (last != "RE" || of(from) > Moved::ByReplay) // a replay finds the elevation from a benchmark again
            computed[result->point] = std::max(computed[result->point], of(from));
}

void RestSearch::readPoint(qint64 line, const RawFields &fields, bool isNew)
{
    const Moved measured = fields.is("SP")   ? std::exchange(sights, Moved::Not)
        : fields.is("GS") || fields.is("GK") ? base
        : fields.is("AP")                    ? Moved::Not
                                             : setup;
    Moved how = computed.take(lines.name);
    if (isNew && measured > Moved::ByReplay)
        how = std::max(how, measured);
    if (isNew && (how != Moved::Not || names.contains(lines.name))) // what rests on a replaced point is off as well
        lines.insert(lines.name, moved.contains(lines.name) && lines.former ? lines.former : line);
    if (how != Moved::Not)
        add(lines.name, how);
}

void RestSearch::read(qint64 line, QByteArrayView record)
{
    if (record.startsWith("--"))
        readComment(record);
    const auto given = lines.read(record);
    const RawFields fields(record);
    QString first, second;
    if (given)
        readPoint(line, fields, given == ReplayNote::Replace);
    else if (fields.is("BK") && fields.text(1, "OP", first) && fields.text(2, "BP", second))
        setup = std::max(of(first), of(second) == Moved::InPlan ? Moved::InPlan : Moved::Not);
    else if (fields.is("BP") && fields.text(1, "PN", first))
        base = of(first);
    else if (fields.is("RS") && fields.text(1, "PN", first))
        sights = std::max(sights, of(first));
    if (!fields.isComment())
        last = fields.code().toByteArray();
}

} // namespace

QStringList pointsRestingOn(const QHash<QString, Moved> &moved, CSvPnts &points, qint64 to)
{
    RestSearch search, last;
    for (const auto &[name, how] : moved.asKeyValueRange())
        search.moved.insert(asRecordText(name), how);
    do { // again, as a reading may find former names of a point, or that an earlier point rests on a later one
        search = last = {search.moved, search.names, search.off};
        for (const QString &name : last.names)
            search.lines.insert(name, -1);
        std::ignore = points.raw().readRecords(
            [&search](qint64 line, QByteArrayView record, bool) { search.read(line, record); }, 0, to);
        for (const auto &[name, how] : search.moved.asKeyValueRange())
            search.add(name, how);
    } while (search.names != last.names || search.off != last.off);
    QStringList resting;
    for (const auto &[name, line] : search.lines.asKeyValueRange()) {
        if (search.off.contains(line) && !search.moved.contains(name) && points.PointExists(points.nameInRecords(name)))
            resting << points.nameInRecords(name);
    }
    resting.sort();
    return resting;
}
