#pragma once

#include "corrections/correction.h"

/// This record is to say something else. What it only tells again is corrected where it was given: the height of an
/// instrument where it was set up, coordinates of a station in the record of its point, those of a point measured by
/// GNSS in its position.
Correction correctionOf(
    const CTDSRaw &raw, const QStringList &lines, qsizetype line, const QString &record, PositionConverter *positions);

/// These points lie there, and always have. Nothing where no record has given one of them its place by itself.
std::optional<Correction> correctionOfPlaces(
    const CTDSRaw &raw, const QStringList &lines, const std::vector<Pnt> &points, PositionConverter *positions);
