#include "totalstation/protocols/set/set.h"

#include "foundation/text.h"
#include "text_stationfamilies.h"
#include "text_totalstation.h"
#include "totalstation/protocols/set/list.h"
#include "totalstation/protocols/values.h"

namespace t2 {

namespace {

void offerAllTargets(ModelRecord &record)
{
    record.edm[0].command.text = "/C 0\r\nXa\r\n";
    record.edm[1].command.text = "/C 0\r\nXc\r\n";
    for (EDMEntry &mode : record.edm)
        mode.command.use = mode.command.text.isEmpty() ? Slot::Off : Slot::Send;
}

} // namespace

Verdict Set::ParseSET(const Answer &answer, DriverState &state)
{
    const ListAnswer list(answer);
    if (list.isNak() && answer.waiting == "*GLOFF\r\n")
        state.record.removeGuideLight();
    if (list.acknowledges())
        return {true};
    if (const Shot shot = list.plainAngles(); hasAngles(shot))
        return completeWith(state, shot, answer);
    if (list.answers("Ea", 8))
        return list.takeObservation(state, true);
    if (list.answers("A", 5))
        return list.takeInformation(state);
    if (const QByteArray zeroing = list.settingsWithoutConstant(); list.answers("B", 13) && !zeroing.isEmpty())
        return state.record.prismConstant.set(zeroing), Verdict{true};
    if (list.answers("C", 2))
        return offerAllTargets(state.record), Verdict{true};
    return {};
}

Outcome Set::finishConnecting(Driver &driver)
{
    if (driver.settings.profile.PrismOffsetApply && !driver.record().prismConstant.isSent())
        driver.notify({CLoadStr(text::T2Caption), CLoadStr(text::T2ConstantUnknown)});
    return {};
}

QByteArray Set::circleCommand(double angle) { return "/Dc " + packedText(angle) + "\r\n"; }

Outcome Set::setCircle(Driver &driver, double angle) { return driver.SendCommand({circleCommand(angle)}); }

Verdict SetBasic::ParseSETBasic(const Answer &answer, DriverState &state)
{
    const ListAnswer list(answer);
    Shot shot = list.plainAngles();
    shot.slope = fromProjectUnit(list.number(0) / 1000, answer.settings);
    return hasAngles(shot) ? completeWith(state, shot, answer) : Verdict();
}

} // namespace t2
