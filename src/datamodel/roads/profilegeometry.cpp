#include "datamodel/roads/profilegeometry.h"

#include "datamodel/roads/alignmentgeometry.h"
#include "datamodel/roads/profiles.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double nearest = 0.00001; // elements closer than this are at one station and have no grade between them
constexpr double beyondEnd = 0.01; // how far the profile continues beyond its ends, for rounded stations
constexpr double touching = 0.0005; // overlap that rounding may cause between curves that touch

double gradeBetween(const ProfileGeometry::Vertex &a, const ProfileGeometry::Vertex &b)
{
    const double length = b.distance - a.distance;
    return std::abs(length) < nearest ? undefined : (b.elevation - a.elevation) / length;
}

/// Sets radius and lengths of a vertical arc. It touches both grades, and reaches equally far along each of them.
void setArc(ProfileGeometry::Vertex &vertex, double radius, double length)
{
    const double in = std::atan(vertex.gradeIn), out = std::atan(vertex.gradeOut), turn = std::abs(out - in);
    const double own = std::abs(radius);
    vertex.radius = isDefined(radius) && own > 0 ? own : length / turn;
    const double tangent = vertex.radius * std::tan(turn / 2);
    vertex.lengthIn = tangent * std::cos(in);
    vertex.lengthOut = tangent * std::cos(out);
    const double level = vertex.lengthIn + vertex.lengthOut, along = vertex.radius * turn;
    const double tolerance = std::max(0.05, 0.01 * std::abs(length));
    if (isDefined(length) && !(std::abs(length - level) <= tolerance) && !(std::abs(length - along) <= tolerance)) {
        // Radius and length disagree, and either may be wrong. No elevation is given along the longer of both curves.
        vertex.radius = undefined;
        vertex.lengthIn = std::max(vertex.lengthIn, length / 2);
        vertex.lengthOut = std::max(vertex.lengthOut, length / 2);
    }
}

} // namespace

ProfileGeometry::ProfileGeometry(const ProfAlign &profile, const StationNumbers &stations)
{
    const std::vector<ProfileElement *> elements = profile.PVIElements().list();
    for (const ProfileElement *element : elements) {
        Vertex vertex;
        vertex.distance = stations.internalToDistance(element->getStation());
        vertex.elevation = element->getElevation();
        if (const auto curve = dynamic_cast<const ParaCurve *>(element)) {
            vertex.shape = Vertex::Parabola;
            vertex.lengthIn = vertex.lengthOut = curve->getLength() / 2;
        } else if (const auto two = dynamic_cast<const UnsymParaCurve *>(element)) {
            vertex.shape = Vertex::TwoParabolas;
            vertex.lengthIn = two->getLengthIn();
            vertex.lengthOut = two->getLengthOut();
        } else if (dynamic_cast<const CircCurve *>(element)) {
            vertex.shape = Vertex::Arc;
        }
        m_vertices.push_back(vertex);
    }
    for (std::size_t i = 1; i < m_vertices.size(); ++i)
        m_vertices[i].gradeIn = m_vertices[i - 1].gradeOut = gradeBetween(m_vertices[i - 1], m_vertices[i]);
    for (std::size_t i = 0; i < m_vertices.size(); ++i)
        if (const auto arc = dynamic_cast<const CircCurve *>(elements[i])) {
            if (m_vertices[i].gradeIn == m_vertices[i].gradeOut)
                m_vertices[i].shape = Vertex::Break;
            else if (i > 0 && i + 1 < m_vertices.size())
                setArc(m_vertices[i], arc->getRadius(), arc->getLength());
            else
                m_vertices[i].lengthIn = m_vertices[i].lengthOut = arc->getLength() / 2;
        }
}

double ProfileGeometry::Vertex::elevationAt(double at) const
{
    const double fromBegin = at - begin(), atBegin = elevation - lengthIn * gradeIn;
    switch (shape) {
    case Parabola: // y = g1 x + (g2 - g1) x^2 / 2L, whose grade changes evenly
        return atBegin + fromBegin * (gradeIn + fromBegin * (gradeOut - gradeIn) / (2 * (lengthIn + lengthOut)));
    case TwoParabolas: {
        // The parabolas meet below or above the break, on the line between the middles of both tangents.
        const double atEnd = elevation + lengthOut * gradeOut;
        const double middle = (lengthIn * gradeIn + lengthOut * gradeOut) / (lengthIn + lengthOut);
        const double toEnd = end() - at;
        return at < distance ? atBegin + fromBegin * (gradeIn + fromBegin * (middle - gradeIn) / (2 * lengthIn))
                             : atEnd - toEnd * (gradeOut - toEnd * (gradeOut - middle) / (2 * lengthOut));
    }
    case Arc: {
        const double side = gradeOut < gradeIn ? 1 : -1; // 1 on a crest, whose centre lies below
        const double length = std::sqrt(1 + gradeIn * gradeIn);
        // distance from the arc's centre, measured horizontally
        const double across = fromBegin - side * radius * gradeIn / length;
        return atBegin + side * (std::sqrt(radius * radius - across * across) - radius / length);
    }
    case Break:
        break;
    }
    return undefined;
}

