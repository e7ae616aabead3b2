#pragma once

#include "gnss/data/g2data.h"
#include "gnss/profile/g2profile.h"

enum class StarFireDatumWay { ToProfile, ToReceiver };

/// Takes a position of that day between the datum of the StarFire service and the one that the profile asks for.
G2DataPosGeod shiftStarFireDatum(G2DataPosGeod place, const structLBandG2 &settings, StarFireDatumWay way, QDate day);
