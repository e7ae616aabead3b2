#pragma once

#include "coding/path.h"

#include <optional>
#include <vector>

class CSurveyUtility;

// Computes new points from known ones. Directions are degrees from north, distances are ground distances.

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
    double second = undefined; // a direction or distance at B; for the two traverses, the distance from A

    bool isTraverse() const;
    bool isComplete() const;
};

/// Returns the points that fit the input, at the elevation of A: none, one or two. Returns none if the input is
/// incomplete.
std::vector<PntXYZ> solveTravIntersect(const TravIntersectInput &input, double scale);
/// Returns a report that shows how each point in `results` follows from the input. A point with a name is reported as
/// stored.
QString travIntersectReport(
    const TravIntersectInput &input, const std::vector<Pnt> &results, const CSurveyUtility &units, double scale);
QString methodName(TravIntersectMethod method);

/// A line parallel to `direction`, at a distance of `offset` to the right of `point`.
struct OffsetLine {
    Pnt point = {};
    double direction = undefined;
    double offset = undefined;
};
/// Returns the intersection, without an elevation. Returns nullopt if the lines are parallel or a value is missing.
std::optional<PntXYZ> offsetLinesCrossing(const OffsetLine &first, const OffsetLine &second, double scale);

/// Returns the point at `station` along the line from `start` to `end` and `offset` to its right. Its elevation lies on
/// the grade of the line. Returns nullopt if the ends coincide or a value is missing.
std::optional<PntXYZ> pointOnBaseline(const Pnt &start, const Pnt &end, double station, double offset, double scale);

enum class ArcDefinition { Delta, Chord, Length };

/// An arc, given by its direction at the start, its radius, and one of delta angle, chord and arc length.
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
/// Returns the arc at the elevation of `start`. Returns nullopt if a value is missing or not positive, if the chord is
/// longer than the diameter, or if the arc is a full circle or more.
std::optional<DrawnArc> arcFrom(const PntXYZ &start, const ArcInput &arc, double scale);
