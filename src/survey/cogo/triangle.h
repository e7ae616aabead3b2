#pragma once

#include "foundation/undefined.h"

#include <array>
#include <vector>

/// Side a lies opposite angle A. Angles are degrees.
struct Triangle {
    enum Part { SideA, SideB, SideC, AngleA, AngleB, AngleC };
    static bool isSide(Part part) { return part <= SideC; }

    std::array<double, 6> parts{undefined, undefined, undefined, undefined, undefined, undefined};

    double area() const;
    /// A side is above 0, an angle between 0 and 180.
    bool has(Part part) const;
};

/// S stands for a given side and A for a given angle, in their order round the triangle.
enum class TriangleCase { SSS, ASA, AAS, SAS, SSA };

std::array<Triangle::Part, 3> givenParts(TriangleCase which);
/// The triangles that have the given parts: none, one, or for SSA two.
std::vector<Triangle> solveTriangle(TriangleCase which, const Triangle &given);
