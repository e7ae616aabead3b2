#include "survey/localization/movedways.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/somenames.h"
#include "job/notes/computednote.h"
#include "job/notes/replaynote.h"
#include "job/points/pointstore.h"
#include "job/raw/projectfiles.h"
#include "job/raw/rawlines.h"
#include "job/raw/rawmemory.h"
#include "job/raw/rawwriter.h"

#include <algorithm>
#include <ranges>

/// How far the step would put the places from where they are to lie; undefined where it leads elsewhere.
static double mismatch(const SiteMove &move, const MovedWays::Places &places)
{
    constexpr double rounded = 0.01; // typed values of the same way
    double most = crds_xyDefined(move.from) ? 0 : undefined;
    for (std::size_t i = 0; i < places.before.size(); ++i) {
        const PntXYZ moved = move.placeAfter(places.before[i]), &after = places.after[i];
        most = std::max({most, dist(moved, after), isDefined(after.z) ? std::abs(moved.z - after.z) : 0});
    }
    return most <= rounded ? most : undefined;
}

MovedWays::MovedWays(CSvPnts &points, const Marks &marks, const QStringList &chosen, bool mayBeAlone)
    : m_points(points),
      m_ofPlan(marks.ofPlan),
      m_mayBeAlone(mayBeAlone)
{
    for (const QString &mark : marks.onSite)
        m_onSite.insert(mark, points.pointRecord(mark).value_or(Pnt()));
    for (const QString &name : chosen)
        m_chosen.insert(inRecord(name).toUtf8(), {});
    m_toCome = m_chosen.size();
    const auto failure = readAllFiles(points.raw(), [this](qint64, QByteArrayView record, bool isDamaged) {
        if (isDamaged)
            return;
        if (const auto note = ReplayNote::read(record))
            return read(*note);
        readDeletion(record);
        if (!m_onSite.isEmpty())
            readMarks(record);
        if (!m_chosen.isEmpty())
            readChosen(record);
    });
    if (failure)
        m_ways.clear();
}

/// Another point gets the name.
void MovedWays::begin(const QString &name)
{
    const auto known = m_ways.find(name);
    if (known != m_ways.end() && known->now != 0)
        known->former.push_back(std::exchange(known->now, 0));
}

void MovedWays::readDeletion(QByteArrayView record)
{
    constexpr QByteArrayView start = "DP,PN";
    if (record.startsWith(start))
        begin(m_points.nameInRecords(recordText(record.sliced(start.size())).trimmed()));
}

void MovedWays::read(const ReplayNote &note)
{
    const QString name = m_points.nameInRecords(note.name);
    const auto known = m_ways.find(name);
    if (note.kind == ReplayNote::Remember) {
        m_moving = name;
        Way &now = m_ways[name].now;
        now = stepFrom(now, note.text);
    } else if (known == m_ways.end()) {
        return;
    } else if (note.kind == ReplayNote::Replace && std::exchange(m_moving, {}) != name) {
        begin(name);
    } else if (note.kind == ReplayNote::Restore) {
        if (known->now == 0 && !known->former.isEmpty()) {
            known->now = known->former.last();
            known->former.removeLast();
        }
        known->now = m_steps[known->now].before;
    } else if (note.kind == ReplayNote::Rename) {
        m_ways.insert(m_points.nameInRecords(note.text), m_ways.take(name));
    }
}

/// The longest way of one of these marks.
static double wayBetween(const QHash<QString, PntXYZ> &before, const QHash<QString, PntXYZ> &after)
{
    double longest = 0;
    for (const auto &[name, place] : before.asKeyValueRange())
        longest = std::max(longest, dist(place, after[name]));
    return longest;
}

