#pragma once

#include "foundation/undefined.h"

#include <array>
#include <vector>

/// A triangle with angles in degrees. Side a lies opposite angle A.
struct Triangle {
    enum Part { SideA, SideB, SideC, AngleA, AngleB, AngleC };
    static bool isSide(Part part) { return part <= SideC; }

    std::array<double, 6> parts{undefined, undefined, undefined, undefined, undefined, undefined};

    double area() const;
    /// Returns whether the part has a usable value: above 0 for a side, between 0 and 180 for an angle.
    bool has(Part part) const;
};

/// Which parts are given, in their order around the triangle: S is a side and A an angle.
enum class TriangleCase { SSS, ASA, AAS, SAS, SSA };

std::array<Triangle::Part, 3> givenParts(TriangleCase which);
/// Returns all triangles with the given parts: none, one, or up to two for SSA.
std::vector<Triangle> solveTriangle(TriangleCase which, const Triangle &given);
