#include "stationworld.h"

#include <cmath>
#include <numbers>

namespace {

using Place = StationWorld::Place;

constexpr double perDegree = std::numbers::pi / 180;

Place between(Place from, Place to) { return {to.east - from.east, to.north - from.north, to.up - from.up}; }
double dot(Place a, Place b) { return a.east * b.east + a.north * b.north + a.up * b.up; }
double length(Place a) { return std::sqrt(dot(a, a)); }
double withinTurn(double degrees) { return std::fmod(std::fmod(degrees, 360) + 360, 360); }
double azimuthOf(Place ray) { return withinTurn(std::atan2(ray.east, ray.north) / perDegree); }
double zenithOf(Place ray) { return std::atan2(std::hypot(ray.east, ray.north), ray.up) / perDegree; }

Place direction(double azimuth, double zenith)
{
    const double level = std::sin(zenith * perDegree);
    return {level * std::sin(azimuth * perDegree), level * std::cos(azimuth * perDegree), std::cos(zenith * perDegree)};
}

double degreesBetween(Place a, Place b)
{
    return std::acos(std::fmin(1.0, dot(a, b) / length(a) / length(b))) / perDegree;
}

} // namespace

Place StationWorld::axis() const { return {mark.east, mark.north, mark.up + height}; }

double StationWorld::circle() const { return withinTurn(azimuth - circleZero); }

void StationWorld::setCircle(double reading) { circleZero = withinTurn(azimuth - reading); }

void StationWorld::turnTo(double circleReading, double zenithAngle)
{
    azimuth = withinTurn(circleZero + circleReading);
    zenith = withinTurn(zenithAngle);
}

void StationWorld::aimAt(Place place, int face)
{
    const Place ray = between(axis(), place);
    const double aside = misadjustment.collimationSeconds / std::sin(zenithOf(ray) * perDegree);
    azimuth = withinTurn(
        azimuthOf(ray) + (face == 1 ? 0 : 180) + ((face == 1 ? aside : -aside) + upTo(noise.seconds)) / 3600);
    zenith
        = (face == 1 ? zenithOf(ray) : 360 - zenithOf(ray)) + (misadjustment.indexSeconds + upTo(noise.seconds)) / 3600;
}

Place StationWorld::placeAt(double circleReading, double zenithAngle, double slope) const
{
    const Place from = axis();
    const Place ray = direction(circleZero + circleReading, zenithAngle);
    return {from.east + slope * ray.east, from.north + slope * ray.north, from.up + slope * ray.up};
}

void StationWorld::sightPrism(double circleReading, double zenithAngle, double slope, double constantMm)
{
    prisms = {{placeAt(circleReading, zenithAngle, slope), constantMm}};
    turnTo(circleReading + upTo(noise.seconds) / 3600, zenithAngle + upTo(noise.seconds) / 3600);
}

void StationWorld::sightWall(double circleReading, double zenithAngle, double slope)
{
    turnTo(circleReading, zenithAngle);
    walls.push_back({placeAt(circleReading, zenithAngle, slope), direction(azimuth, zenith)});
}

bool StationWorld::isLevel() const { return std::hypot(crossTilt, lengthTilt) <= compensatorDegrees; }

std::optional<std::size_t> StationWorld::prismWithin(double degrees) const
{
    std::optional<std::size_t> best;
    for (std::size_t i = 0; i < prisms.size(); ++i) {
        const double off = degreesBetween(direction(azimuth, zenith), between(axis(), prisms[i].centre));
        if (prisms[i].isVisible && off <= degrees) {
            best = i;
            degrees = off;
        }
    }
    return best;
}

std::optional<double> StationWorld::pathToPrism() const
{
    const auto hit = prismWithin(beamDegrees);
    if (!hit)
        return std::nullopt;
    return length(between(axis(), prisms[*hit].centre)) - prisms[*hit].constantMm / 1000
        + upTo(noise.millimetres) / 1000;
}

std::optional<double> StationWorld::distanceToWall() const
{
    std::optional<double> nearest;
    for (const Wall &wall : walls) {
        const double along
            = dot(between(axis(), wall.point), wall.normal) / dot(direction(azimuth, zenith), wall.normal);
        if (along > 0 && along < nearest.value_or(2000))
            nearest = along;
    }
    return nearest ? std::optional(*nearest + upTo(noise.millimetres) / 1000) : std::nullopt;
}

StationWorld::Window StationWorld::around(double width, double height) const
{
    return {.circle = circle(), .zenith = zenith, .width = width, .height = height};
}

bool StationWorld::search(const Window &window)
{
    const Place centre = direction(circleZero + window.circle, window.zenith);
    const Prism *best = nullptr;
    double bestOff = window.width / 2;
    for (const Prism &prism : prisms) {
        const Place ray = between(axis(), prism.centre);
        const double off = std::abs(std::remainder(azimuthOf(ray) - azimuthOf(centre), 360));
        if (prism.isVisible && off <= bestOff && std::abs(zenithOf(ray) - zenithOf(centre)) <= window.height / 2
            && length(ray) >= window.nearest && length(ray) <= window.farthest) {
            best = &prism;
            bestOff = off;
        }
    }
    if (best)
        aimAt(best->centre, face());
    return best != nullptr;
}

bool StationWorld::centreOnPrism()
{
    const auto seen = prismWithin(fieldOfViewDegrees);
    if (!seen)
        return false;
    m_followed = *seen;
    aimAt(prisms[m_followed].centre, face());
    return true;
}

bool StationWorld::lockOn()
{
    lock = centreOnPrism() ? Lock::Following : Lock::None;
    return lock == Lock::Following;
}

void StationWorld::advance(double seconds)
{
    azimuth = withinTurn(azimuth + azimuthPerSecond * seconds);
    zenith = withinTurn(zenith + zenithPerSecond * seconds);
    if (lock == Lock::None)
        return;
    if (m_followed >= prisms.size() || !prisms[m_followed].isVisible)
        lock = Lock::Lost;
    else if (lock == Lock::Following)
        aimAt(prisms[m_followed].centre, face());
    else
        lockOn(); // without a search, only a prism that reappears where it vanished is found
}
