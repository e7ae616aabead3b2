#include "totalstation/protocols/elta/elta.h"

#include "foundation/text.h"
#include "text_stationfamilies.h"
#include "text_totalstation.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/values.h"

namespace t2 {

namespace {

Shot readShot(const Answer &answer)
{
    const QByteArrayList tokens = QByteArray(answer.text).replace('|', ' ').simplified().split(' ');
    const auto after = [&](const char *name) {
        return tokens.contains(name) ? tokens.value(tokens.lastIndexOf(name) + 1) : QByteArray();
    };
    const auto angle = [&](const char *name) {
        const double factor = tokens.contains("deg") ? 1
            : tokens.contains("grd")                 ? degreesPerGon
            : tokens.contains("mil")                 ? degreesPerMil
                                                     : undefined;
        return validCircleAngle(isDefined(factor) ? numberOf(after(name)) * factor : packedAngle(after(name)));
    };
    const double distance = positiveOrUndefined(numberOf(after("SD")));
    const double metres = tokens.contains("m") ? distance
        : tokens.contains("ft")                ? distance * metresPerFoot
                                               : fromProjectUnit(distance, answer.settings);
    return {angle("Hz"), angle("V1"), metres};
}

} // namespace

Verdict Elta::ParseElta(const Answer &answer, DriverState &state)
{
    const QByteArray &text = answer.text, &waiting = answer.waiting;
    if (startsWithAny(waiting, {"FMS", "FMW"})) {
        const Shot shot = readShot(answer);
        const bool isComplete = hasAngles(shot) && (waiting.startsWith("FMW") || isDefined(shot.slope));
        return isComplete ? completeWith(state, shot, answer) : Verdict();
    }
    const QString value = QString::fromLatin1(GetField(text, '|', 1).value_or("")).trimmed();
    if (waiting.startsWith("?K00a") && text.startsWith("!K00a"))
        return state.info[1] = CLoadStr(text::T2InfoSerial).arg(value.toLongLong()), Verdict{true};
    if (waiting.startsWith("?K00A") && text.startsWith("!K00A"))
        return state.info[2] = CLoadStr(text::T2InfoSoftware).arg(value), Verdict{true};
    return {startsWithAny(waiting, {"!KHz", "!KA "}) && text.startsWith('Q')};
}

Outcome Elta::setCircle(Driver &driver, double angle)
{
    constexpr int width = 16;
    return driver.SendCommand({"!KHz   |" + packedText(angle).rightJustified(width) + " DMS \r\n"});
}

} // namespace t2
