#include "job/orientate.h"

#include "foundation/geometry/cogocalc.h"
#include "units/surveyutility.h"

void COrientate::Clear()
{
    m_occupied.clear();
    m_backsight.clear();
    azimuthSet = observationSet = heightSet = false;
}

QString COrientate::known(const QString &name) const { return find(name) ? name : QString(); }

std::optional<Pnt> COrientate::find(const QString &name) const
{
    return m_points && !name.isEmpty() ? m_points->pointRecord(name) : std::nullopt;
}

bool COrientate::IsComplete(bool withObservation, const CSurveyUtility &units)
{
    if (!azimuthSet || !heightSet || (withObservation && !observationSet) || !GetOccupiedPoint())
        return false;
    if (withObservation)
        ComputeBacksightAzimuth(units);
    return true;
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
    if (name.isEmpty() || (name != m_occupied && name != m_backsight))
        return false;
    Clear();
    return true;
}
