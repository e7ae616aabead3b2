#pragma once

#include "foundation/geometry/cogorecords.h"
#include "kit/scene/scene.h"

class NDCView;

/// Cells side by side at one elevation, from the origin towards east and north. Lengths are the project's.
struct LevelGrid {
    PntXYZ origin = {undefined, undefined, undefined};
    double lengthX = undefined;
    double lengthY = undefined;
    double intervalX = undefined;
    double intervalY = undefined;
};

constexpr int maxCellsPerRow = 1000;
bool canBeDrawn(const LevelGrid &grid);

/// Five by five cells over the map's drawing, at its lowest elevation; all undefined while the map is empty.
LevelGrid gridOverDrawing(NDCView &map);

/// Draws it in place of the one before. Without an origin, or with a length that is not above 0, there is none.
void drawLevelGrid(NDCView &map, const LevelGrid &grid, bool hasFaces);
void removeLevelGrid(NDCView &map);

/// A wall of ten by ten cells between two points, in place of the one before.
void drawVerticalGrid(NDCView &map, const PntXYZ &from, const PntXYZ &to, double height, bool hasFaces, bool hasEdges);
void removeVerticalGrid(NDCView &map);
