#pragma once

#include "coding/figures.h"
#include "survey/cogo/boundary/side.h"

class CQuillmarkDoc;
class ProjectCoding;

enum class PartitionBy { Parts, Spacing, Angle };
inline constexpr int maxPartitionPoints = 10000;

/// Returns the points that divide `side`. `value` is a number of parts, a spacing on the ground, or an angle in
/// degrees. No point lies within 0.001 of the end. The list is empty if `value` does not divide the side. Returns
/// nullopt if there would be more than `maxPartitionPoints`.
std::optional<std::vector<PntXYZ>> partitionPoints(const Side &side, PartitionBy method, double value, double scale);

/// Stores the points and inserts them into the segment that starts at `start`, which must be straight or an arc with a
/// centre. Stores all of it or nothing. `stored` gets the names of the new points; a piece that is a half circle needs
/// one more.
[[nodiscard]] std::optional<Failure> StorePartition(CQuillmarkDoc &project, ProjectCoding &coding, FigureVertex start,
    const std::vector<PntXYZ> &places, QStringList &stored);
