#pragma once

#include "survey/control/adjustedtraverse.h"

/// What became of them.
struct FollowedResults {
    std::vector<AdjustedAgain> traverses = {};
    QStringList heldStations = {}; ///< free stations that the records do not give any more, by their present names
};

/// Some points are in the raw data file with their coordinates, though they were computed from several sights: free
/// stations and adjusted points. Where a change reaches what they were computed from, they are computed again here, one
/// after the other as they stand in the file, since one may rest on another. A point that the old records do not give
/// as it stands there was put there by hand and stays, and findConsequences() names it.
FollowedResults followResults(const CTDSRaw &raw, RecordChange &change, PositionConverter *positions = nullptr);
