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
    if (std::exchange(m_isFirst, false))
        m_map.BringIntoView(place);
    m_map.SetPositionAccuracy(reading->accuracy);
    m_map.UpdatePositionMarker(place.y, place.x, place.z, reading->speed, reading->course);
    if (reading->gnss)
        m_map.AddToTrack(place, m_units.fromMetres(trackStepMetres));
}

void LivePosition::clearTrack() { m_map.ClearTrack(); }
