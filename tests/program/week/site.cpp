#include "site.h"

#include "units/surveyutility.h"

namespace week {

Spot Spot::turnedRight(double angle) const
{
    const double sine = std::sin(qDegreesToRadians(angle)), cosine = std::cos(qDegreesToRadians(angle));
    return {east * cosine + north * sine, north * cosine - east * sine, up};
}

Site::Site(ProjectKind trial, const QString &home)
    : trial(trial),
      home(home),
      metresPerUnit(isPlain() ? 1 : 1200.0 / 3937),
      scale(trial == ProjectKind::Awkward ? 0.9996 : 1),
      m_origin(isPlain() ? PntXYZ{1000, 2000, 100} : PntXYZ{6'512'345.678, 2'187'654.321, 4321})
{
}

PntXYZ Site::inProject(const Spot &spot) const
{
    const Spot units = spot * (1 / metresPerUnit);
    return {m_origin.x + units.east * scale, m_origin.y + units.north * scale, m_origin.z + units.up};
}

Spot Site::spotOf(const PntXYZ &place) const
{
    return Spot{(place.x - m_origin.x) / scale, (place.y - m_origin.y) / scale, place.z - m_origin.z} * metresPerUnit;
}

// The site's north is not true north. Its heights refer to a level surface, which bends with the ellipsoid.
WorldPlace Site::onEarth(const Spot &spot) const
{
    constexpr WorldPlace centre{51.089, -115.359, 1310};
    const Spot level = spot.turnedRight(12);
    const double phi = qDegreesToRadians(centre.latitude), lambda = qDegreesToRadians(centre.longitude);
    const auto [x, y, z] = centre.earthCentred();
    const double inward = level.north * std::sin(phi);
    WorldPlace place = WorldPlace::of({x - level.east * std::sin(lambda) - inward * std::cos(lambda),
        y + level.east * std::cos(lambda) - inward * std::sin(lambda), z + level.north * std::cos(phi)});
    place.height = centre.height + spot.up;
    return place;
}

PntXYZ Site::byRoad(double east, double north, double up) const
{
    const PntXYZ start = inProject(marks::roadStart);
    return {start.x + east, start.y + north, start.z + up};
}

} // namespace week
