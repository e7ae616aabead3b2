#include "totalstation/protocols/srx/srx.h"

namespace t2 {

namespace {

const QByteArray statusOutput = "*ST1";
const QByteArray trackingOutput = "*ST3";

void ReplaceInCommand(Slot &slot, const QByteArray &old, const QByteArray &replacement)
{
    if (const qsizetype at = slot.text.indexOf(old); at >= 0)
        slot.text.replace(at, old.size(), replacement);
}

} // namespace

PartRole Srx::roleOf(const QByteArray &part, const DriverState &) const
{
    return part.startsWith(statusOutput) || part.startsWith(trackingOutput) ? PartRole::Closing : PartRole::Counts;
}

void Srx::afterTrackingSwitched(DriverState &state)
{
    ModelRecord &r = state.record;
    for (Slot *slot : {&r.angles, &r.distance, &r.afterDistance, &r.guideLightOff, &r.guideLight3, &r.searchEnd,
             &r.lockOff, &r.lockOn, &r.atrOff, &r.atrOn, &r.prismEDM, &r.reflectorlessEDM, &r.prismConstant, &r.info}) {
        if (state.isTracking)
            ReplaceInCommand(*slot, statusOutput, trackingOutput);
        else
            ReplaceInCommand(*slot, trackingOutput, statusOutput);
    }
}

} // namespace t2
