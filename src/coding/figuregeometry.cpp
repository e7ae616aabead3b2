// Calculates lengths, areas and places along figures.
#include "coding/figures.h"
#include "foundation/geometry/arcs.h"
#include "foundation/geometry/intersections.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "text_coding.h"
#include "units/surveyutility.h"

#include <cmath>

namespace {

constexpr double squareMetresOfHectare = 1e4;
constexpr double squareFeetOfAcre = 43560;
constexpr double maxAreaInSmallUnit = 1e9;

} // namespace

double CFigures::scale() const { return m_job.scale.cogoCalc_getScaleFactor(); }

std::optional<StationCalc> CFigures::SetupSegmentGeometry(FigureVertex vertex) const
{
    return vertex ? vertex.figure->geometry(vertex.index, scale()) : std::nullopt;
}

double CFigures::GetSegmentLength(FigureVertex vertex, bool planOnly) const
{
    return vertex ? vertex.figure->segment(vertex.index).length(scale(), planOnly) : 0;
}

double CFigures::GetFigureLength(const figure_rec *figure, bool planOnly) const
{
    return figure ? figure->length(scale(), planOnly) : 0;
}

std::optional<PntXYZ> CFigures::GetArcCenter(FigureVertex vertex)
{
    const FigureVertex middle = vertex.next(), end = middle.next();
    if (!middle || !isArcKind(middle->kind))
        return std::nullopt;
    if (middle->kind != ArcThrough)
        return middle->point;
    auto centre = end ? circleCentre(vertex->point, middle->point, end->point) : std::nullopt;
    if (centre)
        centre->z = (vertex->point.z + middle->point.z + end->point.z) / 3;
    return centre;
}

std::optional<double> CFigures::GetArcRadius(FigureVertex vertex) const
{
    const auto centre = GetArcCenter(vertex);
    return centre ? std::optional(dist(vertex->point, *centre, scale())) : std::nullopt;
}

std::optional<CFigures::Area> CFigures::GetClosedArea(const figure_rec *figure) const
{
    if (!IsClosedByName(figure))
        return std::nullopt;
    const FigureArea::Result result = figure->area(scale());
    return isDefined(result.area) ? std::optional(Area{result.area, result.perimeter}) : std::nullopt;
}

double CFigures::GetIncomingAzimuth(FigureVertex vertex) const
{
    return vertex ? vertex.figure->azimuthAt(vertex.index) : undefined;
}

std::optional<PntXYZ> CFigures::PointOnSegment(FigureVertex vertex, double station, double offset) const
{
    const auto segment = SetupSegmentGeometry(vertex);
    return segment ? segment->stacalc_xy(station, offset) : std::nullopt;
}

std::optional<StationOffset> CFigures::NearestPointOnSegment(
    FigureVertex vertex, const PntXYZ &point, PntXYZ *onSegment) const
{
    const auto segment = SetupSegmentGeometry(vertex);
    const auto found = segment ? segment->stacalc_staoff(point) : std::nullopt;
    if (found && onSegment)
        *onSegment = segment->stacalc_xy(found->station, 0).value_or(PntXYZ());
    return found;
}

std::optional<PntXYZ> CFigures::PointAtDistance(const figure_rec *figure, double distance, double offset) const
{
    FigureVertex start = figure ? figure->first() : FigureVertex();
    double before = 0;
    while (start) {
        const double length = GetSegmentLength(start, true);
        const FigureVertex next = GetNextSegmentStart(start);
        if (!next || before + length >= distance)
            break;
        before += length;
        start = next;
    }
    return PointOnSegment(start, distance - before, offset);
}

bool CFigures::TestArcTurn(const PntXYZ &a, const PntXYZ &centre, const PntXYZ &c, int mode)
{
    if (mode != 0 && mode != 1)
        return false;
    double turn = azm(centre, c) - azm(centre, a);
    if (mode == 1)
        turn = -turn;
    if (turn < 0)
        turn += 360;
    return std::abs(turn - 180) < 1e-7 ? mode == 1 : turn > 180;
}

bool CFigures::IsArcCounterClockwise(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, bool isLongWay) const
{
    const auto turn = arcTurn(start, centre, end, isLongWay);
    return turn && turn->direction == -1;
}

// Texts for the map tools

/// Returns whether the line runs through points of the project. Lines of drawings and of older files only have places.
static bool hasNamedPoints(const figure_rec &figure)
{
    return figure.type != 6 && !figure.first()->point.name.isEmpty();
}

QString CFigures::lineInfo(FigureVertex start) const
{
    const CSurveyUtility &units = m_job.units;
    const Pnt &from = start->point, &to = start.next()->point;
    const double length = GetSegmentLength(start, true), rise = to.z - from.z;
    QString info = hasNamedPoints(*start.figure) ? CLoadStr(text::InfoLineBetween).arg(from.name, to.name)
                                                 : CLoadStr(text::InfoLine);
    info += QStringLiteral("\r\n")
        + CLoadStr(text::InfoLineLength)
              .arg(units.FormatDistance(length), units.FormatAngle(units.ApplyDirectionType(azm(from, to)), true))
        + QStringLiteral("\r\n");
    if (!isDefined(rise))
        return info;
    const QString grade
        = length > 0.001 ? QStringLiteral("%1%").arg(rise / length * 100, 0, 'f', 1) : CLoadStr(text::InfoVertical);
    return info
        + CLoadStr(text::InfoSlope)
              .arg(units.FormatDistance(std::hypot(length, rise)), grade, units.FormatDistance(rise))
        + QStringLiteral("\r\n");
}

