#include "foundation/geometry/figurearea.h"

#include <cmath>

void FigureArea::cogoArea_init(const PntXYZ &first)
{
    m_first = m_last = first;
    m_area = m_moment = m_perimeter = 0;
}

FigureArea::Edge FigureArea::moveTo(const PntXYZ &p)
{
    m_last = p;
    return cogoCalc_samePnts(p, m_first, m_scale) == 1 ? Closed : Open;
}

/// Adds the area between an edge and the east-west line through the first point, and its moment.
void FigureArea::addChord(const PntXYZ &p)
{
    const double x1 = m_last.x - m_first.x, y1 = m_last.y - m_first.y, x2 = p.x - m_first.x, y2 = p.y - m_first.y;
    m_area += (x2 - x1) * (y1 + y2) / 2;
    m_moment += (x2 - x1) * (x1 * (2 * y1 + y2) + x2 * (y1 + 2 * y2)) / 6;
}

FigureArea::Edge FigureArea::cogoArea_addLine(const PntXYZ &p)
{
    if (!crds_xyDefined(p))
        return Refused;
    addChord(p);
    m_perimeter += dist(m_last, p);
    return moveTo(p);
}

FigureArea::Edge FigureArea::cogoArea_addArc(const PntXYZ &centre, const PntXYZ &end, bool longArc, int direction)
{
    const auto arc = arcTurn(m_last, centre, end, longArc, direction);
    if (!arc)
        return Refused;
    addChord(end);

    // The segment between chord and arc is to the left of a clockwise arc's chord, whatever angle the arc turns
    // through.
    const double radius = dist(m_last, centre), sweep = degToRad(arc->sweep);
    const double segment = arc->direction * radius * radius * (sweep - std::sin(sweep)) / 2;
    const double toMiddle = degToRad(azm(centre, m_last)) + arc->direction * sweep / 2;
    const double halfChord = radius * std::sin(sweep / 2);
    m_area += segment;
    m_moment += segment * (centre.x - m_first.x)
        + arc->direction * 2.0 / 3.0 * halfChord * halfChord * halfChord * std::sin(toMiddle);
    m_perimeter += radius * sweep;
    return moveTo(end);
}

FigureArea::Edge FigureArea::cogoArea_add3ptArc(const PntXYZ &poc, const PntXYZ &end)
{
    ThreePointArc arc;
    if (arc.tsc3ptc_calc3PntCurve(m_last, poc, end, m_scale))
        return cogoArea_addLine(end);
    const auto info = arc.c3ptc_getCurveInfo();
    return cogoArea_addArc(arc.centre(), end, info->largeArc, info->direction);
}

FigureArea::Result FigureArea::area_closeArea()
{
    cogoArea_addLine(m_first);
    Result result;
    result.clockwise = m_area >= 0;
    result.area = std::abs(m_area) / (m_scale * m_scale);
    result.perimeter = m_perimeter / m_scale;
    result.centroidEasting = std::abs(m_area) > 0.00001 ? m_first.x + m_moment / m_area : undefined;
    cogoArea_init(m_last);
    return result;
}
