#include "corrections/levels.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

constexpr double sameElevation = 0.0016; // recorded with other decimals

void Levels::beginPass()
{
    if (m_before.empty() && m_former)
        settleLike(m_former->m_before);
    else if (m_before.empty())
        settle();
    m_isOther = m_isOther || m_given.size() < m_before.size();
    m_names.clear();
    m_observed.clear();
    m_raised.clear();
    m_stationsBefore = std::exchange(m_stations, {});
    m_before = std::exchange(m_given, {});
    if (m_isOther) // and its numbers are none of this one
        m_before.clear();
    m_isOther = false;
    m_station = -1;
    m_benchmark = {};
}

void Levels::rename(const QString &oldName, const QString &newName)
{
    give(newName);
    if (m_names.contains(oldName))
        m_names.insert(newName, m_names.take(oldName));
    if (m_observed.contains(oldName))
        m_observed.insert(newName, m_observed.take(oldName));
    if (m_raised.contains(oldName))
        m_raised.insert(newName, m_raised.take(oldName));
}

void Levels::observe(const QString &point, const Place &station, double rise)
{
    const int from = begin(station);
    give(point);
    m_observed.insert(point, {from, rise});
    if (m_raised.contains(station.name))
        m_raised.insert(point, m_raised[station.name]);
}

void Levels::give(const QString &point)
{
    m_names.remove(point);
    m_observed.remove(point);
    m_raised.remove(point);
    m_station = -1;
}

void Levels::raise(const QString &point, double by)
{
    m_raised[point] = {m_raised[point].all + by, by};
    m_station = -1;
}

void Levels::putBack(const QString &point)
{
    if (const auto raised = m_raised.find(point); raised != m_raised.end())
        *raised = {raised->all - raised->last};
    m_station = -1;
}

void Levels::adjust(const QString &point, double elevation)
{
    const int station = m_names.value(point, -1);
    if (station >= 0 && m_stations[station].isLevelled)
        add({.station = station, .elevation = elevation - m_raised.value(point).all});
    else
        give(point);
}

void Levels::sight(const Place &station, const Place &benchmark, double told)
{
    m_station = begin(station);
    m_benchmark = benchmark.name.isEmpty() ? Source() : sourceOf(benchmark);
    m_stationRaised = m_raised.value(station.name).all;
    m_benchmarkRaised = m_raised.value(benchmark.name).all;
    m_told = told - m_benchmarkRaised - m_benchmark.rise;
}

std::optional<double> Levels::sighted() const
{
    const int parent = m_benchmark.station < 0 || m_isOther ? -1 : parentOfNext(m_benchmark.station);
    for (int given = parent; given >= 0; given = at(given).parent) {
        if (isLevelled(at(given).station))
            return at(parent).elevation + m_benchmark.rise + m_benchmarkRaised;
    }
    return std::nullopt;
}

void Levels::level(double elevation, bool isFromNowOn)
{
    if (m_station < 0)
        return;
    if (isFromNowOn) {
        const QString name = m_names.key(m_station);
        m_names[name] = m_station = int(m_stations.size());
        m_stations.emplace_back();
    }
    m_stations[m_station].isLevelled = true;
    add({m_station, m_benchmark.station, -1, elevation - m_stationRaised, m_told});
    m_station = -1;
}

bool Levels::isAnew() const
{
    constexpr double same = 0.0002;
    return !m_isOther && std::ranges::any_of(m_stations, &Station::isLevelled)
        && !std::ranges::equal(m_given, m_before, [](const Given &now, const Given &before) {
               return now.parent == before.parent
                   && (std::abs(now.elevation - before.elevation) < same || !isDefined(now.elevation));
           });
}

/// What a station had before its first level, the first pass knows.
int Levels::begin(const Place &place)
{
    if (const auto known = m_names.constFind(place.name); known != m_names.cend())
        return *known;
    const int station = int(m_stations.size());
    const auto [from, rise] = m_observed.value(place.name);
    m_names.insert(place.name, station);
    m_stations.emplace_back();
    double elevation = place.elevation - m_raised.value(place.name).all;
    if (from >= 0)
        elevation = at(parentOfNext(from)).elevation + rise;
    else if (isLevelled(station) && m_given.size() < m_before.size())
        elevation = m_before[m_given.size()].elevation;
    add({station, from, -1, elevation});
    return station;
}

