#include "coding/stakinglist.h"

#include "foundation/geometry/nearestpath.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "text_coding.h"

#include <algorithm>
#include <cmath>

namespace {

/// Returns the number at the start of `name` without leading zeros, or an empty text if there is none.
QStringView numberAt(QStringView name)
{
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    const QStringView digits(name.begin(), std::ranges::find_if_not(name, isDigit));
    const auto first = std::ranges::find_if(digits, [](QChar c) { return c != u'0'; });
    return digits.isEmpty() ? digits : QStringView(std::min(first, digits.end() - 1), digits.end());
}

/// Sorts whole numbers first, and also sorts numbers inside names by their size: P-2 comes before P-10.
bool comesBefore(const QString &one, const QString &other)
{
    const auto isNumber = [](QStringView name) { return !name.isEmpty() && numberAt(name).end() == name.end(); };
    if (isNumber(one) != isNumber(other))
        return isNumber(one);
    QStringView a(one), b(other);
    while (!a.isEmpty() && !b.isEmpty()) {
        const QStringView first = numberAt(a), second = numberAt(b);
        if (first.isEmpty() || second.isEmpty()) {
            if (a.front() != b.front())
                return a.front() < b.front();
            a = a.sliced(1);
            b = b.sliced(1);
            continue;
        }
        if (first != second)
            return std::pair(first.size(), first) < std::pair(second.size(), second);
        a = QStringView(first.end(), a.end());
        b = QStringView(second.end(), b.end());
    }
    return a.isEmpty() && b.isEmpty() ? one < other : a.isEmpty();
}

double distance(const CgPointQM &a, double northing, double easting)
{
    return std::hypot(a.getNorthing() - northing, a.getEasting() - easting);
}

} // namespace

StakingListQM::StakingListQM(CSvPnts &points, JobState &job, JobQuestions &questions)
    : m_points(points),
      m_job(job),
      m_questions(questions)
{
    connect(&m_points, &CSvPnts::pointsChanged, this, &StakingListQM::follow);
    connect(&m_points, &CSvPnts::pointsReplaced, this, &StakingListQM::changed);
}

std::vector<CgPointQM *> StakingListQM::entries() const
{
    if (m_entriesOf != m_points.revision())
        m_entries = findEntries();
    m_entriesOf = m_points.revision();
    return m_entries;
}

std::vector<CgPointQM *> StakingListQM::findEntries() const
{
    if (!m_points.collection())
        return {};
    std::vector<std::pair<long, CgPointQM *>> byOrder;
    for (CgPoint *point : m_points.collection()->points()) {
        if (const long order = point->GetStakeOrder(); order > 0)
            byOrder.emplace_back(order, static_cast<CgPointQM *>(point));
    }
    std::ranges::stable_sort(byOrder, {}, &std::pair<long, CgPointQM *>::first);
    std::vector<CgPointQM *> listed(byOrder.size());
    std::ranges::transform(byOrder, listed.begin(), &std::pair<long, CgPointQM *>::second);
    return listed;
}

int StakingListQM::GetStakeOrderOf(const QString &name) const
{
    const CgPointQM *point = m_points.FindPoint(name);
    return point ? static_cast<int>(point->GetStakeOrder()) : 0;
}

bool StakingListQM::edit(
    const QStringList &names, const std::function<void(CgPointQM &)> &change, const std::vector<CgPointQM *> &order)
{
    if (names.isEmpty())
        return false;
    const auto failure = m_points.EditPoints(names, change);
    if (failure)
        m_questions.tell(CLoadStr(text::StakingListTitle), failure->text);
    if (!failure && !order.empty()) {
        m_entries = order;
        m_entriesOf = m_points.revision();
    }
    emit changed();
    return !failure;
}

bool StakingListQM::AddPoints(const QStringList &names)
{
    QStringList added;
    for (const QString &name : names) {
        if (m_points.PointExists(name) && GetStakeOrderOf(name) == 0)
            added << name;
    }
    added.removeDuplicates();
    const auto listed = added.isEmpty() ? std::vector<CgPointQM *>() : entries();
    long order = listed.empty() ? 0 : listed.back()->GetStakeOrder();
    return edit(added, [&](CgPointQM &point) {
        point.SetStakeOrder(++order);
        point.setRole(EnumSurveyRoleType::toStakeOut);
    });
}

void StakingListQM::RemovePoints(const QStringList &names)
{
    QStringList listed = names;
    listed.removeIf([this](const QString &name) { return GetStakeOrderOf(name) == 0; });
    edit(listed, [](CgPointQM &point) {
        point.SetStakeOrder(0);
        if (point.getRole() == EnumSurveyRoleType::toStakeOut)
            point.setRole(EnumSurveyRoleType::null);
    });
}

void StakingListQM::ClearList()
{
    QStringList names;
    for (const CgPointQM *point : entries())
        names << point->getName();
    RemovePoints(names);
}

