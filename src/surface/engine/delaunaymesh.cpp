#include "surface/engine/delaunaymesh.h"

#include "surface/engine/predicates.h"

#include <algorithm>
#include <deque>

namespace {

/// Vertices are inserted in rounds. Each round inserts this many times more vertices than the one before, spread over
/// the whole site. This keeps searches short and needs fewer flips than inserting all vertices along the curve.
constexpr TinIndex roundGrowth = 8;
/// A crossing closer than this to an existing vertex is joined to that vertex.
constexpr double snapDistance = 1e-6;
/// Room for the vertices of crossings, so that the first of them does not double the arrays.
constexpr std::size_t spareVertices = 4096;
/// Points closer than this to a circle count as lying on it. The value is several times the rounding of recorded
/// points.
constexpr double tieDistance = 5e-4;

/// Returns the distance along an oblique direction, in which hardly any two points of a site are equally far.
double rankOf(const PntXYZ &point) { return point.x + 0.6180339887498949 * point.y; }

/// Returns whether the corners of a quadrilateral with the diagonals a-b and c-d lie on one circle.
bool areOnOneCircle(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c, const PntXYZ &d)
{
    const double ax = a.x - d.x, ay = a.y - d.y, bx = b.x - d.x, by = b.y - d.y, cx = c.x - d.x, cy = c.y - d.y;
    const double determinant = (ax * ax + ay * ay) * (bx * cy - cx * by) + (bx * bx + by * by) * (cx * ay - ax * cy)
        + (cx * cx + cy * cy) * (ax * by - bx * ay);
    // The determinant is about the distance of one point from the circle through the others, times the sides of their
    // triangle. The diagonals are used as an estimate of these sides.
    const double one = planDistanceSquared(a, b), other = planDistanceSquared(c, d);
    return determinant * determinant <= tieDistance * tieDistance * one * other * std::max(one, other);
}

} // namespace

inline bool DelaunayMesh::isGhost(TinIndex edge) const
{
    return startOf(edge) == ghost || endOf(edge) == ghost || apexOf(edge) == ghost;
}

inline double DelaunayMesh::side(TinIndex from, TinIndex to, TinIndex point) const
{
    return orientation(m_vertices[from], m_vertices[to], m_vertices[point]);
}

inline void DelaunayMesh::link(TinIndex edge, TinIndex twinEntry)
{
    m_twins[edge] = twinEntry;
    m_twins[twinEntry & ~fixedBit] = edge | (twinEntry & fixedBit);
}

void DelaunayMesh::setFixed(TinIndex edge, bool isFixed) { link(edge, twin(edge) | (isFixed ? fixedBit : 0)); }

void DelaunayMesh::noteEdgesOf(TinIndex edge)
{
    for (const TinIndex own : {edge, nextEdge(edge), previousEdge(edge)}) {
        if (startOf(own) != ghost)
            m_leaving[startOf(own)] = own;
    }
}

/// Replaces the common edge of two triangles by the other diagonal. Afterwards `edge` and the edge after its former
/// twin are opposite the former apex of `edge`.
inline void DelaunayMesh::flip(TinIndex edge)
{
    const TinIndex other = twin(edge), before = previousEdge(edge), otherBefore = previousEdge(other);
    m_corners[edge] = m_corners[otherBefore];
    m_corners[other] = m_corners[before];
    link(edge, m_twins[otherBefore]);
    link(other, m_twins[before]);
    link(before, otherBefore);
    if (!m_leaving.empty()) {
        noteEdgesOf(edge);
        noteEdgesOf(other);
    }
}

inline bool DelaunayMesh::mustFlip(TinIndex edge) const
{
    if (isFixed(edge))
        return false;
    const TinIndex a = startOf(edge), b = endOf(edge), apex = apexOf(edge), opposite = apexOf(twin(edge));
    if (apex == ghost || opposite == ghost)
        return false;
    if (a == ghost)
        return side(apex, opposite, b) > 0;
    if (b == ghost)
        return side(apex, a, opposite) > 0;
    return inCircle(m_vertices[a], m_vertices[b], m_vertices[apex], m_vertices[opposite]) > 0;
}

/// Splits a triangle into three at the vertex `number`. `edge` stays in the first triangle. Returns the outer edge of
/// the second; the outer edge of the third is 3 higher.
inline TinIndex DelaunayMesh::splitTriangle(TinIndex edge, TinIndex number)
{
    const TinIndex after = nextEdge(edge), before = previousEdge(edge);
    const TinIndex second = TinIndex(m_corners.size()), third = second + 3;
    for (const TinIndex corner : {startOf(after), startOf(before), number, startOf(before), startOf(edge), number}) {
        m_corners.push_back(corner);
        m_twins.push_back(0);
    }
    m_corners[before] = number;
    link(second, m_twins[after]);
    link(third, m_twins[before]);
    link(after, second + 2);
    link(second + 1, third + 2);
    link(third + 1, before);
    if (!m_leaving.empty()) {
        for (const TinIndex triangle : {edge, second, third})
            noteEdgesOf(triangle);
    }
    return second;
}

