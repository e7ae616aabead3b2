#include "datamodel/xml/unitchange.h"

#include <algorithm>
#include <cmath>

namespace {

/// Converts an angle in the form ddd.mmss, which LandXML calls "decimal dd.mm.ss", to decimal degrees.
double fromDms(double value)
{
    // Round to a millionth of a second: otherwise 12.30 could become 12 degrees, 29 minutes and 100 seconds.
    const double seconds = std::round(std::abs(value) * 1e10) / 1e6;
    const double degrees = std::floor(seconds / 10000);
    const double minutes = std::floor((seconds - degrees * 10000) / 100);
    return std::copysign(degrees + minutes / 60 + (seconds - degrees * 10000 - minutes * 100) / 3600, value);
}

double toDegrees(double value, int unit)
{
    switch (unit) {
    case EnumAngularType::radians:
        return value * (180 / M_PI);
    case EnumAngularType::grads:
        return value * 0.9;
    case EnumAngularType::decimalDms:
        return fromDms(value);
    default:
        return value;
    }
}

} // namespace

double UnitChange::convert(double value, AttributeKind kind) const
{
    switch (kind) {
    case AttributeKind::length:
    case AttributeKind::radius:
        return value * length;
    case AttributeKind::area:
        return value * area;
    case AttributeKind::volume:
        return value * volume;
    case AttributeKind::angle:
        return toDegrees(value, angularUnit);
    case AttributeKind::direction:
        return toDegrees(value, directionUnit);
    default:
        return value;
    }
}
