#include "exchange/points/siteedits.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/somenames.h"
#include "job/notes/listednote.h"
#include "job/notes/replaynote.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/raw/rawlines.h"
#include "job/raw/rawwriter.h"

#include <algorithm>
#include <cmath>

void writeMarks(
    RawWriter &records, const QString &point, ComputedNote marks, const PointSource &points, const QSet<QString> &along)
{
    const auto isElsewhere = [&](const QString &mark) {
        const Pnt now = points.pointRecord(points.nameInRecords(mark)).value_or(Pnt());
        return along.contains(now.name) || !(dist(now, marks.places.value(mark)) <= recordedPrecision);
    };
    marks.point = point;
    marks.bases.removeIf(isElsewhere);
    marks.backsights.removeIf(isElsewhere);
    marks.backsights.removeDuplicates();
    writeComputedNote(records, marks);
}

SiteEdits::SiteEdits(CSvPnts &points, const List &list) : m_points(points), m_list(list)
{
    for (const QString &name : list.places.keys() + list.codes.keys())
        m_known[name];
    const auto failure = m_known.isEmpty()
        ? std::nullopt
        : points.raw().readRecords([&](qint64, QByteArrayView record, bool isDamaged) {
              if (isDamaged || record.startsWith("--QM:Traits")) // most of half a million
                  return;
              if (const auto note = ReplayNote::read(record))
                  return read(*note);
              if (record.startsWith("--Computed,PN"))
                  m_computed = record.toByteArray();
              else if (!record.startsWith("--"))
                  m_computed.clear();
              if (const auto listed = ListedNote::read(record))
                  m_merged.insert(points.nameInRecords(listed->point), listed->place);
              else if (record.startsWith("--"))
                  m_isList
                      = record.startsWith("--Import Coordinate File") || (m_isList && !record.startsWith("--Next,"));
              const RawFields fields(record);
              QString name;
              if (!fields.isComment() && (fields.text(1, "PN", name) || fields.text(2, "FP", name)))
                  readPoint(points.nameInRecords(name.trimmed()), fields, record);
          });
    if (failure)
        m_known.clear();
    for (const Half half : {InPlan, InHeight})
        m_edits[half] = failure ? Edits() : findEdits(half);
}

void SiteEdits::read(const ReplayNote &note)
{
    const QString name = m_points.nameInRecords(note.name);
    if (note.kind == ReplayNote::Remember) {
        Way &way = m_ways[name];
        const Way next = qHash(note.text, way);
        if (!m_steps.contains(next))
            m_steps.insert(next, nextStep(way, note.text));
        way = next;
    } else if (note.kind == ReplayNote::Restore) {
        m_ways[name] = m_steps.value(m_ways.value(name)).before;
    }
}

SiteEdits::Step SiteEdits::nextStep(Way before, const QString &text) const
{
    const SiteMove move = SiteMove::fromText(text).value_or(SiteMove());
    ComputedNote marks = ComputedNote::read(m_computed).value_or(ComputedNote());
    for (QStringList *names : {&marks.bases, &marks.backsights})
        names->removeIf([&marks](const QString &name) { return marks.movedAlong.contains(name); });
    if (before == 0)
        return {before, move, marks};
    const Step &last = *m_steps.find(before);
    marks.bases += last.marks.bases;
    marks.backsights += last.marks.backsights;
    marks.places.insert(last.marks.places);
    return {before, last.whole.followedBy(move), marks};
}

static PntXYZ halfOf(const PntXYZ &place, bool isHeight)
{
    return isHeight ? PntXYZ{0, 0, place.z} : PntXYZ{place.x, place.y, 0};
}

void SiteEdits::readPoint(const QString &name, const RawFields &fields, QByteArrayView record)
{
    PntXYZ told;
    const bool isPlace = fields.is("SP") && fields.number(2, "N ", told.y) && fields.number(3, "E ", told.x);
    const PntXYZ merged = isPlace ? m_merged.take(name) : PntXYZ();
    const bool isMerged = crds_xyDefined(merged);
    if (isPlace && m_isList && !isMerged)
        m_ways.remove(name);
    const auto known = m_known.find(name);
    if (known == m_known.end())
        return;
    const qsizetype text = record.lastIndexOf(",--");
    const auto code = m_list.codes.constFind(name);
    known->isFormerCode
        |= code != m_list.codes.cend() && text > 0 && recordText(record.sliced(text + 3)) == inRecord(*code);
    if (!isPlace)
        return;
    fields.number(4, "EL", told.z);
    const PntXYZ listed = isMerged ? merged : told, list = m_list.places.value(name);
    for (const Half half : {InPlan, InHeight}) {
        const auto isSame
            = [&](const PntXYZ &place) { return m_list.isSamePlace(halfOf(place, half), halfOf(list, half)); };
        known->isFormer[half] |= isSame(told) || isSame(listed);
        known->isOfList[half] |= m_isList && isSame(listed);
    }
    if (m_isList || !known->isListed)
        known->listed = listed;
    known->isListed = true;
}