void DelaunayMesh::insert(TinIndex number, Place place)
{
    const TinIndex second = splitTriangle(place.edge, number), third = second + 3;
    for (const TinIndex outer : {place.edge, second, third})
        m_suspects.push_back(outer);
    if (place.kind == Place::OnEdge) {
        // The vertex lies on the edge, so the first triangle has no area and is flipped away. Both halves of a fixed
        // edge are fixed.
        setFixed(nextEdge(place.edge), isFixed(place.edge));
        setFixed(third + 1, isFixed(place.edge));
        m_suspects.push_back(nextEdge(twin(place.edge)));
        flip(place.edge);
    }
    while (!m_suspects.empty()) {
        const TinIndex edge = m_suspects.back();
        if (mustFlip(edge)) {
            m_suspects.push_back(nextEdge(twin(edge)));
            flip(edge);
        } else {
            m_suspects.pop_back();
        }
    }
    m_lastEdge = place.edge;
}

DelaunayMesh::Place DelaunayMesh::locate(const PntXYZ &point)
{
    const auto sideOf = [&](TinIndex edge) { return orientation(vertex(startOf(edge)), vertex(endOf(edge)), point); };
    TinIndex entry = m_lastEdge;
    while (startOf(entry) == ghost || endOf(entry) == ghost)
        entry = nextEdge(entry);
    const double firstSide = sideOf(entry);
    bool isOnEntry = firstSide == 0;
    if (firstSide < 0 || (isOnEntry && apexOf(entry) == ghost))
        entry = twin(entry);
    for (; apexOf(entry) != ghost; isOnEntry = false) {
        TinIndex one = nextEdge(entry), other = previousEdge(entry);
        if (randomBit(m_randomState))
            std::swap(one, other);
        const double oneSide = sideOf(one);
        const double otherSide = oneSide < 0 ? 0 : sideOf(other);
        if (oneSide < 0 || otherSide < 0) {
            entry = twin(oneSide < 0 ? one : other);
            continue;
        }
        if (!isOnEntry && oneSide > 0 && otherSide > 0)
            break;
        for (const TinIndex edge : {entry, one, other}) {
            if (isSamePlace(vertex(startOf(edge)), point))
                return {Place::AtStart, edge};
        }
        return {Place::OnEdge, isOnEntry ? entry : oneSide == 0 ? one : other};
    }
    return {Place::InTriangle, entry};
}

/// Makes the first triangle of vertices 0 and 1 and the first vertex that is not in line with them, and returns the
/// index of that vertex. Returns nullopt if all vertices lie in one line.
std::optional<TinIndex> DelaunayMesh::makeFirstTriangle()
{
    for (TinIndex third = 2; third < m_vertices.size(); ++third) {
        const double turn = side(0, 1, third);
        if (turn == 0)
            continue;
        m_corners = {0, 1, ghost, 1, 0, ghost};
        m_twins = {3, 5, 4, 0, 2, 1};
        splitTriangle(turn > 0 ? 0 : 3, third);
        return third;
    }
    return std::nullopt;
}

bool DelaunayMesh::connect(const KeepGoing &keepGoing)
{
    const auto count = TinIndex(m_vertices.size());
    const std::optional<TinIndex> third = makeFirstTriangle();
    if (!third)
        return true;
    m_corners.reserve(6 * (count + spareVertices));
    m_twins.reserve(m_corners.capacity());
    TinIndex firstStride = 1;
    while (firstStride < count / roundGrowth)
        firstStride *= roundGrowth;
    std::size_t done = 0;
    for (TinIndex stride = firstStride; stride > 0; stride /= roundGrowth) {
        for (TinIndex multiple = 1, number = stride; number < count; ++multiple, number += stride) {
            const bool isIn = number == 1 || number == *third || (stride != firstStride && multiple % roundGrowth == 0);
            if (isIn)
                continue;
            if (isCancelled(keepGoing, done++, count))
                return false;
            insert(number, locate(m_vertices[number]));
        }
    }
    return true;
}

TinIndex DelaunayMesh::findEdge(Line line) const
{
    TinIndex edge = m_leaving[line.from];
    while (endOf(edge) != line.to)
        edge = twin(previousEdge(edge));
    return edge;
}

