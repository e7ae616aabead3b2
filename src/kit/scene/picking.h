#pragma once
#include "kit/scene/visible.h"

namespace scene {

struct Hit {
    Key item = 0;
    Kind kind = Markers;
    Point at; // of a marker exactly where it was stored, else the nearest place on the item
    double pixels = 0; // from the finger
};

/// What may be selected near a place of the window: markers first, then writing, lines and faces, each kind nearest
/// first; of lines that run on each other the upper one.
std::vector<Hit> pick(
    const Scene &scene, Key root, const View &view, const QPointF &at, double radius, bool onlySelectable = true);

/// Everything of the given kinds that touches a part of the window, in drawing order. Stops after `limit`.
std::vector<Hit> pickArea(const Scene &scene, Key root, const View &view, const QRectF &area, Kinds kinds = Everything,
    std::size_t limit = ~std::size_t(0), bool onlySelectable = true);

/// Whether it would surely find so many: told from above, where whole segments lie in sight, without looking at each.
bool certainlyHasAtLeast(
    const Scene &scene, Key root, const View &view, const QRectF &area, Kinds kinds, std::size_t count);

} // namespace scene
