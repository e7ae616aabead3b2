#include "datamodel/roads/alignmentgeometry.h"

#include "datamodel/roads/alignment.h"
#include "foundation/geometry/segmentdistance.h"

#include <algorithm>
#include <bit>
#include <cmath>

// Stations

namespace {
constexpr double rounding = 1e-6;
}

StationNumbers::StationNumbers(const Alignment &alignment, double length)
{
    m_start = alignment.hasValue_StaStart() ? alignment.getStaStart() : 0;
    std::vector<StaEquation *> equations = alignment.staequation().list();
    if (std::ranges::all_of(equations, &StaEquation::hasValue_StaInternal)) // not all files list them in order
        std::ranges::stable_sort(equations, {}, &StaEquation::getStaInternal);
    Part part{m_start, m_start + length, m_start, 1};
    for (const StaEquation *equation : equations) {
        const double ahead = equation->getStaAhead();
        // Without an internal station, the equation stands where the stations before it reach its station back.
        const double begin = equation->hasValue_StaInternal()
            ? equation->getStaInternal()
            : part.begin + part.direction * (equation->getStaBack() - part.station);
        if (!isDefined(ahead) || !isDefined(begin))
            continue;
        part.end = begin;
        m_parts.push_back(part);
        const bool isDown = equation->getStaIncrement().compare("decreasing", Qt::CaseInsensitive) == 0;
        part = {begin, m_start + length, ahead, isDown ? -1 : 1};
    }
    if (!m_parts.empty())
        m_parts.push_back(part);
}

double StationNumbers::StationToDistance(double station) const
{
    if (m_parts.empty())
        return station - m_start;
    const Part *notBefore = nullptr;
    for (auto part = m_parts.rbegin(); part != m_parts.rend(); ++part) {
        const bool isFirst = std::next(part) == m_parts.rend();
        const double along = part->direction * (station - part->station);
        if (!isFirst && !(along > -rounding))
            continue;
        if (part->begin + along <= part->end + rounding)
            return part->begin + along - m_start;
        if (!notBefore)
            notBefore = &*part;
    }
    return notBefore->begin + notBefore->direction * (station - notBefore->station) - m_start;
}

std::vector<double> StationNumbers::distancesAtStation(double station) const
{
    if (m_parts.empty())
        return {station - m_start};
    std::vector<double> within, beyond;
    for (const Part &part : m_parts) {
        const double internal = part.begin + part.direction * (station - part.station), distance = internal - m_start;
        const bool isBefore = internal<part.begin - rounding, isBehind = internal> part.end + rounding;
        if (!isBefore && !isBehind && (within.empty() || distance > within.back() + rounding))
            within.push_back(distance);
        else if ((isBefore && &part == &m_parts.front()) || (isBehind && &part == &m_parts.back()))
            beyond = {distance};
    }
    return within.empty() ? beyond : within;
}

double StationNumbers::DistanceToStation(double distance) const
{
    const double internal = m_start + distance;
    for (auto part = m_parts.rbegin(); part != m_parts.rend(); ++part)
        if (internal > part->begin + rounding || std::next(part) == m_parts.rend())
            return part->station + part->direction * (internal - part->begin);
    return internal;
}

// The line

static PntXYZ placeOf(const PointType *point)
{
    PntXYZ place;
    if (point)
        point->getPnt(place);
    return place;
}

AlignmentGeometry::AlignmentGeometry(const Alignment &alignment)
{
    if (const CoordGeom *geometry = alignment.coordGeom().first())
        add(*geometry);
    m_stations = StationNumbers(alignment, m_length);
}

AlignmentGeometry::AlignmentGeometry(const CoordGeom &geometry) { add(geometry); }

void AlignmentGeometry::add(const CoordGeom &geometry)
{
    for (const CoordGeomType *element : geometry.GeomList()) {
        const std::vector<PlanPiece> pieces = element->pieces();
        Element entry{m_length, 0, int(m_pieces.size()), int(pieces.size()), element->kind() == kindLine};
        for (const PlanPiece &piece : pieces) {
            m_pieces.push_back({piece, entry.end()});
            entry.length += piece.length();
        }
        if (pieces.empty() && element->planLength() > 0) {
            entry.length = element->planLength();
            m_gaps.push_back({entry.start, entry.end(), placeOf(element->getStart()), placeOf(element->getEnd())});
        }
        m_elements.push_back(entry);
        m_length = entry.end();
    }
    const auto hasLength = [](const Element &element) { return element.length > 0; };
    m_first = int(std::find_if(m_elements.begin(), m_elements.end(), hasLength) - m_elements.begin());
    m_last = int(m_elements.rend() - std::find_if(m_elements.rbegin(), m_elements.rend(), hasLength)) - 1;
    computeCircles();
}

