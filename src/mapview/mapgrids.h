#pragma once

#include "foundation/geometry/cogorecords.h"
#include "kit/scene/scene.h"

class NDCView;

/// A horizontal grid of cells, from `origin` towards east and north. Lengths are in the project's unit.
struct LevelGrid {
    PntXYZ origin = {undefined, undefined, undefined};
    double lengthX = undefined;
    double lengthY = undefined;
    double intervalX = undefined;
    double intervalY = undefined;
};

constexpr int maxCellsPerRow = 1000;
bool canBeDrawn(const LevelGrid &grid);

/// Returns a grid of 5 by 5 cells that covers the map's drawing at its lowest elevation. All values are undefined if
/// the map is empty.
LevelGrid gridOverDrawing(NDCView &map);

/// Replaces the level grid on the map. If the origin is undefined or a length is not above 0, only removes the old one.
void drawLevelGrid(NDCView &map, const LevelGrid &grid, bool hasFaces);
void removeLevelGrid(NDCView &map);

/// Replaces the vertical grid on the map by a wall of 10 by 10 cells between two points.
void drawVerticalGrid(NDCView &map, const PntXYZ &from, const PntXYZ &to, double height, bool hasFaces, bool hasEdges);
void removeVerticalGrid(NDCView &map);