Levels::Source Levels::sourceOf(const Place &point)
{
    const auto observed = m_observed.constFind(point.name);
    return m_names.contains(point.name) || observed == m_observed.cend() ? Source{begin(point)} : *observed;
}

int Levels::parentOfNext(int from) const
{
    const std::size_t next = m_given.size();
    return !m_isOther && next < m_before.size() && m_before[next].from == from ? m_before[next].parent
                                                                               : m_stations[from].last;
}

/// Later ones are known from the last pass.
const Levels::Given &Levels::at(int given) const
{
    return std::size_t(given) < m_given.size() ? m_given[given] : m_before[given];
}

void Levels::add(Given given)
{
    const int number = int(m_given.size());
    m_isOther = m_isOther
        || (!m_before.empty()
            && (std::size_t(number) >= m_before.size() || m_before[number].station != given.station
                || m_before[number].from != given.from));
    if (given.from >= 0) {
        given.parent = parentOfNext(given.from);
        m_stations[given.from].taken.push_back(number);
    }
    m_stations[given.station].last = number;
    m_stations[given.station].given.push_back(number);
    m_given.push_back(given);
}

/// Each station rests on the elevation that the sight to its benchmark tells, whenever that was given.
void Levels::settle()
{
    std::vector<bool> isSettled(m_given.size());
    std::vector<int> next;
    const auto rest = [&](int number, int parent) {
        m_given[number].parent = parent;
        isSettled[number] = true;
        next.push_back(number);
    };
    const auto carryOn = [&] {
        while (!next.empty()) {
            const int parent = next.back();
            next.pop_back();
            for (const int number : m_stations[m_given[parent].station].taken) {
                if (!isSettled[number] && isTold(m_given[number], parent))
                    rest(number, parent);
            }
        }
    };
    // What a station had before its first level may have been told anew since, and what is left tells another
    // elevation.
    for (const auto &isNext : {std::function([&](const Given &given) {
                                   return given.from < 0
                                       && (isDefined(given.told) || !m_stations[given.station].isLevelled);
                               }),
             {[](const Given &given) { return given.from < 0; }}, {[](const Given &) { return true; }}}) {
        for (int number = 0; std::size_t(number) < m_given.size(); ++number) {
            if (isSettled[number] || !isNext(m_given[number]))
                continue;
            rest(number, -1);
            carryOn();
        }
    }
    for (int number = 0; std::size_t(number) < m_given.size(); ++number)
        takeAlong(number, [&](const Given &other) { return isTold(other, number); });
}

/// New ones take along what moves by no more than the station.
void Levels::settleLike(const std::vector<Given> &former)
{
    const auto isSame
        = [](const Given &one, const Given &other) { return one.station == other.station && one.from == other.from; };
    const bool isLonger
        = m_given.size() >= former.size() && std::equal(former.begin(), former.end(), m_given.begin(), isSame);
    const int known = isLonger ? int(former.size()) : 0;
    for (int number = 0; number < known; ++number)
        m_given[number].parent = former[number].parent;
    for (int number = known; std::size_t(number) < m_given.size(); ++number) {
        const std::vector<int> &ofStation = m_stations[m_given[number].station].given;
        const auto before = std::ranges::find(ofStation, number);
        if (before == ofStation.begin())
            continue;
        const auto move = [&](int from) { return std::abs(m_given[number].elevation - m_given[from].elevation); };
        const double most = move(*std::prev(before)) + sameElevation;
        takeAlong(number, [&](const Given &other) { return other.parent < 0 || !(move(other.parent) > most); });
    }
}

/// Those that were levelled from the station before, but for its own origins.
void Levels::takeAlong(int number, const std::function<bool(const Given &other)> &isFollowing)
{
    const std::vector<int> &taken = m_stations[m_given[number].station].taken;
    if (taken.empty())
        return;
    std::set<int> origins;
    for (int origin = number; origin >= 0; origin = m_given[origin].parent)
        origins.insert(origin);
    for (const int other : taken) {
        if (other < number && !origins.contains(other) && isFollowing(m_given[other]))
            m_given[other].parent = number;
    }
}

bool Levels::isTold(const Given &given, int parent) const
{
    return !isDefined(given.told) || std::abs(m_given[parent].elevation - given.told) < sameElevation;
}

bool Levels::isLevelled(int station) const
{
    return m_stations[station].isLevelled
        || (std::size_t(station) < m_stationsBefore.size() && m_stationsBefore[station].isLevelled);
}
