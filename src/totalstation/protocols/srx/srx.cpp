#include "totalstation/protocols/srx/srx.h"

#include "foundation/text.h"
#include "text_stationfamilies.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/set/list.h"
#include "totalstation/protocols/values.h"

namespace t2 {

namespace {

const QByteArray statusOutput = "*ST1";
const QByteArray trackingOutput = "*ST3";
const QByteArray stopOutput = "*ST0\r\n";
constexpr int followingPrism = 5;

QByteArray restartOutput(const DriverState &state)
{
    return (state.isTracking ? trackingOutput : statusOutput) + "\r\n";
}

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

// ---- Answers

Verdict Srx::takeStatus(const ListAnswer &list, const Answer &answer, DriverState &state)
{
    state.lock = list.whole(1) == followingPrism ? Lock::Locked : Lock::None;
    m_battery = CLoadStr(text::T2InfoBatteryStatus).arg(list.whole(2).value_or(0));
    Shot shot{validCircleAngle(list.packed(3)), validCircleAngle(list.packed(4)),
        positiveOrUndefined(list.number(5) * m_metresPerUnit)};
    state.level.status = hasAngles(shot) ? Status::Good : Status::NotLevel;
    state.track(hasAngles(shot) ? shot : Shot(), answer.nowMs, true);
    return {!answer.waiting.isEmpty()};
}

Verdict Srx::ParseSRX(const Answer &answer, DriverState &state)
{
    const ListAnswer list(answer);
    const QByteArray &waiting = answer.waiting;
    const bool isSearching = startsWithAny(waiting, {"*SJ", "*TBON"});
    const bool restartsOutput = waiting.contains(statusOutput) || waiting.contains(trackingOutput);
    if (list.isAck())
        return {list.acknowledges() && !isSearching && !startsWithAny(waiting, {"B\r\n", "*DHA"})};
    if (list.isNak() && waiting == "*GLOFF\r\n")
        state.record.removeGuideLight();
    if (list.isNak())
        return {waiting == stopOutput || waiting == "*ST1\r\n"};
    if (startsWithAny(waiting, {"T1 ", "T2 ", "Ts "}) && list.startsWith(waiting.left(2)))
        return {true};
    if (list.answers("Ea", 8))
        return list.takeObservation(state, true);
    if (list.answers("Ee", 9))
        return list.takeTilts(state, -1);
    if (list.startsWith("OK") && (isSearching || waiting.startsWith("*DHA")))
        return completeWith(state, Status::Good);
    if (list.startsWith("E575") && isSearching)
        return completeWith(state, Status::NotFound);
    if (list.startsWith("*ST") && list.count() > 5 && (restartsOutput || waiting.isEmpty()))
        return takeStatus(list, answer, state);
    if (list.answers("A", 5))
        return state.info[4] = m_battery, list.takeInformation(state);
    if (const QByteArray zeroing = list.settingsWithoutConstant(); list.answers("B", 12) && !zeroing.isEmpty()) {
        state.record.prismConstant.set(stopOutput + zeroing);
        m_metresPerUnit = list.whole(1) == 1 ? metresPerFoot : 1;
        return {true};
    }
    return {.event = list.startsWith("*RCA") ? Verdict::MeasureKey : Verdict::Nothing};
}

// ---- Moving

Outcome Srx::turn(Driver &driver, double horizontal, double zenith, bool)
{
    if (auto error = driver.SetLockMode(false))
        return error;
    const QByteArray recognition = driver.state.isAtrOn ? "*/PA 1,0,1.3000,1.3000\r\n" : "";
    return driver.sendTurn(stopOutput + "*/PA 0,0,1.3000,1.3000\r\n*DHA" + dmsDigits(horizontal) + "VA"
        + dmsDigits(zenith) + "\r\n" + recognition + restartOutput(driver.state));
}

Outcome Srx::setCircle(Driver &driver, double angle)
{
    return driver.SendCommand({stopOutput + circleCommand(angle) + restartOutput(driver.state)});
}

Outcome Srx::planSearch(Driver &driver, SearchKind, SearchPlan &plan)
{
    const T2SearchSettings &window = driver.settings.profile.Search;
    const bool followsLight = window.Mode == SearchByRemoteLight;
    const QByteArray size = packedText(window.RangeHorz) + ',' + packedText(window.RangeVert);
    plan.prepare = stopOutput + (followsLight ? "*/PA 2,1,6.0000,6.0000" : "*/PA 1,1," + size) + "\r\n";
    plan.search = followsLight ? "*SJ101000\r\n" : "*SJ000000\r\n";
    return {};
}

Outcome Srx::joystick(Driver &driver, Direction direction, int speed)
{
    const double steps = QList<double>{0, 11, 13, 16}.value(speed, 0);
    if (auto error = steps > 0 && driver.state.lock != Lock::None ? driver.SetLockMode(false) : Outcome())
        return error;
    const auto [horizontal, zenith] = speedsFor(direction, steps);
    QByteArray text = stopOutput + compose("*JH%+03.0fV%+03.0f\r\n", horizontal, zenith);
    if (steps == 0)
        text += restartOutput(driver.state);
    driver.state.isPollingPaused = steps > 0; // the instrument does not answer polls while it turns
    return driver.SendCommand({text, driver.record().timeoutSeconds + (steps > 0)});
}

} // namespace t2