void AlignmentGeometry::computeCircles()
{
    m_leaves = std::bit_ceil(std::max<std::size_t>(m_pieces.size(), 1));
    m_circles.assign(2 * m_leaves, {});
    for (std::size_t i = 0; i < m_pieces.size(); ++i) {
        const PlanPiece &piece = m_pieces[i].piece;
        const PntXYZ middle = piece.pointAt(piece.length() / 2);
        m_circles[m_leaves + i] = {middle.x, middle.y, piece.length() / 2 + 0.001};
    }
    for (std::size_t i = m_leaves - 1; i > 0; --i) {
        const Circle &a = m_circles[2 * i], &b = m_circles[2 * i + 1];
        Circle &both = m_circles[i] = a;
        if (b.radius >= 0) {
            both.x = (a.x + b.x) / 2;
            both.y = (a.y + b.y) / 2;
            both.radius = std::hypot(a.x - b.x, a.y - b.y) / 2 + std::max(a.radius, b.radius);
        }
    }
}

std::optional<PntXYZ> AlignmentGeometry::PointAtStation(double station, double offset, bool strict) const
{
    return PointAtDistance(m_stations.StationToDistance(station), offset, strict);
}

std::optional<PntXYZ> AlignmentGeometry::PointAtDistance(double distance, double offset, bool strict) const
{
    if (m_last < 0 || !isDefined(distance) || !isDefined(offset))
        return std::nullopt;
    if (strict && (distance < -rounding || distance > m_length + rounding))
        return std::nullopt;
    // The end of an element belongs to that element, not to the next one.
    const auto last = m_elements.begin() + m_last;
    const auto element = std::lower_bound(
        m_elements.begin() + m_first, last, distance, [](const Element &e, double d) { return e.end() < d; });
    if (element->pieceCount == 0)
        return std::nullopt;
    const auto first = m_pieces.begin() + element->firstPiece;
    const auto next = std::lower_bound(first + 1, first + element->pieceCount, distance,
        [](const Placed &placed, double d) { return placed.start < d; });
    const int number = int(next - m_pieces.begin()) - 1;
    const double s = distance - pieceStart(number);
    if (!element->isLine && s > piece(number).length() + 0.001)
        return std::nullopt;
    return piece(number).pointAt(s, offset);
}

// The nearest place

struct AlignmentGeometry::Nearest {
    std::size_t piece = 0;
    StationOffset place;
    double aside = HUGE_VAL;

    void consider(std::size_t number, const std::optional<StationOffset> &foot)
    {
        if (!foot)
            return;
        const double distance = std::abs(foot->offset);
        if (distance < aside || (distance == aside && number < piece)) {
            piece = number;
            place = *foot;
            aside = distance;
        }
    }
};

double AlignmentGeometry::distanceTo(const PntXYZ &p, const Circle &circle) const
{
    return circle.radius < 0
        ? HUGE_VAL
        : std::sqrt((p.x - circle.x) * (p.x - circle.x) + (p.y - circle.y) * (p.y - circle.y)) - circle.radius;
}

/// Searches the half that may be nearer first, and skips what cannot be nearer than the best place so far.
void AlignmentGeometry::search(std::size_t node, const PntXYZ &p, Nearest &nearest) const
{
    if (node >= m_leaves) {
        nearest.consider(node - m_leaves, m_pieces[node - m_leaves].piece.perpendicularFootOf(p));
        return;
    }
    std::size_t first = 2 * node, second = first + 1;
    double toFirst = distanceTo(p, m_circles[first]), toSecond = distanceTo(p, m_circles[second]);
    if (toSecond < toFirst) {
        std::swap(first, second);
        std::swap(toFirst, toSecond);
    }
    if (toFirst < HUGE_VAL && toFirst <= nearest.aside)
        search(first, p, nearest);
    if (toSecond < HUGE_VAL && toSecond <= nearest.aside)
        search(second, p, nearest);
}

struct AlignmentGeometry::Expected {
    double distance;
    std::optional<StationOffset> best;
    double gap = 0;
};

/// Searches in the order of the line. A later place replaces the best one so far only if it is not farther from the
/// expected distance, and the way along the line and then aside is shorter.
void AlignmentGeometry::search(std::size_t node, const PntXYZ &p, Expected &expected) const
{
    const Circle &circle = m_circles[node];
    const double x = p.x - circle.x, y = p.y - circle.y;
    const double reach = circle.radius + (expected.best ? std::abs(expected.best->offset) + expected.gap : HUGE_VAL);
    if (circle.radius < 0 || x * x + y * y >= reach * reach)
        return;
    if (node < m_leaves) {
        search(2 * node, p, expected);
        search(2 * node + 1, p, expected);
        return;
    }
    const Placed &placed = m_pieces[node - m_leaves];
    const auto foot = placed.piece.perpendicularFootOf(p);
    if (!foot)
        return;
    const double distance = placed.start + foot->station, gap = std::abs(signedDistance(expected.distance, distance)),
                 detour = gap - expected.gap;
    if (!expected.best || (detour < rounding && std::abs(foot->offset) + detour < std::abs(expected.best->offset))) {
        expected.best = StationOffset{distance, foot->offset};
        expected.gap = gap;
    }
}

