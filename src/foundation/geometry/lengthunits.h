#pragma once

/// The project's length unit for the geometry routines: 0 international foot (also at start), 1 US survey foot,
/// 2 metre.
void crds_setUnits(int unit);
int crds_distUnits();

/// Converts a length into the current unit; unknown units leave it unchanged.
void crds_cvtToCurrentUnits(int fromUnit, double *value);

// Codes of point records.
constexpr int crds_typeNull() { return 0; }
constexpr int crds_roleNull() { return 0; }
constexpr int crds_roleMeas() { return 1; }
constexpr int crds_roleCalcd() { return 4; }
constexpr int crds_roleEntered() { return 6; }
constexpr int crds_dtmNull() { return 0; }
constexpr int crds_dtmDeterminebyfeature() { return 1; }
