#pragma once

#include "coding/path.h"
#include "foundation/failure.h"

#include <QStringList>

#include <optional>

class CFigures;
class CQuillmarkDoc;
class CSvPnts;
class ProjectCoding;

// In these paths a vertex has a name when it is a point of the project, and only then.

/// A line of a drawing or a design as such a path. Its code tells the layer of the drawing.
Path withoutNames(Path path);
/// With its points where they are now; nothing when one of them is gone.
std::optional<Path> withPresentPoints(Path path, const CSvPnts &points);

void followRenamed(Path &path, const QString &oldName, const QString &newName);

/// The names of the vertices of the nearest segment, from which a place beside the line was computed.
QStringList cornersBeside(const Path &line, const PntXYZ &place);
/// What a point rests on that was computed from a place on the line. One that came to lie on a corner goes by that
/// alone.
QStringList cornersOfPoint(const Path &line, const PntXYZ &onLine, const PntXYZ &point, bool isByStation);

struct LineStoring {
    bool hasFigures = true;
    /// Of the figures and their new points. Without one the figures get that of the next measured point.
    std::optional<QString> code = {};
    bool isFinished = false;
    bool reusesPoints = false; // that lie at the same place, if the surveyor wants that
    Path besideLine = {}; // of the project, from which they were computed; without one they are those of a design
    QStringList givers = {}; // points between which the distance from it was taken
};
/// Each vertex without a name becomes a new point, and each path a figure: all or nothing. A place that comes again,
/// such as the first corner of a closed line, is one point. `stored` gets the names of the new points.
[[nodiscard]] std::optional<Failure> storeLines(CQuillmarkDoc &project, ProjectCoding &coding,
    const std::vector<Path> &lines, const LineStoring &how, QStringList &stored);
