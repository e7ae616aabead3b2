#include "datamodel/roads/planpiece.h"

#include "foundation/geometry/chords.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace {

/// How far the end that a curve's values lead to may lie from its given end, in project lengths.
constexpr double maxMisfit = 0.05;
constexpr double shortest = 1e-6;

struct Direction {
    double sine, cosine;
    explicit Direction(double azimuth) : sine(std::sin(degToRad(azimuth))), cosine(std::cos(degToRad(azimuth))) { }
};

/// How far p lies ahead of `from` and to the right of it.
struct Beside {
    double ahead, right;
    Beside(const PntXYZ &from, double sine, double cosine, const PntXYZ &p)
        : ahead((p.x - from.x) * sine + (p.y - from.y) * cosine),
          right((p.x - from.x) * cosine - (p.y - from.y) * sine)
    {
    }
};

} // namespace

std::optional<PlanPiece> PlanPiece::line(const PntXYZ &start, const PntXYZ &end)
{
    PlanPiece piece;
    if (!piece.m_calc.stacalc_initWithPnts({.kind = StationSegment::Line, .start = start, .end = end}))
        return std::nullopt;
    piece.m_length = piece.m_calc.stacalc_getArclen();
    if (!(piece.m_length > shortest))
        return std::nullopt;
    piece.m_start = start;
    piece.m_end = end;
    piece.m_startSin = piece.m_endSin = (end.x - start.x) / piece.m_length;
    piece.m_startCos = piece.m_endCos = (end.y - start.y) / piece.m_length;
    return piece;
}

std::optional<PlanPiece> PlanPiece::arc(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, int direction)
{
    PlanPiece piece;
    const StationSegment segment{
        .kind = StationSegment::Arc, .start = start, .middle = centre, .end = end, .direction = direction};
    if (direction == 0 || !piece.m_calc.stacalc_initWithPnts(segment)
        || !(std::abs(dist(centre, start) - dist(centre, end)) <= maxMisfit))
        return std::nullopt;
    piece.m_shape = Arc;
    piece.m_length = piece.m_calc.stacalc_getArclen();
    if (!(piece.m_length > shortest))
        return std::nullopt;
    piece.m_start = start;
    piece.m_end = end;
    piece.m_isLargeArc = piece.m_length > std::numbers::pi * piece.m_calc.stacalc_getRadius();
    piece.setDirections();
    return piece;
}

void PlanPiece::setDirections()
{
    const Direction first(azimuthAt(0)), last(azimuthAt(m_length));
    m_startSin = first.sine;
    m_startCos = first.cosine;
    m_endSin = last.sine;
    m_endCos = last.cosine;
}

std::optional<PlanPiece> PlanPiece::through(const PntXYZ &start, const PntXYZ &onCurve, const PntXYZ &end)
{
    PlanPiece piece;
    const StationSegment segment{.kind = StationSegment::ThreePointArc, .start = start, .middle = onCurve, .end = end};
    if (!piece.m_calc.stacalc_initWithPnts(segment))
        return std::nullopt;
    if (piece.m_calc.kind() == StationSegment::Line)
        return line(start, end);
    const PntXYZ &centre = piece.m_calc.centre();
    return arc(start, {centre.x, centre.y, undefined}, end, piece.m_calc.stacalc_getDir());
}

std::optional<PlanPiece> PlanPiece::spiral(const SpiralElement &element)
{
    SpiralSolution solution;
    const auto kind = solution.spiral_solveKeyPnts(element);
    if (kind == SpiralSolution::Nothing)
        return std::nullopt;
    PlanPiece piece;
    piece.m_shape = Spiral;
    piece.m_runsToTangent = kind == SpiralSolution::ExitSpiral;
    piece.m_clothoid = piece.m_runsToTangent ? solution.exitSpiral() : solution.entrySpiral();
    piece.m_length = element.length;
    piece.m_start = element.start;
    piece.m_end = element.end;
    const PntXYZ &curveEnd = piece.m_runsToTangent ? element.start : element.end;
    if (!(dist(piece.m_clothoid.pointAt(element.length), curveEnd) <= maxMisfit))
        return std::nullopt;
    piece.setDirections();
    return piece;
}

double PlanPiece::azimuthAt(double s) const
{
    if (m_shape == Straight)
        return azm(m_start, m_end);
    if (m_shape == Spiral)
        return m_runsToTangent ? normang(m_clothoid.azimuthAt(m_length - s) + 180) : m_clothoid.azimuthAt(s);
    const auto place = m_calc.stacalc_xy(s, 0);
    return normang(azm(m_calc.centre(), *place) + 90 * m_calc.stacalc_getDir());
}

PntXYZ PlanPiece::pointAt(double s, double offset) const
{
    if (m_shape != Spiral)
        return m_calc.stacalc_xy(s, offset).value_or(PntXYZ());
    PntXYZ point = m_runsToTangent ? m_clothoid.pointAt(m_length - s, -offset) : m_clothoid.pointAt(s, offset);
    point.z = m_start.z + s / m_length * (m_end.z - m_start.z);
    return point;
}

