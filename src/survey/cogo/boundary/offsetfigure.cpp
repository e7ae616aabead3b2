#include "survey/cogo/boundary/offsetfigure.h"

#include "foundation/geometry/intersections.h"
#include "survey/cogo/boundary/side.h"

namespace {

constexpr double minSideLength = 0.001;
constexpr double tangentGap = 0.0005; // ends of offset sides that are closer than this count as one point
constexpr double lineBase = 1e4;

/// Where two neighbouring offset sides end and begin: usually at the same place. If there is a vertical step between
/// the sides, they meet at different vertices; both places then belong to the vertex before the step.
struct Joint {
    PntXYZ end;
    PntXYZ start;
    PntXYZ between = {}; // a point on the arc about the corner that connects `end` and `start` if they differ
};

class Offsetter {
public:
    Offsetter(const Path &line, double offset) : m_line(line), m_offset(offset), m_sides(sidesOf(line)) { }

    OffsetFigure figure() const
    {
        if (m_sides.empty())
            return {OffsetFigure::NoLength};
        for (const Side &side : m_sides) {
            if (side.isArc() && !(side.radius() - side.direction() * m_offset > minSideLength))
                return {OffsetFigure::ArcTooTight};
        }
        const std::vector<Joint> corners = joints();
        const std::size_t first = m_sides.front().first, last = m_sides.back().last;
        Path copy;
        addCorner(copy, corners.front().start, m_line.isClosed() ? last : first, 0, first);
        copy.vertices.front().kind = vertex(0).kind == SplineCurve ? SplineCurve : Straight;
        for (std::size_t i = 0; i < m_sides.size(); ++i) {
            const Joint &corner = corners[i + 1];
            const PntXYZ from = copy.vertices.back().point;
            if (!addSide(copy, m_sides[i], from, corner.end))
                return {OffsetFigure::SideTurnsRound};
            if (dist(corner.end, corner.start) > 0) {
                copy.vertices.push_back({Pnt(corner.between), ArcThrough});
                copy.vertices.push_back({Pnt(corner.start), Straight});
            }
            const std::size_t end = m_sides[i].last;
            addCorner(copy, corner.start, end, end + 1,
                i + 1 < m_sides.size() ? m_sides[i + 1].first : m_line.vertices.size() - 1);
        }
        return {.path = copy};
    }

private:
    const PathVertex &vertex(std::size_t number) const { return m_line.vertices[number]; }
    bool isSmooth(const Side &side) const { return vertex(side.first + 1).kind == SplineCurve; }

    /// Returns the direction of the side at one of its ends. The measured ends of an arc may have slightly different
    /// radii, so each has a direction of its own.
    double azimuthAt(const Side &side, const PntXYZ &end) const
    {
        return side.isArc() ? azm(side.centre(), end) + 90 * side.direction()
                            : azm(vertex(side.first).point, vertex(side.last).point);
    }
    PntXYZ shifted(const Side &side, std::size_t end) const
    {
        return traversed(vertex(end).point, azimuthAt(side, vertex(end).point) + 90, m_offset);
    }

    PntXYZ atOtherVertexOfStep(const PntXYZ &joint, std::size_t corner, std::size_t end) const
    {
        const Pnt &from = vertex(corner).point, &to = vertex(end).point;
        return {joint.x + (to.x - from.x), joint.y + (to.y - from.y), to.z};
    }
    /// Adds copies of the vertices `first` to `last`, which lie relative to each other as in the line. `joint` is the
    /// place of the copy of `corner`.
    void addCorner(Path &copy, const PntXYZ &joint, std::size_t corner, std::size_t first, std::size_t last) const
    {
        for (std::size_t i = first; i <= last; ++i) {
            if (isArcKind(vertex(i).kind))
                continue;
            const PntXYZ place = atOtherVertexOfStep(joint, corner, i);
            if (copy.vertices.empty() || !isSamePlace(copy.vertices.back().point, place))
                copy.vertices.push_back({Pnt(place), Straight});
        }
    }
    static bool isSamePlace(const PntXYZ &one, const PntXYZ &other)
    {
        return dist(one, other) < tangentGap && !(std::abs(one.z - other.z) > tangentGap);
    }

    /// Returns the joint before each side, and the one after the last side.
    std::vector<Joint> joints() const
    {
        const Side &first = m_sides.front(), &last = m_sides.back();
        const PntXYZ start = shifted(first, first.first), end = shifted(last, last.last);
        const bool isRing = m_line.isClosed();
        std::vector<Joint> all{isRing ? OffsetCorner(last, first) : Joint{start, start}};
        for (std::size_t i = 1; i < m_sides.size(); ++i)
            all.push_back(OffsetCorner(m_sides[i - 1], m_sides[i]));
        all.push_back(isRing ? all.front() : Joint{end, end});
        return all;
    }

