#pragma once

#include "coding/path.h"

class CoordGeom;
class LXDocQM;

/// The line of a parcel or a plan feature, without names. A spiral becomes a smooth curve.
Path pathOf(const CoordGeom &geometry);
/// Those of the design's parcels and plan features.
std::vector<Path> linesOf(const LXDocQM &design);
/// The point, the straight or the arc with the heights that it has on this line, which runs through it in the same
/// direction; empty where it does not.
std::vector<PntXYZ> pieceOf(const Path &line, const std::vector<PntXYZ> &piece);
/// The side that has taken the place of a straight and lies along it, longer or shorter at one end; empty where the
/// line has none.
std::vector<PntXYZ> lengthenedOn(const Path &line, const std::vector<PntXYZ> &straight);
/// Whether a point that was computed beside these sides of a line is as far from that as it runs by now. At the end of
/// a side it belongs to a parallel, so that side has to run straight on.
bool isAsFarBeside(const Path &now, const std::vector<std::vector<PntXYZ>> &before, const PntXYZ &point);
/// By how much a point lies too low that was computed beside these sides of a line and has its elevation from them,
/// where they have others by now. Undefined where it has one of its own, or nobody can tell.
double riseBeside(
    const std::vector<std::vector<PntXYZ>> &before, const std::vector<std::vector<PntXYZ>> &now, const PntXYZ &point);
/// The first line that has this piece, in its direction; empty where none has it.
Path lineThrough(const std::vector<PntXYZ> &piece, const std::vector<Path> &lines);
/// The vertex at which the segment starts that passes nearest to a place.
std::size_t segmentNear(const Path &line, const PntXYZ &place);
