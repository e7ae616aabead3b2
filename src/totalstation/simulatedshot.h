#pragma once

#include "foundation/geometry/cogorecords.h"

class QRandomGenerator;

/// What the typed-in instrument proposes while staking: a shot that misses the wanted one by about the staking
/// tolerance, which is in the unit of the distance.
Shot simulatedShotNear(const Shot &wanted, double stakingTolerance, QRandomGenerator &random);
