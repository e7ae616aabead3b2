#include "survey/surfaces/surfacereports.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "surface/engine/predicates.h"
#include "surface/surfacemodule.h"
#include "survey/cogo/boundary/projectlines.h"
#include "text_survey_surfaces.h"
#include "units/unitcodes.h"

#include <QUrl>

namespace {

class GroundFormat {
public:
    explicit GroundFormat(const JobState &job) : m_units(job.units), m_scale(job.scale.cogoCalc_getScaleFactor()) { }

    QString length(double value) const { return m_units.FormatDistance(value); }
    QString area(double onGrid) const { return m_units.FormatArea(onGrid / (m_scale * m_scale)); }
    QString volume(double onGrid) const { return m_units.FormatVolume(onGrid / (m_scale * m_scale)); }
    /// In which earth is paid where lengths are feet.
    QString yards(double onGrid) const
    {
        constexpr double cubicFeetOfYard = 27;
        return QString::number(onGrid / (m_scale * m_scale) / cubicFeetOfYard, 'f', 1);
    }
    QString slope(double degrees) const { return m_units.FormatAngle(degrees); }
    QStringList scaleNote() const
    {
        if (m_scale == 1)
            return {};
        return {CLoadStr(text::SurfaceGroundValues).arg(m_scale, 0, 'f', scaleDecimals)};
    }

private:
    static constexpr int scaleDecimals = 8;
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

constexpr QChar footMark = u'F', unboundedMark = u'U', insideMark = u'I', cornersMark = u'C';

} // namespace

/// Such as "FU,MAY/JUNE,1:0,2:0": marks, the second surface and the top one, and the corners with the kinds of their
/// segments.
QString VolumeQuestion::text() const
{
    const auto coded = [](const QString &name) { return QString::fromLatin1(QUrl::toPercentEncoding(name)); };
    QString marks;
    for (const auto &[isSet, mark] : {std::pair(isToFoot, footMark), {isUnbounded, unboundedMark},
             {usesInsideAlone, insideMark}, {hasGroundCorners, cornersMark}})
        if (isSet)
            marks += mark;
    QStringList entries{marks, coded(second) + u'/' + coded(top)};
    const Path corners = boundary.value_or(Path());
    if (std::ranges::none_of(corners.vertices, [](const PathVertex &corner) { return corner.point.name.isEmpty(); }))
        for (const PathVertex &corner : corners.vertices)
            entries << coded(corner.point.name) + u':' + QString::number(corner.kind);
    return entries.join(u',');
}

VolumeQuestion VolumeQuestion::fromText(const QString &text)
{
    const auto decoded = [](const QString &name) { return QUrl::fromPercentEncoding(name.toLatin1()); };
    const QStringList entries = text.split(u',');
    const QString &marks = entries.first();
    VolumeQuestion question{.top = decoded(entries.value(1).section(u'/', 1)),
        .second = decoded(entries.value(1).section(u'/', 0, 0)),
        .elevation = undefined, // a volume down to 0 would look right
        .usesInsideAlone = marks.contains(insideMark),
        .hasGroundCorners = marks.contains(cornersMark),
        .isToFoot = marks.contains(footMark),
        .isUnbounded = marks.contains(unboundedMark)};
    for (const QString &entry : entries.mid(2)) {
        PathVertex corner{.kind = entry.section(u':', 1).toInt()};
        corner.point.name = decoded(entry.section(u':', 0, 0));
        if (!question.boundary)
            question.boundary = Path();
        question.boundary->vertices.push_back(corner);
    }
    return question;
}

void TappedBoundary::takePoint(const Pnt &point)
{
    m_before.push_back(m_corners);
    if (std::exchange(m_beginsAnew, false))
        m_corners = {};
    std::vector<PathVertex> &corners = m_corners.vertices;
    const auto isTapped = [&](const PathVertex &corner) {
        return corner.point.name.isEmpty() ? isSamePlace(corner.point, point) : corner.point.name == point.name;
    };
    if (std::erase_if(corners, isTapped) == 0)
        corners.push_back({point});
}

void TappedBoundary::pointRenamed(const QString &oldName, const QString &newName)
{
    followRenamed(m_corners, oldName, newName);
    for (Path &corners : m_before)
        followRenamed(corners, oldName, newName);
}

void TappedBoundary::takeLine(const Path &line)
{
    m_before.push_back(std::exchange(m_corners, line));
    if (!line.isEmpty() && !line.isClosed()) // then it is told from points that were tapped
        m_corners.vertices.push_back({line.vertices.front().point});
    m_beginsAnew = true;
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
    m_beginsAnew = m_corners.isClosed();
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

QString remarkOnLongTriangles(const Triangulation &surface, const std::vector<PntXYZ> &boundary, const JobState &job)
{
    double area = surface.remarks.longTrianglesArea;
    if (area > 0 && !boundary.empty())
        area = longTrianglesArea(surface.tin, boundary);
    return area > 0 ? line(text::SurfaceLongTriangles, GroundFormat(job).area(area)) : QString();
}

double bridgesArea(const nv_surface &surface)
{
    const Tin &tin = surface.triangulation->tin;
    return longTrianglesArea(withoutBridges(tin, surface.breakPieces()), {}) - longTrianglesArea(tin, {});
}

QString remarkOnBridges(double area, const JobState &job)
{
    const GroundFormat format(job);
    return format.area(area) == format.area(0) ? QString() : line(text::SurfaceBridges, format.area(area));
}

QString remarkOnGoneRound(const Volumes &inside, const QStringList &corners, const Volumes &rest, const JobState &job)
{
    return CLoadStr(text::VolumeGoneRound)
        .arg(GroundFormat(job).area(inside.area), namedPoints(corners), cutAndFill(rest, job));
}

QString remarkOnUnsure(int wording, double volume, const QString &parts, const JobState &job)
{
    const QString remark = CLoadStr(wording).arg(GroundFormat(job).volume(volume));
    return parts.isEmpty() ? remark : remark.arg(parts);
}

QString remarkOnUpright(const Triangulation &surface, double slopeArea, const JobState &job)
{
    constexpr double notable = 0.01;
    const double upright = uprightAtEdge(surface.tin);
    return upright > notable * slopeArea ? CLoadStr(text::SurfaceUprightAtEdge).arg(GroundFormat(job).area(upright))
                                         : QString();
}

QString remarkOnRest(const Triangulation &surface, bool isMeasured, const Volumes &volumes, const JobState &job)
{
    const double notable = isMeasured ? 0.03 : 0.01; // the next layer never ends quite where the last one did
    const double rest = statisticsOf(surface.tin).planArea - volumes.area;
    return rest > notable * volumes.area
        ? line(isMeasured ? text::VolumeBeyondEarlier : text::VolumeBeyondOther, GroundFormat(job).area(rest))
        : QString();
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
    return lines + format.scaleNote();
}

static QString netLine(const Volumes &volumes, const GroundFormat &format)
{
    return line(volumes.net() < 0 ? text::VolumeNetFill : text::VolumeNetCut, format.volume(std::abs(volumes.net())));
}

QString cutAndFill(const Volumes &volumes, const JobState &job)
{
    const GroundFormat format(job);
    const QString cut = format.volume(volumes.positive), fill = format.volume(-volumes.negative),
                  none = format.volume(0);
    return cut == none || fill == none ? netLine(volumes, format).section(QStringLiteral(": "), 1)
                                       : CLoadStr(text::VolumeCutAndFill).arg(cut, fill);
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
        line(text::VolumeFill, format.volume(-volumes.negative)), netLine(volumes, format),
        line(text::VolumeMeanHeight, format.length(volumes.meanHeight())),
        line(text::VolumeAreaCovered, format.area(volumes.area))};
    if (CSurveyUtility::GetUnitCode(job.units.GetDistanceUnits()) != unit::Metre)
        lines << CLoadStr(text::VolumeYards).arg(format.yards(volumes.positive), format.yards(-volumes.negative));
    if (!boundary.empty())
        lines << line(text::VolumeBoundaryArea, format.area(areaOf(boundary)));
    const QString bare = format.area(boundary.empty() ? 0 : std::abs(areaOf(boundary) - volumes.area));
    if (bare != format.area(0))
        lines << line(text::VolumeOffSurface, bare);
    return lines + format.scaleNote();
}
