#pragma once
#include "kit/scene/visible.h"

namespace scene {

struct Hit {
    Key item = 0;
    Kind kind = Markers;
    Point at; // the stored position of a marker or text, else the nearest place on the item
    double pixels = 0; // distance from the finger
};

/// Returns the selectable items within `radius` pixels: markers first, then texts, lines and faces, each kind sorted by
/// distance. If lines lie on each other, the upper one comes first.
std::vector<Hit> pick(
    const Scene &scene, Key root, const View &view, const QPointF &at, double radius, bool onlySelectable = true);

/// Returns all items of these kinds that touch a part of the window, in the order in which they are drawn. Stops when
/// `limit` is reached.
std::vector<Hit> pickArea(const Scene &scene, Key root, const View &view, const QRectF &area, Kinds kinds = Everything,
    std::size_t limit = ~std::size_t(0), bool onlySelectable = true);

/// Returns true if pickArea() would certainly find at least `count` items. This is a fast estimate that does not look
/// at each item. It works only for a map seen from above; otherwise it returns false.
bool certainlyHasAtLeast(
    const Scene &scene, Key root, const View &view, const QRectF &area, Kinds kinds, std::size_t count);

} // namespace scene
