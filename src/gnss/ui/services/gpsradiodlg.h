#pragma once

#include "gnss/ui/gnssdesk.h"

/// The settings of the radio or satellite link of that type: read from the receiver, changed, and written back.
void ShowRadioSettings(GnssDesk &desk, int linkType);
/// The same for the receiver's satellite correction service.
void ShowLBandSettings(GnssDesk &desk);
