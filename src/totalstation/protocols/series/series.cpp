#include "totalstation/protocols/series/series.h"

#include "foundation/text.h"
#include "text_stationfamilies.h"
#include "text_totalstation.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/values.h"
#include <numeric>

namespace t2 {

namespace {

const QByteArray head = "\x01"
                        "CT\x02";

// The port drops control characters, so an ACK and a NAK differ only in their check characters.
constexpr char ackCheck = '=';
const QByteArray nakChecks = "LQ";

void offerReflectorless(ModelRecord &record)
{
    const QByteArray prism = Series::framed("!TGTP"), none = Series::framed("!TGTR") + Series::framed("!TGTN");
    for (size_t mode = 0; mode < 4; ++mode) {
        record.edm[mode].command.set(
            (mode < 2 ? prism : none) + Series::framed("$DNX") + Series::framed(mode % 2 ? "$TRK" : "$MSR"));
    }
}

Verdict takeAcknowledgement(const QByteArray &command, char check, ModelRecord &record)
{
    if (check == ackCheck && startsWithAny(command, {"!TGTR", "!TGTN"}))
        return offerReflectorless(record), Verdict{true};
    return {!nakChecks.contains(check)
        && startsWithAny(command, {"\x06", "$MSR", "$TRK", "$DNX", "$DOF", "!TGTP", "!HAN"})};
}

/// Returns the value after `name` in the second field; empty if `text` does not have this number of fields, or the
/// second has another name.
QByteArray valueOf(const QByteArray &text, int fields, const char *name)
{
    const QByteArray field = CountFields(text, ' ') == fields ? *GetField(text, ' ', 1) : QByteArray();
    const char mark = text.contains(':') ? ':' : '#';
    return field.startsWith(name) ? GetField(field, mark, 1).value_or("") : QByteArray();
}

double angleOf(const QByteArray &text, const char *name) { return dmsAt(valueOf(text, 2, name), 0, 3, 4); }

} // namespace

QByteArray Series::framed(const QByteArray &command)
{
    const QByteArray text = head + command + '\x03';
    return text + char(std::accumulate(text.begin() + 1, text.end(), 0) % 64 + 32) + "\x04\r\n";
}

bool Series::takeConditions(const QByteArray &text)
{
    const QByteArray conditions = GetField(text, ':', 1).value_or("");
    if (!text.startsWith("TCCND:"))
        return false;
    const QByteArray unit = conditions.mid(digitsAt(conditions, 9, 1) <= 5 ? 10 : 9, 1);
    if (unit.isEmpty())
        return false;
    m_metresPerDigit = unit == "F" ? 1.2 / 3937 : unit == "I" || unit == "N" ? metresPerFoot / 1000 : 0.0001;
    return true;
}

Verdict Series::ParseSeries(const Answer &answer, DriverState &state)
{
    if (answer.text.isEmpty())
        return {};
    const QByteArray text = answer.text.chopped(1);
    const QByteArray command = answer.waiting.mid(head.size());
    if (text == "TC")
        return takeAcknowledgement(command, answer.text.back(), state.record);
    if (command.startsWith("?CND"))
        return {takeConditions(text)};
    Shot shot = state.single;
    if (command.startsWith("?HAN") && isDefined(angleOf(text, "HA")))
        return state.single = {.horizontal = angleOf(text, "HA")}, Verdict{true};
    if (command.startsWith("?VAN") && isDefined(shot.zenith = angleOf(text, "VA")))
        return completeWith(state, shot, answer);
    if (answer.waiting == "DISTANCE") {
        const double digits = numberOf(valueOf(text, 4, "SD"));
        shot.slope = m_metresPerDigit ? positiveOrUndefined(digits * *m_metresPerDigit)
                                      : fromProjectUnit(digits / 1000, answer.settings);
        return isDefined(digits) ? completeWith(state, shot, answer) : Verdict();
    }
    const int number = GetFieldInt(text, ':', 1).value_or(0);
    if (command.startsWith("?BAT") && text.startsWith("TCBAT"))
        return state.info[4] = CLoadStr(text::T2InfoBatteryCharge).arg(number * 20.0), Verdict{true};
    if (command.startsWith("?SER") && text.startsWith("TCSER"))
        return state.info[1] = CLoadStr(text::T2InfoSerial).arg(number), Verdict{true};
    return {};
}

Outcome Series::setCircle(Driver &driver, double angle)
{
    return driver.SendCommand({framed("!HAN" + dmsDigits(angle))});
}

} // namespace t2
