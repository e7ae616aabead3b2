#pragma once

#include "coding/path.h"

#include <optional>

// Both searches slide an end of the figure along its side until the figure has the target area on the ground. Where
// that gives no such area they leave out the corner and go on along the side before it. Only then the first side is
// lengthened past its present corner. Of several cuts on a side they take the one nearest to that corner. Nothing when
// no cut comes within half a square unit, or only one with which the figure crosses itself.

/// An outline that was taken from a closed line ends where it began, so that there is no edge left to move. Without its
/// doubled end the last side is that edge. An arc cannot be.
Path withOpenEdge(Path outline);

/// The corners at which a straight side arrives: one that can be moved.
std::vector<std::size_t> movableSides(const Path &outline);
/// The outline from this corner on. The side that arrives there becomes the closing edge.
Path beginningAt(const Path &outline, std::size_t corner);

/// The area of such a figure is the difference of its loops, which is no piece of land. Its end is no second start.
bool crossesItself(const Path &figure);

/// The new closing edge of the figure.
struct AreaCut {
    PntXYZ first; // a new point
    PntXYZ second; // the hinge, or the new point on the last side
    double area = undefined; // that it leaves
};

/// Round the piece that has the cut's area, arcs in chords; empty where the cut does not part the outline in two such
/// pieces.
std::vector<PntXYZ> pieceOf(const Path &outline, const AreaCut &cut, double scale);
/// Amid that piece; undefined without one.
PntXYZ middleOfPiece(const Path &outline, const AreaCut &cut, double scale);

enum class Hinge { FirstPoint, LastPoint };
std::optional<AreaCut> PartitionByHinge(const Path &figure, Hinge hinge, double target, double scale);

/// The cut has this azimuth and runs from the first side to the last. A line that meets the closing edge is none.
std::optional<AreaCut> PartitionByDirection(
    const Path &figure, double azimuth, double target, double scale, bool mayLengthen = true);

/// By which corners the piece is known that lies away from the side to the moved one: the middle ones of those that
/// stay, a side of that piece or one corner.
std::pair<std::size_t, std::size_t> cornersFacing(std::size_t moved, std::size_t corners);

struct DirectedCut {
    AreaCut cut;
    std::size_t side; // that lies away from the piece, by its corner
};
/// Parts a whole outline by a line of that azimuth. The piece lies away from this side; only where that cannot have the
/// area, or the line would meet the side, it is another one.
std::optional<DirectedCut> divideInDirection(
    const Path &outline, std::size_t side, double azimuth, double target, double scale);
