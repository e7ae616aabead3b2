#include "totalstation/protocols/trigger/trigger.h"

#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/values.h"
#include <QMap>

namespace t2 {

namespace {

enum Label { Horizontal = 7, Vertical = 8, Slope = 9 };

/// The time to let the prompt after the last answer arrive, because it would acknowledge the next command.
constexpr int promptMs = 100;

QMap<int, QByteArray> readItems(QByteArray text)
{
    for (const char gap : {'\r', '\n', '\x04', '>', ','})
        text.replace(gap, ' ');
    QMap<int, QByteArray> items;
    for (const QByteArray &item : text.split(' '))
        if (const auto label = GetFieldInt(item, '=', 0); label && CountFields(item, '=') == 2)
            items[*label] = *GetField(item, '=', 1);
    return items;
}

} // namespace

Verdict Trigger::ParseTrigger(const Answer &answer, DriverState &state)
{
    if (startsWithAny(answer.waiting, {"WG,21", "WG,27", "WG,26", "WS=P", "TG"}))
        return {startsWithAny(answer.text, {"\x04", ">"})};
    if (!answer.waiting.startsWith("RG"))
        return {};
    const QMap<int, QByteArray> items = readItems(answer.text);
    const auto label = GetFieldInt(answer.waiting.trimmed(), ',', 1);
    const auto has = [&](Label wanted) { return items.contains(wanted) && label.value_or(wanted) == wanted; };
    Shot &shot = state.single;
    if (has(Horizontal))
        shot = {.horizontal = validCircleAngle(packedAngle(items[Horizontal]))};
    if (has(Vertical))
        shot.zenith = validCircleAngle(packedAngle(items[Vertical]));
    if (has(Slope))
        shot.slope = fromProjectUnit(numberOf(items[Slope]), answer.settings);
    if (label == Horizontal)
        return {has(Horizontal) && isDefined(shot.horizontal)};
    const bool hasDistance = has(Slope) && isDefined(shot.slope);
    const bool wantsDistance = answer.awaited == Awaited::Distance || label == Slope;
    const bool isComplete = wantsDistance ? hasDistance : has(Vertical) && hasAngles(shot);
    return isComplete ? completeWith(state, Shot(shot), answer) : Verdict();
}

Outcome Trigger::turn(Driver &driver, double horizontal, double zenith, bool)
{
    if (auto error = driver.pause(promptMs))
        return error;
    const QByteArray start = driver.record().family == Family::Plain5600 ? "WS=PH5V5\r\n" : "WS=PH50V50\r\n";
    return driver.sendTurn("WG,27=" + packedText(horizontal) + "\r\nWG,26=" + packedText(zenith) + "\r\n" + start);
}

Outcome Trigger::setCircle(Driver &driver, double angle)
{
    const Outcome error = driver.pause(promptMs);
    return error ? error : driver.SendCommand({"WG,21=" + packedText(angle) + "\r\n"});
}

} // namespace t2
