#pragma once

#include "gnss/ui/gnsscontext.h"

/// Shows the tasks of the connected receiver besides measuring, and carries out the chosen one.
void ShowTaskMenu(GnssContext &context);
/// Shows the pages of the current profile, until the surveyor leaves them or has connected a receiver there.
void EditProfiles(GnssContext &context);
void SelectToleranceMode(GnssContext &context);