std::vector<PntXYZ> PlanPiece::chordedLine() const
{
    const auto turnOfQuarter = [this](double first, double last) {
        return std::abs(degToRad(difazm(azimuthAt(first * m_length), azimuthAt(last * m_length))));
    };
    // A spiral turns most in its first or its last quarter; the sharper one determines the number of chords.
    const int chords = chordsOf(m_length, 4 * std::max(turnOfQuarter(0, 0.25), turnOfQuarter(0.75, 1)));
    std::vector<PntXYZ> line;
    for (int i = 0; i <= chords; ++i)
        line.push_back(pointAt(m_length * i / chords));
    return line;
}

std::optional<StationOffset> PlanPiece::footOnPiece(const PntXYZ &p) const
{
    if (m_shape != Spiral) {
        const auto foot = m_calc.stacalc_staoff(p);
        return foot && foot->station >= 0 && foot->station <= m_length ? foot : std::nullopt;
    }
    const auto foot = m_clothoid.perpendicularFootOf(p);
    if (!foot || !m_runsToTangent)
        return foot;
    return StationOffset{m_length - foot->station, -foot->offset};
}

std::optional<StationOffset> PlanPiece::perpendicularFootOf(const PntXYZ &p) const
{
    const Beside start(m_start, m_startSin, m_startCos, p), end(m_end, m_endSin, m_endCos, p);
    // A point behind the start or beyond the end can lie at a right angle only to an arc of more than half a circle.
    const bool isBetween = start.ahead >= 0 && end.ahead <= 0;
    if (isBetween || m_isLargeArc)
        if (const auto foot = footOnPiece(p))
            return foot;

    // Where two pieces meet, rounded coordinates of a file leave a narrow gap between their normals. A point in that
    // gap gets the end of a piece, because no other place on the line is nearer.
    const auto isInGap = [](double gap, double aside) { return gap >= 0 && gap <= 0.00005 + 0.0005 * std::abs(aside); };
    const bool isBehind = isInGap(-start.ahead, start.right), isBeyond = isInGap(end.ahead, end.right);
    if (isBehind && (!isBeyond || std::abs(start.right) < std::abs(end.right)))
        return StationOffset{0, std::copysign(std::hypot(start.ahead, start.right), start.right)};
    if (isBeyond)
        return StationOffset{m_length, std::copysign(std::hypot(end.ahead, end.right), end.right)};
    return std::nullopt;
}

std::optional<StationOffset> PlanPiece::perpendicularFootOnLine(const PntXYZ &p) const
{
    return m_shape == Straight ? m_calc.stacalc_staoff(p) : std::nullopt;
}

Crossing PlanPiece::crossingsWith(const PntXYZ &point, double azimuth) const
{
    if (m_shape == Spiral)
        return spiralCrossings(point, azimuth);
    const Crossing all = m_shape == Straight
        ? crossingOf(m_start, point, IntersectMode::AzimuthAzimuth, azm(m_start, m_end), azimuth)
        : crossingOf(point, m_calc.centre(), IntersectMode::AzimuthDistance, azimuth, m_calc.stacalc_getRadius());
    const auto isOnPiece = [this](const PntXYZ &place) {
        const auto foot = m_calc.stacalc_staoff(place);
        return foot && foot->station >= -0.0001 && foot->station <= m_length + 0.0001;
    };
    Crossing on;
    for (const PntXYZ *place : {&all.first, &all.second})
        if (on.count < all.count && (place == &all.first || all.count == 2) && isOnPiece(*place))
            (on.count++ ? on.second : on.first) = *place;
    return on;
}

/// A clothoid steadily approaches the line or moves away from it until it has turned past the line's direction. So each
/// part between two such turns has at most one crossing.
Crossing PlanPiece::spiralCrossings(const PntXYZ &point, double azimuth) const
{
    if (!crds_xyDefined(point) || !isDefined(azimuth))
        return {};
    const Direction line(azimuth);
    const auto aside = [&](double s) { return Beside(point, line.sine, line.cosine, m_clothoid.pointAt(s)).right; };
    const double turn = normang(m_clothoid.direction() * (azimuth - m_clothoid.azimuthAt(0)));
    std::vector<double> parts{0};
    for (double parallel = std::fmod(turn, 180);; parallel += 180) {
        const double s = std::sqrt(2 * m_clothoid.radius() * m_length * degToRad(parallel));
        if (!(s < m_length))
            break;
        if (s > 0)
            parts.push_back(s);
    }
    parts.push_back(m_length);

    Crossing found;
    for (std::size_t i = 1; i < parts.size() && found.count < 2; ++i) {
        double low = parts[i - 1], high = parts[i];
        const double before = aside(low);
        if ((before < 0) == (aside(high) < 0))
            continue;
        for (int step = 0; step < 60; ++step) {
            const double middle = (low + high) / 2;
            ((aside(middle) < 0) == (before < 0) ? low : high) = middle;
        }
        PntXYZ place = pointAt(m_runsToTangent ? m_length - low : low);
        place.z = undefined;
        (found.count++ ? found.second : found.first) = place;
    }
    return found;
}
