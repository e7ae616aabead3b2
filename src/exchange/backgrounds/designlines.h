#pragma once

#include "coding/path.h"

class CoordGeom;
class LXDocQM;

/// The line of a parcel or a plan feature, coded by the name of that. A spiral becomes a smooth curve.
Path pathOf(const CoordGeom &geometry);
/// Those of the design's parcels and plan features.
std::vector<Path> linesOf(const LXDocQM &design);
/// A plan without heights may lie over the design that has them.
bool hasLostHeight(const std::vector<PntXYZ> &now, const std::vector<PntXYZ> &before);
/// Of lines that lie above each other, such as the top and the foot of a wall, the one that has moved least is meant.
/// True when that is the other one.
bool takeNearer(std::vector<PntXYZ> &found, std::vector<PntXYZ> other, const std::vector<PntXYZ> &before);
/// The point, the straight or the arc with the heights that it has on this line; empty where that does not run through
/// it.
std::vector<PntXYZ> pieceOf(const Path &line, const std::vector<PntXYZ> &piece);
/// How far a side may lie beside a straight whose place it has taken.
inline constexpr double besideStraight = 0.01;
/// The side that has taken the place of a straight and lies along it: longer or shorter, or what two gates have left
/// between them. Empty where the line has none.
std::vector<PntXYZ> lengthenedOn(const Path &line, const std::vector<PntXYZ> &straight);
/// The side that goes on beyond one end of a straight, but has most of its length on it: what an opening has left of a
/// wall that became longer, too. The next straights up to `onward` count as well. Empty where the line has none.
std::vector<PntXYZ> mostlyOn(
    const Path &line, const std::vector<PntXYZ> &straight, const std::vector<PntXYZ> &onward = {});
/// The nearest side that goes on straight behind the end of one, at once or after a gap, and away from it. Empty where
/// the line has none.
std::vector<PntXYZ> sideBehind(const Path &line, const PntXYZ &from, const PntXYZ &to);
/// Whether a point that was computed beside these sides of a line is as far from that as it runs by now. At the end of
/// a side it belongs to a parallel, so that side has to run straight on.
bool isAsFarBeside(const Path &now, const std::vector<std::vector<PntXYZ>> &before, const PntXYZ &point);
/// By how much a point lies too low that was computed beside these sides of a line and has its elevation from them,
/// where they have others by now. Undefined where it has one of its own, or nobody can tell.
double riseBeside(
    const std::vector<std::vector<PntXYZ>> &before, const std::vector<std::vector<PntXYZ>> &now, const PntXYZ &point);
/// The vertex at which the segment starts that passes nearest to a place.
std::size_t segmentNear(const Path &line, const PntXYZ &place);
/// That segment: two vertices, or the three of an arc.
std::vector<PntXYZ> sideNear(const Path &line, const PntXYZ &place);
/// Of an arc, to its chords.
double distanceTo(const Path &line, const PntXYZ &place);
/// Of a side, square to the place or at the nearer end.
double elevationOn(const std::vector<PntXYZ> &side, const PntXYZ &place);
