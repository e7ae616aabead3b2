#pragma once

#include "foundation/geometry/cogorecords.h"
#include "instrument/ui/observationtoolbar.h"

#include <optional>

class TotalStationTools;

/// The three pages of the read-out: the observation, its components, its coordinates. A typed shot, in the project's
/// unit, stands in for the instrument's.
std::vector<CObservationToolbar::Page> stationReadout(TotalStationTools &tools, const std::optional<Shot> &typed);
