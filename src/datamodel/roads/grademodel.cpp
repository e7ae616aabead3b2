#include "datamodel/roads/grademodel.h"

// A vertical value is a length only if its type says so; a slope in percent is the same in all units. If a type is
// missing at one end, that of the other end counts.
template <class T> static void convertVerticalValues(T &zone, const UnitChange &change)
{
    const int start = zone.getStartVertType() ? zone.getStartVertType() : zone.getEndVertType();
    const int end = zone.getEndVertType() ? zone.getEndVertType() : start;
    if (start == EnumZoneVertType::vertDistance)
        zone.setStartVertValue(zone.getStartVertValue() * change.length);
    if (end == EnumZoneVertType::vertDistance)
        zone.setEndVertValue(zone.getEndVertValue() * change.length);
}

void ZoneSlope::convertUnits(const UnitChange &change)
{
    Element::convertUnits(change);
    convertVerticalValues(*this, change);
}

void Zone::convertUnits(const UnitChange &change)
{
    Element::convertUnits(change);
    convertVerticalValues(*this, change);
}
