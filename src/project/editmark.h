#pragma once

#include "foundation/failure.h"

#include <functional>
#include <optional>

class CQuillmarkDoc;
class CTDSRaw;
struct ProjectPlace;

// An empty file in the project's folder says that records were edited and the points not recomputed since. It is set
// before the edit, so that no end of the program can leave table and records apart without a trace.

/// An edit that fails and leaves the records as they were leaves no mark either.
[[nodiscard]] std::optional<Failure> editMarked(
    CQuillmarkDoc &project, const std::function<std::optional<Failure>(CTDSRaw &)> &edit);
bool hasEditMark(const ProjectPlace &place);
void clearEditMark(const ProjectPlace &place);
