#pragma once

/// What the surveyor can pick on the map for the active tool.
enum class PickMode {
    Nothing = 0,
    Everything = 1,
    Points = 2,
    Lines = 3,
    PointsAndLines = 4,
    Places = 5,
    PointsInWindow = 6,
    LinesInWindow = 7,
    AllInWindow = 8
};
