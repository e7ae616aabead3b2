#pragma once

struct Workbench;

/// Adds the tools for areas, offsets, the division of lines, point patterns and parcels.
void installBoundaryTools(Workbench &bench);
