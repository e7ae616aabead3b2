#pragma once

#include "gnss/ui/gnsscontext.h"

/// The settings of the radio or satellite link of that type: read from the receiver, changed, and written back.
void ShowRadioSettings(GnssContext &context, int linkType);
/// The settings of the receiver's satellite correction service: read from it, changed, and written back.
void ShowLBandSettings(GnssContext &context);
