#include "foundation/geometry/splinespan.h"

PntXYZ mirrored(const PntXYZ &other, const PntXYZ &end) { return {2 * end.x - other.x, 2 * end.y - other.y, end.z}; }

PntXYZ onSpline(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c, const PntXYZ &d, double t)
{
    // Computes relative to b, so that large coordinates do not cost digits.
    const auto value = [t](double a, double b, double c, double d) {
        a -= b, c -= b, d -= b;
        return b + 0.5 * ((((d - a - 3 * c) * t + (2 * a + 4 * c - d)) * t + (c - a)) * t);
    };
    return {value(a.x, b.x, c.x, d.x), value(a.y, b.y, c.y, d.y), value(a.z, b.z, c.z, d.z)};
}

void SplineSpan::spline_init(const PntXYZ *before, const PntXYZ &p1, const PntXYZ &p2, const PntXYZ *after, double step)
{
    m_before = before ? *before : mirrored(p2, p1);
    m_after = after ? *after : mirrored(p1, p2);
    m_p1 = p1;
    m_p2 = p2;
    m_next = 0;
    // The tiny addition keeps rounding errors from losing a step, as in 2 / 0.1.
    const double steps = (step > 1 ? step : dist(p1, p2) / step) + 1 + 1e-9;
    m_steps = steps >= 1 && steps < 1e9 ? static_cast<long>(steps) : 1;
}

std::optional<PntXYZ> SplineSpan::spline_getNextXY()
{
    if (m_next >= m_steps)
        return std::nullopt;
    const double t = static_cast<double>(m_next++) / static_cast<double>(m_steps);
    return onSpline(m_before, m_p1, m_p2, m_after, t);
}
