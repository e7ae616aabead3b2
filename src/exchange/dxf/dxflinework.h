#pragma once

#include "foundation/failure.h"

#include <optional>

class CQuillmarkDoc;
class ProjectCoding;
struct Path;

/// Stores the vertices of a line that was picked in a drawing as points and, if `withFigure` is true, a figure through
/// them. Stores everything or nothing. If a vertex is at an existing point, the surveyor may choose to use that point.
/// `stored` receives the names of the new points.
[[nodiscard]] std::optional<Failure> CreatePointsFromLinework(
    CQuillmarkDoc &project, ProjectCoding &coding, const Path &linework, bool withFigure, QStringList &stored);
