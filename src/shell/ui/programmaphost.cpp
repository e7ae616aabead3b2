#include "shell/ui/programmaphost.h"

#include "datamodel/points/points.h"
#include "job/jobstate.h"

std::optional<PntXYZ> ProgramMapHost::GetOccupiedPoint() const
{
    const auto station = m_job ? m_job->orientation.GetOccupiedPoint() : std::nullopt;
    return station ? std::optional<PntXYZ>(*station) : std::nullopt;
}
