#pragma once

#include "gnss/ui/gnssdesk.h"

/// The menu pages of a GNSS receiver.

/// What the connected receiver offers besides measuring. Without one the surveyor chooses an instrument instead.
void ShowTaskMenu(GnssDesk &desk);
/// The pages of the working profile.
void EditProfiles(GnssDesk &desk);
void SelectToleranceMode(GnssDesk &desk);
/// A way to measure, or -1.
int ChooseMeasureMode(GnssDesk &desk);
