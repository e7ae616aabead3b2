#pragma once

#include "foundation/geometry/cogorecords.h"
#include "instrument/ui/observationtoolbar.h"

#include <optional>

class TotalStationTools;

/// Returns the three pages of the read-out: the observation, its components and its coordinates. A `typed` shot, in the
/// project's unit, replaces that of the instrument.
std::vector<CObservationToolbar::Page> stationReadout(TotalStationTools &tools, const std::optional<Shot> &typed);
