#pragma once

#include "foundation/geometry/cogorecords.h"
#include "kit/scene/scene.h"

#include <QString>

#include <functional>

/// What the surveyor picked on the map for a tool, by value: names and handles may be gone when it is used.
struct MapPick {
    enum Kind { Point, Line, Place, BatchEnds };
    Kind kind = Point;
    QString pointName = {}; // of a survey point
    PntXYZ place = {undefined, undefined, undefined};
    scene::Key key = 0; // of the marker or line
};

/// Which taps a tool wants to hear of.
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

/// True asks for more, false ends the pick.
using PickReceiver = std::function<bool(const MapPick &)>;
