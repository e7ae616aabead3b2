#pragma once

#include "gnss/services/missingvalues.h"

/// Asks for one after the other. False when the surveyor leaves them; what he typed before stays.
bool askForValues(const std::vector<MissingValue> &missing);
