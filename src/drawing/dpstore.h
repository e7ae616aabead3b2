#pragma once

#include "kit/scene/scene.h"

#include <vector>

// Functions that draw, read back exactly what was drawn, and delete it.

inline scene::Key dp_InsertPolyline(scene::Scene &scene, scene::Key segment, std::span<const scene::Point> points)
{
    return scene.insertPolyline(segment, points);
}
inline scene::Key dp_InsertMarker(scene::Scene &scene, scene::Key segment, const scene::Point &place)
{
    return scene.insertMarker(segment, place);
}
inline scene::Key dp_InsertCircularArc(scene::Scene &scene, scene::Key segment, const scene::Point &start,
    const scene::Point &middle, const scene::Point &end)
{
    return scene.insertArc(segment, start, middle, end);
}

inline std::vector<scene::Point> dp_ShowPolyline(const scene::Scene &scene, scene::Key key)
{
    const auto points = scene.points(key);
    return {points.begin(), points.end()};
}
/// Returns nullopt if `key` is not a marker.
inline std::optional<scene::Point> dp_ShowMarker(const scene::Scene &scene, scene::Key key)
{
    return scene.type(key) == scene::Type::Marker ? std::optional(scene.points(key)[0]) : std::nullopt;
}
/// Returns start, middle and end, or nullopt if `key` is not an arc.
inline std::optional<std::array<scene::Point, 3>> dp_ShowCircularArc(const scene::Scene &scene, scene::Key key)
{
    if (scene.type(key) != scene::Type::Arc)
        return std::nullopt;
    const auto points = scene.points(key);
    return std::array{points[0], points[1], points[2]};
}

/// Clears the items, children or appearance of a segment, by default all of them.
inline void dp_FlushContents(scene::Scene &scene, scene::Key segment, int what = scene::Scene::All)
{
    scene.clear(segment, what);
}
/// Deletes an item, or a segment with everything below it.
inline void dp_DeleteByKey(scene::Scene &scene, scene::Key key) { scene.remove(key); }
inline void dp_DeleteSegment(scene::Scene &scene, scene::Key parent, const QString &name)
{
    scene.remove(scene.find(parent, name));
}
