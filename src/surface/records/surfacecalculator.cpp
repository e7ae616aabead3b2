#include "surface/records/surfacecalculator.h"

#include <numbers>

namespace {

using enum SurfaceOperation;

double calculated(SurfaceOperation operation, double z, double other)
{
    // clang-format off
    switch (operation) {
    case Add: case Offset: return z + other;
    case Subtract: return z - other;
    case Multiply: return z * other;
    case Divide: return z / other;
    case Remainder: return std::fmod(z, other);
    case Minimum: return isDefined(other) ? std::min(z, other) : undefined;
    case Maximum: return isDefined(other) ? std::max(z, other) : undefined;
    case Absolute: return std::abs(z);
    case SquareRoot: return std::sqrt(z);
    case Exponential: return std::exp(z);
    case Logarithm: return std::log(z);
    case Log10: return std::log10(z);
    case PowerOf10: return std::pow(10.0, z);
    case Sine: return std::sin(z);
    case Cosine: return std::cos(z);
    case Arctangent: return std::atan(z / other);
    case Floor: return std::floor(z);
    case Reciprocal: return 1 / z;
    default: return other; // Set, and the slopes
    }
    // clang-format on
}

/// Returns the triangles with the slope at each vertex in place of its elevation.
Tin slopesOf(Tin tin, SurfaceOperation operation)
{
    const std::vector<Gradient> gradients = vertexGradients(tin);
    for (std::size_t i = 0; i < gradients.size(); ++i) {
        const Gradient &gradient = gradients[i];
        tin.vertices[i].z = operation == SlopeInX ? gradient.x
            : operation == SlopeInY               ? gradient.y
            : operation == DegreeSlope            ? gradient.degrees()
                                                  : gradient.steepness();
    }
    return tin;
}

Tin groundOf(nv_surface &surface, const SurfaceSettings &settings)
{
    const Tin *tin = trianglesOf(surface, false, settings).tin;
    return tin ? *tin : Tin();
}

bool haveSameNodes(const ElevationGrid &a, const ElevationGrid &b)
{
    return std::tie(a.west, a.south, a.cellSizeX, a.cellSizeY, a.cellsX, a.cellsY)
        == std::tie(b.west, b.south, b.cellSizeX, b.cellSizeY, b.cellsX, b.cellsY);
}

void changeElevations(SurfaceOperation operation, nv_surface &first, std::optional<nv_surface> &second, double constant,
    const SurfaceSettings &settings)
{
    std::optional<Tin> operand;
    if (operation >= AbsoluteSlope && operation <= DegreeSlope)
        operand = slopesOf(groundOf(first, settings), operation);
    else if (second)
        operand = groundOf(*second, settings);
    TinWalker walker;
    const auto otherAt
        = [&](const PntXYZ &at) { return operand ? walker.elevationAt(*operand, at.x, at.y) : constant; };
    const auto apply = [&](double &z, double other) {
        const double result = isDefined(z) ? calculated(operation, z, other) : undefined;
        z = isDefined(result) ? result : undefined;
    };
    for (PntXYZ &point : first.points)
        apply(point.z, otherAt(point));
    if (auto &grid = first.grid) {
        const bool isNodeByNode = second && second->grid && haveSameNodes(*grid, *second->grid);
        for (std::size_t i = 0; i < grid->elevations.size(); ++i)
            apply(grid->elevations[i], isNodeByNode ? second->grid->elevations[i] : otherAt(grid->node(i)));
    }
}

/// Removes the grid, for operations that move or remove points. A surface that has only a grid gets the nodes as its
/// points.
void dissolveGrid(nv_surface &surface)
{
    if (surface.points.empty() && surface.grid) {
        surface.points = surface.grid->nodes();
        surface.stored_faces = surface.grid->faces();
    }
    nv_surface_clear_parts(surface, GridPart);
}

void transform(SurfaceOperation operation, nv_surface &surface, double constant)
{
    const double radians = operation == RotateZ ? constant * std::numbers::pi / 180 : 0;
    const double cosine = std::cos(radians), sine = std::sin(radians);
    dissolveGrid(surface);
    for (PntXYZ &point : surface.points) {
        point = {point.x * cosine - point.y * sine, point.x * sine + point.y * cosine, point.z};
        point.x = operation == TranslateX ? point.x + constant : operation == ScaleX ? point.x * constant : point.x;
        point.y = operation == TranslateY ? point.y + constant : operation == ScaleY ? point.y * constant : point.y;
    }
}

/// Makes the elevations of these points undefined. The points themselves stay, so that the indices in break lines
/// remain valid.
void leaveOut(nv_surface &surface, const std::function<bool(const PntXYZ &)> &isLeftOut)
{
    for (PntXYZ &point : surface.points)
        point.z = isLeftOut(point) ? undefined : point.z;
}

/// Appends the points and break lines of `later`. Where both surfaces have a point, the TIN uses the earlier one.
void addTo(nv_surface &surface, const nv_surface &later)
{
    for (const TinIndex start : later.break_line_starts)
        surface.break_line_starts.push_back(start + TinIndex(surface.break_vertices.size()));
    for (const TinIndex vertex : later.break_vertices)
        surface.break_vertices.push_back(vertex + TinIndex(surface.points.size()));
    surface.points.insert(surface.points.end(), later.points.begin(), later.points.end());
    surface.stored_faces.clear();
}

void addOutlineAsBreakLines(nv_surface &surface, const Tin &tin)
{
    for (TinIndex edge = 0; edge < tin.corners.size(); ++edge) {
        const TinIndex twin = tin.twins[edge];
        if (!tin.hidden[edge / 3] && (twin == noTinIndex || tin.hidden[twin / 3])) {
            nv_surface piece;
            piece.points = {tin.start(edge), tin.start(nextEdge(edge))};
            piece.break_vertices = {0, 1};
            piece.break_line_starts = {0};
            addTo(surface, piece);
        }
    }
}

void combine(SurfaceOperation operation, nv_surface &first, nv_surface &second, const SurfaceSettings &settings)
{
    dissolveGrid(first);
    dissolveGrid(second);
    if (operation == Splice) {
        const Tin patch = groundOf(second, settings);
        TinWalker walker;
        leaveOut(first, [&](const PntXYZ &point) { return isDefined(walker.elevationAt(patch, point.x, point.y)); });
        addOutlineAsBreakLines(second, patch);
    }
    addTo(first, second);
}

void regrid(SurfaceOperation operation, nv_surface &surface, double constant, SurfaceSettings settings)
{
    const double present = surface.grid ? surface.grid->cellSizeX : settings.gridSize;
    dissolveGrid(surface);
    settings.gridSize = operation == CellSize ? constant
        : operation == CellFactor             ? present * constant
                                              : PlanBox::around(surface.points).longerSide() / constant;
    nv_grid_build(surface, GridMethod::Standard, settings);
}

} // namespace

