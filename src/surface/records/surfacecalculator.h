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

/// Applies an operation at the first surface's points and grid nodes, with the second surface's elevation there or else
/// with the constant. Where there is no result the elevation is undefined; angles are in radians.
///
/// Merge keeps the first surface's point where both have one. Splice puts the second in place of what the first has
/// inside its outline. RotateZ turns counter-clockwise about the origin by degrees. Offset raises by the constant,
/// Window keeps the points within the grid, and the three cell operations make the standard grid anew.
nv_surface nv_surface_calc(SurfaceOperation operation, nv_surface first, std::optional<nv_surface> second,
    double constant, const SurfaceSettings &settings);

/// A grid alone: the plane that fits the points best (Trend), or the ground's height above that plane (Residual).
std::optional<nv_surface> nv_surface_residual(
    nv_surface surface, SurfaceOperation operation, const SurfaceSettings &settings);
