#include "job/orientate.h"

#include "foundation/geometry/cogocalc.h"
#include "units/surveyutility.h"

#include <algorithm>
#include <cmath>

bool isAtPlace(const PntXYZ &one, const PntXYZ &other)
{
    constexpr double samePlace = 0.0005;
    const auto agree
        = [](double a, double b) { return std::abs(a - b) <= samePlace || !(isDefined(a) || isDefined(b)); };
    return agree(one.x, other.x) && agree(one.y, other.y) && agree(one.z, other.z);
}

// A backsight that moves along the sight, or in height, turns nothing.
static bool holdsFor(
    const PntXYZ &occupied, PntXYZ occupiedPlace, const std::optional<Pnt> &backsight, const PntXYZ &backsightPlace)
{
    constexpr double rounding = 0.001, recordedDirection = 0.5e-6; // radians
    if (!isDefined(occupiedPlace.z - occupied.z)) // one that gets its elevation later has not moved
        occupiedPlace.z = occupied.z;
    if (!isAtPlace(occupied, occupiedPlace))
        return false;
    if (!backsight || isAtPlace(*backsight, backsightPlace))
        return true;
    const double turned = degToRad(difazm(azm(occupied, backsightPlace), azm(occupied, *backsight)));
    const double distance = dist(occupied, *backsight);
    return std::abs(turned) * distance < rounding + recordedDirection * distance;
}

void StationControl::add(Pnt known, bool hasDistance)
{
    known.z = hasDistance ? known.z : undefined;
    const auto sighted = std::ranges::find(points, known.name, &Pnt::name);
    if (sighted == points.end())
        points.push_back(known);
    else if (hasDistance)
        sighted->z = known.z;
}

bool StationControl::isAt(const Pnt &known, const PntXYZ &now)
{
    return isAtPlace(known, {now.x, now.y, isDefined(known.z) ? now.z : undefined});
}

void COrientate::Clear()
{
    m_control = {};
    m_occupied.clear();
    m_backsight.clear();
    azimuthSet = observationSet = heightSet = false;
}

QString COrientate::known(const QString &name, PntXYZ &place) const
{
    const auto point = find(name);
    if (!point)
        return {};
    place = *point;
    return name;
}

std::optional<Pnt> COrientate::find(const QString &name) const
{
    return m_points && !name.isEmpty() ? m_points->pointRecord(name) : std::nullopt;
}

bool COrientate::IsComplete(bool withObservation, const CSurveyUtility &units)
{
    if (!azimuthSet || !heightSet || (withObservation && !observationSet))
        return false;
    const auto occupied = GetOccupiedPoint(), backsight = GetBacksightPoint();
    const bool isInPlace = occupied && holdsFor(*occupied, m_occupiedPlace, backsight, m_backsightPlace);
    if (!isInPlace || !(m_control.points.empty() || holds()))
        return false;
    if (withObservation && backsight)
        backsightAzimuth = units.ApplyDirectionType(azm(*occupied, *backsight));
    return true;
}

void COrientate::SetOccupiedPoint(const QString &name)
{
    if (name != m_occupied)
        m_control = {};
    m_occupied = known(name, m_occupiedPlace);
}

bool COrientate::restsOn(const QString &name) const
{
    return !name.isEmpty()
        && (name == m_occupied || name == m_backsight || std::ranges::count(m_control.points, name, &Pnt::name) > 0);
}

bool COrientate::holdsWith(const std::vector<Pnt> &moved) const
{
    const auto now = [&](const QString &name) {
        const auto point = std::ranges::find(moved, name, &Pnt::name);
        return point == moved.end() ? find(name) : std::optional(*point);
    };
    const auto isInPlace = [&now](const Pnt &known) {
        const auto point = now(known.name);
        return !point || StationControl::isAt(known, *point);
    };
    const auto occupied = now(m_occupied);
    return (!occupied || holdsFor(*occupied, m_occupiedPlace, now(m_backsight), m_backsightPlace))
        && std::ranges::all_of(m_control.points, isInPlace);
}

bool COrientate::hasOldControl(bool ofAzimuth) const
{
    return std::ranges::any_of(m_control.points, [&](const Pnt &known) {
        const auto now = find(known.name);
        return m_control.ofAzimuth.contains(known.name) == ofAzimuth && now && !StationControl::isAt(known, *now);
    });
}

void COrientate::restOnControlOf(const COrientate &before)
{
    if (m_control.points.empty() && m_occupied == before.m_occupied && before.holds())
        for (const Pnt &known : before.m_control.points)
            if (!before.m_control.ofAzimuth.contains(known.name))
                m_control.points.push_back(known);
}

void COrientate::takeAzimuthFrom(const StationControl &control)
{
    for (const Pnt &known : control.points) {
        m_control.points.push_back(known);
        m_control.ofAzimuth << known.name;
    }
}

void COrientate::holdForPresentPlaces()
{
    if (!holds()) // the surveyor knew it, and stands there all the same
        m_control = {};
    SetOccupiedPoint(m_occupied);
    SetBacksightPoint(m_backsight);
}

void COrientate::ComputeBacksightAzimuth(const CSurveyUtility &units)
{
    const auto occupied = GetOccupiedPoint();
    const auto backsight = GetBacksightPoint();
    if (occupied && backsight)
        backsightAzimuth = units.ApplyDirectionType(azm(*occupied, *backsight));
}

void COrientate::SetDirectionType(CSurveyUtility &units, int directionType)
{
    const double fromNorth = units.ApplyDirectionType(backsightAzimuth);
    units.SetDirectionType(directionType);
    backsightAzimuth = units.ApplyDirectionType(fromNorth);
}

bool COrientate::IsOccupiedPoint(const QString &name, InstrumentKind instrument) const
{
    return isTotalStationKind(instrument) && GetOccupiedPoint() && m_occupied.compare(name, Qt::CaseInsensitive) == 0;
}

bool COrientate::IsBacksightPoint(const QString &name, InstrumentKind instrument) const
{
    return isTotalStationKind(instrument) && GetBacksightPoint() && m_backsight.compare(name, Qt::CaseInsensitive) == 0;
}

void COrientate::pointRenamed(const QString &oldName, const QString &newName)
{
    for (QString *name : {&m_occupied, &m_backsight}) {
        if (*name == oldName)
            *name = newName;
    }
    for (Pnt &known : m_control.points) {
        if (known.name == oldName)
            known.name = newName;
    }
    std::ranges::replace(m_control.ofAzimuth, oldName, newName);
}

bool COrientate::pointDeleted(const QString &name, const PntXYZ &place)
{
    const bool wasElsewhere = std::ranges::any_of(
        m_control.points, [&](const Pnt &known) { return known.name == name && !StationControl::isAt(known, place); });
    std::erase_if(m_control.points, [&name](const Pnt &known) { return known.name == name; });
    if (!wasElsewhere && (name.isEmpty() || (name != m_occupied && name != m_backsight)))
        return false;
    Clear();
    return true;
}
