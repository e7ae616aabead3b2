#include "kit/geodesy/metresystem.h"

#include "kit/geodesy/threadproj.h"

#include <QByteArray>

#include <cmath>

namespace geodesy {

namespace {

double metresOfUnit(const PJ *system)
{
    const Projection axes(proj_crs_get_coordinate_system(threadContext(), system));
    double metres = 0;
    if (axes)
        proj_cs_get_axis_info(
            threadContext(), axes.get(), 0, nullptr, nullptr, nullptr, &metres, nullptr, nullptr, nullptr);
    return metres;
}

/// Returns whether two systems differ only in their unit. A few differ in more, although their names say otherwise.
bool haveSameGrid(const PJ *inFeet, const PJ *inMetres)
{
    const Projection change(proj_create_crs_to_crs_from_pj(threadContext(), inMetres, inFeet, nullptr, nullptr));
    if (!change)
        return false;
    constexpr double east = 500'000, north = 200'000, rounding = 0.001;
    const PJ_COORD feet = proj_trans(change.get(), PJ_FWD, proj_coord(east, north, 0, HUGE_VAL));
    const double metres = metresOfUnit(inFeet);
    return std::abs(feet.xy.x * metres - east) < rounding && std::abs(feet.xy.y * metres - north) < rounding;
}

} // namespace

int codeInMetres(int code)
{
    PJ_CONTEXT *context = threadContext();
    const Projection system(
        proj_create_from_database(context, "EPSG", std::to_string(code).c_str(), PJ_CATEGORY_CRS, 0, nullptr));
    const QByteArray name(system ? proj_get_name(system.get()) : "");
    const auto unit = name.indexOf(" (ft");
    if (unit < 0)
        return code;
    const PJ_TYPE projected = PJ_TYPE_PROJECTED_CRS;
    const std::unique_ptr<PJ_OBJ_LIST, ProjDeleter> found(
        proj_create_from_name(context, "EPSG", name.left(unit).constData(), &projected, 1, 0, 1, nullptr));
    const Projection same(found ? proj_list_get(context, found.get(), 0) : nullptr);
    return same && haveSameGrid(system.get(), same.get()) ? std::atoi(proj_get_id_code(same.get(), 0)) : code;
}

} // namespace geodesy
