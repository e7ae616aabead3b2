#include "foundation/geometry/stationstate.h"

void svstate_init(TscStat &state)
{
    TscStat fresh;
    fresh.directionInputFormat = state.directionInputFormat;
    fresh.directionDisplayFormat = state.directionDisplayFormat;
    state = fresh;
}
