#include "surface/records/surfacerecord.h"

namespace {

void findExtents(const std::vector<PntXYZ> &points, PntXYZ &low, PntXYZ &high)
{
    low = high = {};
    for (const PntXYZ &point : points) {
        low = {std::fmin(low.x, point.x), std::fmin(low.y, point.y), std::fmin(low.z, point.z)};
        high = {std::fmax(high.x, point.x), std::fmax(high.y, point.y), std::fmax(high.z, point.z)};
    }
}

template <typename... Lists> std::size_t bytesOf(const Lists &...lists)
{
    return (... + (std::size_t(lists.size()) * sizeof(typename Lists::value_type)));
}

} // namespace

void nv_surface_clear_parts(nv_surface &surface, int parts)
{
    if (parts & TextsPart)
        surface.layer = surface.description = QString();
    if (parts & TgridPart) {
        surface.tgrid.reset();
        surface.flags &= ~nv_surface::HasTgrid;
    }
    if (parts & GridPart) {
        surface.grid.reset();
        surface.flags &= ~nv_surface::GridKinds;
    }
    if (parts & (GridPart | TinPart | PointsPart))
        surface.statistics.reset();
    if (parts & (DerivativesPart | TinPart | PointsPart))
        surface.derivatives = {};
    if (parts & (TinPart | PointsPart))
        surface.triangulation.reset();
    if (parts & (BreakLinesPart | PointsPart))
        surface.break_vertices = surface.break_line_starts = {};
    if (parts & PointsPart) {
        surface.points = {};
        surface.stored_faces = {};
    }
    if (parts & ~(DerivativesPart | PointsPart))
        surface.flags |= nv_surface::Modified;
}

void nv_surface_free_model(nv_surface &surface)
{
    if (!surface.points.empty())
        nv_surface_clear_parts(surface, TinPart | GridPart | TgridPart);
}

nv_surface nv_surface_copy(const nv_surface &source, const QString &newName)
{
    nv_surface copy = source;
    copy.name = newName;
    return copy;
}

void nv_surface_update_extents(nv_surface &surface)
{
    findExtents(surface.usedPoints(), surface.point_min, surface.point_max);
    findExtents(surface.grid ? surface.grid->nodes() : std::vector<PntXYZ>(), surface.grid_min, surface.grid_max);
    surface.flags |= nv_surface::Modified;
}

std::size_t nv_surface_footprint(const nv_surface &surface)
{
    std::size_t bytes = sizeof surface
        + bytesOf(surface.name, surface.description, surface.layer, surface.points, surface.break_vertices,
            surface.break_line_starts, surface.stored_faces, surface.derivatives);
    if (const auto &built = surface.triangulation)
        bytes += bytesOf(built->tin.vertices, built->tin.corners, built->tin.twins, built->vertexOfPoint);
    if (surface.grid)
        bytes += bytesOf(surface.grid->elevations);
    for (const auto &child : {surface.tgrid, surface.second_child})
        bytes += child ? nv_surface_footprint(*child) : 0;
    return bytes;
}

BuildResult nv_tin_build(nv_surface &surface, const SurfaceSettings &settings, const KeepGoing &keepGoing)
{
    if (!surface.triangulation) {
        const TinInput input{surface.points, surface.break_vertices, surface.break_line_starts, surface.stored_faces,
            settings.minimumElevation, surface.stored_faces.empty() ? settings.maximumSide : 0};
        std::optional<Triangulation> built = triangulate(input, keepGoing);
        if (!built)
            return BuildResult::Cancelled;
        surface.triangulation = std::make_shared<Triangulation>(std::move(*built));
    }
    return surface.tin() ? BuildResult::Built : BuildResult::NoTriangles;
}

BuildResult nv_grid_build(
    nv_surface &surface, GridMethod method, const SurfaceSettings &settings, const KeepGoing &keepGoing)
{
    if (const BuildResult result = nv_tin_build(surface, settings, keepGoing); result != BuildResult::Built)
        return result;
    const Tin &tin = *surface.tin();
    auto grid = ElevationGrid::covering(PlanBox::around(tin.vertices), settings.gridSize, settings.gridSize);
    if (!grid)
        return BuildResult::GridTooFine;
    TinWalker walker;
    std::function<double(double, double)> elevationAt
        = [&](double x, double y) { return walker.elevationAt(tin, x, y); };
    quint32 kind = nv_surface::StandardGrid;
    if (method == GridMethod::Kriging) {
        elevationAt = Kriging(tin.vertices);
        kind = nv_surface::KrigedGrid | nv_surface::GridNotFromTin;
    } else if (method == GridMethod::Trend) {
        elevationAt = TrendPlane(tin.vertices);
        kind = nv_surface::TrendGrid | nv_surface::GridNotFromTin;
    }
    if (!grid->fill(elevationAt, keepGoing))
        return BuildResult::Cancelled;
    nv_surface_clear_parts(surface, GridPart | TgridPart);
    surface.grid = std::move(grid);
    surface.flags |= kind;
    return BuildResult::Built;
}

BuildResult nv_tgrid_build_current(nv_surface &surface, const SurfaceSettings &settings, const KeepGoing &keepGoing)
{
    if (surface.tgrid && surface.tgrid->tin())
        return BuildResult::Built;
    if (!surface.grid && !surface.tgrid) {
        const BuildResult result = nv_grid_build(surface, GridMethod::Standard, settings, keepGoing);
        if (result != BuildResult::Built)
            return result;
    }
    nv_surface child = surface.grid ? nv_surface() : *surface.tgrid;
    if (surface.grid) {
        child.points = surface.grid->nodes();
        child.stored_faces = surface.grid->faces();
        if (child.stored_faces.empty())
            return BuildResult::NoTriangles;
    }
    const BuildResult result = nv_tin_build(child, {}, keepGoing);
    if (result == BuildResult::Built) {
        surface.tgrid = std::make_shared<nv_surface>(std::move(child));
        surface.flags |= nv_surface::HasTgrid;
    }
    return result;
}

BuiltTin trianglesOf(nv_surface &surface, bool isFromGrid, const SurfaceSettings &settings, const KeepGoing &keepGoing)
{
    isFromGrid = isFromGrid || (surface.points.empty() && (surface.grid || surface.tgrid));
    const BuildResult result = isFromGrid ? nv_tgrid_build_current(surface, settings, keepGoing)
                                          : nv_tin_build(surface, settings, keepGoing);
    if (result != BuildResult::Built)
        return {nullptr, result};
    return {isFromGrid ? surface.tgrid->tin() : surface.tin(), result};
}
