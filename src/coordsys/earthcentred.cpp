#include "coordsys/earthcentred.h"

#include "kit/geodesy/coordinatesystem.h"

#include <cmath>

PntXYZ earthCentred(const GeodeticPosition &position)
{
    const geodesy::Xyz place = geodesy::toEarthCentred({position.latitude, position.longitude}, position.height);
    return {place.x, place.y, place.z};
}

GeodeticPosition geodeticPosition(const PntXYZ &earthCentred)
{
    const auto found = geodesy::fromEarthCentred({earthCentred.x, earthCentred.y, earthCentred.z});
    if (!found)
        return {};
    return {PositionConverted, found->position.latitude, found->position.longitude, found->height, {}};
}

PntXYZ difference(const PntXYZ &to, const PntXYZ &from) { return {to.x - from.x, to.y - from.y, to.z - from.z}; }

double lengthOf(const PntXYZ &vector) { return std::hypot(vector.x, vector.y, vector.z); }

GeodeticPosition shifted(const GeodeticPosition &place, const PntXYZ &by)
{
    const PntXYZ before = earthCentred(place);
    return geodeticPosition({before.x + by.x, before.y + by.y, before.z + by.z});
}

double metresBetween(const GeodeticPosition &one, const GeodeticPosition &other)
{
    return lengthOf(difference(earthCentred(other), earthCentred(one)));
}