nv_surface nv_surface_calc(SurfaceOperation operation, nv_surface first, std::optional<nv_surface> second,
    double constant, const SurfaceSettings &settings)
{
    if (operation == Merge || operation == Splice) {
        if (second)
            combine(operation, first, *second, settings);
    } else if (operation >= RotateZ && operation <= ScaleY) {
        transform(operation, first, constant);
    } else if (operation >= CellSize && operation <= CellFactor) {
        regrid(operation, first, constant, settings);
    } else if (operation == Window) {
        leaveOut(first, [&](const PntXYZ &p) { return first.grid && !first.grid->box().meets({p.x, p.y, p.x, p.y}); });
    } else {
        changeElevations(operation, first, second, constant, settings);
    }
    first.name.clear();
    nv_surface_clear_parts(first, TinPart | TgridPart);
    nv_surface_update_extents(first);
    return first;
}

std::optional<nv_surface> nv_surface_residual(
    nv_surface surface, SurfaceOperation operation, const SurfaceSettings &settings)
{
    if (nv_grid_build(surface, GridMethod::Trend, settings) != BuildResult::Built)
        return std::nullopt;
    if (operation != Trend) {
        const nv_surface trend = surface;
        nv_grid_build(surface, GridMethod::Standard, settings);
        surface = nv_surface_calc(Subtract, surface, trend, 0, settings);
        surface.description = QStringLiteral("Residual .");
    }
    nv_surface result;
    result.description = surface.description;
    result.grid = std::move(surface.grid);
    nv_surface_update_extents(result);
    result.flags = nv_surface::GridNotFromTin | (operation == Trend ? nv_surface::TrendGrid : 0u);
    return result;
}
