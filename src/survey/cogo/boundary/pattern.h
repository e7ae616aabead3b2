#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"

#include <optional>
#include <vector>

class CQuillmarkDoc;

/// A point of a pattern: Y along the pattern's direction and X to the right of it. Both are in the project's length
/// unit, and no scale factor is applied.
struct PatternEntry {
    double x = undefined;
    double y = undefined;
    bool isComplete() const { return isDefined(x) && isDefined(y); }
};
using Pattern = std::vector<PatternEntry>;

/// Parses a pattern file: every line that begins with two numbers is an entry. `unitMetres` is the project's length
/// unit in metres. The numbers of older files, which name no unit, are taken unchanged.
Pattern parsePattern(const QByteArray &bytes, double unitMetres = 1);
/// Returns the text of a pattern file with the complete entries of `pattern`.
QByteArray patternText(const Pattern &pattern, double unitMetres = 1);
/// Reads a pattern file. After a failure, and for an empty path, `pattern` is empty.
[[nodiscard]] std::optional<Failure> readPattern(const QString &path, Pattern &pattern, double unitMetres = 1);

/// Returns the position of an entry, with the elevation of `base`.
PntXYZ placed(const PatternEntry &entry, const PntXYZ &base, double azimuth);
/// Stores the pattern around `base` as new points with its code: all of them or none. `sourcePoints` are the points on
/// which they depend: `base`, and those that gave the azimuth. `stored` gets the names of the new points.
[[nodiscard]] std::optional<Failure> storePattern(CQuillmarkDoc &project, const Pattern &pattern, const Pnt &base,
    double azimuth, const QStringList &sourcePoints, QStringList &stored);
