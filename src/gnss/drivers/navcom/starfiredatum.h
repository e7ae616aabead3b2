#pragma once

#include "gnss/data/g2data.h"
#include "gnss/profile/g2profile.h"

enum class StarFireDatumDirection { ToProfile, ToReceiver };

/// Transforms a position between the datum of the StarFire service and the one selected in the profile. `day` is the
/// date of the position.
G2DataPosGeod shiftStarFireDatum(
    G2DataPosGeod place, const structLBandG2 &settings, StarFireDatumDirection direction, QDate day);
