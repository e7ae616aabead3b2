#pragma once

#include "kit/scene/scene.h"

/// Some successive vertices of a line on the map, or a point.
struct DrawnPart {
    scene::Key item = 0;
    std::size_t first = 0, count = 0;
    scene::Box reach;
};
