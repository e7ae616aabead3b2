#pragma once

#include "coding/path.h"

#include <optional>
#include <vector>

class CSurveyUtility;

// New points from known ones. Directions are degrees from north, distances are ground distances.

enum class TravIntersectMethod {
    DirectionDistance = 1,
    DirectionDistanceIntersection = 5,
    DistanceDistanceIntersection = 6,
    DirectionDirectionIntersection = 8,
    AngleDistance = 9,
};

struct TravIntersectInput {
    TravIntersectMethod method = TravIntersectMethod::DirectionDistance;
    Pnt a = {};
    Pnt b = {};
    double first = undefined; // at A: a direction, a distance, or the angle turned from B
    double second = undefined; // a direction or distance at B; for the two traverses the distance from A

    bool isTraverse() const;
    bool isComplete() const;
};

/// None, one or two places, at the elevation of A. Curves that touch have one.
std::vector<PntXYZ> solveTravIntersect(const TravIntersectInput &input, double scale);
/// How each of the points follows from the input; a point that has a name is reported by it.
QString travIntersectReport(
    const TravIntersectInput &input, const std::vector<Pnt> &results, const CSurveyUtility &units, double scale);
QString methodName(TravIntersectMethod method);

/// A line that runs to the right of a point.
struct OffsetLine {
    Pnt point = {};
    double direction = undefined;
    double offset = undefined;
};
/// Without an elevation; nothing for parallel lines.
std::optional<PntXYZ> offsetLinesCrossing(const OffsetLine &first, const OffsetLine &second, double scale);

/// The offset counts to the right, and the elevation lies on the baseline's grade. Nothing when its ends coincide.
std::optional<PntXYZ> pointOnBaseline(const Pnt &start, const Pnt &end, double station, double offset, double scale);

enum class ArcDefinition { Delta, Chord, Length };

/// An arc that leaves its start in a direction.
struct ArcInput {
    double direction = undefined;
    double radius = undefined;
    ArcDefinition definition = ArcDefinition::Delta;
    double parameter = undefined;
    bool isClockwise = true;
};
struct DrawnArc {
    PntXYZ centre;
    PntXYZ end;
    double endDirection = undefined;
};
/// At the elevation of the start. Nothing for a chord longer than the diameter, or a full turn and more.
std::optional<DrawnArc> arcFrom(const PntXYZ &start, const ArcInput &arc, double scale);
