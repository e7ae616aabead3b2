#pragma once

#include "foundation/geometry/cogorecords.h"
#include "kit/scene/geometry3d.h"

#include <span>
#include <vector>

inline scene::Point scenePoint(const PntXYZ &p) { return {p.x, p.y, p.z}; }
inline PntXYZ surveyPoint(const scene::Point &p) { return {p.x, p.y, p.z}; }

// The shapes of figures as vertices. Elevations run evenly between the given ones.

/// The middle of the arc about a centre: the short way round, or the long one. Empty when the start lies on the centre.
PntXYZ middleOfArc(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, bool isLongWay);

/// The arc through three points, as one arc to the middle point and one from there: each has an even slope, so the line
/// passes the middle point at the elevation that was measured there. None when the points lie on a line.
std::vector<scene::Arc> arcsThrough(const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end);

/// The arc through three points in chords that have its area; the middle point is a vertex. Just the three when they
/// lie on a line.
std::vector<PntXYZ> arcVerticesThrough(const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end);

/// A smooth curve through all points, each span in so many pieces.
std::vector<PntXYZ> smoothVertices(std::span<const PntXYZ> run, const PntXYZ *before, const PntXYZ *after, int pieces);

/// False also for points that hardly bend away from a line (0.001 degree).
bool isBent(const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end);
