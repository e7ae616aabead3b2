#include "shell/ui/programmaphost.h"

#include "datamodel/points/points.h"
#include "job/jobstate.h"

std::optional<PntXYZ> ProgramMapHost::GetOccupiedPoint() const
{
    const auto station = m_job ? m_job->orientation.GetOccupiedPoint() : std::nullopt;
    return station ? std::optional<PntXYZ>(*station) : std::nullopt;
}

QStringList ProgramMapHost::GetAlwaysLabelled() const
{
    QStringList names = markedPoints;
    if (!m_job)
        return names;
    const COrientate &setup = m_job->orientation;
    for (const auto &point : {setup.GetOccupiedPoint(), setup.GetBacksightPoint()})
        if (point
            && (setup.IsOccupiedPoint(point->name, instrumentKind)
                || setup.IsBacksightPoint(point->name, instrumentKind)))
            names << point->name;
    return names;
}
