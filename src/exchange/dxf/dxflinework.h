#pragma once

#include "foundation/failure.h"

#include <optional>

class CQuillmarkDoc;
class ProjectCoding;
struct Path;

/// Stores the vertices of a line that was picked in a drawing as points, and on request as a figure through them: all
/// or nothing. Where a point lies already, the surveyor may have it used instead. `stored` gets the names of the new
/// ones.
[[nodiscard]] std::optional<Failure> CreatePointsFromLinework(
    CQuillmarkDoc &project, ProjectCoding &coding, const Path &linework, bool withFigure, QStringList &stored);
