#pragma once

#include "foundation/geometry/cogorecords.h"

/// The nine parameters of the local transformation.
struct LocalTransformation {
    double originEast = 0;
    double originNorth = 0;
    double shiftEast = 0;
    double shiftNorth = 0;
    double rotation = 0;
    double scale = 1;
    double heightShift = 0;
    double eastSlope = 0;
    double northSlope = 0;

    bool operator==(const LocalTransformation &) const = default;
};

/// A project point with known coordinates, as last seen in the project, and the grid coordinates that were measured for
/// it. The point's name identifies the pair. Residuals are transformed minus known.
struct structPntPairs {
    Pnt point;
    double sourceNorth = 0;
    double sourceEast = 0;
    double sourceElevation = 0;
    int usage = 1;
    double planResidual = 0;
    double heightResidual = 0;
};
