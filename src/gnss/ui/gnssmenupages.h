#pragma once

#include "gnss/ui/gnssdesk.h"

/// The menu pages of a GNSS receiver.

/// What the connected receiver offers besides measuring.
void ShowTaskMenu(GnssDesk &desk);
/// The pages of the working profile.
void EditProfiles(GnssDesk &desk);
void SelectToleranceMode(GnssDesk &desk);
