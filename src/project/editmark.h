#pragma once

#include "foundation/failure.h"

#include <functional>
#include <optional>

class CQuillmarkDoc;
class CTDSRaw;
struct ProjectPlace;

// An empty file in the project's folder marks that records were edited and the points not recomputed since. It is
// created before the edit, so that the next opening can tell if the program has ended in between.

/// Sets the mark and runs `edit`. Removes the mark again if the edit fails and the records are unchanged, unless it was
/// set before.
[[nodiscard]] std::optional<Failure> editMarked(
    CQuillmarkDoc &project, const std::function<std::optional<Failure>(CTDSRaw &)> &edit);
bool hasEditMark(const ProjectPlace &place);
void clearEditMark(const ProjectPlace &place);
