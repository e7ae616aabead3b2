#pragma once

#include "job/raw/consequences.h"

/// Some records repeat for their readers where others put a point, such as a stake or a station. Once the others are
/// corrected they would tell what was wrong, so they follow here. Lines that the change has reached already stay as
/// they are, and so do those that compare a stake with its design: they tell what was marked on it.
void followToldPlaces(const CTDSRaw &raw, RecordChange &change, PositionConverter *positions = nullptr);
