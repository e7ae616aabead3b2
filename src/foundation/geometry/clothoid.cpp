#include "foundation/geometry/clothoid.h"

#include <array>
#include <cmath>

namespace {

constexpr int maxTerms = 30;

struct Coefficients {
    std::array<double, maxTerms> x{};
    std::array<double, maxTerms> y{};
};

/// Returns the coefficients of Euler's spiral: the Fresnel integrals as power series of the squared deflection.
constexpr Coefficients makeCoefficients()
{
    Coefficients c;
    double factorial = 1; // of 2k
    for (int k = 0; k < maxTerms; ++k) {
        const double sign = k % 2 == 0 ? 1 : -1;
        c.x[k] = sign / (factorial * (4 * k + 1));
        factorial *= 2 * k + 1;
        c.y[k] = sign / (factorial * (4 * k + 3));
        factorial *= 2 * k + 2;
    }
    return c;
}
constexpr Coefficients coefficients = makeCoefficients();

int termsFor(double deflection)
{
    const double size = std::abs(deflection);
    return size < 0.1 ? 5 : size < 0.6 ? 8 : size < 1.6 ? 11 : size < 3.2 ? 15 : maxTerms;
}

} // namespace

TangentOffset spiral_xyAtLength(double length, double deflectionRadians)
{
    if (!(std::abs(deflectionRadians) <= 10))
        return {};
    const double square = deflectionRadians * deflectionRadians;
    double x = 0, y = 0;
    for (int k = termsFor(deflectionRadians) - 1; k >= 0; --k) {
        x = x * square + coefficients.x[k];
        y = y * square + coefficients.y[k];
    }
    return {length * x, length * y * deflectionRadians};
}

Clothoid::Clothoid(const PntXYZ &tangentPoint, double azimuth, double length, double radius, int direction)
    : m_start(tangentPoint),
      m_end(tangentPoint),
      m_sin(std::sin(degToRad(azimuth))),
      m_cos(std::cos(degToRad(azimuth))),
      m_length(length),
      m_radius(radius),
      m_direction(direction)
{
    m_end = pointAt(length);
    const double endAzimuth = degToRad(azimuth) + direction * deflectionAt(length);
    m_endSin = std::sin(endAzimuth);
    m_endCos = std::cos(endAzimuth);
}

std::optional<Clothoid> Clothoid::throughEnd(
    const PntXYZ &tangentPoint, const PntXYZ &end, double radius, int direction)
{
    const double chord = dist(tangentPoint, end);
    const auto chordAt = [radius](double deflection) {
        const TangentOffset place = spiral_xyAtLength(2 * radius * deflection, deflection);
        return std::hypot(place.x, place.y);
    };
    // The chord grows with the length up to a deflection of 3.18; longer spirals curl up.
    double low = 0, high = 3.1;
    if (!(radius > 0) || !(chord < chordAt(high)))
        return std::nullopt;
    for (int i = 0; i < 60; ++i) {
        const double middle = (low + high) / 2;
        (chordAt(middle) < chord ? low : high) = middle;
    }
    const double deflection = (low + high) / 2;
    const double length = 2 * radius * deflection;
    const TangentOffset place = spiral_xyAtLength(length, deflection);
    const double azimuth = azm(tangentPoint, end) - direction * cogo_radToDeg(std::atan2(place.y, place.x));
    return Clothoid(tangentPoint, azimuth, length, radius, direction);
}

double Clothoid::azimuthAt(double s) const
{
    const double turned = s > 0 ? cogo_radToDeg(m_direction * deflectionAt(s)) : 0;
    return normang(cogo_radToDeg(std::atan2(m_sin, m_cos)) + turned);
}

PntXYZ Clothoid::pointAt(double s, double offset) const
{
    const double deflection = s > 0 ? deflectionAt(s) : 0;
    const TangentOffset place = spiral_xyAtLength(s, deflection);
    // Along the tangent and to its right.
    double along = place.x, right = m_direction * place.y;
    if (offset != 0) {
        along -= offset * m_direction * std::sin(deflection);
        right += offset * std::cos(deflection);
    }
    return {m_start.x + along * m_sin + right * m_cos, m_start.y + along * m_cos - right * m_sin, m_start.z};
}

std::optional<StationOffset> Clothoid::perpendicularFootOf(const PntXYZ &p) const
{
    const double dx = p.x - m_start.x, dy = p.y - m_start.y;
    // In coordinates relative to the spiral: along the tangent, and towards the inside of the curve.
    const double along = dx * m_sin + dy * m_cos, inside = m_direction * (dx * m_cos - dy * m_sin);
    if (!(along >= 0) || !(aheadOfEnd(p) <= 0))
        return std::nullopt;
    if (m_length == 0)
        return StationOffset{0, m_direction * inside};

    // Newton's method finds the length whose normal passes through `p`. Bisection keeps it between the ends.
    double low = 0, high = m_length, s = std::min(along, m_length);
    for (int i = 0; i < 60; ++i) {
        const double deflection = deflectionAt(s), sine = std::sin(deflection), cosine = std::cos(deflection);
        const TangentOffset place = spiral_xyAtLength(s, deflection);
        const double ahead = (along - place.x) * cosine + (inside - place.y) * sine;
        const double toCentre = (inside - place.y) * cosine - (along - place.x) * sine;
        const double step = ahead / (1 - toCentre * s / (m_radius * m_length));
        if (std::abs(step) < 1e-9 * m_length || high - low < 1e-12 * m_length)
            return StationOffset{std::clamp(s + step, 0.0, m_length), m_direction * toCentre};
        (ahead > 0 ? low : high) = s;
        const double next = s + step;
        s = next > low && next < high ? next : (low + high) / 2;
    }
    return std::nullopt;
}