double ProfileGeometry::ElevationAtDistance(double at) const
{
    if (m_vertices.size() < 2 || !isDefined(at))
        return undefined;
    const auto isBetween = [at](const Vertex &a, const Vertex &b) { return a.distance <= at && at <= b.distance; };
    std::size_t next = 1;
    while (next < m_vertices.size() && !isBetween(m_vertices[next - 1], m_vertices[next]))
        ++next;
    if (next == m_vertices.size()) {
        if (at < m_vertices.front().distance && at >= m_vertices.front().distance - beyondEnd)
            next = 1;
        else if (at > m_vertices.back().distance && at <= m_vertices.back().distance + beyondEnd)
            --next;
        else
            return undefined;
    }
    const Vertex &a = m_vertices[next - 1], &b = m_vertices[next];
    const double intoA = a.end() - at, intoB = at - b.begin();
    const bool reachesPast = a.end() > b.distance + touching || b.begin() < a.distance - touching;
    // A long curve may reach beyond its neighbour, into a section between two others.
    const bool isInAnother = std::ranges::any_of(m_vertices, [&](const Vertex &vertex) {
        return &vertex != &a && &vertex != &b && vertex.begin() + touching < at && at < vertex.end() - touching;
    });
    if (!isDefined(intoA) || !isDefined(intoB) || std::min(intoA, intoB) > touching || reachesPast || isInAnother)
        return undefined;
    if (a.lengthOut != 0 && intoA > 0 && intoA >= intoB)
        return a.elevationAt(at);
    if (b.lengthIn != 0 && intoB > 0)
        return b.elevationAt(at);
    return a.elevation + (at - a.distance) * a.gradeOut;
}

std::optional<ProfileGeometry::KeyPoint> ProfileGeometry::Vertex::turningPoint() const
{
    const bool isHigh = gradeIn > gradeOut;
    const auto at = [&](double place) -> std::optional<KeyPoint> {
        const double height = elevationAt(place);
        return isDefined(height) ? std::optional(KeyPoint{place, height, isHigh}) : std::nullopt;
    };
    switch (shape) {
    case Break:
        return KeyPoint{distance, elevation, isHigh};
    case Parabola:
        return at(begin() - gradeIn * (lengthIn + lengthOut) / (gradeOut - gradeIn));
    case TwoParabolas: {
        const double middle = (lengthIn * gradeIn + lengthOut * gradeOut) / (lengthIn + lengthOut);
        // The turning point is in the part where the grade changes its sign.
        return (middle < 0) == (gradeIn < 0) ? at(distance - middle * lengthOut / (gradeOut - middle))
                                             : at(begin() - gradeIn * lengthIn / (middle - gradeIn));
    }
    case Arc:
        return at(begin() + (isHigh ? 1 : -1) * radius * gradeIn / std::sqrt(1 + gradeIn * gradeIn));
    }
    return std::nullopt;
}

std::vector<ProfileGeometry::KeyPoint> ProfileGeometry::KeyPoints() const
{
    std::vector<KeyPoint> points;
    if (m_vertices.size() < 2)
        return points;
    const Vertex &first = m_vertices.front(), &last = m_vertices.back();
    points.push_back({first.distance, first.elevation, first.elevation > m_vertices[1].elevation});
    for (std::size_t i = 1; i + 1 < m_vertices.size(); ++i) {
        const Vertex &vertex = m_vertices[i];
        if (vertex.gradeIn * vertex.gradeOut < 0)
            if (const auto point = vertex.turningPoint())
                points.push_back(*point);
    }
    points.push_back({last.distance, last.elevation, last.elevation > m_vertices[m_vertices.size() - 2].elevation});
    return points;
}

int ProfileGeometry::FindOverlap() const
{
    for (std::size_t i = 1; i + 1 < m_vertices.size(); ++i) {
        const Vertex &before = m_vertices[i - 1], &vertex = m_vertices[i], &after = m_vertices[i + 1];
        const bool isInOrder = before.distance < vertex.distance && vertex.distance < after.distance;
        if (!isInOrder || !(before.end() <= vertex.begin() + touching) || !(vertex.end() <= after.begin() + touching))
            return int(i);
    }
    return -1;
}
