#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QString>

#include <optional>

class CSurveyUtility;
struct SiteMove;

/// Where a stake was to stand beside a point of the project, and how high. With the point it is the whole design of a
/// stake, wherever that lies by now.
struct PointPlace {
    double direction = 0; ///< azimuth
    double distance = 0; ///< on the ground
    std::optional<double> elevation = {}; ///< as it was typed; without it the point's own
    double above = undefined; ///< the point as that lay when it was typed, such as a sight rail over its pipe

    /// Nothing for any other recipe.
    static std::optional<PointPlace> read(const QString &recipe);
    /// Stakes of an earlier version have no recipe: the code of their design says it in words.
    static PointPlace inWords(const QString &recordedCode, double elevation, const CSurveyUtility &units);
    QString recipe() const;
    /// The same for all that are as far to the same side, however high; empty at the point itself.
    QString side() const;
    PntXYZ beside(const PntXYZ &point, double scale) const;
    /// The site was turned, and its stakes with it.
    PointPlace after(const SiteMove &move) const;
};
