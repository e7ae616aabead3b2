#pragma once

#include "surface/records/surfacestore.h"

/// The row of a keyword, which may be shortened to its capitals; nullopt when there is none.
std::optional<int> surfaceKeywordRow(const QString &keyword);

/// Works on the surface `name` by a row of the keyword table; calculations leave their result in the current-surface
/// record. `secondText` is the target name, file path, part letters, text or second surface; without it the host is
/// asked. What goes wrong is printed, and changes nothing.
void nv_surface_command(SurfaceStore &store, int row, const QString &name, bool prompts = false,
    const std::optional<QString> &secondText = std::nullopt, double constant = 0);
