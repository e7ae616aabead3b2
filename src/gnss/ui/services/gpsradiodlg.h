#pragma once

#include "gnss/ui/gnsscontext.h"

/// Lets the surveyor change the settings of the radio or satellite link of this type. If the receiver supports it, they
/// are read from there and written back.
void ShowRadioSettings(GnssContext &context, int linkType);
/// Lets the surveyor change the settings of the receiver's satellite correction service, which are read from the
/// receiver and written back.
void ShowLBandSettings(GnssContext &context);
