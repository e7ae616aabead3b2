#include "job/orientate.h"

#include "foundation/geometry/cogocalc.h"

#include <algorithm>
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

// Moving the backsight along the line of sight does not change the orientation.
bool COrientate::isInvalidatedByMoveFrom(const Pnt &before) const
{
    constexpr double rounding = 0.002;
    if (!usesPoint(before.name))
        return false;
    const auto occupied = GetOccupiedPoint(), backsight = GetBacksightPoint();
    if (occupied && before.name == m_occupied)
        return dist(*occupied, before) > rounding || std::abs(occupied->z - before.z) > rounding;
    if (!occupied || !backsight || !crds_xyDefined(before) || !crds_xyDefined(*backsight))
        return false;
    const double turned = degToRad(difazm(azm(*occupied, before), azm(*occupied, *backsight)));
    return std::abs(turned) * dist(*occupied, *backsight) > rounding;
}

std::optional<Pnt> COrientate::find(const QString &name) const
{
    return m_points && !name.isEmpty() ? m_points->pointRecord(name) : std::nullopt;
}

bool COrientate::IsComplete(bool withObservation)
{
    if (!azimuthSet || !heightSet || (withObservation && !observationSet))
        return false;
    if (!GetOccupiedPoint())
        return false;
    if (withObservation)
        ComputeBacksightAzimuth();
    return true;
}

void COrientate::ComputeBacksightAzimuth()
{
    const auto occupied = GetOccupiedPoint();
    const auto backsight = GetBacksightPoint();
    if (occupied && backsight)
        backsightAzimuth = azm(*occupied, *backsight);
}

bool COrientate::IsOccupiedPoint(const QString &name, InstrumentKind instrument) const
{
    return isTotalStationKind(instrument) && isNameOf(m_occupied, name);
}

bool COrientate::IsBacksightPoint(const QString &name, InstrumentKind instrument) const
{
    return isTotalStationKind(instrument) && isNameOf(m_backsight, name);
}

/// Returns whether `name` means the point `used`, which must exist. Ignores case unless another point has that name.
bool COrientate::isNameOf(const QString &used, const QString &name) const
{
    return used.compare(name, Qt::CaseInsensitive) == 0 && find(used) && (used == name || !find(name));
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
    if (!usesPoint(name))
        return false;
    Clear();
    return true;
}
