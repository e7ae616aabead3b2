#pragma once

#include "datamodel/xml/objectattributes.h"

/// How the numbers of a file become the project's: lengths, areas and volumes by a factor, angles from the file's way
/// of writing them to decimal degrees.
struct UnitChange {
    double length = 1;
    double area = 1;
    double volume = 1;
    int angularUnit = EnumAngularType::decimalDegrees;
    int directionUnit = EnumAngularType::decimalDegrees;
    QString linearUnit; // the file's, as LandXML names it

    bool changesLengths() const { return length != 1; }
    bool changesAreas() const { return area != 1 || volume != 1; }
    bool changesAngles() const
    {
        return angularUnit != EnumAngularType::decimalDegrees || directionUnit != EnumAngularType::decimalDegrees;
    }
    bool isIdentity() const { return !changesLengths() && !changesAreas() && !changesAngles(); }
    double convert(double value, AttributeKind kind) const;
};
