#pragma once

#include "surface/engine/grids.h"
#include "surface/engine/slopes.h"
#include "surface/engine/triangulation.h"

#include <QDateTime>
#include <QString>

#include <memory>

/// What steers the building of every surface. Lengths are in the project's unit.
struct SurfaceSettings {
    double contourInterval = 1;
    double minimumElevation = undefined; // points below it are left out
    double gridSize = 5;
    double maximumSide = 0; // 0 is no limit
    bool usesGrid = false; // faces and contours come from the triangulated grid
};

/// One surface: what it was given, and what has been built from that. A copy is a surface of its own; what it shares
/// with the original is never changed.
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

    QString name; // upper case; empty for the current-surface record
    QString description;
    QString layer;
    quint32 flags = 0;
    PntXYZ point_min, point_max, grid_min, grid_max;

    std::vector<PntXYZ> points;
    QDateTime saved_on; // unless it is the present ground
    int length_unit = 0; // of its numbers, for its file
    std::vector<TinIndex> break_vertices;
    std::vector<TinIndex> break_line_starts;
    std::vector<TinFace> stored_faces; // of a design or a file; they are the surface as they stand

    std::shared_ptr<const Triangulation> triangulation;
    std::vector<Gradient> derivatives; // for each vertex of the TIN
    std::optional<ElevationGrid> grid;
    std::optional<TinStatistics> statistics;
    std::shared_ptr<const nv_surface> tgrid; // its points are the grid's nodes
    std::shared_ptr<const nv_surface> second_child; // only ever arrives from a file

    /// Null until it is built, and when the points give no triangle.
    const Tin *tin() const
    {
        return triangulation && triangulation->tin.triangleCount() > 0 ? &triangulation->tin : nullptr;
    }
    /// The vertices once they are triangulated, without the points that were left out.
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
/// Drops what can be built again from the points. A grid without points is all that its surface has, and stays.
void nv_surface_free_model(nv_surface &surface);
nv_surface nv_surface_copy(const nv_surface &source, const QString &newName);
void nv_surface_update_extents(nv_surface &surface);
/// In bytes, about.
std::size_t nv_surface_footprint(const nv_surface &surface);

enum class GridMethod { Standard = 1, Kriging = 2, Trend = 3 };
enum class BuildResult { Built, Cancelled, NoTriangles, GridTooFine };

/// Builds the TIN unless the surface has it.
BuildResult nv_tin_build(nv_surface &surface, const SurfaceSettings &settings, const KeepGoing &keepGoing = {});
/// Builds the grid anew.
BuildResult nv_grid_build(
    nv_surface &surface, GridMethod method, const SurfaceSettings &settings, const KeepGoing &keepGoing = {});
/// Builds the triangulated grid, and the standard grid for it, unless the surface has them.
BuildResult nv_tgrid_build_current(
    nv_surface &surface, const SurfaceSettings &settings, const KeepGoing &keepGoing = {});

struct BuiltTin {
    const Tin *tin = nullptr; // null unless the result is Built
    BuildResult result = BuildResult::NoTriangles;
};
/// The TIN or the triangulated grid, built if need be. A surface that is only a grid always gives the latter.
BuiltTin trianglesOf(
    nv_surface &surface, bool isFromGrid, const SurfaceSettings &settings, const KeepGoing &keepGoing = {});
