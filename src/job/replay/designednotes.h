#pragma once

#include "foundation/failure.h"
#include "job/notes/designnote.h"

#include <QHash>

class CSvPnts;

/// Whether a point with this role may lie where a design has it. What was measured lies where it was seen.
bool mayBeOfDesign(int role);
/// The design that each point was stored from, by the names that the points have now. A point that was moved since, or
/// typed elsewhere, keeps that, and the note tells where it lay.
[[nodiscard]] std::optional<Failure> readDesigns(CSvPnts &points, QHash<QString, DesignNote> &designs);