/// Returns the edge from the start of the line that runs along it. If there is none, returns the edge from the same
/// start on the right side of the triangle that the line enters.
TinIndex DelaunayMesh::edgeTowards(Line line) const
{
    const PntXYZ &from = vertex(line.from), &to = vertex(line.to);
    for (TinIndex edge = m_leaving[line.from];; edge = twin(previousEdge(edge))) {
        if (endOf(edge) == line.to)
            return edge;
        if (endOf(edge) == ghost)
            continue;
        const PntXYZ &end = vertex(endOf(edge));
        const double endSide = orientation(from, to, end);
        if (endSide == 0 && (end.x - from.x) * (to.x - from.x) + (end.y - from.y) * (to.y - from.y) > 0)
            return edge;
        if (endSide < 0 && apexOf(edge) != ghost && side(line.from, line.to, apexOf(edge)) > 0)
            return edge;
    }
}

bool DelaunayMesh::fixLine(TinIndex from, TinIndex to)
{
    if (m_leaving.empty()) {
        m_leaving.resize(m_vertices.size());
        for (TinIndex edge = 0; edge < m_corners.size(); edge += 3)
            noteEdgesOf(edge);
    }
    // A line normally meets each vertex and each edge once. The limit is for rounded crossings, which could produce new
    // ones endlessly.
    std::size_t stepsLeft = 4 * m_corners.size();
    std::vector<Line> waiting{{from, to}};
    for (; !waiting.empty() && stepsLeft > 0; --stepsLeft) {
        const Line line = waiting.back();
        waiting.pop_back();
        if (line.from != line.to)
            fixFirstPiece(line, waiting);
    }
    return waiting.empty();
}

/// Fixes the line up to the first vertex on it, or joins it to the first fixed edge that it crosses. Adds the remaining
/// lines to `waiting`.
void DelaunayMesh::fixFirstPiece(Line line, std::vector<Line> &waiting)
{
    const TinIndex first = edgeTowards(line);
    TinIndex reached = endOf(first);
    if (reached == line.to || side(line.from, line.to, reached) == 0) {
        setFixed(first, true);
    } else {
        std::vector<Line> crossed;
        for (TinIndex edge = nextEdge(first);;) {
            if (isFixed(edge))
                return resolveCrossing(line, edge, waiting);
            crossed.push_back({startOf(edge), endOf(edge)});
            const TinIndex beyond = twin(edge);
            reached = apexOf(beyond);
            const double reachedSide = side(line.from, line.to, reached);
            if (reachedSide == 0)
                break;
            edge = reachedSide < 0 ? previousEdge(beyond) : nextEdge(beyond);
        }
        clearCrossedEdges({line.from, reached}, crossed);
    }
    waiting.push_back({reached, line.to});
}

/// Flips the crossed edges until the line is an edge itself (S. W. Sloan, Computers & Structures 47, 1993).
void DelaunayMesh::clearCrossedEdges(Line line, const std::vector<Line> &crossed)
{
    std::deque<Line> inTheWay(crossed.begin(), crossed.end());
    std::vector<Line> made;
    for (; !inTheWay.empty(); inTheWay.pop_front()) {
        const Line old = inTheWay.front();
        const TinIndex edge = findEdge(old);
        const Line other{apexOf(edge), apexOf(twin(edge))};
        if (!haveOppositeSigns(side(other.from, other.to, old.from), side(other.from, other.to, old.to))) {
            inTheWay.push_back(old);
            continue;
        }
        flip(edge);
        if (haveOppositeSigns(side(line.from, line.to, other.from), side(line.from, line.to, other.to)))
            inTheWay.push_back(other);
        else
            made.push_back(other);
    }
    setFixed(findEdge(line), true);
    for (const Line &edge : made)
        m_suspects.push_back(findEdge(edge));
    restoreDelaunay();
}

void DelaunayMesh::restoreDelaunay()
{
    while (!m_suspects.empty()) {
        const TinIndex edge = m_suspects.back(), other = twin(edge);
        m_suspects.pop_back();
        if (mustFlip(edge)) {
            flip(edge);
            m_suspects.insert(m_suspects.end(), {edge, nextEdge(edge), other, nextEdge(other)});
        }
    }
}

/// Returns whether an edge must be flipped although its two triangles lie on one circle. The diagonal belongs to the
/// point of lowest rank. Each flip joins it to a point of lower rank, so flipping comes to an end, with all points of a
/// circle joined to the first.
bool DelaunayMesh::mustFlipOnCircle(TinIndex edge) const
{
    if (isFixed(edge) || isGhost(edge) || isGhost(twin(edge)))
        return false;
    const PntXYZ &a = vertex(startOf(edge)), &b = vertex(endOf(edge));
    const PntXYZ &c = vertex(apexOf(edge)), &d = vertex(apexOf(twin(edge)));
    return std::min(rankOf(c), rankOf(d)) < std::min(rankOf(a), rankOf(b)) && areOnOneCircle(a, b, c, d)
        && haveOppositeSigns(orientation(c, d, a), orientation(c, d, b));
}

