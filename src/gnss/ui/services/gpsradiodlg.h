#pragma once

#include "gnss/ui/gnssdesk.h"

/// The settings of the radio or satellite link of that type: read from the receiver, changed, and written back.
void ShowRadioSettings(GnssDesk &desk, int linkType);
/// The settings of the receiver's satellite correction service: read from it, changed, and written back.
void ShowLBandSettings(GnssDesk &desk);
