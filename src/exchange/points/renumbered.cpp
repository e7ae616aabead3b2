#include "exchange/points/renumbered.h"

#include "datamodel/samecode.h"
#include "datamodel/xml/enumerations.h"
#include "exchange/pointcells.h"
#include "job/points/pointstore.h"
#include "job/replay/designednotes.h"

#include <algorithm>

namespace {

bool isOfDesign(const CgPointQM &point)
{
    return mayBeOfDesign(point.getRole()) && point.getRole() != EnumSurveyRoleType::controlPoint;
}

PntXYZ inPlan(const PntXYZ &place) { return {place.x, place.y, 0}; }

} // namespace

void RenumberedPoints::take(const Pnt &point)
{
    const CgPointQM *known = m_points.FindPoint(point.name);
    if (known && m_isSamePlace(inPlan(known->NewPnt()), inPlan(point))) {
        m_staying << point.name;
        return;
    }
    m_hasOthers |= known && !(isOfDesign(*known) && isSameCode(known->getCode(), point.code));
    if (known)
        m_moved << point.name;
    m_listed.push_back(point);
}

/// Those that lie where the list has another name.
RenumberedPoints::Former RenumberedPoints::findThere() const
{
    PointCells<const CgPointQM *> cells(m_metre);
    for (const CgPoint *each : m_points.collection()->points()) {
        const auto *point = static_cast<const CgPointQM *>(each);
        if (isOfDesign(*point) && !m_staying.contains(point->getName()))
            cells.add(point->NewPnt(), point);
    }
    Former former;
    QSet<const CgPointQM *> taken;
    for (const Pnt &now : m_listed) {
        const CgPointQM *there = nullptr;
        double least = 0.3 * m_metre; // else it is another floor
        cells.eachNear(now, [&](const CgPointQM *point, double) {
            const double higher = std::abs(point->getElevation() - now.z);
            if (higher > least || taken.contains(point) || !isSameCode(point->getCode(), now.code)
                || !m_isSamePlace(inPlan(point->NewPnt()), inPlan(now)))
                return;
            there = point;
            least = isDefined(higher) ? higher : least;
        });
        if (!there)
            continue;
        taken << there;
        former.insert(now.name, there->getName());
    }
    return former;
}

/// So many of those that would move.
qsizetype RenumberedPoints::countMoved(const Former &former) const
{
    return std::ranges::count_if(former, [this](const QString &name) { return m_moved.contains(name); });
}

/// Piles that were all moved by one bay lie where others were, too, but for the last ones.
bool RenumberedPoints::haveMovedAlike() const
{
    std::vector<PntXYZ> moves;
    for (const Pnt &now : m_listed) {
        if (const CgPointQM *before = m_moved.contains(now.name) ? m_points.FindPoint(now.name) : nullptr)
            moves.emplace_back(now.x - before->getEasting(), now.y - before->getNorthing(), 0);
    }
    const auto isAsFirst = [&moves](const PntXYZ &each) { return dist(each, moves.front()) < 0.01; };
    return std::ranges::all_of(moves, isAsFirst);
}

/// Of the others, each is the corner that has moved least. Where one that is still there lies nearer, it is a new one.
void RenumberedPoints::addNearest(Former &former) const
{
    const QSet<QString> there(former.cbegin(), former.cend());
    PointCells<QString> cells(3 * m_metre);
    for (const QString &name : there + m_moved + m_staying)
        cells.add(m_points.FindPoint(name)->NewPnt(), name);
    struct Pair {
        double away;
        QString now, before;
    };
    std::vector<Pair> pairs;
    for (const Pnt &now : m_listed) {
        const auto before = former.contains(now.name) ? std::nullopt : cells.nearest(now);
        const CgPointQM *point = before && !there.contains(*before) ? m_points.FindPoint(*before) : nullptr;
        if (point && m_moved.contains(*before) && isSameCode(point->getCode(), now.code))
            pairs.push_back({dist(point->NewPnt(), now), now.name, *before});
    }
    std::ranges::sort(pairs, {}, &Pair::away);
    QSet<QString> taken;
    for (const auto &[away, now, before] : pairs) {
        if (taken.contains(before))
            continue;
        former.insert(now, before);
        taken << before;
    }
}

QHash<QString, QString> RenumberedPoints::names() const
{
    Former former = findThere();
    constexpr qsizetype mostRenamed = 1000; // each is a step of its own
    const qsizetype moved = m_moved.size(), there = countMoved(former);
    if (m_hasOthers || there < 2 || 2 * there < moved || moved > mostRenamed || (there < moved && haveMovedAlike()))
        return {};
    addNearest(former);
    // One that the list drops would keep its place in the lines, under the name of a new one.
    if (countMoved(former) < moved)
        return {};
    QHash<QString, QString> names;
    for (const auto &[now, before] : former.asKeyValueRange())
        if (now != before)
            names.insert(before, now);
    return names;
}

std::optional<Failure> renamePoints(CSvPnts &points, QHash<QString, QString> names)
{
    QHash<QString, QString> takers;
    for (const auto &[before, now] : names.asKeyValueRange())
        takers.insert(now, before);
    const auto fill = [&](QString free) -> std::optional<Failure> {
        while (takers.contains(free)) {
            const QString taker = takers.take(free);
            if (auto failure = points.RenamePoint(taker, free, true))
                return failure;
            free = taker;
        }
        return std::nullopt;
    };
    for (const QString &name : takers.keys())
        if (!points.PointExists(name))
            if (auto failure = fill(name))
                return failure;
    while (!takers.isEmpty()) { // the others go round
        const QString first = takers.cbegin().key();
        QString aside = first + u'~'; // a name that nobody else gives
        if (points.CheckPointName(aside)) // it may be too long, or all names are numbers
            aside = first;
        points.MakeUniqueName(aside); // a name that is taken is refused
        if (auto failure = points.RenamePoint(first, aside, true))
            return failure;
        takers.insert(names[first], aside);
        if (auto failure = fill(first))
            return failure;
    }
    return std::nullopt;
}
