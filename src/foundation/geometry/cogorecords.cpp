#include "foundation/geometry/cogorecords.h"

namespace {

bool agree(double a, double b, double tolerance)
{
    return isDefined(a) && isDefined(b) ? std::abs(a - b) < tolerance : isDefined(a) == isDefined(b);
}

} // namespace

bool Pnt::IsNearXYZ(double otherX, double otherY, double otherZ, double tolerance) const
{
    return agree(x, otherX, tolerance) && agree(y, otherY, tolerance) && agree(z, otherZ, tolerance);
}
