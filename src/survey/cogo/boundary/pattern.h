#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"

#include <optional>
#include <vector>

class CQuillmarkDoc;

/// Y runs along the pattern's direction and X to the right of it, in the project's length unit and without a scale.
struct PatternEntry {
    double x = undefined;
    double y = undefined;
    bool isComplete() const { return isDefined(x) && isDefined(y); }
};
using Pattern = std::vector<PatternEntry>;

/// Every line that begins with two numbers is an entry. The project's unit of length is so many metres long. Older
/// files tell none, and are taken as they are.
Pattern parsePattern(const QByteArray &bytes, double unitMetres = 1);
/// Of the complete entries.
QByteArray patternText(const Pattern &pattern, double unitMetres = 1);
/// An empty path gives an empty pattern, and so does a failure.
[[nodiscard]] std::optional<Failure> readPattern(const QString &path, Pattern &pattern, double unitMetres = 1);

/// With the elevation of the base.
PntXYZ placed(const PatternEntry &entry, const PntXYZ &base, double azimuth);
/// As new points with the base's code: all or nothing. They rest on the givers: the base, and what gave the azimuth.
/// `stored` gets their names.
[[nodiscard]] std::optional<Failure> storePattern(CQuillmarkDoc &project, const Pattern &pattern, const Pnt &base,
    double azimuth, const QStringList &sourcePoints, QStringList &stored);
