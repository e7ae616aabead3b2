#pragma once

#include "foundation/undefined.h"

#include <optional>
#include <vector>

class ProfAlign;
class StationNumbers;

/// The elevations of a designed profile as it is now: a value that answers questions, from any thread, and doesn't
/// follow later changes. Distances run along the alignment. Where the design gives no elevation there is none: in a
/// curve at the profile's end, between elements at one station, where curves overlap, in an arc whose radius and length
/// disagree.
class ProfileGeometry {
public:
    ProfileGeometry() = default;
    ProfileGeometry(const ProfAlign &profile, const StationNumbers &stations);

    /// Undefined where there is none.
    double ElevationAtDistance(double distance) const;

    struct KeyPoint {
        double distance;
        double elevation;
        bool isHigh;
    };
    /// Both ends, and every high and low point between them.
    std::vector<KeyPoint> KeyPoints() const;

    /// A break of grade, or the curve around it.
    struct Vertex {
        enum Shape { Break, Parabola, TwoParabolas, Arc };
        Shape shape = Break;
        double distance = undefined;
        double elevation = undefined;
        double lengthIn = 0; // from the begin of the curve to the break, along the alignment
        double lengthOut = 0;
        double gradeIn = undefined; // rise per length
        double gradeOut = undefined;
        double radius = undefined;
        double begin() const { return distance - lengthIn; }
        double end() const { return distance + lengthOut; }
        double elevationAt(double distance) const; // on the curve
        std::optional<KeyPoint> turningPoint() const;
    };
    const std::vector<Vertex> &vertices() const { return m_vertices; }
    /// The first element that doesn't lie behind the one before it, or whose curve reaches into a neighbour's; -1
    /// without.
    int FindOverlap() const;

private:
    std::vector<Vertex> m_vertices;
};