/// Returns whether `found` is the nearest place only because the line has a gap beside `point`.
bool AlignmentGeometry::isBesideGap(
    const PntXYZ &point, const StationOffset &found, std::optional<double> referenceDistance) const
{
    constexpr double slack = 0.001;
    const double aside = std::abs(found.offset);
    return std::any_of(m_gaps.begin(), m_gaps.end(), [&](const Gap &gap) {
        const auto along
            = [&](double distance) { return std::abs(std::clamp(distance, gap.start, gap.end) - distance); };
        if (referenceDistance && std::abs(found.station - *referenceDistance) < along(*referenceDistance))
            return false;
        // The distance to a gap is that to its chord, which on the inside of a bend is slightly nearer than the
        // adjoining element.
        const PntXYZ &joint = found.station <= gap.start ? gap.from : gap.to;
        const bool isAtJoint = along(found.station) <= aside && aside <= dist(point, joint) + slack;
        return !isAtJoint && distanceToSegment(point, gap.from, gap.to) < aside - slack;
    });
}

std::optional<StationOffset> AlignmentGeometry::DistanceOffsetOfPoint(
    const PntXYZ &point, bool strict, std::optional<double> referenceDistance) const
{
    const auto found = nearestPlace(point, strict, referenceDistance);
    return found && isBesideGap(point, *found, referenceDistance) ? std::nullopt : found;
}

std::optional<StationOffset> AlignmentGeometry::nearestPlace(
    const PntXYZ &point, bool strict, std::optional<double> referenceDistance) const
{
    if (m_pieces.empty() || !crds_xyDefined(point))
        return std::nullopt;
    std::optional<StationOffset> best;
    if (referenceDistance) {
        Expected expected{*referenceDistance, {}};
        search(1, point, expected);
        best = expected.best;
    } else {
        Nearest nearest;
        search(1, point, nearest);
        if (nearest.aside < HUGE_VAL)
            best = StationOffset{m_pieces[nearest.piece].start + nearest.place.station, nearest.place.offset};
    }
    if (strict)
        return best;

    // Extend the lines at both ends of the alignment.
    const auto considerLine = [&](const Element &element, auto isBeyond) {
        const auto foot = element.isLine && element.pieceCount
            ? piece(element.firstPiece).perpendicularFootOnLine(point)
            : std::nullopt;
        if (!foot || !isBeyond(foot->station))
            return;
        const double distance = element.start + foot->station;
        // A point slightly beyond the last piece counts as being at its end, because usually another piece follows.
        // Here none does, so the place on the extended line is taken instead.
        const double end = foot->station < 0 ? element.start : element.end();
        const bool isAtEnd = best && std::abs(best->station - end) < rounding;
        const double detour = referenceDistance && best && !isAtEnd
            ? std::abs(*referenceDistance - distance) - std::abs(*referenceDistance - best->station)
            : 0;
        if (!best || (detour < rounding && std::abs(foot->offset) + detour < std::abs(best->offset)))
            best = StationOffset{distance, foot->offset};
    };
    const Element &last = m_elements[std::size_t(m_last)];
    considerLine(m_elements[std::size_t(m_first)], [](double s) { return s < 0; });
    considerLine(last, [&last](double s) { return s > last.length; });
    return best;
}

std::optional<StationOffset> AlignmentGeometry::StationOffsetOfPoint(
    const PntXYZ &point, bool strict, std::optional<double> referenceDistance) const
{
    auto place = DistanceOffsetOfPoint(point, strict, referenceDistance);
    if (place)
        place->station = m_stations.DistanceToStation(place->station);
    return place;
}

bool AlignmentGeometry::isRing() const
{
    constexpr double samePlace = 0.001;
    return !m_pieces.empty() && dist(m_pieces.front().piece.start(), m_pieces.back().piece.end()) < samePlace;
}

double AlignmentGeometry::signedDistance(double from, double to) const
{
    return isRing() && std::abs(to - from) <= m_length ? std::remainder(to - from, m_length) : to - from;
}

double AlignmentGeometry::OffsetDirectionAtStation(double station) const
{
    const auto onLine = PointAtStation(station), right = PointAtStation(station, 10);
    return onLine && right ? azm(*onLine, *right) : undefined;
}

Crossing AlignmentGeometry::Intersect(const PntXYZ &point, double azimuth) const
{
    for (const Element &element : m_elements)
        for (int i = 0; i < element.pieceCount; ++i)
            if (const Crossing crossing = piece(element.firstPiece + i).crossingsWith(point, azimuth); crossing.count)
                return crossing;
    return {};
}

int AlignmentGeometry::ElementIndexAtStation(double station) const
{
    const double distance = m_stations.StationToDistance(station);
    for (std::size_t i = 0; i < m_elements.size(); ++i)
        if (distance <= m_elements[i].end() + 0.001)
            return int(i);
    return -1;
}

double AlignmentGeometry::StationAtElementStart(int number) const
{
    if (number < 1 || std::size_t(number) > m_elements.size())
        return undefined;
    return m_stations.DistanceToStation(m_elements[std::size_t(number) - 1].start);
}
