#pragma once

#include "foundation/undefined.h"

#include <optional>
#include <vector>

class ProfAlign;
class StationNumbers;

/// A snapshot of the elevations of a design profile. It can be used on any thread, and does not follow later changes.
/// Distances run along the alignment. Where the design does not define an elevation, there is none: in a curve at the
/// end of the profile, between elements at one station, where curves overlap, and in an arc whose radius and length
/// disagree.
class ProfileGeometry {
public:
    ProfileGeometry() = default;
    ProfileGeometry(const ProfAlign &profile, const StationNumbers &stations);

    /// Returns undefined where the design has no elevation.
    double ElevationAtDistance(double distance) const;

    struct KeyPoint {
        double distance;
        double elevation;
        bool isHigh;
    };
    /// Returns both ends of the profile, and every high and low point between them.
    std::vector<KeyPoint> KeyPoints() const;

    /// A break of grade, with the curve around it if there is one.
    struct Vertex {
        enum Shape { Break, Parabola, TwoParabolas, Arc };
        Shape shape = Break;
        double distance = undefined;
        double elevation = undefined;
        double lengthIn = 0; // from the start of the curve to the break, measured horizontally
        double lengthOut = 0;
        double gradeIn = undefined; // rise per length
        double gradeOut = undefined;
        double radius = undefined;
        double begin() const { return distance - lengthIn; }
        double end() const { return distance + lengthOut; }
        double elevationAt(double distance) const; // valid only on the curve
        std::optional<KeyPoint> turningPoint() const;
    };
    const std::vector<Vertex> &vertices() const { return m_vertices; }
    /// Returns the index of the first element that does not lie between its neighbours, or whose curve overlaps with
    /// that of a neighbour; -1 if there is none.
    int FindOverlap() const;

private:
    std::vector<Vertex> m_vertices;
};
