#pragma once

#include "surface/engine/grids.h"
#include "surface/engine/slopes.h"
#include "surface/engine/triangulation.h"

#include <QDateTime>
#include <QString>

#include <memory>

/// Settings for building the models of all surfaces. Lengths are in the project's unit.
struct SurfaceSettings {
    double contourInterval = 1;
    double minimumElevation = undefined; // points below it are left out
    double gridSize = 5;
    double maximumSide = 0; // 0 is no limit
    bool usesGrid = false; // faces and contours come from the triangulated grid
};

/// A surface: its points and break lines, and the models built from them. Copies are independent, because the models
/// that they share are never modified.
struct nv_surface {
    enum Flag : quint32 {
        StandardGrid = 0x1,
        KrigedGrid = 0x2,
        TrendGrid = 0x4,
        GridNotFromTin = 0x10,
        GridKinds = StandardGrid | KrigedGrid | TrendGrid | GridNotFromTin,
        Modified = 0x1000,
        HasTgrid = 0x2000,
        ChangedMarks = 0xF0000000
    };

    QString name; // empty for the current-surface record
    QString description;
    QString layer;
    quint32 flags = 0;
    PntXYZ point_min, point_max, grid_min, grid_max;

    std::vector<PntXYZ> points;
    QDateTime saved_on; // when the surface was first saved; invalid unless it was read from a file
    int length_unit = 0; // code of the length unit of all numbers, for writing files; 0 if unknown
    std::vector<TinIndex> break_vertices;
    std::vector<TinIndex> break_line_starts;
    // triangles given by a design or a file; if there are any, they define the surface
    std::vector<TinFace> stored_faces;

    std::shared_ptr<const Triangulation> triangulation;
    std::vector<Gradient> derivatives; // for each vertex of the TIN
    std::optional<ElevationGrid> grid;
    std::optional<TinStatistics> statistics;
    std::shared_ptr<const nv_surface> tgrid; // triangulated grid: its points are the nodes of the grid
    std::shared_ptr<const nv_surface> second_child; // a child surface that some files contain; otherwise unused

    /// Returns nullptr until the TIN is built, and if it has no triangles.
    const Tin *tin() const
    {
        return triangulation && triangulation->tin.triangleCount() > 0 ? &triangulation->tin : nullptr;
    }
    /// Returns the vertices of the TIN, which lack the points that were left out. Returns all points until the TIN is
    /// built.
    const std::vector<PntXYZ> &usedPoints() const { return triangulation ? triangulation->tin.vertices : points; }
    QString shownName() const { return name.isEmpty() ? QStringLiteral(".") : name; }
};

enum SurfacePart {
    PointsPart = 0x01,
    TinPart = 0x02,
    DerivativesPart = 0x04,
    GridPart = 0x08,
    TgridPart = 0x10,
    TextsPart = 0x20,
    BreakLinesPart = 0x80
};
void nv_surface_clear_parts(nv_surface &surface, int parts);
/// Discards the TIN and the grids, which can be rebuilt from the points. A surface without points keeps them.
void nv_surface_free_model(nv_surface &surface);
nv_surface nv_surface_copy(const nv_surface &source, const QString &newName);
void nv_surface_update_extents(nv_surface &surface);
/// Returns the approximate memory use in bytes.
std::size_t nv_surface_footprint(const nv_surface &surface);

enum class GridMethod { Standard = 1, Kriging = 2, Trend = 3 };
enum class BuildResult { Built, Cancelled, NoTriangles, GridTooFine };

/// Builds the TIN unless the surface has one.
BuildResult nv_tin_build(nv_surface &surface, const SurfaceSettings &settings, const KeepGoing &keepGoing = {});
/// Builds a grid that replaces the present one, and discards the triangulated grid.
BuildResult nv_grid_build(
    nv_surface &surface, GridMethod method, const SurfaceSettings &settings, const KeepGoing &keepGoing = {});
/// Builds the triangulated grid unless the surface has one. Builds the standard grid first if there is no grid.
BuildResult nv_tgrid_build_current(
    nv_surface &surface, const SurfaceSettings &settings, const KeepGoing &keepGoing = {});

struct BuiltTin {
    const Tin *tin = nullptr; // null unless the result is Built
    BuildResult result = BuildResult::NoTriangles;
};
/// Returns the TIN or, if `isFromGrid`, the triangulated grid, and builds it if necessary. A surface without points
/// always uses its grid.
BuiltTin trianglesOf(
    nv_surface &surface, bool isFromGrid, const SurfaceSettings &settings, const KeepGoing &keepGoing = {});