    /// Returns the joint between two neighbouring sides. Its places are undefined if the sides do not meet on the
    /// inside of the corner. A side after a step is treated as if it began at the vertex before the step.
    Joint OffsetCorner(const Side &before, const Side &behind) const
    {
        const Pnt &corner = vertex(before.last).point;
        const auto withoutStep
            = [&](const PntXYZ &place) { return atOtherVertexOfStep(place, behind.first, before.last); };
        const PntXYZ end = shifted(before, before.last), start = withoutStep(shifted(behind, behind.first));
        const PntXYZ nextCentre = behind.isArc() ? withoutStep(behind.centre()) : PntXYZ();
        const double arriving = azimuthAt(before, corner), leaving = azimuthAt(behind, vertex(behind.first).point);
        const double turn = difazm(arriving, leaving);
        const bool turnsBack = std::abs(turn) > 179.999;
        std::optional<PntXYZ> met;
        if (dist(end, start) < tangentGap)
            met = behind.isArc() && !before.isArc() ? start : end;
        else if (isSmooth(before) && isSmooth(behind)) // the curve has no corner here
            met = traversed(corner, arriving + turn / 2 + 90, m_offset);
        else if (before.isArc() && behind.isArc())
            met = arcMeetsArc(before.centre(), end, nextCentre, start);
        else if (before.isArc())
            met = arcMeetsLine(before.centre(), end, start, leaving);
        else if (behind.isArc())
            met = arcMeetsLine(nextCentre, start, end, arriving);
        else if (!turnsBack)
            met = traversed(corner, arriving + turn / 2 + 90, m_offset / std::cos(degToRad(turn / 2)));
        if (met) {
            met->z = corner.z;
            return {*met, *met};
        }
        if (!turnsBack && turn * m_offset >= 0)
            return {};
        const double halfWay = arriving + (turnsBack ? std::copysign(90, -m_offset) : turn / 2);
        return {end, start, traversed(corner, halfWay + 90, m_offset)};
    }

    static PntXYZ nearer(const PntXYZ &place, const PntXYZ &one, const PntXYZ &other)
    {
        return dist(place, one) < dist(place, other) ? one : other;
    }
    static std::optional<PntXYZ> arcMeetsLine(
        const PntXYZ &centre, const PntXYZ &arcEnd, const PntXYZ &lineEnd, double azimuth)
    {
        const auto both
            = crossingsWithCircle(lineEnd, traversed(lineEnd, azimuth, lineBase), centre, dist(centre, arcEnd));
        return both ? std::optional(nearer(arcEnd, both->first, both->second)) : std::nullopt;
    }
    static std::optional<PntXYZ> arcMeetsArc(
        const PntXYZ &centre, const PntXYZ &end, const PntXYZ &nextCentre, const PntXYZ &start)
    {
        const Crossing both = crossingOf(
            centre, nextCentre, IntersectMode::DistanceDistance, dist(centre, end), dist(nextCentre, start));
        if (both.count == 0)
            return std::nullopt;
        return both.count == 1 ? both.first : nearer(end, both.first, both.second);
    }

    /// Adds the offset copy of a side. Returns false if the side does not meet its neighbours, or would run backwards.
    bool addSide(Path &copy, const Side &side, const PntXYZ &from, const PntXYZ &to) const
    {
        if (!crds_xyDefined(from) || !crds_xyDefined(to))
            return false;
        const Pnt &start = vertex(side.first).point, &end = vertex(side.last).point;
        if (!side.isArc()) {
            copy.vertices.push_back({Pnt(to), isSmooth(side) ? SplineCurve : Straight});
            return stacalc_lineDistOff(start, end, to).station - stacalc_lineDistOff(start, end, from).station
                > minSideLength;
        }
        const auto along = [&side](const PntXYZ &old, const PntXYZ &moved) {
            return degToRad(difazm(azm(side.centre(), old), azm(side.centre(), moved))) * side.direction()
                * side.radius();
        };
        const double begins = along(start, from), ends = side.length() + along(end, to);
        copy.vertices.push_back(middleOf(side, from, to, begins, ends));
        copy.vertices.push_back({Pnt(to), Straight});
        return ends - begins > minSideLength && ends - begins < degToRad(360) * side.radius() + minSideLength;
    }

    /// Returns the vertex between the ends of an offset arc: its centre or a point on it. The arc lies beside the
    /// stations from `begins` to `ends` of the side.
    PathVertex middleOf(const Side &side, const PntXYZ &from, const PntXYZ &to, double begins, double ends) const
    {
        const PathVertex &middle = vertex(side.first + 1);
        if (middle.kind != ArcThrough)
            return {middle.point, dist(from, to) > 0 ? side.centreBetween(from, to).kind : middle.kind};
        const double own = side.calc.stacalc_staoff(middle.point).value_or(StationOffset()).station;
        const bool isKept = own > begins + minSideLength && own < ends - minSideLength;
        const PntXYZ place = side.pointAt(isKept ? own : (begins + ends) / 2, m_offset);
        return {Pnt(place.x, place.y, isKept ? middle.point.z : place.z), ArcThrough};
    }

    const Path &m_line;
    double m_offset;
    std::vector<Side> m_sides;
};

} // namespace

OffsetFigure offsetFigure(const Path &line, double offset) { return Offsetter(line, offset).figure(); }
