#include "job/reduction.h"

#include "foundation/geometry/cogocalc.h"
#include "job/jobstate.h"
#include "units/surveyutility.h"

#include <cmath>

namespace {

constexpr double earthRadiusMetres = 6370000.0;
// With the refraction coefficient k = 0.14 these are 2 - k and 1 - k.
constexpr double distanceTerm = 1.86;
constexpr double heightTerm = 0.86;

} // namespace

ReductionRules reductionRules(const RecordedState &job)
{
    return {job.units, job.scale.cogoCalc_getScaleFactor(), job.curvature};
}

ReducedSight reduceSight(const Shot &shot, const ReductionRules &rules)
{
    const double zenith = degToRad(onFaceOne(shot).zenith);
    const double across = shot.slope * std::sin(zenith);
    const double up = shot.slope * std::cos(zenith);
    if (!rules.curvature)
        return {across, up};
    const double diameter = 2 * rules.units.fromMetres(earthRadiusMetres);
    return {across - up * distanceTerm / diameter * across, up + across * heightTerm / diameter * across};
}

double riseToBacksight(const COrientate &setup, const ReductionRules &rules)
{
    const auto station = setup.GetOccupiedPoint(), backsight = setup.GetBacksightPoint();
    Shot shot = onFaceOne(setup.backsightShot);
    const double sine = std::sin(degToRad(shot.zenith));
    if (!isDefined(shot.slope) && station && backsight && sine > 1e-6)
        shot.slope = dist(*station, *backsight, rules.scale) / sine;
    return setup.instrumentHeight + reduceSight(shot, rules).vertical - shot.targetHeight;
}

Shot onFaceOne(const Shot &shot)
{
    Shot turned = shot;
    if (shot.zenith > 180) {
        turned.zenith = 360 - shot.zenith;
        turned.horizontal = std::fmod(shot.horizontal + 180, 360);
    }
    return turned;
}

double angleFrom(const Shot &backsight, const Shot &shot)
{
    return onFaceOne(shot).horizontal - onFaceOne(backsight).horizontal;
}

std::optional<PntXYZ> reduceObservation(const Shot &observed, COrientate &orientation, const ReductionRules &rules)
{
    if (!orientation.IsComplete(true))
        return std::nullopt;
    const PntXYZ station = *orientation.GetOccupiedPoint();
    const Shot shot = onFaceOne(observed);
    const ReducedSight sight = reduceSight(shot, rules);
    const double azimuth = degToRad(orientation.backsightAzimuth + angleFrom(orientation.backsightShot, shot));
    return PntXYZ{station.x + rules.scale * std::sin(azimuth) * sight.horizontal,
        station.y + rules.scale * std::cos(azimuth) * sight.horizontal,
        station.z + orientation.instrumentHeight + sight.vertical - shot.targetHeight};
}

Shot shotReducedTo(const ReducedSight &wanted, Shot shot, const ReductionRules &rules)
{
    ReducedSight aimed = wanted;
    for (int pass = 0; pass < 3; ++pass) { // curvature is small, so each pass gains about four digits
        shot.slope = std::hypot(aimed.horizontal, aimed.vertical);
        shot.zenith = cogo_radToDeg(std::atan2(aimed.horizontal, aimed.vertical));
        const ReducedSight reached = reduceSight(shot, rules);
        aimed.horizontal += wanted.horizontal - reached.horizontal;
        aimed.vertical += wanted.vertical - reached.vertical;
    }
    return shot;
}

std::optional<Shot> observationOf(
    const PntXYZ &place, double targetHeight, COrientate &orientation, const ReductionRules &rules)
{
    if (!crds_xyDefined(place) || !orientation.IsComplete(true))
        return std::nullopt;
    const PntXYZ station = *orientation.GetOccupiedPoint();
    const double up = place.z + targetHeight - station.z - orientation.instrumentHeight;
    const double circle
        = azm(station, place) - orientation.backsightAzimuth + onFaceOne(orientation.backsightShot).horizontal;
    return shotReducedTo({dist(station, place, rules.scale), isDefined(up) ? up : 0},
        {.horizontal = normang(circle), .targetHeight = targetHeight}, rules);
}
