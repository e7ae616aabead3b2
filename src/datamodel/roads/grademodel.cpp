#include "datamodel/roads/grademodel.h"

// A vertical value is a length only where its type says so; a slope in percent holds in every unit.
template <class T> static void convertVerticalValues(T &zone, const UnitChange &change)
{
    if (zone.getStartVertType() == EnumZoneVertType::vertDistance)
        zone.setStartVertValue(zone.getStartVertValue() * change.length);
    if (zone.getEndVertType() == EnumZoneVertType::vertDistance)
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
