#include "survey/control/storedresults.h"

#include "survey/control/freestation.h"

FollowedResults followResults(const CTDSRaw &raw, RecordChange &change, PositionConverter *positions)
{
    FollowedResults followed;
    FreeStations stations(raw, change, positions);
    for (qsizetype line = 0; line < change.after.size(); ++line) {
        if (const QString held = stations.follow(line); !held.isEmpty())
            followed.heldStations << held;
        if (auto traverse = followAdjustment(raw, change, line, positions)) {
            followed.traverses.push_back(*traverse);
            stations.readAgain();
        }
    }
    return followed;
}
