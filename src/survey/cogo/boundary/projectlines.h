#pragma once

#include "coding/path.h"
#include "foundation/failure.h"

#include <QStringList>

#include <optional>

class CQuillmarkDoc;
class CSvPnts;
class ProjectCoding;

// In these paths a vertex has a name when it is a point of the project, and only then.

/// A line of a drawing or a design as such a path. Its code tells the layer of the drawing.
Path withoutNames(Path path);
/// With its points where they are now; nothing when one of them is gone.
std::optional<Path> withCurrentCoordinates(Path path, const CSvPnts &points);

struct StoreLinesOptions {
    bool hasFigures = true; // these and their new points get the code of the next measured point
    bool isFinished = false;
    bool reusesPoints = false; // that lie at the same place, if the surveyor wants that
    QStringList sourcePoints = {}; // points from which they were computed
};
/// Each vertex without a name becomes a new point, and each path a figure: all or nothing. A place that comes again,
/// such as the first corner of a closed line, is one point. `stored` gets the names of the new points.
[[nodiscard]] std::optional<Failure> storeLines(CQuillmarkDoc &project, ProjectCoding &coding,
    const std::vector<Path> &lines, const StoreLinesOptions &how, QStringList &stored);
