#pragma once

struct Workbench;

/// Areas, offsets, dividing a line, point patterns and parcels.
void installBoundaryTools(Workbench &bench);
