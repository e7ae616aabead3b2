#pragma once

#include "kit/geodesy/userdefinition.h"

namespace geodesy {

/// The records that describe a predefined system, for showing its parameters and for copying it into a system of the
/// surveyor's own. Their key name is empty.
UserDefinition recordsOf(int epsg, const SystemDefinition &definition);

} // namespace geodesy
