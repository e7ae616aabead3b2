#include "survey/localization/movedways.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/somenames.h"
#include "job/notes/computednote.h"
#include "job/notes/listednote.h"
#include "job/notes/replaynote.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfile.h"
#include "job/raw/rawlines.h"
#include "job/raw/rawmemory.h"
#include "job/raw/rawwriter.h"

#include <algorithm>
#include <ranges>

constexpr double rounded = 0.01, alike = 0.001; // typed values of the same way

/// Undefined where they are others.
static double mismatch(const std::vector<PntXYZ> &places, const std::vector<PntXYZ> &others)
{
    double most = 0;
    for (std::size_t i = 0; i < places.size(); ++i) {
        const PntXYZ &one = places[i], &other = others[i];
        most = std::max({most, dist(one, other), isDefined(other.z) ? std::abs(one.z - other.z) : 0});
    }
    return most <= rounded ? most : undefined;
}

static std::vector<PntXYZ> placesAfter(const SiteMove &move, std::vector<PntXYZ> places)
{
    for (PntXYZ &place : places)
        place = move.placeAfter(place);
    return places;
}

/// How far the step would put the places from where they are to lie; undefined where it leads elsewhere.
static double mismatch(const SiteMove &move, const MovedWays::Places &places)
{
    return crds_xyDefined(move.from) ? mismatch(placesAfter(move, places.before), places.after) : undefined;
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
    const auto failure = points.raw().readRecords([this](qint64, QByteArrayView record, bool isDamaged) {
        if (isDamaged)
            return;
        if (const auto note = ReplayNote::read(record))
            return read(*note);
        if (const auto listed = ListedNote::read(record))
            m_goneAlong.insert(m_moving = m_points.nameInRecords(listed->point));
        if (record.startsWith("--Computed,PN"))
            m_computed = record.toByteArray();
        else if (!record.startsWith("--"))
            m_computed.clear();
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
    if (known == m_ways.end() || known->now == 0)
        return;
    known->former.push_back(std::exchange(known->now, 0));
    known->sinceFormer = m_steps.size();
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
        m_goneAlong.remove(name);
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
    places.insert(m_inPlan);
    const bool isKnown = !m_markPlaces.empty() && m_markPlaces.back().size() == places.size()
        && wayBetween(places, m_markPlaces.back()) == 0;
    if (!places.isEmpty() && !isKnown)
        m_markPlaces.push_back(places);
}

static PntXYZ placeIn(QByteArrayView record)
{
    PntXYZ place;
    for (const QString &field : recordText(record).split(u',').mid(2, 3)) {
        for (const auto &[key, coordinate] : {std::pair(u"N ", &place.y), {u"E ", &place.x}, {u"EL", &place.z}})
            if (field.startsWith(key))
                *coordinate = field.sliced(2).toDouble();
    }
    return place;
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
    if (const QString point = m_points.nameInRecords(recordText(name)); m_ofPlan.contains(point))
        m_inPlan[point] = placeIn(record);
    if (chosen->hasCome && !m_ways.contains(m_points.nameInRecords(recordText(name))))
        return;
    m_toCome -= chosen->hasCome ? 0 : 1;
    chosen->hasCome = true;
    m_allCame = m_steps.size();
}

bool MovedWays::wasTyped(const QString &point) const { return m_chosen.value(inRecord(point).toUtf8()).isTyped; }

std::vector<QHash<QString, PntXYZ>> MovedWays::formerMarks() const
{
    QHash<QString, PntXYZ> now = m_onSite;
    now.insert(m_inPlan);
    std::vector<QHash<QString, PntXYZ>> former;
    for (const auto &places : m_markPlaces | std::views::reverse) {
        if (wayBetween(places, now) > recordedPrecision)
            former.push_back(places);
    }
    return former;
}

MovedWays::Way MovedWays::stepFrom(Way way, const QString &text)
{
    const auto [next, isNew] = m_next.try_emplace({way, text}, m_steps.size());
    if (isNew) {
        const SiteMove move = SiteMove::fromText(text).value_or(SiteMove());
        m_steps.push_back({way, move, way == 0 ? move : m_steps[way].whole.followedBy(move), marksOfNext()});
    }
    return next->second;
}

ComputedNote MovedWays::marksOfNext() const
{
    ComputedNote marks = ComputedNote::read(m_computed).value_or(ComputedNote());
    for (QStringList *names : {&marks.bases, &marks.backsights})
        names->removeIf([&marks](const QString &name) { return marks.movedAlong.contains(name); });
    return marks;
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

QStringList MovedWays::pointsAt(const Places &places, bool orFormer) const
{
    const std::vector<Way> parts = partsTo(places);
    const auto isThere = [&parts](Way way) { return way != 0 && parts[way] == way; };
    QStringList names;
    for (const auto &[name, ways] : m_ways.asKeyValueRange()) {
        if (isThere(ways.now) || (orFormer && std::ranges::any_of(ways.former, isThere)))
            names << name;
    }
    sortNames(names);
    return names;
}

static ComputedNote both(ComputedNote marks, const ComputedNote &next)
{
    marks.bases += next.bases;
    marks.backsights += next.backsights;
    marks.places.insert(next.places);
    return marks;
}

std::vector<MovedWays::End> MovedWays::endsFrom(const Places &laid) const
{
    const std::vector<Way> parts = partsTo(laid);
    std::vector<End> ends(m_steps.size());
    PointCells<Way> known(rounded);
    for (Way way = 1; way < m_steps.size(); ++way) {
        const Step &step = m_steps[way];
        const End &before = ends[step.before];
        End &end = ends[way];
        if (parts[way] == way && !wasWithoutChosen(way)) {
            end.since = {.from = laid.after.front(), .to = laid.after.front()};
        } else if (before.first != 0) {
            end.since = before.since.followedBy(step.move);
            end.marks = both(before.marks, step.marks);
        }
        ends[before.first].lastLeft = way;
        const bool isKnown = crds_xyDefined(end.since.from);
        end.places = isKnown ? placesAfter(end.since, laid.after) : placesAfter(step.whole, laid.before);
        double least = isKnown ? alike : rounded;
        known.eachNear(end.places.front(), [&](Way other, double) {
            if (const double off = mismatch(end.places, ends[other].places); off <= least)
                std::tie(least, end.first) = std::pair(off, other);
        });
        if (!isKnown && end.first != 0) { // who goes on with others is brought there in one step
            end.since = ends[end.first].since;
            end.marks = ends[end.first].marks;
        } else if (isKnown && end.first == 0) {
            end.first = way;
            known.add(end.places.front(), way);
        }
    }
    return ends;
}

/// The last one of the point, or of those that had its name before; 0 where others have gone on without it since.
MovedWays::Way MovedWays::endOf(const Ways &ways, const std::vector<End> &ends) const
{
    if (ends[ways.now].first != 0)
        return ways.now;
    const auto former = ways.former | std::views::reverse;
    const auto last = std::ranges::find_if(former, [&ends](Way way) { return ends[way].first != 0; });
    return last != former.end() && ends[ends[*last].first].lastLeft < ways.sinceFormer ? *last : 0;
}

/// Who has another name now goes as the nearest one in the plan. After typed numbers only as the one that had the same
/// place there: a footpath's edge runs beside the kerb that was lowered before it.
PointCells<MovedWays::Way> MovedWays::endsInPlan(const std::vector<End> &ends) const
{
    const double farthest = m_mayBeAlone ? 0.1 : 3; // from one version to the next
    PointCells<Way> places(farthest);
    for (const auto &[name, ways] : m_ways.asKeyValueRange()) {
        const Way end = endOf(ways, ends);
        const PntXYZ place = end == 0 ? Pnt() : m_points.pointRecord(name).value_or(Pnt());
        places.add(ways.now == 0 ? place : m_steps[ways.now].whole.reversed().placeAfter(place), end);
    }
    return places;
}

MovedWays::Further MovedWays::furtherWays(const Places &laid, const QStringList &names) const
{
    const std::vector<End> ends = endsFrom(laid);
    std::vector<int> counts(ends.size());
    for (const Ways &ways : m_ways)
        ++counts[ends[endOf(ways, ends)].first];
    counts[0] = 0;
    const auto start = Way(std::ranges::find_if(ends, std::identity(), &End::first) - ends.begin());
    const int stayed = start < ends.size() ? std::exchange(counts[start], 0) : 0;
    const auto most = Way(std::ranges::max_element(counts) - counts.begin());
    Further found{.ways = {.ways = {{.from = laid.after.front(), .to = laid.after.front()}}, .marks = {{}}}};
    if (counts[most] == 0)
        return found;
    for (const End &end : ends | std::views::drop(1)) {
        found.ways.ways.push_back(end.since);
        found.ways.marks.push_back(end.marks);
    }

    std::vector<bool> isFollowed(ends.size());
    const auto follow = [&](const QString &name, Way way) {
        if (ends[way].first != start) {
            found.ways.ofPoint.insert(name, way);
            isFollowed[ends[way].first] = true;
        }
    };
    QStringList others;
    for (const QString &name : names) {
        if (const Way end = endOf(m_ways.value(name), ends); end != 0)
            follow(name, end);
        else
            others << name;
    }
    const PointCells<Way> inPlan = others.isEmpty() ? PointCells<Way>(1) : endsInPlan(ends);
    std::vector<std::optional<Way>> nearest;
    for (const QString &name : others)
        nearest.push_back(inPlan.nearest(m_points.pointRecord(name).value_or(Pnt())));
    if (m_mayBeAlone && 2 * std::ranges::count(nearest, std::optional<Way>()) > names.size())
        return found; // the next building is lowered as far as this one was at first
    for (qsizetype i = 0; i < others.size(); ++i)
        follow(others[i], nearest[std::size_t(i)].value_or(counts[most] < stayed ? start : most));
    found.isLikely = !found.ways.isEmpty();
    for (const QString &name : found.isLikely ? QStringList() : others)
        follow(name, most);
    for (const auto &[name, ways] : m_ways.asKeyValueRange()) {
        if (isFollowed[ends[endOf(ways, ends)].first])
            found.points << name;
    }
    sortNames(found.points);
    return found;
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
