#pragma once

#include "coding/path.h"
#include "foundation/failure.h"

#include <QStringList>

#include <optional>

class CQuillmarkDoc;
class CSvPnts;
class ProjectCoding;

// In these paths, a vertex has a name only if it is a point of the project.

/// Removes the point names from a line of a drawing or design. The codes stay: in a drawing, they are the layers.
Path withoutNames(Path path);
/// Returns the path with the current coordinates of its points, or nullopt if one of them no longer exists.
std::optional<Path> withCurrentCoordinates(Path path, const CSvPnts &points);

struct StoreLinesOptions {
    bool hasFigures = true; // store the figures, too; they and their new points get the code of the next measured point
    bool isFinished = false;
    bool reusesPoints = false; // use stored points at the same places, if the surveyor agrees
    QStringList sourcePoints = {}; // points on which the new points depend
};
/// Stores the points and figures of some lines: all of them or none. Each vertex without a name becomes a new point. A
/// place that occurs several times, such as the first corner of a closed line, becomes one point. `stored` gets the
/// names of the new points.
[[nodiscard]] std::optional<Failure> storeLines(CQuillmarkDoc &project, ProjectCoding &coding,
    const std::vector<Path> &lines, const StoreLinesOptions &how, QStringList &stored);