SiteEdits::Compared SiteEdits::compareHalf(const QString &name, Half half) const
{
    const Known known = m_known.value(name);
    const PntXYZ now = m_points.FindPoint(name)->NewPnt();
    PntXYZ list = m_list.places.value(name);
    if (!isDefined(list.z))
        list.z = now.z;
    Compared point{halfOf(list, half), halfOf(now, half), halfOf(known.listed, half), halfOf(list, half)};
    if (m_list.isSamePlace(point.list, point.now) || known.isFormer[half])
        point.merged = point.now;
    if (!known.isListed || (m_list.isSamePlace(point.listed, point.now) && !isPivot(name)))
        return point;
    const Way way = m_ways.value(name);
    const SiteMove move = m_steps.value(way).whole;
    const PntXYZ moved = halfOf(move.placeAfter(known.listed), half), along = halfOf(move.placeAfter(list), half);
    const PntXYZ beside{point.now.x - moved.x, point.now.y - moved.y, point.now.z - moved.z};
    if (!isDefined(beside.x + beside.y + beside.z))
        return point;
    point.along = {along.x + beside.x, along.y + beside.y, along.z + beside.z};
    const auto thousandths = [](double length) { return qint64(std::llround(1000 * length)); };
    point.edit = {way, thousandths(beside.x), thousandths(beside.y), thousandths(beside.z)};
    return point;
}

static double away(const PntXYZ &one, const PntXYZ &other)
{
    return std::hypot(one.x - other.x, one.y - other.y, one.z - other.z);
}

/// Who lays such a plan onto the site lays the next one, too.
bool SiteEdits::isFromFar(const QString &name) const
{
    return dist(m_known.value(name).listed, m_points.FindPoint(name)->NewPnt()) >= m_list.near;
}

/// Such a point lies in each list where it lies now, also in one that knows nothing of the turn.
bool SiteEdits::isPivot(const QString &name) const
{
    const CgPointQM *point = m_points.FindPoint(name);
    return point && m_list.isSamePlace(m_steps[m_ways[name]].whole.placeAfter(point->NewPnt()), point->NewPnt());
}

/// The last one had another place or elevation.
bool SiteEdits::isOfEarlierList(const QString &name) const
{
    const double otherRounding = m_list.near / 1000; // a centimetre
    return std::ranges::any_of(std::initializer_list<Half>{InPlan, InHeight}, [&](Half half) {
        const Compared point = compareHalf(name, half);
        return m_known[name].isOfList[half] && away(point.list, point.listed) > otherRounding
            && !m_list.isSamePlace(point.list, point.now);
    });
}

SiteEdits::Edits SiteEdits::findEdits(Half half) const
{
    constexpr double muchNearer = 10; // as the surveyor had told the office
    Edits edits;
    QSet<Way> doubtful; // which other points of the list may tell
    for (const auto &[name, place] : m_list.places.asKeyValueRange()) {
        const Compared point = compareHalf(name, half);
        if (!isDefined(point.along.x) || (half == InHeight && !isDefined(place.z)))
            continue;
        if (m_list.isSamePlace(point.list, point.now)) {
            ++edits[point.edit].with;
        } else if (m_list.isSamePlace(point.list, point.listed)) {
            ++edits[point.edit].without;
        } else if (point.edit.way != 0) {
            doubtful.insert(point.edit.way);
            Told &told = edits[{point.edit.way}];
            if (away(point.list, point.now) * muchNearer <= away(point.list, point.listed))
                ++told.likelyWith;
            else if (!isFromFar(name))
                ++told.likelyWithout;
        }
    }
    QSet<QString> others;
    for (const auto &[name, way] : m_ways.asKeyValueRange()) {
        if (doubtful.contains(way) && !m_list.places.contains(name) && !isPivot(name))
            others.insert(name);
    }
    for (const QString &name : others.isEmpty() ? QStringList() : m_list.having(others))
        ++edits[{m_ways.value(name)}].with;
    return edits;
}

