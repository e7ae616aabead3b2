#pragma once

#include "job/reduction.h"

class RawWriter;

/// A frame given by the coordinates of one point and the direction of a line from it, such as a corner and a wall.
struct Room {
    PntXYZ origin{0, 0, 0};
    double baselineAzimuth = 0; // from north
    double instrumentHeight = undefined;
    Shot toOrigin = {};
    Shot toBaseline = {};
};

/// Where the instrument stands. Nothing without both distances, or when two of the three places are one.
std::optional<PntXYZ> stationInRoom(const Room &room, const ReductionRules &rules);

/// Comments that tell from which sights the station of the next set-up has its place.
void writeSights(RawWriter &records, double instrumentHeight, const Shot &toOrigin, const Shot &toBaseline);

/// A line between two marks, which the points A and B divide. Lengths are on the ground.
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

/// The first mark lies at 5000, 5000, 100. Nothing while a length or the direction is missing.
std::optional<ReferenceLayout> layOut(const ReferenceLine &line, const ReductionRules &rules);
