#include "coding/stakinglist.h"

#include "foundation/geometry/nearestpath.h"
#include "foundation/portabletext.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfile.h"
#include "job/renamedpoint.h"
#include "job/replay/rawreplay.h"
#include "text_coding.h"

#include <QUrl>

#include <algorithm>
#include <cmath>

namespace {

/// The number that begins there, without leading zeros; empty where none does.
QStringView numberAt(QStringView name)
{
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    const QStringView digits(name.begin(), std::ranges::find_if_not(name, isDigit));
    const auto first = std::ranges::find_if(digits, [](QChar c) { return c != u'0'; });
    return digits.isEmpty() ? digits : QStringView(std::min(first, digits.end() - 1), digits.end());
}

/// Whole numbers first, and numbers inside names by their size, too: P-2 comes before P-10.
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

bool hasMoved(const PointNews &news, const CSvPnts &points)
{
    const auto now = points.pointRecord(news.name);
    return now && news.before && !now->IsNear(*news.before, recordedPrecision);
}

bool isStaked(const CgPoint &point)
{
    return point.getRole() == EnumSurveyRoleType::stakedOut
        || point.getRole() == EnumSurveyRoleType::storedDuringStakeOut;
}

/// As opposed to how the point came to be.
bool isOfStaking(int role)
{
    using Role = EnumSurveyRoleType;
    return role == Role::toStakeOut || role == Role::stakedOut || role == Role::storedDuringStakeOut;
}

} // namespace

