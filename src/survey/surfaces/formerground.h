#pragma once

#include "foundation/geometry/cogorecords.h"
#include "surface/engine/tin.h"

#include <vector>

/// A point of the ground, and when it was measured.
struct DatedGround {
    PntXYZ place;
    qint64 hour = 0; // since any beginning
    /// One that was typed or imported may be older than its day. It tells of a change only where others were, too, as
    /// when a site is flown each month.
    bool isMeasured = true;
};

/// The numbers of those that were measured before the ground was dug, filled or carried away there: in today's ground
/// they stand like pillars, or lie like pits. A day that had begun by `settled` makes no other point a former one.
/// `metre` is one in the unit of the places.
std::vector<std::size_t> formerGround(
    const std::vector<DatedGround> &points, double metre, qint64 settled = 0, const KeepGoing &keepGoing = {});
