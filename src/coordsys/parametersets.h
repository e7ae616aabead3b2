#pragma once

#include "coordsys/geocoordsys.h"
#include "kit/geodesy/definitionrecord.h"

/// One parameter of a set: its field, its label and where the records keep it.
struct ParameterField {
    int id;
    int label; // number of the text
    geodesy::NumberField place;
    std::optional<ValueKind> kind = {}; // where the field's number does not tell it
};

/// Empty for a projection without parameters.
std::vector<ParameterField> projectionFields(int projection);
std::vector<ParameterField> datumFields(int method);
std::vector<ParameterField> ellipsoidFields();
ValueKind kindOfField(int id);
