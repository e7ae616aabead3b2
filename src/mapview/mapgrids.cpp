#include "mapview/mapgrids.h"

#include "mapview/ndcview.h"

#include <cmath>

using namespace scene;

namespace {

constexpr int edgeColour = 146;
constexpr int faceColour = 145;
constexpr int faceOpacity = 60; // of 255; what is behind a grid stays visible
constexpr int defaultCells = 5;
const QString levelName = QStringLiteral("xygrid");
const QString verticalName = QStringLiteral("vertgrid");

Key emptySegment(NDCView &map, const QString &name)
{
    Scene &drawing = map.model().scene();
    const Key segment = drawing.segment(map.model().SceneKey(), name);
    drawing.clear(segment);
    map.UpdateSafe();
    return segment;
}

/// Adds the face of the grid to its segment and sets the look of both.
void addFaceAndStyle(Scene &drawing, Key segment, Key grid, bool hasFaces, bool hasEdges)
{
    if (!grid)
        return;
    const auto corners = drawing.points(grid); // origin, the end of the first row, the end of the first column
    const Point face[] = {corners[0], corners[1], corners[1] + (corners[2] - corners[0]), corners[2]};
    drawing.insertPolygon(segment, face);
    QColor fill = QColor::fromRgb(drawing.palette()[faceColour]);
    fill.setAlpha(faceOpacity);
    Attributes &look = drawing.attributes(segment);
    look.colour(Lines, edgeColour);
    look.colour(scene::Faces, fill);
    look.show(Lines, hasEdges);
    look.show(scene::Faces, hasFaces);
    look.show(Edges | Markers, false);
    look.setSelectable(Everything, false);
}

/// Returns the number of cells, or 0 if these lengths give no grid.
int cellsIn(double length, double interval)
{
    constexpr double rounding = 1e-9; // five intervals of a fifth must not give six cells
    const double count = std::ceil(length / interval - rounding);
    return length > 0 && interval > 0 && count <= maxCellsPerRow ? std::max(1, int(count)) : 0;
}

} // namespace

bool canBeDrawn(const LevelGrid &grid)
{
    return cellsIn(grid.lengthX, grid.intervalX) > 0 && cellsIn(grid.lengthY, grid.intervalY) > 0;
}

LevelGrid gridOverDrawing(NDCView &map)
{
    const Scene &drawing = map.model().scene();
    Box box;
    for (const Key part : drawing.children(map.model().SceneKey()))
        if (drawing.name(part) != levelName && drawing.name(part) != verticalName)
            box.add(drawing.extents(part, true));
    if (box.isEmpty())
        return {};
    const Point size = box.size();
    return {.origin = {box.low.x, box.low.y, box.hasElevation() ? box.low.z : undefined},
        .lengthX = size.x,
        .lengthY = size.y,
        .intervalX = size.x / defaultCells,
        .intervalY = size.y / defaultCells};
}

void drawLevelGrid(NDCView &map, const LevelGrid &grid, bool hasFaces)
{
    Scene &drawing = map.model().scene();
    const Key segment = emptySegment(map, levelName);
    const Key cells = drawing.insertGrid(segment, scenePoint(grid.origin), {grid.intervalX, 0, 0},
        {0, grid.intervalY, 0}, cellsIn(grid.lengthX, grid.intervalX), cellsIn(grid.lengthY, grid.intervalY));
    addFaceAndStyle(drawing, segment, cells, hasFaces, true);
}

void removeLevelGrid(NDCView &map) { emptySegment(map, levelName); }

void drawVerticalGrid(NDCView &map, const PntXYZ &from, const PntXYZ &to, double height, bool hasFaces, bool hasEdges)
{
    const Key segment = emptySegment(map, verticalName);
    if (height > 0)
        addFaceAndStyle(
            map.model().scene(), segment, map.InsertVerticalGrid(segment, from, to, height), hasFaces, hasEdges);
}

void removeVerticalGrid(NDCView &map) { emptySegment(map, verticalName); }