void StakingListQM::number(const std::vector<CgPointQM *> &order)
{
    std::vector<std::pair<const CgPointQM *, long>> places;
    for (std::size_t i = 0; i < order.size(); ++i) {
        if (order[i]->GetStakeOrder() != long(i) + 1)
            places.emplace_back(order[i], long(i) + 1);
    }
    // Points are changed in the order of the table, because jumping back and forth in it takes longer.
    std::ranges::sort(places, {}, [](const auto &place) { return place.first->tableRecord(); });
    QStringList names;
    for (const auto &[point, place] : places)
        names << point->getName();
    const auto place = [next = places.begin()](CgPointQM &point) mutable { point.SetStakeOrder((next++)->second); };
    edit(names, place, order);
}

void StakingListQM::MoveItem(const QString &name, bool up)
{
    std::vector<CgPointQM *> order = entries();
    const auto item
        = std::find_if(order.begin(), order.end(), [&](const CgPointQM *point) { return point->getName() == name; });
    if (item == order.end() || (up ? item == order.begin() : item + 1 == order.end()))
        return;
    std::iter_swap(item, up ? item - 1 : item + 1);
    number(order);
}

void StakingListQM::OrderByName()
{
    std::vector<std::pair<QString, CgPointQM *>> byName;
    for (CgPointQM *point : entries())
        byName.emplace_back(point->getName(), point);
    std::ranges::sort(byName, comesBefore, &std::pair<QString, CgPointQM *>::first);
    std::vector<CgPointQM *> order(byName.size());
    std::ranges::transform(byName, order.begin(), &std::pair<QString, CgPointQM *>::second);
    number(order);
}

void StakingListQM::OrderByNearest(const QString &start)
{
    const std::vector<CgPointQM *> listed = entries();
    const auto first = std::ranges::find(listed, m_points.FindPoint(start));
    if (first == listed.end())
        return;
    std::vector<PntXYZ> places;
    for (const CgPointQM *point : listed)
        places.push_back({point->getEasting(), point->getNorthing()});
    std::vector<CgPointQM *> order;
    for (const std::size_t next : nearestPath(places, std::size_t(first - listed.begin())))
        order.push_back(listed[next]);
    number(order);
}

void StakingListQM::MarkStaked(const QStringList &names)
{
    QStringList waiting = names;
    waiting.removeIf([this](const QString &name) {
        const CgPointQM *point = m_points.FindPoint(name);
        return !point || point->getRole() == EnumSurveyRoleType::stakedOut;
    });
    edit(waiting, [](CgPointQM &staked) { staked.setRole(EnumSurveyRoleType::stakedOut); });
}

void StakingListQM::markDesignStaked(const QString &design, bool usesList)
{
    if (isCompletedByStake(m_points.FindPoint(design), usesList))
        MarkStaked(design);
}

bool StakingListQM::isCompletedByStake(const CgPoint *design, bool usesList)
{
    return design && design->getRole() != EnumSurveyRoleType::controlPoint
        && (usesList || design->getRole() == EnumSurveyRoleType::toStakeOut);
}

/// Returns whether the instrument or its backsight target stands on the point.
bool StakingListQM::isOfSetup(const CgPointQM &point, InstrumentKind instrument) const
{
    return m_job.orientation.IsOccupiedPoint(point.getName(), instrument)
        || m_job.orientation.IsBacksightPoint(point.getName(), instrument);
}

std::optional<Pnt> StakingListQM::neighbour(const QString &current, InstrumentKind instrument, bool forward) const
{
    std::vector<CgPointQM *> order = entries();
    std::erase_if(
        order, [&](const CgPointQM *point) { return !point->IsPointStakable(1) || isOfSetup(*point, instrument); });
    if (order.empty())
        return std::nullopt;
    const long place = GetStakeOrderOf(current);
    if (forward) {
        const auto next = std::find_if(
            order.begin(), order.end(), [&](const CgPointQM *point) { return point->GetStakeOrder() > place; });
        return (next == order.end() ? order.front() : *next)->NewPnt();
    }
    const auto previous = std::find_if(
        order.rbegin(), order.rend(), [&](const CgPointQM *point) { return point->GetStakeOrder() < place; });
    return (previous == order.rend() ? order.back() : *previous)->NewPnt();
}

CgPointQM *StakingListQM::FindNearestPoint(double northing, double easting, InstrumentKind instrument) const
{
    CgPointQM *nearest = nullptr;
    if (!m_points.collection())
        return nearest;
    double shortest = std::numeric_limits<double>::infinity();
    for (CgPoint *each : m_points.collection()->points()) {
        auto *point = static_cast<CgPointQM *>(each);
        const double away = distance(*point, northing, easting);
        const bool winsTie = nearest && away == shortest && point->GetStakeOrder() < nearest->GetStakeOrder();
        if (!(away < shortest || winsTie) || point->GetStakeOrder() <= 0 || !point->IsPointStakable(1)
            || isOfSetup(*point, instrument))
            continue;
        nearest = point;
        shortest = away;
    }
    return nearest;
}

void StakingListQM::follow(const std::vector<PointEvent> &events)
{
    const auto isOfList = [](const PointEvent &point) {
        return point.role == EnumSurveyRoleType::toStakeOut || point.role == EnumSurveyRoleType::stakedOut;
    };
    if (std::ranges::any_of(events, isOfList))
        emit changed();
}
