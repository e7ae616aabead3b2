#include "kit/geodesy/projectionfile.h"

#include "kit/geodesy/threadproj.h"

namespace geodesy {

namespace {

constexpr double longestUnit = 2000; // metres; a mile is shorter

struct Axis {
    double unit = 0; // metres or radians
    bool isAngle = false;
};

bool isOfType(const Projection &system, PJ_TYPE type) { return system && proj_get_type(system.get()) == type; }

std::optional<Axis> firstAxis(Projection system)
{
    PJ_CONTEXT *context = threadContext();
    if (isOfType(system, PJ_TYPE_BOUND_CRS)) // some programs add a datum shift to the system
        system.reset(proj_get_source_crs(context, system.get()));
    const Projection axes(system ? proj_crs_get_coordinate_system(context, system.get()) : nullptr);
    Axis axis;
    if (!axes
        || !proj_cs_get_axis_info(
            context, axes.get(), 0, nullptr, nullptr, nullptr, &axis.unit, nullptr, nullptr, nullptr))
        return std::nullopt;
    axis.isAngle = proj_cs_get_type(context, axes.get()) == PJ_CS_TYPE_ELLIPSOIDAL;
    return axis.unit > 0 && axis.unit < longestUnit ? std::optional(axis) : std::nullopt;
}

} // namespace

std::optional<NumberUnits> readProjectionFile(const QByteArray &text)
{
    PJ_CONTEXT *context = threadContext();
    Projection system(proj_create_from_wkt(context, text.constData(), nullptr, nullptr, nullptr));
    std::optional<Axis> plan, height;
    if (isOfType(system, PJ_TYPE_COMPOUND_CRS)) {
        plan = firstAxis(Projection(proj_crs_get_sub_crs(context, system.get(), 0)));
        height = firstAxis(Projection(proj_crs_get_sub_crs(context, system.get(), 1)));
    } else {
        plan = firstAxis(std::move(system));
    }
    if (!plan)
        return std::nullopt;
    return NumberUnits{plan->unit, height.value_or(*plan).unit, plan->isAngle};
}

} // namespace geodesy
