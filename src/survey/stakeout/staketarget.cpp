#include "survey/stakeout/staketarget.h"

StakeTarget StakeTarget::ofPoint(const Pnt &design) { return {.design = design}; }

std::optional<StakeTarget> StakeTarget::onLine(const StakeLine &line, double station, double offset)
{
    const auto place = line.PointAtStation(station, offset);
    if (!place)
        return std::nullopt;
    return StakeTarget{.design = Pnt(*place), .line = line, .station = station, .offset = offset};
}

StakeTarget StakeTarget::ofLine(const StakeLine &line) { return {.kind = Line, .line = line}; }

StakeTarget StakeTarget::ofSlope(const StakeLine &line, double station, const SlopeDesign &slope)
{
    const PntXYZ centre = line.PointAtStation(station).value_or(PntXYZ());
    const double offset = seenFrom(centre, line.forwardAt(station), slope.hinge).offset / line.scale();
    return {.kind = Line, .line = line, .station = station, .offset = offset, .slope = slope, .isRoad = true};
}

StakeTarget StakeTarget::ofSurface(const QString &name, ElevationAt elevationAt)
{
    return {.kind = Surface, .surface = std::move(elevationAt), .surfaceName = name};
}

StakeTarget StakeTarget::ofElevation(double elevation)
{
    return {.kind = Elevation, .design = Pnt(undefined, undefined, elevation)};
}
