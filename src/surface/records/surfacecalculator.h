#pragma once

#include "surface/records/surfacerecord.h"

enum class SurfaceOperation {
    Add = 1,
    Subtract,
    Multiply,
    Divide,
    Remainder,
    SquareRoot,
    Exponential,
    Logarithm,
    Sine,
    Cosine,
    Arctangent,
    Floor,
    Log10,
    PowerOf10,
    Minimum = 21,
    Maximum,
    Absolute = 25,
    Set,
    Reciprocal,
    AbsoluteSlope,
    SlopeInX,
    SlopeInY,
    DegreeSlope,
    Delete = 100,
    Clear = 102,
    Window,
    CellSize,
    CellCount,
    CellFactor,
    Copy,
    Move,
    List,
    Keywords,
    Write,
    Read,
    Load,
    Save,
    Rename,
    Describe,
    Layer,
    Residual,
    Trend,
    Merge = 150,
    Splice,
    RotateZ,
    TranslateX,
    TranslateY,
    ScaleX,
    ScaleY,
    Offset
};

/// Applies an operation to the elevations of the first surface's points and grid nodes. The other operand is the second
/// surface's elevation at the same place or, without a second surface, `constant`. Returns a surface without a name,
/// whose elevations are undefined where there is no result. Sine, Cosine and Arctangent use radians.
///
/// Merge adds the second surface's points and keeps the first surface's point where both have one. Splice replaces the
/// first surface inside the outline of the second. RotateZ turns counter-clockwise about the origin, by degrees. Offset
/// adds `constant`, Window keeps the points within the first surface's grid, and the three cell operations rebuild the
/// standard grid.
nv_surface nv_surface_calc(SurfaceOperation operation, nv_surface first, std::optional<nv_surface> second,
    double constant, const SurfaceSettings &settings);

/// Returns a surface that has only a grid: the plane that fits the points best (Trend), or the elevations relative to
/// that plane (Residual). Returns nullopt if the grid cannot be built.
std::optional<nv_surface> nv_surface_residual(
    nv_surface surface, SurfaceOperation operation, const SurfaceSettings &settings);
