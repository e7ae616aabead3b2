#include "job/points/ellipsoidalheight.h"

#include "coordsys/projectsystem.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "job/raw/consequences.h"
#include "text_job.h"

#include <cmath>

bool isEllipsoidal(double elevation, double heightMetres, const CSurveyUtility &units)
{
    constexpr double roundingMetres = 0.001;
    return std::abs(units.ConvertDistance(elevation, unit::Display, unit::Metre) - heightMetres) < roundingMetres;
}

bool isEllipsoidal(const CgPointQM &point, const CSurveyUtility &units)
{
    return point.hasGeodetic() && isEllipsoidal(point.getElevation(), point.getHeight(), units);
}

bool EllipsoidalPoints::contains(const CgPointQM &point)
{
    return point.hasGeodetic() ? isEllipsoidal(point, m_units) : restingOnMeasured().contains(point.getName());
}

HeightKinds EllipsoidalPoints::kindsOf(const std::vector<const CgPointQM *> &points)
{
    HeightKinds kinds;
    for (const CgPointQM *point : points)
        if (isDefined(point->getElevation()))
            ++(contains(*point) ? kinds.ellipsoidal : kinds.elevations);
    return kinds;
}

HeightKinds EllipsoidalPoints::kindsOf(const QStringList &names)
{
    std::vector<const CgPointQM *> points;
    for (const QString &name : names)
        if (const CgPointQM *point = m_points.FindPoint(name))
            points.push_back(point);
    return kindsOf(points);
}

/// Their heights would be wrong if the measured ones were lifted.
const QSet<QString> &EllipsoidalPoints::restingOnMeasured()
{
    if (std::exchange(m_revision, m_points.revision()) == m_points.revision())
        return m_resting;
    m_resting.clear();
    QStringList measured;
    if (const CgPointsQM *all = m_points.collection())
        for (const CgPoint *point : all->points())
            if (isEllipsoidal(static_cast<const CgPointQM &>(*point), m_units))
                measured << point->getName();
    Consequences found;
    if (!measured.isEmpty() && !findConsequences(m_points.raw(), measured, found, std::nullopt, measured))
        m_resting = {found.behind.begin(), found.behind.end()};
    return m_resting;
}

QStringList HeightKinds::remarks(const JobState &job) const
{
    if (!areMixed())
        return {};
    const int wording = isNoGeoid(job.geoid) ? text::HeightsMixed : text::HeightsMixedLeft;
    return {CLoadStr(wording).arg(ellipsoidal).arg(elevations)};
}