StakingListQM::StakingListQM(CSvPnts &points, JobState &job, JobQuestions &questions)
    : m_points(points),
      m_job(job),
      m_questions(questions)
{
    connect(&m_points, &CSvPnts::pointsChanged, this, &StakingListQM::follow);
    connect(&m_points, &CSvPnts::pointsReplaced, this, [this] {
        m_before.clear();
        m_knowsMeasured = false;
        emit changed();
    });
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

/// Of points that were listed or staked before the project was opened the raw data file tells it. It is read once,
/// since that takes a while in a large project.
std::optional<Failure> StakingListQM::readRolesBefore()
{
    const Progress::Part work(m_points.raw().progress());
    RawReplay recorded = m_points.raw().newReplay(ReplayMode::RecomputeAll);
    if (auto failure = m_points.raw().readInto(recorded))
        return failure;
    QHash<QString, Before> all;
    for (const CgPoint *point : m_points.collection()->points()) {
        if (isOfStaking(point->getRole()))
            all.insert(point->getName(), {EnumSurveyRoleType::null, true});
    }
    recorded.finish([&](const ReplayedPoint &point) {
        const CgPointQM *present = m_points.FindPoint(point.record.name);
        if (present && isOfStaking(present->getRole()))
            all.insert(point.record.name, {point.role, true, point.wasMeasured});
        else if (present && point.wasMeasured && present->getRole() != EnumSurveyRoleType::measured)
            all.insert(point.record.name, {present->getRole(), false, true});
    });
    for (const auto &[name, known] : m_before.asKeyValueRange())
        all.insert(name, {known.role, known.isOfRecords, all.value(name).wasMeasured});
    m_before = std::move(all);
    m_knowsMeasured = true;
    return std::nullopt;
}

int StakingListQM::roleBefore(const CgPoint &point)
{
    if (!isOfStaking(point.getRole()))
        return point.getRole();
    const auto known = m_before.constFind(point.getName());
    const bool isKnown = known != m_before.cend() && (m_knowsMeasured || isInPlace(known->roleOnGround()));
    if (!isKnown && readRolesBefore())
        return EnumSurveyRoleType::null;
    return m_before.value(point.getName()).roleOnGround();
}

int StakingListQM::Before::roleOnGround() const
{
    return wasMeasured && !isInPlace(role) ? int(EnumSurveyRoleType::measured) : role;
}

bool StakingListQM::isInPlace(int role)
{
    return role == EnumSurveyRoleType::measured || role == EnumSurveyRoleType::controlPoint;
}

void StakingListQM::takeOff(const QStringList &names)
{
    const auto isUnknown = [this](const QString &name) {
        return m_points.FindPoint(name)->getRole() == EnumSurveyRoleType::toStakeOut && !m_before.contains(name);
    };
    if (const auto failure = std::ranges::any_of(names, isUnknown) ? readRolesBefore() : std::nullopt)
        return m_questions.tell(CLoadStr(text::StakingListTitle), failure->text);
    for (const QString &name : names)
        forgetLeftOut(name);
    const QSet<QString> taken(names.begin(), names.end());
    if (m_given.removeIf([&taken](const QString &name) { return taken.contains(name); }) > 0)
        emit keptChanged();
    using Dtm = EnumDTMAttributeType;
    edit(names, [this](CgPointQM &point) {
        point.SetStakeOrder(0);
        if (point.getRole() != EnumSurveyRoleType::toStakeOut)
            return;
        const Before before = m_before.value(point.getName());
        point.setRole(before.role);
        // As long as it was listed, it was no ground. Leaving the list may not bend surfaces.
        if (before.isOfRecords && !isInPlace(before.roleOnGround())
            && point.getDTMAttribute() <= Dtm::determinebyfeature)
            point.setDTMAttribute(Dtm::donotinclude);
    });
}

void StakingListQM::RemovePoints(const QStringList &names)
{
    QStringList listed = names;
    listed.removeIf([this](const QString &name) { return GetStakeOrderOf(name) == 0; });
    takeOff(listed);
}

void StakingListQM::ClearList()
{
    QStringList names;
    for (const CgPointQM *point : entries())
        names << point->getName();
    takeOff(names);
}

void StakingListQM::number(const std::vector<CgPointQM *> &order)
{
    std::vector<std::pair<const CgPointQM *, long>> places;
    for (std::size_t i = 0; i < order.size(); ++i) {
        if (order[i]->GetStakeOrder() != long(i) + 1)
            places.emplace_back(order[i], long(i) + 1);
    }
    // As they lie in the table: to read it back and forth takes longer.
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
    keepOrder();
}

void StakingListQM::keepOrder()
{
    if (!m_given.isEmpty()) {
        m_given.clear();
        emit keptChanged();
    }
}

/// Until another order is given, it stays the one to go back to, however often the list is sorted.
void StakingListQM::sort(const std::vector<CgPointQM *> &order)
{
    const auto present = entries();
    if (present == order)
        return;
    const QSet<QString> given(m_given.begin(), m_given.end());
    for (const CgPointQM *point : present) {
        if (!given.contains(point->getName()))
            m_given << point->getName();
    }
    if (m_given.size() > given.size())
        emit keptChanged();
    number(order);
}

void StakingListQM::OrderAsGiven()
{
    QHash<QString, qsizetype> places;
    for (const QString &name : std::as_const(m_given))
        places.insert(name, places.size());
    std::vector<CgPointQM *> order = entries();
    std::ranges::stable_sort(
        order, {}, [&](const CgPointQM *point) { return places.value(point->getName(), places.size()); });
    number(order);
    keepOrder();
}

void StakingListQM::OrderByName()
{
    std::vector<std::pair<QString, CgPointQM *>> byName;
    for (CgPointQM *point : entries())
        byName.emplace_back(point->getName(), point);
    std::ranges::sort(byName, comesBefore, &std::pair<QString, CgPointQM *>::first);
    std::vector<CgPointQM *> order(byName.size());
    std::ranges::transform(byName, order.begin(), &std::pair<QString, CgPointQM *>::second);
    sort(order);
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
    sort(order);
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

void StakingListQM::StakeAgain(const QStringList &names)
{
    edit(names, [](CgPointQM &open) { open.setRole(EnumSurveyRoleType::toStakeOut); });
}

void StakingListQM::noteStake(const QString &design, bool usesList)
{
    const CgPointQM *point = m_points.FindPoint(design);
    if (isDoneByStake(point, usesList))
        MarkStaked(design);
    else if (point && point->GetStakeOrder() > 0 && !isOfStaking(point->getRole()))
        RemovePoint(design);
}

void StakingListQM::LeaveOut(const QString &name)
{
    const CgPointQM *point = m_points.FindPoint(name);
    if (!point || isStaked(*point))
        return;
    if (point->GetStakeOrder() > 0) {
        m_leftOut.insert(name);
        emit keptChanged();
        emit changed();
        return;
    }
    const auto listed = entries();
    edit({name}, [last = listed.empty() ? 0 : listed.back()->GetStakeOrder()](CgPointQM &left) {
        left.SetStakeOrder(last + 1);
    });
}

bool StakingListQM::isLeftOut(const CgPoint &point) const
{
    return point.GetStakeOrder() > 0 && !isStaked(point)
        && (!isOfStaking(point.getRole()) || m_leftOut.contains(point.getName()));
}

void StakingListQM::forgetLeftOut(const QString &name, const QString &newName)
{
    if (!m_leftOut.remove(name))
        return;
    if (!newName.isEmpty())
        m_leftOut.insert(newName);
    emit keptChanged();
}

/// Such as "P-7,P%2C8".
static QString coded(const QStringList &names)
{
    QStringList coded;
    for (const QString &name : names)
        coded << QString::fromLatin1(QUrl::toPercentEncoding(name));
    return coded.join(u',');
}

static QStringList decoded(const QString &kept)
{
    QStringList names;
    for (const QString &coded : kept.split(u',', Qt::SkipEmptyParts))
        names << QUrl::fromPercentEncoding(coded.toLatin1());
    return names;
}

QString StakingListQM::keptLeftOut() const
{
    QStringList names = m_leftOut.values();
    names.sort();
    return coded(names);
}

QString StakingListQM::keptOrder() const { return coded(m_given); }

void StakingListQM::takeKept(const QString &leftOut, const QString &order)
{
    const QStringList names = decoded(leftOut);
    m_leftOut = {names.begin(), names.end()};
    m_given = decoded(order);
}

QStringList StakingListQM::leftOut() const
{
    QStringList names;
    for (const CgPointQM *point : entries()) {
        if (isLeftOut(*point))
            names << point->getName();
    }
    return names;
}

bool StakingListQM::isDoneByStake(const CgPoint *design, bool usesList)
{
    return design && design->getRole() != EnumSurveyRoleType::controlPoint
        && (usesList || design->getRole() == EnumSurveyRoleType::toStakeOut);
}

/// The instrument or its backsight target stands there.
bool StakingListQM::isOfSetup(const CgPointQM &point, InstrumentKind instrument) const
{
    return m_job.orientation.IsOccupiedPoint(point.getName(), instrument)
        || m_job.orientation.IsBacksightPoint(point.getName(), instrument);
}

std::optional<Pnt> StakingListQM::neighbour(const QString &current, InstrumentKind instrument, bool forward) const
{
    std::vector<CgPointQM *> order = entries();
    std::erase_if(order, [&](const CgPointQM *point) { return isStaked(*point) || isOfSetup(*point, instrument); });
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
        if (!(away < shortest || winsTie) || point->GetStakeOrder() <= 0 || isStaked(*point)
            || isOfSetup(*point, instrument))
            continue;
        nearest = point;
        shortest = away;
    }
    return nearest;
}

void StakingListQM::follow(const std::vector<PointNews> &news)
{
    eachRenamed(news, [this](const QString &from, const QString &to) {
        forgetLeftOut(from, to);
        if (m_before.contains(from))
            m_before.insert(to, m_before.take(from));
    });
    QHash<QString, QString> renamed;
    for (const PointNews &point : news) {
        const bool isListed = isOfStaking(point.role);
        if (point.kind == PointNews::Renamed)
            renamed.insert(point.oldName(), point.name);
        else if (point.kind == PointNews::Deleted || point.role == EnumSurveyRoleType::stakedOut)
            forgetLeftOut(point.name);
        if (point.kind == PointNews::Deleted) {
            m_before.remove(point.name);
        } else if (m_before.contains(point.name) && hasMoved(point, m_points)) {
            m_before.remove(point.name); // it may have been typed anew, and the records tell
            m_knowsMeasured = false;
        } else if (point.kind == PointNews::Changed && isListed && !isOfStaking(point.roleBefore) && !point.isUndo
            && !hasMoved(point, m_points)) {
            m_before.insert(point.name, {point.roleBefore, false, m_before.value(point.name).wasMeasured});
        } else if (point.kind == PointNews::Changed && !isListed && point.roleBefore == EnumSurveyRoleType::measured) {
            m_knowsMeasured &= point.role == EnumSurveyRoleType::measured;
        }
    }
    if (!renamed.isEmpty() && !m_given.isEmpty()) {
        for (QString &name : m_given)
            name = renamed.value(name, name);
        emit keptChanged();
    }
    const auto isOfList = [](const PointNews &point) {
        return point.role == EnumSurveyRoleType::toStakeOut || point.role == EnumSurveyRoleType::stakedOut;
    };
    if (std::ranges::any_of(news, isOfList))
        emit changed();
}
