#include "exchange/points/renumbered.h"

#include "coding/figures.h"
#include "datamodel/samecode.h"
#include "datamodel/xml/enumerations.h"
#include "exchange/pointcells.h"
#include "foundation/pointnames.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "job/replay/designednotes.h"
#include "text_job_ui.h"

#include <algorithm>

namespace {

bool isOfDesign(const CgPointQM &point)
{
    return mayBeOfDesign(point.getRole()) && point.getRole() != EnumSurveyRoleType::controlPoint;
}

PntXYZ inPlan(const PntXYZ &place) { return {place.x, place.y, 0}; }

/// The names on either side of each, as the corners of a house follow each other.
QHash<QString, std::pair<QString, QString>> neighboursOf(const QStringList &names)
{
    QHash<QString, std::pair<QString, QString>> neighbours;
    const qsizetype count = names.size();
    for (qsizetype i = 0; i < count; ++i)
        neighbours.insert(names[i], {names[(i + count - 1) % count], names[(i + 1) % count]});
    return neighbours;
}

} // namespace

void RenumberedPoints::take(const Pnt &point, bool hasCode)
{
    const CgPointQM *known = m_points.FindPoint(point.name);
    m_names << point.name;
    if (hasCode)
        m_codes.insert(point.name, point.code);
    if (known && m_isSamePlace(inPlan(known->NewPnt()), inPlan(point))) {
        m_staying << point.name;
        return;
    }
    m_hasOthers |= known && !isOfDesign(*known);
    if (known)
        m_moved << point.name;
    if (known && hasCode && isSameCode(known->getCode(), point.code))
        m_ofSameCode << point.name;
    m_listed.push_back(point);
}

/// Those that lie where the list has another name. Where the whole house has moved a little, too, they lie at least
/// much nearer there than the ones that had the name.
RenumberedPoints::Former RenumberedPoints::findThere() const
{
    constexpr double muchNearer = 10;
    const QSet<QString> earlier = m_moved + namesBehind();
    PointCells<const CgPointQM *> cells(m_metre);
    for (const CgPoint *each : m_points.collection()->points()) {
        const auto *point = static_cast<const CgPointQM *>(each);
        if (isOfDesign(*point) && !m_staying.contains(point->getName()))
            cells.add(point->NewPnt(), point);
    }
    const auto isAbout = [&](const CgPointQM &point, const Pnt &now, double away) {
        const CgPointQM *before = m_moved.contains(now.name) ? m_points.FindPoint(now.name) : nullptr;
        return before && earlier.contains(point.getName()) && muchNearer * away <= dist(before->NewPnt(), now);
    };
    Former former;
    QSet<const CgPointQM *> taken;
    for (const bool isExact : {true, false}) {
        for (const Pnt &now : m_listed) {
            const CgPointQM *there = nullptr;
            const double otherFloor = 0.3 * m_metre;
            double least = 2 * otherFloor;
            cells.eachNear(now, [&](const CgPointQM *point, double away) {
                const double higher = std::abs(point->getElevation() - now.z);
                const double unlike = (isDefined(higher) ? higher : 0) + (isExact ? 0 : away)
                    + (isSameCode(point->getCode(), now.code) ? 0 : otherFloor);
                if (higher > otherFloor || unlike > least || taken.contains(point)
                    || !(isExact ? m_isSamePlace(inPlan(point->NewPnt()), inPlan(now)) : isAbout(*point, now, away)))
                    return;
                there = point;
                least = unlike;
            });
            if (!there || former.contains(now.name))
                continue;
            taken << there;
            former.insert(now.name, there->getName());
        }
    }
    return former;
}

/// P07 behind P06.
static QString nextName(const QString &name)
{
    const QString series = seriesOf(name);
    QString next = name;
    return CPntNames().IncrementName(next)
        ? series + next.sliced(series.size()).rightJustified(name.size() - series.size(), u'0')
        : QString();
}

