#include "project/heightsystem.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "text_project_records.h"

#include <algorithm>
#include <cmath>

HeightWatch::HeightWatch(CQuillmarkDoc &project, std::function<void()> changed)
    : m_project(project),
      m_changed(std::move(changed)),
      m_basis(basis())
{
    project.addPart(this);
    QObject::connect(
        &project.points(), &CSvPnts::pointsChanged, &m_listener, [this](const std::vector<PointNews> &news) {
            if (moveTogether(news))
                m_changed();
        });
}

HeightWatch::~HeightWatch() { m_project.removePart(this); }

HeightWatch::Basis HeightWatch::basis() const
{
    const JobState &job = m_project.job();
    const LocalTransformation &fit = job.station.localization;
    return {CSurveyUtility::GetUnitCode(job.units.GetDistanceUnits()), m_project.system(),
        {fit.heightShift, fit.eastSlope, fit.northSlope}};
}

void HeightWatch::followBasis()
{
    if (const Basis now = basis(); std::exchange(m_basis, now) != now)
        m_changed();
}

/// A few were corrected by themselves, such as for a wrong height of the pole.
bool HeightWatch::moveTogether(const std::vector<PointNews> &news) const
{
    constexpr double rounding = 0.0005; // of the records, in the project's unit
    const auto moved = std::ranges::count_if(news, [&](const PointNews &point) {
        const CgPointQM *now = point.kind == PointNews::Changed ? m_project.points().FindPoint(point.name) : nullptr;
        return now && std::abs(now->getElevation() - point.before->z) > rounding;
    });
    return moved > 1 && 2 * moved > m_project.points().GetCount();
}
