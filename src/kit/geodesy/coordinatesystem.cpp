#include "kit/geodesy/coordinatesystem.h"

#include "kit/geodesy/radians.h"
#include "kit/geodesy/threadproj.h"

#include <cmath>

namespace geodesy {

namespace {

bool isPosition(LatLon position) { return std::abs(position.latitude) <= 90 && std::isfinite(position.longitude); }

std::optional<GridPoint> run(PJ *operation, PJ_DIRECTION direction, double first, double second, double height = 0)
{
    if (!operation)
        return std::nullopt;
    const PJ_COORD result = proj_trans(operation, direction, proj_coord(first, second, height, HUGE_VAL));
    if (std::isfinite(result.xy.x) && std::isfinite(result.xy.y))
        return GridPoint{result.xy.x, result.xy.y};
    proj_errno_reset(operation);
    return std::nullopt;
}

enum class Unit { Metres, Degrees };

/// Returns the place that `forward` maps to `wanted`. The inverse formulas of some projections and datum shifts are
/// truncated series with errors up to 0.2 m. The forward formula shows the error, which is then corrected step by step.
template <typename Forward, typename Inverse>
std::optional<GridPoint> solve(GridPoint wanted, Unit unit, Forward forward, Inverse inverse)
{
    const double closeEnough = unit == Unit::Degrees ? 1e-11 : 1e-6;
    const double acceptable = unit == Unit::Degrees ? 1e-9 : 1e-4;
    GridPoint aim = wanted;
    std::optional<GridPoint> best;
    for (int tries = 0; tries < 5; ++tries) {
        const std::optional<GridPoint> found = inverse(aim);
        const std::optional<GridPoint> back = found ? forward(*found) : std::nullopt;
        if (!back)
            return std::nullopt;
        const double x = unit == Unit::Degrees ? std::remainder(back->x - wanted.x, 360) : back->x - wanted.x;
        const double y = back->y - wanted.y;
        const double misfit = std::hypot(x, y);
        if (misfit <= closeEnough)
            return found;
        if (misfit <= acceptable)
            best = found;
        aim = {aim.x - x, aim.y - y};
    }
    return best;
}

} // namespace

bool Area::contains(LatLon position) const
{
    if (!(position.latitude >= south && position.latitude <= north))
        return false;
    const double longitude = std::remainder(position.longitude, 360);
    return west <= east ? longitude >= west && longitude <= east : longitude >= west || longitude <= east;
}

CoordinateSystem::CoordinateSystem(SystemDefinition definition)
    : m_definition(std::move(definition)),
      m_id(newPreparationId())
{
    if (m_definition.projection.rfind("+proj=pipeline", 0) != 0)
        m_projectionUnit = radians;
}

bool CoordinateSystem::isInUsefulRange(LatLon position) const
{
    return !m_definition.usefulRange || m_definition.usefulRange->contains(position);
}

std::optional<GridPoint> CoordinateSystem::project(LatLon own) const
{
    if (!isPosition(own))
        return std::nullopt;
    if (isGeographic())
        return GridPoint{own.longitude, own.latitude};
    const PreparedSystem &system = preparedSystem(m_id, m_definition.datumShift, m_definition.projection);
    auto point
        = run(system.projection.get(), PJ_FWD, own.longitude * m_projectionUnit, own.latitude * m_projectionUnit);
    if (point && m_definition.givesSouthingFirst)
        std::swap(point->x, point->y);
    return point;
}

std::optional<LatLon> CoordinateSystem::unproject(GridPoint point) const
{
    if (!std::isfinite(point.x) || !std::isfinite(point.y))
        return std::nullopt;
    if (isGeographic())
        return isPosition({point.y, point.x}) ? std::optional(LatLon{point.y, point.x}) : std::nullopt;
    const auto forward = [this](GridPoint own) { return project({own.y, own.x}); };
    const auto inverse = [this](GridPoint aim) {
        const PreparedSystem &system = preparedSystem(m_id, m_definition.datumShift, m_definition.projection);
        if (m_definition.givesSouthingFirst)
            std::swap(aim.x, aim.y);
        auto own = run(system.projection.get(), PJ_INV, aim.x, aim.y);
        if (own)
            own = {own->x / m_projectionUnit, own->y / m_projectionUnit};
        return own;
    };
    const auto own = solve(point, Unit::Metres, forward, inverse);
    return own ? std::optional(LatLon{own->y, own->x}) : std::nullopt;
}

std::optional<LatLon> CoordinateSystem::shifted(LatLon position, double height, bool isFromWgs84) const
{
    if (m_definition.datumShift.empty() || !isPosition(position))
        return position;
    PJ *shift = preparedSystem(m_id, m_definition.datumShift, m_definition.projection).datumShift.get();
    const PJ_DIRECTION direction = isFromWgs84 ? PJ_FWD : PJ_INV;
    const PJ_DIRECTION opposite = isFromWgs84 ? PJ_INV : PJ_FWD;
    const auto through = [shift, up = std::isfinite(height) ? height : 0](PJ_DIRECTION way) {
        return [shift, way, up](GridPoint place) { return run(shift, way, place.x, place.y, up); };
    };
    const GridPoint start{position.longitude, position.latitude};
    const auto found = isFromWgs84 == m_definition.isShiftDefinedBackwards
        ? solve(start, Unit::Degrees, through(opposite), through(direction))
        : through(direction)(start);
    return found ? std::optional(LatLon{found->y, found->x}) : std::nullopt;
}

std::optional<GridPoint> CoordinateSystem::fromWgs84(LatLon position, double height) const
{
    const auto own = shifted(position, height, true);
    return own ? project(*own) : std::nullopt;
}

std::optional<GridPoint> CoordinateSystem::fromAnywhere(LatLon position, double height) const
{
    const auto point = fromWgs84(position, height);
    if (!point || (m_definition.usefulRange && isInUsefulRange(position)))
        return point;
    const auto back = toWgs84(*point, height);
    constexpr double samePlace = 1e-7;
    const bool isTrue = back && std::abs(back->latitude - position.latitude) < samePlace
        && std::abs(std::remainder(back->longitude - position.longitude, 360)) < samePlace;
    return isTrue ? point : std::nullopt;
}

std::optional<LatLon> CoordinateSystem::toWgs84(GridPoint point, double height) const
{
    const auto own = unproject(point);
    return own ? shifted(*own, height, false) : std::nullopt;
}

std::optional<GridFactors> CoordinateSystem::factorsAt(LatLon position) const
{
    const auto ownPosition = shifted(position, 0, true);
    if (isGeographic() || !ownPosition)
        return std::nullopt;
    const LatLon own = *ownPosition;
    // About 60 m to each side: the curvature cancels out in the difference, and rounding errors stay below 1e-10.
    const double step = 1e-5 / radians;
    const auto north = project({own.latitude + step, own.longitude});
    const auto south = project({own.latitude - step, own.longitude});
    const auto east = project({own.latitude, own.longitude + step});
    const auto west = project({own.latitude, own.longitude - step});
    if (!north || !south || !east || !west)
        return std::nullopt;

    const double a = m_definition.ellipsoid.semiMajorAxis;
    const double b = m_definition.ellipsoid.semiMinorAxis;
    const double squaredEccentricity = 1 - b * b / (a * a);
    const double sine = std::sin(own.latitude * radians);
    const double w = 1 - squaredEccentricity * sine * sine;
    const double meridianLength = a * (1 - squaredEccentricity) / (w * std::sqrt(w)) * 2 * step * radians;
    const double parallelLength = a / std::sqrt(w) * std::cos(own.latitude * radians) * 2 * step * radians;

    const double sign = m_definition.isSouthOriented ? -1 : 1;
    const double northX = sign * (north->x - south->x) / meridianLength;
    const double northY = sign * (north->y - south->y) / meridianLength;
    const double eastX = sign * (east->x - west->x) / parallelLength;
    const double eastY = sign * (east->y - west->y) / parallelLength;
    const double scale = std::sqrt(std::abs(eastX * northY - eastY * northX));
    if (!std::isfinite(scale) || scale == 0)
        return std::nullopt;
    return GridFactors{-std::atan2(northX, northY) / radians, scale};
}

} // namespace geodesy
