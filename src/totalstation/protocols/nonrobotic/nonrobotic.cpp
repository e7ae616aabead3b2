#include "totalstation/protocols/nonrobotic/nonrobotic.h"

#include "foundation/text.h"
#include "text_stationfamilies.h"
#include "text_totalstation.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/values.h"

namespace t2 {

namespace {

const QByteArray acknowledged = "006";
const QByteArray acknowledgement = "\x06"
                                   "006\x03";
constexpr int turnSeconds = 30;
constexpr int beforeCircleMs = 1000;
constexpr int checksumDigits = 3;

/// Returns whether a record is complete. One that is longer than its values must end in a valid checksum.
bool isIntact(const QByteArray &record, int valuesEnd)
{
    return record.size() >= valuesEnd + checksumDigits ? hasXorChecksum(record) : record.size() >= valuesEnd;
}

/// Reads the zenith angle, a sign and the circle reading from position `first`. A later letter g or m means that the
/// angles are in gons or mils.
Shot readAngles(const QByteArray &record, int first, int secondDigits)
{
    const int width = 5 + secondDigits, end = first + 2 * width + 1;
    if (!isIntact(record, end))
        return {};
    const auto letter = std::find_if(record.begin() + end, record.end(), [](char c) { return c >= 'a' && c <= 'z'; });
    const char unit = letter == record.end() ? 'd' : *letter;
    const auto angle = [&](int at) {
        if (unit != 'g' && unit != 'm')
            return dmsAt(record, at, secondDigits);
        const double hundreds = digitsAt(record, at, width) / std::pow(10, width - 3);
        return validCircleAngle(hundreds * (unit == 'g' ? degreesPerGon : 10 * degreesPerMil));
    };
    const Shot shot{signedCircle(record[first + width], angle(first + width + 1)), angle(first)};
    return hasAngles(shot) ? shot : Shot();
}

Shot readAngleRecord(const QByteArray &record)
{
    return startsWithAny(record, {"<", "'"}) ? readAngles(record, 1, record[0] == '<' ? 2 : 3) : Shot();
}

/// Returns the distance in metres; 0 if the instrument measured none, undefined if the record cannot be read.
double readDistanceRecord(const QByteArray &record)
{
    const int unitAt = record.startsWith('?') ? 10 : 11;
    if (!startsWithAny(record, {"?", "("}) || !isIntact(record, unitAt + 1))
        return undefined;
    const double factor = record[unitAt] == 'm' ? 1 : record[unitAt] == 'f' ? metresPerFoot : undefined;
    return numberOf(GetSubstring(record, 1, unitAt - 1)) * factor / (record[0] == '?' ? 1000 : 10000);
}

Verdict takeRecord(const Answer &answer, DriverState &state, bool needsAngles)
{
    constexpr int anglesAfterDistance = 11;
    if (const Shot shot = readAngleRecord(answer.text); hasAngles(shot))
        return completeWith(state, shot, answer);
    const double distance = readDistanceRecord(answer.text);
    Shot shot = needsAngles ? readAngles(answer.text, anglesAfterDistance, 2) : state.single;
    shot.slope = positiveOrUndefined(distance);
    return isDefined(distance) && (hasAngles(shot) || !needsAngles) ? completeWith(state, shot, answer, true)
                                                                    : Verdict();
}

/// Handles an accepted command, and returns whether that ends the waiting part. Acceptance of the commands sent after
/// connecting shows which features the instrument has.
bool takeAcknowledgement(const QByteArray &command, ModelRecord &record)
{
    if (command.startsWith("TMP")) {
        record.turn.use = Slot::Unsent;
        record.turn.timeoutSeconds = turnSeconds;
    } else if (command == "ZB1041\x03") {
        record.edm[2].command.use = record.edm[3].command.use = Slot::Send;
    } else if (command == "Z34093\x03" || command == "Z32091\x03") {
        const QByteArray before = record.edmMode(2) ? "ZB0040\x03" : record.id == model::NonRoboticDelay ? command : "";
        record.edm[command == "Z34093\x03" ? 0 : 1].command.set(before + command);
    } else if (command == "ZA1042\x03") {
        record.guideLightOff.use = record.guideLight3.use = Slot::Send;
    } else {
        return startsWithAny(command, {"<060", "(040", "?063", "Z10091", "Z12089", "ZB0040", "ZA0043", "J"});
    }
    return true;
}

QByteArray circleCommand(double angle) { return AppendXorChecksum("J+" + dmsDigits(angle) + 'd'); }

} // namespace

Verdict NonRobotic::ParseNonRobotic(const Answer &answer, DriverState &state)
{
    if (answer.text == acknowledged)
        return {takeAcknowledgement(answer.waiting, state.record)};
    if (answer.waiting == "C067\x03") {
        const bool isTaken = takeRecord(answer, state, state.record.completeObservation.exists()).completes;
        return {isTaken, isTaken ? acknowledgement : QByteArray()};
    }
    if (answer.text.startsWith("TMS") && answer.waiting.startsWith("TFA"))
        return {true, acknowledgement};
    // The instrument repeats a record until it is acknowledged. Without that, the record could be taken for the next
    // point.
    return {false, startsWithAny(answer.text, {"<", "'", "?", "("}) ? acknowledgement : QByteArray()};
}

Outcome NonRobotic::turn(Driver &driver, double horizontal, double zenith, bool)
{
    return driver.sendTurn(AppendXorChecksum("TFA+" + dmsDigits(zenith) + '+' + dmsDigits(horizontal) + 'd'));
}

Outcome NonRobotic::setCircle(Driver &driver, double angle)
{
    if (auto error = driver.pause(driver.record().id == model::R300 ? beforeCircleMs : 0))
        return error;
    return driver.SendCommand({"J074\x03" + circleCommand(angle)});
}

Verdict Nts::ParseNTS(const Answer &answer, DriverState &state)
{
    if (answer.waiting == "C067\x03\r\n")
        return answer.text.startsWith('(') ? Verdict() : takeRecord(answer, state, true);
    if (answer.waiting != "IZZZ\x03\r\n") {
        return {answer.text == acknowledged
            && startsWithAny(answer.waiting, {"Z10091", "Z34093", "Z32091", "I\\00", "I\\11", "I\\22", "J074", "J+"})};
    }
    const QString line = QString::fromLatin1(answer.text);
    if (answer.text.startsWith(acknowledged)) {
        m_nextInformation = Information::Model;
    } else if (m_nextInformation == Information::Model) {
        state.info[0] = CLoadStr(text::T2InfoModel) + line;
        m_nextInformation = Information::Serial;
    } else if (std::exchange(m_nextInformation, Information::NotAsked) == Information::Serial) {
        state.info[1] = CLoadStr(text::T2InfoSerialNumber).arg(line);
        return {true};
    }
    return {};
}

Outcome Nts::setCircle(Driver &driver, double angle)
{
    return driver.SendCommand({"J074\x03\r\n" + circleCommand(angle) + "\r\n"});
}

} // namespace t2
