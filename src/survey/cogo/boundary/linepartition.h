#pragma once

#include "coding/figures.h"
#include "survey/cogo/boundary/side.h"

class CQuillmarkDoc;
class ProjectCoding;

enum class PartitionBy { Parts, Spacing, Angle };
inline constexpr int maxPartitionPoints = 10000;

/// The points that divide a side into so many parts, at a spacing on the ground, or at an angle in degrees. None lies
/// within 0.001 of its end. Empty when the value divides nothing; nothing when they would be too many.
std::optional<std::vector<PntXYZ>> partitionPoints(const Side &side, PartitionBy method, double value, double scale);

/// Stores the points and puts them into the straight or the centre arc that starts at the vertex: all or nothing.
/// `stored` gets the names of the new points: a piece that is a half circle gets one more.
[[nodiscard]] std::optional<Failure> StorePartition(CQuillmarkDoc &project, ProjectCoding &coding, FigureVertex start,
    const std::vector<PntXYZ> &places, QStringList &stored);
