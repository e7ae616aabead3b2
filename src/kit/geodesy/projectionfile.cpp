#include "kit/geodesy/projectionfile.h"

#include "kit/geodesy/threadproj.h"

#include <cmath>

namespace geodesy {

namespace {

constexpr double longestUnit = 2000; // metres; a mile is shorter

struct Axis {
    double unit = 0; // metres or radians
    bool isAngle = false;
};

bool isOfType(const Projection &system, PJ_TYPE type) { return system && proj_get_type(system.get()) == type; }

/// Without its heights.
Projection planOf(Projection system)
{
    return isOfType(system, PJ_TYPE_COMPOUND_CRS) ? Projection(proj_crs_get_sub_crs(threadContext(), system.get(), 0))
                                                  : std::move(system);
}

Projection gridOf(int epsg)
{
    return planOf(Projection(
        proj_create_from_database(threadContext(), "EPSG", std::to_string(epsg).c_str(), PJ_CATEGORY_CRS, 0, nullptr)));
}

Projection gridOf(const QByteArray &text)
{
    constexpr QByteArrayView prefix = "EPSG:";
    return text.startsWith(prefix)
        ? gridOf(text.mid(prefix.size()).toInt())
        : planOf(Projection(proj_create_from_wkt(threadContext(), text.constData(), nullptr, nullptr, nullptr)));
}

std::optional<Axis> firstAxis(Projection system)
{
    PJ_CONTEXT *context = threadContext();
    if (isOfType(system, PJ_TYPE_BOUND_CRS)) // some programs add a datum shift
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

std::optional<OtherSystem> compareSystems(const QByteArray &stated, int epsg, GridPoint place)
{
    PJ_CONTEXT *context = threadContext();
    const Projection theirs = gridOf(stated), ours = gridOf(epsg);
    const auto unitOf = [context](const Projection &system) {
        const auto axis = system ? firstAxis(Projection(proj_clone(context, system.get()))) : std::nullopt;
        return axis && !axis->isAngle ? axis->unit : 0;
    };
    const double theirUnit = unitOf(theirs), ourUnit = unitOf(ours);
    if (theirUnit == 0 || ourUnit == 0)
        return std::nullopt;
    const Projection asGiven(proj_create_crs_to_crs_from_pj(context, theirs.get(), ours.get(), nullptr, nullptr));
    const Projection way(asGiven ? proj_normalize_for_visualization(context, asGiven.get()) : nullptr);
    if (!way)
        return std::nullopt;
    const PJ_COORD found
        = proj_trans(way.get(), PJ_FWD, proj_coord(place.x / theirUnit, place.y / theirUnit, 0, HUGE_VAL));
    const double away = std::hypot(found.xy.x * ourUnit - place.x, found.xy.y * ourUnit - place.y);
    return std::isfinite(away) ? std::optional(OtherSystem{QString::fromUtf8(proj_get_name(theirs.get())), away})
                               : std::nullopt;
}

} // namespace geodesy
