#pragma once

#include "datamodel/xml/objectattributes.h"

/// How to convert the numbers of a file to the project's units: factors for lengths, areas and volumes, and the file's
/// angle formats. Angles become decimal degrees.
struct UnitChange {
    double length = 1;
    double area = 1;
    double volume = 1;
    int angularUnit = EnumAngularType::decimalDegrees;
    int directionUnit = EnumAngularType::decimalDegrees;
    QString linearUnit; // length unit of the file, as LandXML names it

    bool changesLengths() const { return length != 1; }
    bool changesAreas() const { return area != 1 || volume != 1; }
    bool changesAngles() const
    {
        return angularUnit != EnumAngularType::decimalDegrees || directionUnit != EnumAngularType::decimalDegrees;
    }
    bool isIdentity() const { return !changesLengths() && !changesAreas() && !changesAngles(); }
    double convert(double value, AttributeKind kind) const;
};
