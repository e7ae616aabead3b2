#include "totalstation/protocols/gsi/gsi.h"

#include "foundation/text.h"
#include "text_stationfamilies.h"
#include "text_totalstation.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/values.h"
#include <QMap>

namespace t2 {

namespace {

enum WordIndex { Serial = 12, Type = 13, Horizontal = 21, Vertical = 22, Slope = 31, CrossTilt = 61, LengthTilt = 62 };
enum AngleUnit : char { Gon = '2', Degrees = '3', Dms = '4' };
enum Setting { Battery = 90, Supply = 182 };

struct Word {
    int index = 0;
    char unit = 0;
    char sign = 0;
    QByteArray value = {};

    double digits() const { return digitsAt(value, 0, value.size()); }
    /// Returns the angle in degrees, without its sign.
    double angle() const
    {
        if (unit == Dms)
            return dmsAt(value, 0, 3, int(value.size()) - 5);
        return validCircleAngle(digits() / 100000 * (unit == Gon ? degreesPerGon : unit == Degrees ? 1 : undefined));
    }
    double reading() const { return signedCircle(sign, angle()); }
    double metres() const
    {
        const QMap<char, double> factors{{'0', 0.001}, {'1', 0.0003048}, {'6', 0.0001}, {'7', 0.00003048}, {'8', 1e-5}};
        return sign == '+' ? digits() * factors.value(unit, undefined) : undefined;
    }
};

/// Reads the data words of a line, with eight digits each, or sixteen if the line begins with "*". Returns an empty
/// list if the line does not fit this form, because some of its digits alone would be a believable wrong number.
QList<Word> readWords(const QByteArray &line)
{
    constexpr int head = 7;
    const bool isLong = line.startsWith('*');
    const int digits = isLong ? 16 : 8, wordAndBlank = head + digits + 1;
    QList<Word> words;
    for (qsizetype at = isLong; at < line.size(); at += wordAndBlank) {
        const QByteArray word = line.mid(at, wordAndBlank).leftJustified(wordAndBlank, ' ');
        if (!word.endsWith(' ') || !isDefined(digitsAt(word, 0, 2)))
            return {};
        words.append({word.left(2).toInt(), word[5], word[6], word.mid(head, digits)});
    }
    return words;
}

void removeAutomation(ModelRecord &record)
{
    record.search.use = record.atrOn.use = record.atrOff.use = Slot::Off;
    record.hasJoystick = false;
}

void takeType(QByteArray type, DriverState &state)
{
    type = type.trimmed();
    while (type.startsWith('0'))
        type.remove(0, 1);
    state.info[0] = CLoadStr(text::T2InfoModel) + QString::fromLatin1(type);
    if (!type.contains('R'))
        state.record.edm[2] = state.record.edm[3] = {};
    if (!type.contains('u') && !type.contains('p'))
        removeAutomation(state.record);
}

Verdict takeSetting(const QByteArray &command, const QByteArray &text, DriverState &state)
{
    const auto setting = GetFieldInt(command, '/', 1);
    const auto value = GetFieldDouble(text, '/', 1);
    if (!setting || setting != GetFieldInt(text, '/', 0))
        return {};
    const double percentPerStep = state.record.id == model::Disto3D ? 10 : 100.0 / 9;
    if (value && setting == Battery)
        state.info[4] = CLoadStr(text::T2InfoBatteryCharge).arg(*value * percentPerStep, 0, 'f', 0);
    if (value && setting == Supply)
        state.info[2] = CLoadStr(text::T2InfoSupply).arg(*value / 100, 0, 'f', 2);
    return {true};
}

} // namespace

void Gsi::takeUnknownCommand(const QByteArray &command, ModelRecord &record)
{
    m_refusesPassword |= command == "PASSWORD";
    m_lacksFirstLightCommands |= command == "SET/80/0";
    m_refusesToClearDistance |= command == "SET/160/0";
    if (command == "CONF/151" || (command == "GSI/EXTEND" && m_refusesPassword)) {
        removeAutomation(record);
        record.turn.use = Slot::Off;
    }
    if (command == "SET/35/0" && m_lacksFirstLightCommands)
        record.removeGuideLight();
    if (command == "SET/36/0")
        record.laserOn.use = record.laserOff.use = Slot::Off;
    if (command == "SET/158/0")
        record.atrOn.use = record.atrOff.use = Slot::Off;
    if (command == "GET/I/WI13")
        record.edm = {};
    if (command == "GET/M/WI61" || command == "GET/I/WI61")
        record.levelRead.use = Slot::Off;
}

Verdict Gsi::takeError(int number, const QByteArray &command, DriverState &state)
{
    if (number == UnknownCommand)
        takeUnknownCommand(command, state.record);
    const QMap<int, Status> known{{Busy, Status::GsiBusy}, {NoDistance, Status::NoDistance},
        {NotLevel, Status::NotLevel}, {OutOfPosition, Status::GsiOutOfPosition},
        {UnknownCommand, command.startsWith("POSIT/S/") ? Status::NotFound : Status::Error}};
    return completeWith(state, known.value(number, Status::Error), number);
}

Verdict Gsi::takeWord(const Answer &answer, int wantedIndex, DriverState &state) const
{
    const Word word = readWords(answer.text).value(0);
    if (word.index != wantedIndex)
        return {};
    if (word.index == Serial)
        state.info[1] = CLoadStr(text::T2InfoSerial).arg(word.value.toLongLong());
    if (word.index == Type)
        takeType(word.value, state);
    if (word.index == CrossTilt || word.index == LengthTilt) {
        if (!isDefined(word.angle()))
            return {};
        (word.index == CrossTilt ? state.level.crossTilt : state.level.lengthTilt)
            = word.sign == '-' ? -word.angle() : word.angle();
        return completeWith(state, Status::Good);
    }
    if (word.index != Horizontal && word.index != Vertical && word.index != Slope)
        return {true};
    const double value = word.index == Slope ? word.metres() : word.reading();
    if (!isDefined(value))
        return {};
    Shot &shot = state.single;
    if (word.index == Horizontal)
        return shot = {.horizontal = value}, Verdict{true};
    if (word.index == Slope)
        shot.slope = positiveOrUndefined(value);
    else
        shot.zenith = value;
    state.track(shot, answer.nowMs, false);
    // An instrument that refuses to clear its last distance may have reported that one again.
    return completeWith(state, m_refusesToClearDistance ? Status::Error : Status::Good);
}

Verdict Gsi::ParseGSI(const Answer &answer, DriverState &state)
{
    const QByteArray &text = answer.text;
    const QByteArray command = answer.waiting.trimmed();
    if (const auto number = text.size() > 2 && text[0] == '@' ? GetFieldInt(text, text[1], 1) : std::nullopt)
        return takeError(*number, command, state);
    if (command.startsWith("CONF/"))
        return takeSetting(command, text, state);
    if (command.startsWith("GET/"))
        return takeWord(answer, GetFieldInt(command, 'I', int(command.count('I'))).value_or(-1), state);
    if (!text.startsWith('?'))
        return {};
    m_refusesToClearDistance &= command != "SET/160/0";
    if (command.startsWith("POSIT/"))
        return completeWith(state, Status::Good);
    return {command == "a" || command == "c" || startsWithAny(command, {"SET/", "PUT/", "PASSWORD", "GSI/EXTEND"})};
}

Verdict Gsi8::ParseGSI8(const Answer &answer, DriverState &state)
{
    if (answer.text.startsWith("@E158"))
        return completeWith(state, Status::NotLevel, Gsi::NotLevel);
    if (answer.text.startsWith("@E127") && answer.waiting == "u\r\n") {
        state.record.distance.text = "B\r\n"; // this shot fails, and the next one uses the other command
        return {true};
    }
    Shot shot;
    for (const Word &word : readWords(answer.text)) {
        if (word.index == Horizontal)
            shot.horizontal = word.reading();
        if (word.index == Vertical)
            shot.zenith = word.reading();
        if (word.index == Slope && !isDefined(word.metres()))
            return {};
        if (word.index == Slope && answer.waiting != "p\r\n")
            shot.slope = positiveOrUndefined(word.metres());
    }
    const bool isAsked = startsWithAny(answer.waiting, {"p\r", "u\r", "B\r"}) && !answer.text.startsWith('?');
    return isAsked && hasAngles(shot) ? completeWith(state, shot, answer) : Verdict();
}

} // namespace t2
