#include "surface/engine/tin.h"

#include "surface/engine/predicates.h"

#include <algorithm>

namespace {

bool isShown(const Tin &tin, TinIndex edge) { return edge != noTinIndex && !tin.hidden[edge / 3]; }

/// Returns whether any triangle around the start of the edge `first` is shown.
bool touchesGround(const Tin &tin, TinIndex first)
{
    TinIndex edge = first;
    do {
        if (isShown(tin, edge))
            return true;
        edge = tin.twins[previousEdge(edge)];
    } while (edge != noTinIndex && edge != first);
    if (edge == first)
        return false;
    for (edge = tin.twins[first]; edge != noTinIndex; edge = tin.twins[nextEdge(edge)]) {
        if (isShown(tin, edge))
            return true;
    }
    return false;
}

/// Returns whether `place`, which is in a hidden triangle, lies on a side or corner of a shown triangle. `sides` holds
/// its orientation to the sides of the hidden one.
bool isOnOutline(const Tin &tin, TinIndex triangle, const PntXYZ &place, const std::array<double, 3> &sides)
{
    for (TinIndex i = 0; i < 3; ++i) {
        const TinIndex edge = 3 * triangle + i;
        if (isSamePlace(tin.start(edge), place))
            return touchesGround(tin, edge);
        if (sides[i] == 0 && isShown(tin, tin.twins[edge]))
            return true;
    }
    return false;
}

} // namespace

TinIndex Tin::shownCount() const { return TinIndex(std::ranges::count(hidden, 0)); }

std::vector<TinFace> Tin::shownFaces() const
{
    std::vector<TinFace> faces;
    faces.reserve(triangleCount());
    for (TinIndex t = 0; t < triangleCount(); ++t) {
        if (!hidden[t])
            faces.push_back(face(t));
    }
    return faces;
}

double TinWalker::elevationAt(const Tin &tin, double easting, double northing)
{
    if (tin.triangleCount() == 0 || !isDefined(easting * easting + northing * northing))
        return undefined;
    if (m_triangle >= tin.triangleCount())
        m_triangle = 0;
    const PntXYZ place{easting, northing};
    for (;;) {
        const auto [a, b, c] = tin.triangle(m_triangle);
        const std::array sides{orientation(a, b, place), orientation(b, c, place), orientation(c, a, place)};
        TinIndex exit = noTinIndex;
        for (TinIndex i = 0; i < 3; ++i) {
            if (sides[i] < 0 && (exit == noTinIndex || randomBit(m_randomState)))
                exit = 3 * m_triangle + i;
        }
        if (exit == noTinIndex) {
            if (tin.hidden[m_triangle] && !isOnOutline(tin, m_triangle, place, sides))
                return undefined;
            return a.z + (sides[2] * (b.z - a.z) + sides[0] * (c.z - a.z)) / (sides[0] + sides[1] + sides[2]);
        }
        if (tin.twins[exit] == noTinIndex)
            return undefined;
        m_triangle = tin.twins[exit] / 3;
    }
}

NeighbourLists neighbourLists(const Tin &tin)
{
    std::vector<TinIndex> firstEdges(tin.vertices.size(), noTinIndex);
    for (TinIndex edge = 0; edge < tin.corners.size(); ++edge) {
        TinIndex &first = firstEdges[tin.corners[edge]];
        if (first == noTinIndex || tin.twins[edge] == noTinIndex)
            first = edge;
    }
    NeighbourLists lists;
    for (const TinIndex first : firstEdges) {
        for (TinIndex edge = first; edge != noTinIndex;) {
            lists.neighbours.push_back(tin.corners[nextEdge(edge)]);
            lists.triangles.push_back(edge / 3);
            const TinIndex arriving = previousEdge(edge);
            edge = tin.twins[arriving];
            if (edge == first)
                break;
            if (edge == noTinIndex) {
                lists.neighbours.push_back(tin.corners[arriving]);
                lists.triangles.push_back(noTinIndex);
            }
        }
        lists.ends.push_back(TinIndex(lists.neighbours.size()));
    }
    return lists;
}