/// Corners that were moved with others stay with them. Where the list has new places for all, only the surveyor knows.
bool SiteEdits::goAlong(const Edit &edit, Half half) const
{
    const auto toldIn = [&](Half each) {
        const auto found = m_edits[each].find(edit);
        return found == m_edits[each].end() ? Told() : found->second;
    };
    const Told told = toldIn(half);
    if (told.with > 0 || told.without > 0)
        return told.with == 0 && told.without >= (edit.isMove() ? 1 : 2);
    if (!edit.isMove())
        return false;
    // Elevations were raised by the step that has moved the places.
    const Told inPlan = toldIn(InPlan);
    return (inPlan.with == 0 && inPlan.without > 0) || told.likelyWithout > told.likelyWith;
}

PntXYZ SiteEdits::mergedHalf(const QString &name, Half half) const
{
    const Compared point = compareHalf(name, half);
    if (!isDefined(point.along.x) || away(point.merged, point.now) == 0)
        return point.merged;
    if (goAlong(point.edit, half))
        return point.along;
    // One that was typed since, and that the list has elsewhere by now, stays with those that were moved with it.
    const Way way = point.edit.way;
    return way != 0 && goAlong({way}, half) ? halfOf(m_steps[way].whole.placeAfter(m_list.places[name]), half)
                                            : point.merged;
}

PntXYZ SiteEdits::mergedPlace(const QString &name) const
{
    const PntXYZ list = m_list.places[name], now = m_points.FindPoint(name)->NewPnt(), plan = mergedHalf(name, InPlan);
    double height = mergedHalf(name, InHeight).z;
    // What is to be laid onto the site again is also raised again.
    const bool isLaidAgain = m_list.isSamePlace(plan, {list.x, list.y, 0})
        && !m_list.isSamePlace(plan, {now.x, now.y, 0}) && isFromFar(name);
    if (isLaidAgain && isDefined(list.z) && height != list.z)
        height -= m_steps.value(m_ways.value(name)).whole.rise;
    return {plan.x, plan.y, height};
}

/// What is new beside one goes along with the turn, too.
void SiteEdits::addPivots(Outcome &outcome) const
{
    QSet<Way> turns;
    for (const QString &name : outcome.moves.keys()) {
        if (!isPivot(name)) // as all are that were moved there and back
            turns.insert(m_ways[name]);
    }
    QSet<QString> pivots;
    for (const auto &[name, way] : m_ways.asKeyValueRange()) {
        if (turns.contains(way) && isPivot(name))
            pivots.insert(name);
    }
    for (const QString &name : pivots.isEmpty() ? QStringList() : m_list.having(pivots)) {
        outcome.moves.insert(name, m_steps[m_ways[name]].whole);
        if (!m_known.contains(name))
            outcome.points << name;
    }
}

SiteEdits::Outcome SiteEdits::compare() const
{
    Outcome outcome;
    if (m_known.isEmpty())
        return outcome;
    for (const auto &[name, known] : m_known.asKeyValueRange()) {
        const auto place = m_list.places.constFind(name);
        const Pnt now = m_points.FindPoint(name)->NewPnt();
        Pnt merged = now;
        if (place != m_list.places.cend()) {
            static_cast<PntXYZ &>(merged) = mergedPlace(name);
            if (m_list.isSamePlace(merged, {place->x, place->y, isDefined(place->z) ? place->z : now.z}))
                continue;
            if (const Way way = m_ways.value(name); way != 0 && (!isFromFar(name) || goAlong({way}, InPlan))) {
                outcome.moves.insert(name, m_steps[way].whole);
                outcome.marks.insert(name, m_steps[way].marks);
            }
            if (isOfEarlierList(name))
                outcome.earlier << name;
        } else if (!known.isFormerCode) {
            continue;
        }
        outcome.points << name;
        const bool isMoved = !m_list.isSamePlace(merged, now);
        if (isMoved || !known.isFormerCode)
            merged.code = m_list.codes.value(name, now.code);
        if (isMoved || merged.code != now.code)
            outcome.merged.insert(name, merged);
    }
    addPivots(outcome);
    sortNames(outcome.points);
    sortNames(outcome.earlier);
    return outcome;
}
