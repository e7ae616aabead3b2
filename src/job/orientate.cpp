#include "job/orientate.h"

#include "foundation/geometry/cogocalc.h"
#include "units/surveyutility.h"

#include <cmath>

bool isAtPlace(const PntXYZ &one, const PntXYZ &other)
{
    constexpr double samePlace = 0.0005;
    const auto agree
        = [](double a, double b) { return std::abs(a - b) <= samePlace || !(isDefined(a) || isDefined(b)); };
    return agree(one.x, other.x) && agree(one.y, other.y) && agree(one.z, other.z);
}

void COrientate::Clear()
{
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
    if (!occupied || !holdsFor(occupied, backsight))
        return false;
    if (withObservation && backsight)
        backsightAzimuth = units.ApplyDirectionType(azm(*occupied, *backsight));
    return true;
}

bool COrientate::holdsWith(const Pnt &moved) const
{
    const auto now = [&moved](const QString &name, const std::optional<Pnt> &point) {
        return name == moved.name ? std::optional(moved) : point;
    };
    return holdsFor(now(m_occupied, GetOccupiedPoint()), now(m_backsight, GetBacksightPoint()));
}

// A backsight that moves along the sight, or in height, turns nothing.
bool COrientate::holdsFor(const std::optional<Pnt> &occupied, const std::optional<Pnt> &backsight) const
{
    constexpr double rounding = 0.001, recordedDirection = 0.5e-6; // radians
    PntXYZ place = m_occupiedPlace;
    if (occupied && !isDefined(place.z - occupied->z)) // one that gets its elevation later has not moved
        place.z = occupied->z;
    if (occupied && !isAtPlace(*occupied, place))
        return false;
    if (!occupied || !backsight || isAtPlace(*backsight, m_backsightPlace))
        return true;
    const double turned = degToRad(difazm(azm(*occupied, m_backsightPlace), azm(*occupied, *backsight)));
    const double distance = dist(*occupied, *backsight);
    return std::abs(turned) * distance < rounding + recordedDirection * distance;
}

void COrientate::holdForPresentPlaces()
{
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
}

bool COrientate::pointDeleted(const QString &name)
{
    if (!restsOn(name))
        return false;
    Clear();
    return true;
}
