#pragma once

#include "kit/geodesy/userdefinition.h"

namespace geodesy {

/// Returns the records that describe a predefined system, for showing its parameters and for copying them into a
/// user-defined system. Their key name is empty.
UserDefinition recordsOf(int epsg, const SystemDefinition &definition);

} // namespace geodesy
