#include "instrument/ui/liveposition.h"

#include "mapview/ndcview.h"
#include "units/surveyutility.h"

namespace {

constexpr double trackStepMetres = 0.25;

} // namespace

void LivePosition::show(const std::optional<Reading> &reading)
{
    if (!reading || !crds_xyDefined(reading->place)) {
        m_map.HideDirectionArrow();
        return;
    }
    const PntXYZ &place = reading->place;
    const QRectF window(QPointF(0, 0), m_map.view().size());
    if (std::exchange(m_isFirst, false)
        && !window.contains(m_map.view().toPixel(scene::Point{place.x, place.y, place.z})))
        m_map.CentreOn(place);
    m_map.SetPositionAccuracy(reading->accuracy);
    m_map.UpdatePositionMarker(place.y, place.x, place.z, reading->speed, reading->course);
    if (reading->gnss)
        m_track.add(place, m_units.ConvertDistance(trackStepMetres, unit::Metre, unit::Display));
}
