#include "project/recomputed.h"

#include "coordsys/localtransformation.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "job/notes/computednote.h"
#include "job/notes/depthnote.h"
#include "job/notes/sightnote.h"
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
    std::vector<structPntPairs> pairs = before.state.localizationPoints;
    found.isTransformationOutdated = !IsIdentity(replayed.state.station.localization)
        && std::ranges::any_of(replayed.state.localizationPoints, [&](const structPntPairs &pair) {
               const QString &name = pair.point.name; // a base moves with its point, and so does the base's pair
               return pair.usage != PairNotUsed && !replayed.isPairOfBase(name)
                   && (hasMoved(name) || !isAtPlace(sourceOf(pairOf(pairs, name)), sourceOf(pair)));
           });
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

using enum Moved;

/// State of one pass over the records, which finds the points that depend on moved points.
struct RestSearch {
    QHash<QString, Moved> moved;
    QHash<qint64, Moved> off; // how points have moved or are outdated, by the line number of their first record
    ValuesByPoint<qint64> lines; // line number of each point's first record; -1 if no record gives the point
    QHash<QString, Moved> computed; // how the next record of a computed point is outdated, by the point's name
    Moved setup = Not, base = Not, sights = Not;
    QByteArray last; // code of the last record

    Moved of(const QString &name) const { return off.value(lines.value(name.trimmed())); }
    void add(const QString &name, Moved how)
    {
        lines.names.insert(name); // the next pass follows the point from its first record
        if (const qint64 line = lines.value(name); line != 0)
            off[line] = std::max(off[line], how);
    }
    void readComment(QByteArrayView comment)
    {
        const auto note = ReplayNote::read(comment);
        if (note && note->kind == ReplayNote::Typed && last == "AP" && !moved.contains(note->name))
            lines.remove(note->name); // a typed position depends on no other point
        const auto result = ComputedNote::read(comment);
        for (const QString &from : result ? result->bases : QStringList())
            if (last != "RE" || of(from) > ByReplay) // a replay computes the elevation from a benchmark again
                computed[result->point] = std::max(computed[result->point], of(from));
        // A replay also computes corners again from their set-up, and depths from the point above.
        const auto follow = [this](const QString &point) {
            if (computed.value(point) == ByReplay)
                computed.remove(point);
        };
        if (const auto sight = SightNote::read(comment))
            follow(sight->point);
        if (const auto depth = DepthNote::read(comment))
            follow(depth->point);
    }
    void readPoint(qint64 line, const RawFields &fields, bool isNew)
    {
        const Moved measured = fields.is("SP") || fields.is("AP") ? std::exchange(sights, Not)
            : fields.is("GS") || fields.is("GK")                  ? base
                                                                  : setup;
        Moved how = computed.take(lines.name);
        // A point that was moved by hand still depends on the points from which its former place was computed.
        if (isNew && fields.is("AP") && off.value(lines.former) == ByReplay)
            how = std::max(how, ByReplay);
        if (isNew && measured > ByReplay)
            how = std::max(how, measured);
        // Points that depend on the replaced point are outdated as well.
        if (isNew && moved.contains(lines.name) && lines.former)
            lines.insert(lines.name, lines.former);
        else if (isNew && (how != Not || lines.names.contains(lines.name)))
            lines.insert(lines.name, line);
        if (how != Not)
            add(lines.name, how);
    }
    void read(qint64 line, QByteArrayView record)
    {
        const RawFields fields(record);
        const auto given = lines.read(record);
        QString first, second;
        if (fields.isComment())
            return readComment(record);
        if (given)
            readPoint(line, fields, given == ReplayNote::Replace);
        else if (fields.is("BK") && fields.text(1, "OP", first) && fields.text(2, "BP", second))
            setup = std::max(of(first), of(second) == InPlan ? InPlan : Not);
        else if (fields.is("BP") && fields.text(1, "PN", first))
            base = of(first);
        else if (fields.is("RS") && fields.text(1, "PN", first))
            sights = std::max(sights, of(first));
        last = fields.code().toByteArray();
    }
};

} // namespace

QStringList pointsRestingOn(const QHash<QString, Moved> &moved, CSvPnts &points, qint64 to)
{
    RestSearch search, last;
    for (const auto &[name, how] : moved.asKeyValueRange())
        search.moved.insert(asRecordText(name), how);
    do { // Repeated, because a pass may find former names of a point, or that an earlier point depends on a later one.
        last = std::exchange(search, {.moved = search.moved, .off = search.off});
        for (const QString &name : search.lines.names = last.lines.names)
            search.lines.insert(name, -1);
        std::ignore = points.raw().readRecords(
            [&search](qint64 line, QByteArrayView record, bool) { search.read(line, record); }, 0, to);
        for (const auto &[name, how] : search.moved.asKeyValueRange())
            search.add(name, how);
    } while (search.lines.names != last.lines.names || search.off != last.off);
    QStringList resting;
    for (const auto &[name, line] : search.lines.asKeyValueRange())
        if (search.off.contains(line) && !search.moved.contains(name) && points.PointExists(points.nameInRecords(name)))
            resting << points.nameInRecords(name);
    resting.sort();
    return resting;
}
