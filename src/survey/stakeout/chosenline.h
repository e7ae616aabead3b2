#pragma once

#include "coding/path.h"

#include <optional>

class CFigures;
class CSvPnts;

/// What has become of a line of the project since it was chosen: its points may have moved, and vertices come and gone
/// between its ends. Nothing when it is no line any more: it was deleted or cut, or a point of a line without a figure
/// is gone.
std::optional<Path> presentLine(const Path &chosen, const CFigures &figures, const CSvPnts &points);
