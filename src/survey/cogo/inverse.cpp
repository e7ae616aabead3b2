#include "survey/cogo/inverse.h"

#include "foundation/geometry/arcs.h"
#include "foundation/geometry/cogocalc.h"
#include "shell/report.h"
#include "text_cogo.h"
#include "units/surveyutility.h"
#include "units/unitcodes.h"

namespace {

int largeAreaUnit(int small)
{
    switch (small) {
    case unit::SquareMetre:
        return unit::Hectare;
    case unit::SquareFoot:
        return unit::Acre;
    case unit::SquareUsFoot:
        return unit::UsAcre;
    default:
        return small;
    }
}

struct ArcShape {
    PntXYZ centre;
    ArcTurn turn;
};

ArcShape shapeOf(const Pnt &from, const PathVertex &middle, const Pnt &to)
{
    if (middle.kind != ArcThrough)
        return {middle.point, arcTurn(from, middle.point, to, middle.kind == LongArc).value_or(ArcTurn{})};
    ThreePointArc arc;
    if (arc.tsc3ptc_calc3PntCurve(from, middle.point, to))
        return {};
    const auto info = arc.c3ptc_getCurveInfo();
    return {arc.centre(), arcTurn(from, arc.centre(), to, info->largeArc, info->direction).value_or(ArcTurn{})};
}

} // namespace

QString groundNote(double scale) { return scale == 1 ? QString() : CLoadStr(text::CogoOnGround); }
QString mapNote(double scale, const QString &example)
{
    return scale != 1 || example.isEmpty() ? QString() : CLoadStr(text::CogoOnMap) + u' ' + example;
}

InverseRun::InverseRun(const CSurveyUtility &units, double scale, const PntXYZ &start)
    : m_units(units),
      m_scale(scale),
      m_area(scale)
{
    m_area.cogoArea_init(start);
}

InverseRun::Leg InverseRun::add(const Path &segment)
{
    const auto &vertices = segment.vertices;
    const Leg leg = vertices.size() > 2 ? InverseArc(vertices[0].point, vertices[1], vertices[2].point)
                                        : InverseLine(vertices[0].point, vertices[1].point);
    m_previousAzimuth = leg.azimuth;
    return leg;
}

std::array<InverseRun::Pass, 2> InverseRun::passes() const
{
    // Without a scale factor, the true ground lengths are unknown.
    const int heading = m_scale == 1 ? text::InverseScaleOne : text::InverseGround;
    return {Pass{heading, 1, true}, Pass{text::InverseGrid, m_scale, false}};
}

double InverseRun::turnedAngle(double azimuth) const
{
    if (m_previousAzimuth)
        return normang(difazm(rvrs_azm(*m_previousAzimuth), azimuth));
    // The first leg has its azimuth here. Bearings follow the compass, also where the axes point south.
    const bool isTurned = m_units.GetDirectionType() == QuadrantBearing && m_units.AxesPointSouth();
    return isTurned ? rvrs_azm(azimuth) : m_units.ApplyDirectionType(azimuth);
}

InverseRun::Leg InverseRun::InverseLine(const Pnt &from, const Pnt &to)
{
    const double length = dist(from, to, m_scale), azimuth = azm(from, to), rise = to.z - from.z;
    m_totalLength += length;
    const bool isClosed = m_area.cogoArea_addLine(to) == FigureArea::Closed;
    Report report(m_units, CLoadStr(text::InverseTitle));
    for (const Pass &pass : passes()) {
        const double level = length * pass.factor, grade = rise / level * 100;
        report.line(CLoadStr(pass.heading).arg(from.name, to.name))
            .direction(CLoadStr(text::CogoDirection), azimuth)
            .distance(CLoadStr(text::InverseHorizontal), level)
            .distance(CLoadStr(text::InverseSlope), std::hypot(level, rise))
            .distance(CLoadStr(text::InverseVertical), rise)
            .value(CLoadStr(text::InverseGrade), isDefined(grade) ? QString::number(grade, 'f', 3) + " %" : QString())
            .distance(CLoadStr(text::InverseNorthDifference), to.y - from.y)
            .distance(CLoadStr(text::InverseEastDifference), to.x - from.x)
            .distance(CLoadStr(text::InverseElevationDifference), rise)
            .angle(CLoadStr(text::InverseAngle), turnedAngle(azimuth))
            .distance(CLoadStr(text::InverseTotal), m_totalLength * pass.factor);
        if (pass.isGround && isClosed)
            AreaText(report);
        if (pass.isGround)
            report.line();
    }
    const QString summary = CLoadStr(text::InverseLineSummary)
                                .arg(from.name, to.name, groundLength(length), directionText(m_units, azimuth));
    return {summary, report.text(), azimuth, length};
}

InverseRun::Leg InverseRun::InverseArc(const Pnt &from, const PathVertex &middle, const Pnt &to)
{
    const auto [centre, turn] = shapeOf(from, middle, to);
    if (!isDefined(turn.sweep))
        return InverseLine(from, to);
    const double radius = dist(from, centre, m_scale), length = radius * degToRad(turn.sweep), azimuth = azm(from, to);
    m_totalLength += length;
    const bool isClosed = m_area.cogoArea_addArc(centre, to, turn.sweep > 180, turn.direction) == FigureArea::Closed;
    Report report(m_units, CLoadStr(text::InverseTitle));
    for (const Pass &pass : passes()) {
        report.line(CLoadStr(pass.heading).arg(from.name, to.name))
            .value(CLoadStr(text::InverseArcStart), from.name)
            .value(CLoadStr(text::CogoTurns), CLoadStr(turn.direction > 0 ? text::CogoRight : text::CogoLeft))
            .direction(CLoadStr(text::InverseChordDirection), azimuth)
            .distance(CLoadStr(text::CogoChord), dist(from, to, m_scale) * pass.factor)
            .distance(CLoadStr(text::CogoRadius), radius * pass.factor)
            .distance(CLoadStr(text::CogoArcLength), length * pass.factor)
            .angle(CLoadStr(text::CogoDelta), turn.sweep * turn.direction)
            .value(CLoadStr(middle.kind == ArcThrough ? text::CogoOnArc : text::CogoCentre), middle.point.name)
            .value(CLoadStr(text::InverseArcEnd), to.name)
            .angle(CLoadStr(text::InverseAngle), turnedAngle(azimuth))
            .distance(CLoadStr(text::InverseTotal), m_totalLength * pass.factor);
        if (pass.isGround && isClosed)
            AreaText(report);
        if (pass.isGround)
            report.line();
    }
    const QString summary = CLoadStr(text::InverseArcSummary).arg(from.name, to.name, groundLength(length));
    return {summary, report.text(), azimuth, length};
}

QString InverseRun::groundLength(double length) const
{
    return (m_units.FormatDistance(length) + u' ' + groundNote(m_scale)).trimmed();
}

void InverseRun::AreaText(Report &report)
{
    const FigureArea::Result closed = m_area.area_closeArea();
    const int small = m_units.GetAreaUnitFor();
    for (const int shown : {small, largeAreaUnit(small)})
        report.value(CLoadStr(text::CogoArea), m_units.FormatArea(closed.area, small, shown));
    if (m_scale != 1)
        report.area(CLoadStr(text::CogoAreaInPlan), closed.area * m_scale * m_scale);
    report.distance(CLoadStr(text::InversePerimeter), closed.perimeter);
}