void MovedWays::readMarks(QByteArrayView record)
{
    if (!record.startsWith("--Computed,PN"))
        return;
    const QByteArrayView fields = record.sliced(std::max<qsizetype>(record.indexOf(',', 13), 0));
    if (fields == m_bases) // of the many points of a step
        return;
    m_bases = fields.toByteArray();
    const auto note = ComputedNote::read(record);
    const auto isOfPlan = [this](const QString &name) { return m_ofPlan.contains(m_points.nameInRecords(name)); };
    if (!note || std::ranges::none_of(note->bases + note->backsights, isOfPlan))
        return;
    constexpr double farthest = 1; // else it is another mark
    QHash<QString, PntXYZ> places;
    for (const auto &[name, now] : m_onSite.asKeyValueRange()) {
        double least = farthest;
        for (const PntXYZ &then : note->places)
            if (const double away = dist(now, then); away < least)
                std::tie(least, places[name]) = std::pair(away, then);
    }
    const bool isKnown = !m_markPlaces.empty() && m_markPlaces.back().size() == places.size()
        && wayBetween(places, m_markPlaces.back()) == 0;
    if (!places.isEmpty() && !isKnown)
        m_markPlaces.push_back(places);
}

/// Typed or imported points.
void MovedWays::readChosen(QByteArrayView record)
{
    constexpr QByteArrayView start = "SP,PN";
    if (record.startsWith("--"))
        m_isList = record.startsWith("--Import Coordinate File") || (m_isList && !record.startsWith("--Next,"));
    if (!record.startsWith(start))
        return;
    const QByteArrayView name
        = record.sliced(start.size(), std::max(record.indexOf(',', start.size()), start.size()) - start.size());
    const auto chosen = m_chosen.find(QByteArray::fromRawData(name.data(), name.size()));
    if (chosen == m_chosen.end())
        return;
    chosen->isTyped = !m_isList;
    if (chosen->hasCome && !m_ways.contains(m_points.nameInRecords(recordText(name))))
        return;
    m_toCome -= chosen->hasCome ? 0 : 1;
    chosen->hasCome = true;
    m_allCame = m_steps.size();
}

bool MovedWays::wasTyped(const QString &point) const { return m_chosen.value(inRecord(point).toUtf8()).isTyped; }

std::vector<QHash<QString, PntXYZ>> MovedWays::formerMarks() const
{
    std::vector<QHash<QString, PntXYZ>> former;
    for (const auto &places : m_markPlaces | std::views::reverse) {
        if (wayBetween(places, m_onSite) > recordedPrecision)
            former.push_back(places);
    }
    return former;
}

MovedWays::Way MovedWays::stepFrom(Way way, const QString &text)
{
    const auto [next, isNew] = m_next.try_emplace({way, text}, m_steps.size());
    if (isNew) {
        const SiteMove move = SiteMove::fromText(text).value_or(SiteMove());
        m_steps.push_back({way, move, way == 0 ? move : m_steps[way].whole.followedBy(move)});
    }
    return next->second;
}

QStringList MovedWays::pointsOf(Way way) const
{
    QStringList names;
    for (const auto &[name, ways] : m_ways.asKeyValueRange()) {
        if (ways.now == way || ways.former.contains(way))
            names << name;
    }
    sortNames(names);
    return names;
}

QStringList MovedWays::thatWent(const QStringList &names, const Move &move) const
{
    QHash<Way, bool> known;
    const auto leadsThere = [&](Way way) {
        const PntXYZ first
            = m_steps[way].whole.from, // lies right whatever the scale is, and a few metres tell the turn
            beside{first.x + 5, first.y, 0};
        const Places places{{{first.x, first.y, 0}, beside}, {move({first.x, first.y, 0}), move(beside)}};
        const bool areBack = isDefined(mismatch(m_steps[way].whole, {places.before, places.before}));
        while (way != 0 && !isDefined(mismatch(m_steps[way].whole, places)))
            way = m_steps[way].before;
        return way != 0 && !areBack && !wasWithoutChosen(way);
    };
    QStringList went;
    for (const QString &name : names) {
        const Way way = m_ways.value(name).now;
        if (way != 0 && !known.contains(way))
            known.insert(way, leadsThere(way));
        if (known.value(way))
            went << name;
    }
    return went;
}