/// Where it counts on without some, the last names are in it no more.
QSet<QString> RenumberedPoints::namesBehind() const
{
    const QSet<QString> listed(m_names.begin(), m_names.end());
    QSet<QString> behind;
    for (const QString &last : m_names) {
        for (QString name = nextName(last); behind.size() < m_moved.size() && !listed.contains(name);
             name = nextName(name)) {
            const CgPointQM *point = m_points.FindPoint(name);
            if (!point || !isOfDesign(*point))
                break;
            behind << name;
        }
    }
    return behind;
}

/// A lamp and a tree that change places take their codes along: nothing is numbered anew.
bool RenumberedPoints::haveTheirCodes(const Former &former, const QSet<QString> &earlier) const
{
    const auto codeOf = [this](const QString &name) { return m_points.FindPoint(name)->getCode(); };
    for (const auto &[now, before] : former.asKeyValueRange()) {
        if (earlier.contains(before) && (!m_ofSameCode.contains(now) || isSameCode(codeOf(now), codeOf(before))))
            return false;
    }
    return true;
}

/// Where a lamp stood, a bollard comes.
bool RenumberedPoints::hasOtherThings(const Former &former) const
{
    return std::ranges::any_of(m_listed, [&](const Pnt &now) {
        return m_codes.contains(now.name) && former.contains(now.name)
            && !isSameCode(m_points.FindPoint(former[now.name])->getCode(), now.code);
    });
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

/// Of the others, each is the corner that has moved least. Where one that is still there lies nearer, it is a new one;
/// and farther away, where neither neighbour is that of before.
void RenumberedPoints::addNearest(Former &former, const QSet<QString> &earlier) const
{
    const QSet<QString> there(former.cbegin(), former.cend()), known = there + earlier + m_staying;
    const double near = 3 * m_metre, farthest = 10 * m_metre;
    PointCells<QString> cells(farthest);
    for (const QString &name : known)
        cells.add(m_points.FindPoint(name)->NewPnt(), name);
    QStringList inOrder = known.values();
    sortNames(inOrder);
    const auto besideNow = neighboursOf(m_names), besideBefore = neighboursOf(inOrder);
    const auto formerOf = [&](const QString &now) { return m_staying.contains(now) ? now : former.value(now); };
    const auto hasNeighbour = [&](const QString &now, const QString &before) {
        const auto [last, next] = besideNow.value(now);
        return besideBefore.value(before).first == formerOf(last)
            || besideBefore.value(before).second == formerOf(next);
    };
    struct Pair {
        double away;
        QString now, before;
    };
    std::vector<Pair> pairs;
    for (const Pnt &now : m_listed) {
        const auto before = former.contains(now.name) ? std::nullopt : cells.nearest(now);
        const CgPointQM *point = before && !there.contains(*before) ? m_points.FindPoint(*before) : nullptr;
        if (point && earlier.contains(*before)
            && (point->getCode().isEmpty() || isSameCode(point->getCode(), now.code)))
            pairs.push_back({dist(point->NewPnt(), now), now.name, *before});
    }
    std::ranges::sort(pairs, {}, &Pair::away);
    QSet<QString> taken;
    for (const auto &[away, now, before] : pairs) {
        if (taken.contains(before) || (away > near && !hasNeighbour(now, before)))
            continue;
        former.insert(now, before);
        taken << before;
    }
}

/// Each under a name aside, and not under that of another corner: the next list may have one of that name again.
void RenumberedPoints::leaveOut(const QStringList &dropped, const Former &former, Renumbering &found) const
{
    QSet<QString> taken(m_names.begin(), m_names.end());
    for (const QString &name : dropped) {
        QString aside = CLoadStr(text::ImportFormerName).arg(name);
        if (m_points.CheckPointName(aside)) // it may be too long, or all names are numbers
            aside = name;
        while ((taken.contains(aside) || m_points.PointExists(aside)) && CPntNames().IncrementName(aside)) {
        }
        taken << aside;
        found.names.insert(name, aside);
    }
    const QSet<QString> there(former.cbegin(), former.cend());
    QHash<QString, QString> lastOfSeries;
    for (const QString &name : there)
        if (QString &last = lastOfSeries[seriesOf(name)]; last.isEmpty() || CPntNames().CompareNames(last, name) < 0)
            last = name;
    // Some are dropped whose names nobody has got. What follows the last corner is of another list.
    QSet<QString> gone = namesBehind() - there;
    gone.removeIf([&lastOfSeries](const QString &name) {
        const QString last = lastOfSeries.value(seriesOf(name));
        return last.isEmpty() || CPntNames().CompareNames(last, name) < 0;
    });
    gone += QSet<QString>(dropped.begin(), dropped.end());
    QStringList before = (m_moved + m_staying + there + gone).values();
    sortNames(before);
    const auto besideBefore = neighboursOf(before);
    const auto nowOf = [&found](const QString &name) { return found.names.value(name, name); };
    for (const QString &name : std::as_const(before))
        if (gone.contains(name))
            found.dropped.push_back({nowOf(name), nowOf(besideBefore[name].first), nowOf(besideBefore[name].second)});
}

std::vector<Renumbering::Corner> RenumberedPoints::findAdded(const Former &former, const QSet<QString> &earlier) const
{
    const auto isAdded
        = [&](const QString &name) { return !m_staying.contains(name) && !earlier.contains(former.value(name)); };
    std::vector<Renumbering::Corner> added;
    QString next; // from the end
    for (qsizetype i = m_names.size(); i-- > 0;) {
        if (!isAdded(m_names[i])) {
            next = m_names[i];
            continue;
        }
        const QString last = m_names.value(i - 1), code = m_codes.value(m_names[i]); // a tree in the yard is no corner
        if (isSameCode(code, m_codes.value(last)) || isSameCode(code, m_codes.value(next)))
            added.push_back({m_names[i], last, next});
    }
    std::ranges::reverse(added);
    return added;
}

Renumbering RenumberedPoints::compare() const
{
    Former former = findThere();
    const QSet<QString> earlier = m_moved + namesBehind();
    const qsizetype moved = m_moved.size(),
                    there = std::ranges::count_if(former, [&](const QString &name) { return earlier.contains(name); });
    const bool areAllThere = there >= moved || former.size() == qsizetype(m_listed.size());
    if (m_hasOthers || moved == 0 || there == 0 || 2 * there < moved || (!areAllThere && haveMovedAlike())
        || haveTheirCodes(former, earlier))
        return {};
    addNearest(former, earlier);
    Renumbering found;
    for (const auto &[now, before] : former.asKeyValueRange())
        if (now != before)
            found.names.insert(before, now);
    QStringList dropped = (m_moved - QSet<QString>(former.cbegin(), former.cend())).values();
    sortNames(dropped);
    const qsizetype added = qsizetype(m_listed.size()) - former.size();
    const bool isSure
        = dropped.isEmpty() ? there > 1 || !hasOtherThings(former) : added == 0 || there > 2 * dropped.size();
    if (!isSure) // a house has moved by its width
        return {};
    if (!dropped.isEmpty())
        leaveOut(dropped, former, found);
    found.added = findAdded(former, earlier);
    return found;
}

/// A fence that ends at a dropped corner goes on doing so.
QStringList Renumbering::takeLinesAlong(CFigures &figures) const
{
    QSet<int> shortened;
    for (const auto &[name, last, next] : dropped)
        for (const QString &beside : {last, next})
            while (const figure_rec *line = figures.lineBetween(name, beside)) {
                shortened << line->id;
                if (!figures.TakePointOut(*line, name))
                    return {};
            }
    QStringList inLines;
    for (const auto &[name, last, next] : added) {
        std::vector<const figure_rec *> lines{figures.lineBetween(last, next)};
        for (const int id : std::as_const(shortened)) { // also behind its end
            const figure_rec *line = figures.FindFigureById(id);
            if (line && line != lines.front() && (line->hasPoint(last) || line->hasPoint(next)))
                lines.push_back(line);
        }
        for (const figure_rec *line : lines)
            if (line && !line->hasPoint(name) && figures.InsertPoint(*line, name))
                inLines << name;
    }
    inLines.removeDuplicates();
    return inLines;
}
