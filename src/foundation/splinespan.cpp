#include "splinespan.h"

#include <cmath>

namespace {

PntXYZ mirrored(const PntXYZ &p, const PntXYZ &at) { return {2 * at.x - p.x, 2 * at.y - p.y, at.z}; }

double onSpan(double t, double before, double p1, double p2, double after)
{
    const double cubic = 3 * (p1 - p2) - before + after, square = 2 * before - 5 * p1 + 4 * p2 - after;
    return 0.5 * (((cubic * t + square) * t + (p2 - before)) * t + 2 * p1);
}

} // namespace

void SplineSpan::spline_init(const PntXYZ *before, const PntXYZ &p1, const PntXYZ &p2, const PntXYZ *after, double step)
{
    m_before = before ? *before : mirrored(p2, p1);
    m_after = after ? *after : mirrored(p1, p2);
    m_p1 = p1;
    m_p2 = p2;
    m_next = 0;
    // The smallest bit more, so that 2 / 0.1 makes 20 whole steps.
    const double steps = (step > 1 ? step : dist(p1, p2) / step) + 1 + 1e-9;
    m_steps = steps >= 1 && steps < 1e9 ? static_cast<long>(steps) : 1;
}

std::optional<PntXYZ> SplineSpan::spline_getNextXY()
{
    if (m_next >= m_steps)
        return std::nullopt;
    const double t = static_cast<double>(m_next++) / static_cast<double>(m_steps);
    const auto coordinate = [&](double PntXYZ::*c) { return onSpan(t, m_before.*c, m_p1.*c, m_p2.*c, m_after.*c); };
    return PntXYZ{coordinate(&PntXYZ::x), coordinate(&PntXYZ::y), coordinate(&PntXYZ::z)};
}
