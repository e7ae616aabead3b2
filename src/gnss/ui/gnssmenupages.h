#pragma once

#include "gnss/ui/gnsscontext.h"

/// The menu pages of a GNSS receiver.

/// What the connected receiver offers besides measuring.
void ShowTaskMenu(GnssContext &context);
/// The pages of the working profile.
void EditProfiles(GnssContext &context);
void SelectToleranceMode(GnssContext &context);
