#pragma once

#include "coordsys/geocoordsys.h"
#include "kit/geodesy/definitionrecord.h"

/// A parameter of a set: its number, its label and its place in the records.
struct ParameterField {
    int id;
    int label; // number of the label's text
    geodesy::NumberField place;
    std::optional<ValueKind> kind = {}; // nullopt if kindOfField() tells it
};

/// Returns the parameters of a projection; empty if it has none.
std::vector<ParameterField> projectionFields(int projection);
std::vector<ParameterField> datumFields(int method);
std::vector<ParameterField> ellipsoidFields();
ValueKind kindOfField(int id);
