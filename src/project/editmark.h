#pragma once

#include "foundation/failure.h"

#include <optional>

struct ProjectPlace;

// An empty file in the project's folder says that records were edited and the points not recomputed since. It is set
// before the edit, so that no end of the program can leave table and records apart without a trace.

[[nodiscard]] std::optional<Failure> setEditMark(const ProjectPlace &place);
bool hasEditMark(const ProjectPlace &place);
void clearEditMark(const ProjectPlace &place);