std::vector<std::pair<QString, SiteMove>> MovedWays::stepsOf(const QStringList &names) const
{
    std::vector<std::pair<Way, QString>> steps;
    for (const QString &name : names) {
        const Ways ways = m_ways.value(name);
        const Way last = ways.now == 0 && !ways.former.isEmpty() ? ways.former.last() : ways.now;
        for (Way way = last; way != 0; way = m_steps[way].before)
            steps.emplace_back(way, name);
    }
    std::ranges::stable_sort(steps, std::greater(), &std::pair<Way, QString>::first);
    std::vector<std::pair<QString, SiteMove>> moves;
    for (const auto &[way, name] : steps)
        moves.emplace_back(name, m_steps[way].move);
    return moves;
}

/// Of each way the part that leads to the places; 0 where none does.
std::vector<MovedWays::Way> MovedWays::partsTo(const Places &places) const
{
    constexpr double alike = 0.001;
    std::vector<double> off(1, undefined);
    for (Way way = 1; way < m_steps.size(); ++way)
        off.push_back(mismatch(m_steps[way].whole, places));
    const double least = std::ranges::min(off, {}, [](double each) { return isDefined(each) ? each : HUGE_VAL; });
    std::vector<Way> parts(m_steps.size());
    for (Way way = 1; way < m_steps.size(); ++way)
        parts[way] = off[way] <= least + alike ? way : parts[m_steps[way].before];
    return parts;
}

bool MovedWays::leadTo(const Places &places) const { return std::ranges::any_of(partsTo(places), std::identity()); }

QStringList MovedWays::pointsAt(const Places &places) const
{
    const std::vector<Way> parts = partsTo(places);
    QStringList names;
    for (const auto &[name, ways] : m_ways.asKeyValueRange()) {
        if (ways.now != 0 && parts[ways.now] == ways.now)
            names << name;
    }
    sortNames(names);
    return names;
}

std::optional<MovedWays::Further> MovedWays::furtherWay(const Places &from) const
{
    Places places = from;
    std::vector<Way> parts = partsTo(places);
    std::vector<int> counts(m_steps.size());
    for (const Ways &ways : m_ways) {
        ++counts[ways.now];
        for (const Way former : ways.former)
            ++counts[former];
    }
    counts[0] = 0;
    std::optional<Further> found;
    for (Way last = 0;;) { // who has gone on with them may have been brought there in one step, and have gone on again
        Way further = 0;
        for (Way way = last + 1; way < m_steps.size(); ++way)
            if (parts[way] != 0 && parts[way] != way && !wasWithoutChosen(parts[way]) && counts[way] > 0
                && counts[way] >= counts[further])
                further = way;
        if (further == 0)
            return found;
        const SiteMove since = m_steps[parts[further]].whole.reversed().followedBy(m_steps[further].whole);
        for (PntXYZ &place : places.after)
            place = since.placeAfter(place);
        found = Further{found ? found->way.followedBy(since) : since, pointsOf(further)};
        last = further;
        parts = partsTo(places);
    }
}

bool MovedWays::hasStep(Way way, const Places &places) const
{
    while (way != 0 && !isDefined(mismatch(m_steps[way].move, places)))
        way = m_steps[way].before;
    return way != 0;
}

QStringList MovedWays::alreadyMoved(const QString &point, const Places &places) const
{
    const Way own = m_ways.value(point).now;
    if (own == 0 || hasStep(own, places))
        return {};
    Places soFar{places.before, places.before};
    for (PntXYZ &place : soFar.before)
        place = m_steps[own].whole.reversed().placeAfter(place);
    for (Way way = m_steps.size() - 1; way > 0; --way) {
        if (wasWithoutChosen(way) || !isDefined(mismatch(m_steps[way].whole, soFar)) || !hasStep(way, places))
            continue;
        if (const QStringList others = pointsOf(way); !others.isEmpty())
            return others;
    }
    return {};
}
