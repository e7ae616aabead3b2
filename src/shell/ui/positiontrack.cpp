#include "shell/ui/positiontrack.h"

#include "drawing/ndcmodel.h"
#include "foundation/geometry/cogocalc.h"
#include "mapview/ndcview.h"

namespace {

scene::Point scenePlace(const PntXYZ &place) { return {place.x, place.y, place.z}; }

/// Made anew after the map has cleared its work area.
scene::Key trackSegment(NDCView &map)
{
    scene::Scene &scene = map.model().scene();
    const scene::Key segment = scene.segment(map.model().WorkareaKey(), QStringLiteral("track"));
    scene::Attributes &look = scene.attributes(segment);
    look.colour(scene::Lines, QColor(0x7a, 0x85, 0x92)); // the faintest line on the map, by day and by night
    look.lineWeight = 1;
    look.letSelect(scene::Lines, false);
    return segment;
}

} // namespace

void PositionTrack::add(const PntXYZ &place, double shortest)
{
    if (!m_places.empty() && !(dist(m_places.back(), place) >= shortest))
        return;
    if (!m_places.empty())
        m_map.model().scene().insertLine(trackSegment(m_map), scenePlace(m_places.back()), scenePlace(place));
    m_places.push_back(place);
    if (m_places.size() > mostPlaces)
        thin();
}

/// A day's walk must not fill the memory: every second place goes.
void PositionTrack::thin()
{
    std::vector<PntXYZ> kept;
    for (std::size_t i = 0; i < m_places.size(); i += 2)
        kept.push_back(m_places[i]);
    if (kept.back().x != m_places.back().x || kept.back().y != m_places.back().y)
        kept.push_back(m_places.back());
    m_places = std::move(kept);
    const scene::Key segment = trackSegment(m_map);
    m_map.model().scene().clear(segment, scene::Scene::Items);
    std::vector<scene::Point> line;
    for (const PntXYZ &place : m_places)
        line.push_back(scenePlace(place));
    m_map.model().scene().insertPolyline(segment, line);
}

void PositionTrack::clear()
{
    m_places.clear();
    m_map.model().scene().clear(trackSegment(m_map), scene::Scene::Items);
    m_map.UpdateSafe();
}