void DelaunayMesh::resolveCocircularTies()
{
    for (TinIndex first = 0; first < m_corners.size(); ++first) {
        if (first < twin(first))
            m_suspects.push_back(first);
        while (!m_suspects.empty()) {
            const TinIndex edge = m_suspects.back(), other = twin(edge);
            m_suspects.pop_back();
            if (mustFlipOnCircle(edge)) {
                flip(edge);
                m_suspects.insert(m_suspects.end(), {edge, nextEdge(edge), other, nextEdge(other)});
            }
        }
    }
}

/// Joins a line and the earlier, fixed edge that it crosses. Because of rounding, the crossing lies exactly on neither
/// of them. The earlier edge is therefore released, and both are fixed again through the common vertex.
void DelaunayMesh::resolveCrossing(Line line, TinIndex fixedEdge, std::vector<Line> &waiting)
{
    const Line earlier{startOf(fixedEdge), endOf(fixedEdge)};
    const double right = -side(line.from, line.to, earlier.from), left = side(line.from, line.to, earlier.to);
    const PntXYZ crossing = pointBetween(vertex(earlier.from), vertex(earlier.to), right / (right + left));
    setFixed(fixedEdge, false);
    m_suspects.push_back(fixedEdge);
    restoreDelaunay();

    const std::array ends{earlier.from, earlier.to, line.from, line.to};
    const auto distanceTo = [&](TinIndex end) { return planDistanceSquared(vertex(end), crossing); };
    TinIndex joint = *std::ranges::min_element(ends, {}, distanceTo);
    if (distanceTo(joint) > snapDistance * snapDistance)
        joint = vertexAt(crossing, fixedEdge);
    waiting.insert(waiting.end(), {{joint, line.to}, {line.from, joint}, {joint, earlier.to}, {earlier.from, joint}});
}

/// Returns the vertex at a point, and adds one if there is none.
TinIndex DelaunayMesh::vertexAt(const PntXYZ &point, TinIndex nearEdge)
{
    m_lastEdge = nearEdge;
    const Place place = locate(point);
    for (const TinIndex corner : {startOf(place.edge), endOf(place.edge), apexOf(place.edge)}) {
        if (corner != ghost && planDistanceSquared(vertex(corner), point) <= snapDistance * snapDistance)
            return corner;
    }
    const auto number = TinIndex(m_vertices.size());
    m_vertices.push_back(point);
    m_leaving.push_back(0);
    insert(number, place);
    ++m_crossings;
    return number;
}

void DelaunayMesh::showOnly(const std::vector<TinFace> &faces)
{
    m_hidden.assign(m_corners.size() / 3, true);
    std::vector<TinIndex> open;
    for (const TinFace &face : faces) {
        // A face is one triangle, unless a corner of another one lies on its side.
        for (TinIndex i = 0; i < 3; ++i)
            open.push_back(edgeTowards({face[i], face[(i + 1) % 3]}));
        while (!open.empty()) {
            const TinIndex entry = open.back();
            open.pop_back();
            if (isGhost(entry) || !m_hidden[entry / 3])
                continue;
            m_hidden[entry / 3] = false;
            for (const TinIndex edge : {nextEdge(entry), previousEdge(entry)}) {
                if (!isFixed(edge))
                    open.push_back(twin(edge));
            }
        }
    }
}

Tin DelaunayMesh::finish() &&
{
    auto count = TinIndex(m_corners.size() / 3);
    m_hidden.resize(count);
    std::vector<TinIndex> ghosts;
    for (TinIndex edge = 0; edge < m_corners.size(); ++edge) {
        if (startOf(edge) == ghost) {
            ghosts.push_back(edge / 3);
            m_twins[twin(nextEdge(edge))] = noTinIndex;
        }
        m_twins[edge] &= ~fixedBit;
    }
    // Works backwards, so that the last triangle, which moves into the gap, is never a ghost.
    for (auto gap = ghosts.rbegin(); gap != ghosts.rend(); ++gap) {
        if (*gap == --count)
            continue;
        m_hidden[*gap] = m_hidden[count];
        for (TinIndex i = 0; i < 3; ++i) {
            const TinIndex from = 3 * count + i, to = 3 * *gap + i;
            m_corners[to] = m_corners[from];
            m_twins[to] = m_twins[from];
            if (m_twins[to] != noTinIndex)
                m_twins[m_twins[to]] = to;
        }
    }
    m_corners.resize(3 * count);
    m_twins.resize(3 * count);
    m_hidden.resize(count);
    return {std::move(m_vertices), std::move(m_corners), std::move(m_twins), std::move(m_hidden)};
}
