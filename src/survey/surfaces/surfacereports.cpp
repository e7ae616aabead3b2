#include "survey/surfaces/surfacereports.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "surface/engine/predicates.h"
#include "surface/surfacemodule.h"
#include "survey/cogo/boundary/projectlines.h"
#include "text_survey_surfaces.h"
#include "units/unitcodes.h"

namespace {

class GroundFormat {
public:
    explicit GroundFormat(const JobState &job) : m_units(job.units), m_scale(job.scale.cogoCalc_getScaleFactor()) { }

    QString length(double value) const { return m_units.FormatDistance(value); }
    QString area(double onGrid) const { return m_units.FormatArea(onGrid / (m_scale * m_scale)); }
    QString volume(double onGrid) const { return m_units.FormatVolume(onGrid / (m_scale * m_scale)); }
    /// Formats a volume in cubic yards, by which earthwork is paid where lengths are in feet.
    QString yards(double onGrid) const
    {
        constexpr double cubicFeetOfYard = 27;
        return QString::number(onGrid / (m_scale * m_scale) / cubicFeetOfYard, 'f', 1);
    }
    QString slope(double degrees) const { return m_units.FormatAngle(degrees); }

private:
    const CSurveyUtility &m_units;
    double m_scale;
};

QString line(int text, const QString &value) { return CLoadStr(text).arg(value); }

double areaOf(const std::vector<PntXYZ> &ring)
{
    double sum = 0;
    for (std::size_t i = 2; i < ring.size(); ++i)
        sum += orientation(ring[0], ring[i - 1], ring[i]);
    return std::abs(sum) / 2;
}

} // namespace

void TappedBoundary::takePoint(const Pnt &point)
{
    m_before.push_back(m_corners);
    if (std::exchange(m_startsNewBoundary, false))
        m_corners = {};
    m_corners.vertices.push_back({point});
}

void TappedBoundary::takeLine(const Path &line)
{
    m_before.push_back(std::exchange(m_corners, line));
    if (!line.isEmpty() && !line.isClosed()) // remove() recognises a line by its being closed
        m_corners.vertices.push_back({line.vertices.front().point});
    m_startsNewBoundary = true;
}

void TappedBoundary::remove()
{
    std::vector<PathVertex> &corners = m_corners.vertices;
    if (!m_before.empty()) {
        m_corners = std::move(m_before.back());
        m_before.pop_back();
    } else if (!corners.empty()) {
        corners.resize(m_corners.pointCount() - 1);
        while (!corners.empty() && isArcKind(corners.back().kind))
            corners.pop_back();
    }
    m_startsNewBoundary = m_corners.isClosed();
}

QStringList remarksOn(const TinRemarks &remarks)
{
    const std::pair<int, int> counts[] = {{text::SurfaceWithoutElevation, remarks.withoutElevation},
        {text::SurfaceBelowMinimum, remarks.belowMinimum}, {text::SurfaceDuplicates, remarks.duplicates},
        {text::SurfaceCrossings, remarks.crossings}, {text::SurfaceBreakPiecesLeftOut, remarks.breakPiecesLeftOut},
        {text::SurfaceFacesLeftOut, remarks.facesLeftOut}};
    QStringList lines;
    for (const auto &[wording, count] : counts) {
        if (count > 0)
            lines << CLoadStr(wording).arg(count);
    }
    if (remarks.facesOverlap)
        lines << CLoadStr(text::SurfaceFacesOverlap);
    return lines;
}

QString longTrianglesLine(const TinRemarks &remarks, const JobState &job)
{
    return line(text::SurfaceLongTriangles, GroundFormat(job).area(remarks.longTrianglesArea));
}

QStringList statisticsLines(const QString &name, const SurfaceStats &stats, const JobState &job)
{
    const GroundFormat format(job);
    QStringList lines{line(text::SurfaceInfoName, name)};
    if (!stats.description.isEmpty())
        lines << line(text::SurfaceInfoDescription, stats.description);
    lines << line(text::SurfaceInfoWest, format.length(stats.low.x))
          << line(text::SurfaceInfoSouth, format.length(stats.low.y))
          << line(text::SurfaceInfoLowest, format.length(stats.low.z))
          << line(text::SurfaceInfoEast, format.length(stats.high.x))
          << line(text::SurfaceInfoNorth, format.length(stats.high.y))
          << line(text::SurfaceInfoHighest, format.length(stats.high.z))
          << line(text::SurfaceInfoPoints, QString::number(stats.points))
          << line(text::SurfaceInfoBreakLines, QString::number(stats.breakLines))
          << line(text::SurfaceInfoTriangles, QString::number(stats.triangles))
          << line(text::SurfaceInfoLeastSlope, format.slope(stats.tin.leastSlopeDegrees))
          << line(text::SurfaceInfoGreatestSlope, format.slope(stats.tin.greatestSlopeDegrees))
          << line(text::SurfaceInfoPlanArea, format.area(stats.tin.planArea))
          << line(text::SurfaceInfoSlopeArea, format.area(stats.tin.slopeArea))
          << line(text::SurfaceInfoAboveZero, format.volume(stats.tin.volumeAboveZero))
          << line(text::SurfaceInfoBelowZero, format.volume(-stats.tin.volumeBelowZero))
          << line(text::SurfaceInfoMemory, QString::number(stats.bytes));
    return lines;
}

QString scaleLine(const JobState &job, double ofPlace)
{
    constexpr int decimals = 8;
    const QString used = CLoadStr(text::SurfaceGroundValues).arg(job.scale.cogoCalc_getScaleFactor(), 0, 'f', decimals);
    return isDefined(ofPlace) ? used + u' ' + CLoadStr(text::SurfaceScaleOfPlace).arg(ofPlace, 0, 'f', decimals) : used;
}

QStringList volumeLines(
    const VolumeQuestion &question, const std::vector<PntXYZ> &boundary, const Volumes &volumes, const JobState &job)
{
    const GroundFormat format(job);
    QStringList lines{line(text::VolumeTopSurface, question.top),
        question.isToFoot               ? CLoadStr(text::VolumeToFoot)
            : question.second.isEmpty() ? line(text::VolumeToElevation, format.length(question.elevation))
                                        : line(text::VolumeSecondSurface, question.second),
        line(text::VolumeCut, format.volume(volumes.positive)),
        line(text::VolumeFill, format.volume(-volumes.negative)),
        line(volumes.net() < 0 ? text::VolumeNetFill : text::VolumeNetCut, format.volume(std::abs(volumes.net()))),
        line(text::VolumeMeanHeight, format.length(volumes.meanHeight())),
        line(text::VolumeAreaCovered, format.area(volumes.area))};
    if (CSurveyUtility::GetUnitCode(job.units.GetDistanceUnits()) != unit::Metre)
        lines << CLoadStr(text::VolumeYards).arg(format.yards(volumes.positive), format.yards(-volumes.negative));
    if (!boundary.empty())
        lines << line(text::VolumeBoundaryArea, format.area(areaOf(boundary)));
    const QString bare = format.area(boundary.empty() ? 0 : std::abs(areaOf(boundary) - volumes.area));
    if (bare != format.area(0))
        lines << line(text::VolumeOffSurface, bare);
    return lines;
}