QString CFigures::arcInfo(FigureVertex start, const StationCalc &arc) const
{
    const CSurveyUtility &units = m_job.units;
    const PathVertex &middle = *start.next(), &end = *start.next().next();
    const bool isLeft = arc.stacalc_getDir() == -1, isThrough = middle.kind == ArcThrough;
    QString info = isThrough ? CLoadStr(isLeft ? text::InfoLeftArcThrough : text::InfoRightArcThrough)
                             : CLoadStr(isLeft ? text::InfoLeftArc : text::InfoRightArc);
    if (hasNamedPoints(*start.figure))
        info += CLoadStr(isThrough ? text::InfoArcThroughPoints : text::InfoArcPoints)
                    .arg(start->point.name, middle.point.name, end.point.name);
    else
        info += CLoadStr(isThrough ? text::InfoArcThrough : text::InfoArc);
    info += QStringLiteral("\r\n")
        + CLoadStr(isThrough ? text::InfoArcThroughLength : text::InfoArcLength)
              .arg(units.FormatDistance(arc.stacalc_getArclen()))
        + CLoadStr(isThrough ? text::InfoArcThroughRadius : text::InfoArcRadius)
              .arg(units.FormatDistance(arc.stacalc_getRadius()));
    const double rise = end.point.z - start->point.z;
    if (isDefined(rise))
        info += CLoadStr(isThrough ? text::InfoArcThroughRise : text::InfoArcRise).arg(units.FormatDistance(rise));
    return info + QStringLiteral("\r\n");
}

/// Returns a text such as "Area: 2324.46 m² (0.2324 ha)".
static QString areaInfo(double area, bool isMetric)
{
    const double large = area / (isMetric ? squareMetresOfHectare : squareFeetOfAcre);
    const QString plainText = QString::number(area, 'f', 2), largeText = QString::number(large, 'f', 4);
    if (area >= maxAreaInSmallUnit)
        return CLoadStr(isMetric ? text::InfoHectaresOnly : text::InfoAcresOnly).arg(largeText);
    return CLoadStr(isMetric ? text::InfoSquareMetres : text::InfoSquareFeet).arg(plainText)
        + CLoadStr(isMetric ? text::InfoHectares : text::InfoAcres).arg(largeText);
}

QString CFigures::figureInfo(const figure_rec &figure) const
{
    const CSurveyUtility &units = m_job.units;
    const auto closed = GetClosedArea(&figure);
    const QString caution = HasSplineSegment(&figure) ? CLoadStr(text::InfoSmoothAsStraight) : QString();
    if (!closed) {
        const double plan = GetFigureLength(&figure, true), inSpace = GetFigureLength(&figure, false);
        const QString first = figure.first()->point.name, last = figure.last()->point.name;
        QString info;
        if (plan > 0)
            info = hasNamedPoints(figure)
                ? CLoadStr(text::InfoFigureLength).arg(first, last, units.FormatDistance(plan))
                : CLoadStr(text::InfoWholeLength).arg(units.FormatDistance(plan));
        const bool hasHeights = std::ranges::all_of(figure.vertices,
            [](const PathVertex &vertex) { return isArcKind(vertex.kind) || isDefined(vertex.point.z); });
        if (inSpace > 0)
            info += CLoadStr(text::InfoFigureLengthInSpace)
                        .arg(hasHeights ? units.FormatDistance(inSpace) : CLoadStr(text::InfoHeightsLacking));
        return info + caution;
    }
    const bool isMetric = CSurveyUtility::GetUnitCode(units.GetDistanceUnits()) == unit::Metre;
    // The land register uses the area calculated from the coordinates, without a scale factor.
    const QString byCoordinates = scale() == 1
        ? QString()
        : CLoadStr(text::InfoAreaInPlan)
              .arg(areaInfo(closed->area * scale() * scale(), isMetric).section(QStringLiteral(": "), 1));
    return areaInfo(closed->area, isMetric) + byCoordinates
        + CLoadStr(isMetric ? text::InfoPerimeter : text::InfoPerimeterFeet)
              .arg(units.FormatDistance(closed->perimeter))
        + caution;
}

QString CFigures::GetSegmentInfoText(FigureVertex vertex) const
{
    const FigureVertex next = vertex.next();
    const auto segment = SetupSegmentGeometry(vertex);
    if (!next || !segment)
        return {};
    return (isArcKind(next->kind) ? arcInfo(vertex, *segment) : lineInfo(vertex)) + figureInfo(*vertex.figure);
}
