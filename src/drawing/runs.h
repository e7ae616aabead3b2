#pragma once

#include "foundation/geometry/cogorecords.h"
#include "kit/scene/geometry3d.h"

#include <span>
#include <vector>

inline scene::Point scenePoint(const PntXYZ &p) { return {p.x, p.y, p.z}; }
inline PntXYZ surveyPoint(const scene::Point &p) { return {p.x, p.y, p.z}; }

// The shapes of figures as vertices. Elevations change evenly between the given ones.

/// Returns the middle of the arc about `centre`, the short way round or the long one. It is undefined if `start` or
/// `end` lies on the centre.
PntXYZ middleOfArc(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, bool isLongWay);

/// Returns the arc through three points in two parts, which meet at `middle`. Each part has an even slope, so the line
/// passes `middle` at the elevation measured there. Returns no arcs if the points lie on a line.
std::vector<scene::Arc> arcsThrough(const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end);

/// Returns the arc through three points as chords that enclose the same area; `middle` is one of the vertices. Returns
/// just the three points if they lie on a line.
std::vector<PntXYZ> arcVerticesThrough(const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end);

/// Returns a smooth curve through all points, with `pieces` straight pieces between two of them. Fewer than three
/// points are returned unchanged.
std::vector<PntXYZ> smoothVertices(std::span<const PntXYZ> run, const PntXYZ *before, const PntXYZ *after, int pieces);

/// Returns whether the line turns at `middle` by more than 0.001 degree.
bool isBent(const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end);
