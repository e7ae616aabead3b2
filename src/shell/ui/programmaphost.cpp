#include "shell/ui/programmaphost.h"

#include "datamodel/points/points.h"

std::optional<PntXYZ> ProgramMapHost::GetOccupiedPoint() const
{
    const auto station = m_job ? m_job->orientation.GetOccupiedPoint() : std::nullopt;
    return station ? std::optional<PntXYZ>(*station) : std::nullopt;
}

bool ProgramMapHost::IsAlwaysLabelled(const CgPoint &point) const
{
    return m_job
        && (m_job->orientation.IsOccupiedPoint(point.getName(), instrumentKind)
            || m_job->orientation.IsBacksightPoint(point.getName(), instrumentKind));
}
