#pragma once

#include "job/reduction.h"

class RawWriter;

/// A frame that is given by the coordinates of one point and the direction of a line from it, such as a corner and a
/// wall.
struct Room {
    PntXYZ origin{0, 0, 0};
    double baselineAzimuth = 0; // from north
    double instrumentHeight = undefined;
    Shot toOrigin = {};
    Shot toBaseline = {};
};

/// Returns the coordinates of the station. Returns nullopt without both distances, or if the origin coincides with the
/// station or with the point on the line.
std::optional<PntXYZ> stationInRoom(const Room &room, const ReductionRules &rules);

/// Writes comments with the two sights from which the station of the next set-up was computed.
void writeSights(RawWriter &records, double instrumentHeight, const Shot &toOrigin, const Shot &toBaseline);

/// A line between two marks, with the points A and B on it. Lengths are ground lengths.
struct ReferenceLine {
    double lineDirection = undefined; // from north
    double lengthToA = undefined;
    double lengthAB = undefined;
    double lengthFromB = undefined;
    double instrumentHeight = undefined;
    Shot firstShot = {};
    Shot secondShot = {};
};

struct ReferenceLayout {
    PntXYZ firstPoint, pointA, pointB, secondPoint;
    std::optional<PntXYZ> station; // once both marks are measured and the instrument's height is known
    double lineError = undefined; // the three lengths minus the measured one
};

/// Returns the points on the line, with the first mark at 5000, 5000, 100. Returns nullopt if the direction or a length
/// is missing, or a length is 0.
std::optional<ReferenceLayout> layOut(const ReferenceLine &line, const ReductionRules &rules);
