#pragma once

#include "surface/records/surfacestore.h"

/// Returns the row of a keyword in the keyword table; nullopt if there is none. A keyword can be abbreviated, at most
/// to its capital letters.
std::optional<int> surfaceKeywordRow(const QString &keyword);

/// Runs the command in row `row` of the keyword table on the surface `name` (for Read, on the file `name`).
/// Calculations store their result in the current-surface record. `secondText` is the target name, file path, letters
/// of the parts, text or second surface; if it is missing, the host is asked. Errors are shown, and change nothing.
void nv_surface_command(SurfaceStore &store, int row, const QString &name, bool prompts = false,
    const std::optional<QString> &secondText = std::nullopt, double constant = 0);
