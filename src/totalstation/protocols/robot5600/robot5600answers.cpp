#include "totalstation/protocols/robot5600/robot5600.h"

#include "foundation/text.h"
#include "text_stationfamilies.h"
#include "text_totalstation.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/values.h"
#include <QMap>

namespace t2 {

namespace {

enum Label {
    Horizontal = 7,
    Vertical = 8, // in a streamed list, the state of the lock
    Slope = 9,
    Battery = 13, // writing this register starts a search
    LevelCheck = 20,
    LockState = 32,
    Serial = 55,
    CircleOffset = 102,
    Handshake = 127,
    CrossTilt = 139,
    LengthTilt = 140,
    Name = 157,
    StreamedHorizontal = 165,
    StreamedVertical = 166,
    Program = 201,
};

double fromGons(double gons) { return validCircleAngle(gons * degreesPerGon); }

/// Reads a streamed list. One unreadable value rejects the whole list, so that both angles are of the same moment.
Verdict takeStream(const Answer &answer, const QByteArray &command, DriverState &state)
{
    const QByteArray list = QByteArray(answer.text).replace('=', ',').replace('A', '0').replace('D', '0');
    QMap<int, double> values;
    for (int field = 1; field < CountFields(list, ','); field += 2) {
        const auto label = GetFieldInt(list, ',', field);
        const auto value = GetFieldDouble(list, ',', field + 1);
        if (!label || !value)
            return {};
        values[*label] = *value;
    }
    const Shot shot{fromGons(values.value(StreamedHorizontal, undefined)),
        fromGons(values.value(StreamedVertical, undefined)), positiveOrUndefined(values.value(Slope))};
    if (values.contains(CrossTilt) && values.contains(LengthTilt))
        state.level = {Status::Good, values[CrossTilt] * degreesPerGon, values[LengthTilt] * degreesPerGon};
    if (values.contains(Vertical))
        state.lock = values[Vertical] == 1 && (state.isLockWanted || shot.zenith > 180) ? Lock::Locked : Lock::None;
    if ((command == "Angle" && hasAngles(shot)) || (command == "Distance" && isDefined(shot.slope)))
        return completeWith(state, shot, answer);
    if (command.isEmpty() && isDefined(shot.slope) && state.isTracking && state.lock == Lock::Locked)
        state.track(shot, answer.nowMs, false);
    return {command == "RD,8" && values.contains(Vertical)};
}

Verdict takeDistance(double metres, const Answer &answer, DriverState &state)
{
    const Shot shot{state.single.horizontal, state.single.zenith, positiveOrUndefined(metres)};
    return isDefined(shot.slope) ? completeWith(state, shot, answer) : Verdict();
}

void takeLock(int value, DriverState &state)
{
    constexpr int searching = 4, locked = 5, tilted = 8;
    const int lock = value >= tilted ? value - tilted : value;
    state.lock = lock == locked ? Lock::Locked : lock == searching ? Lock::Lost : Lock::None;
    state.isLevelled = value < tilted;
}

Verdict takeRegister(int label, const Answer &answer, DriverState &state)
{
    const QByteArray text = answer.text.startsWith("G,") ? answer.text.mid(2) : answer.text;
    if (GetFieldInt(text, '=', 0) != label)
        return {};
    const double value = GetFieldDouble(text, '=', 1).value_or(undefined);
    const auto whole = GetFieldInt(text, '=', 1);
    const QString words = QString::fromLatin1(text).section(u'=', 1).remove(u'"');
    switch (label) {
    case Horizontal:
    case CircleOffset:
        state.single = {.horizontal = label == Horizontal ? fromGons(value) : value * degreesPerGon};
        return {isDefined(state.single.horizontal)};
    case Vertical:
        state.single.zenith = fromGons(value);
        if (!isDefined(state.single.zenith))
            return {};
        return completeWith(state, state.isLevelled ? Status::Good : Status::NotLevel);
    case Slope:
        return takeDistance(value, answer, state);
    case Battery:
        state.info[4] = CLoadStr(text::T2InfoBatteryPercent).arg(whole.value_or(0) * 20.0);
        return {true};
    case LockState:
        return whole ? takeLock(*whole, state), Verdict{true} : Verdict();
    case Serial:
        state.info[1] = CLoadStr(text::T2InfoSerial).arg(whole.value_or(0));
        return {true};
    case Name:
        state.info[0] = CLoadStr(text::T2InfoModel) + words;
        return {true};
    case Program:
        state.info[2] = CLoadStr(text::T2InfoProgram) + words;
        return {true};
    }
    return {label == Handshake};
}

Verdict takeWriteResult(int label, double code, DriverState &state)
{
    const QList<double> done{240.0, 240.8}, found{159240.0, 159.1224}, notFound{158240.0, 158.1224};
    if (label == Battery && (found + notFound).contains(code))
        return completeWith(state, found.contains(code) ? Status::Good : Status::NotFound);
    if (label == LevelCheck && (done + QList{233240.0, 233.1524}).contains(code)) {
        state.isLevelled = done.contains(code);
        return completeWith(state, state.isLevelled ? Status::Good : Status::NotLevel);
    }
    const QMap<int, QList<double>> accepted{{0, done}, {3, done}, {4, done}, {7, done}, {8, done}, {16, done},
        {15, done + QList{158240.0, 159240.0}}, {17, {240.0}}, {51, {240.0, 0.6}}, {52, {240.0, 0.6}},
        {67, {240.0, 0.6}}, {CircleOffset, {240.0, 0, 0.6}}, {Handshake, {240.0, 0}}, {Name, {40.0, 0.15}}};
    return {accepted.value(label).contains(code)};
}

} // namespace

Verdict Robot5600::Parse5600Robot(const Answer &answer, DriverState &state)
{
    const QByteArray &text = answer.text;
    const QByteArray command = QByteArray(answer.waiting).replace('\x04', "");
    if (command.startsWith('?'))
        return {text.contains('>') || answer.settings.profile.Radio.GetConnection() == CRadio::ExternalModem};
    if (startsWithAny(text, {"A,", "D,"})) {
        const bool isWanted = QByteArrayList{"", "Angle", "Distance", "RD,8", "WA,157=3"}.contains(command);
        return isWanted ? takeStream(answer, command, state) : Verdict();
    }
    if (command.startsWith("AT"))
        return {text == "0.6" || text == "1.6"};
    if (command == "RG")
        return takeDistance(GetFieldDouble(text, '=', 3).value_or(undefined), answer, state);
    const int label = GetFieldInt(GetField(command, '=', 0).value_or(""), ',', 1).value_or(-1);
    if (command.startsWith("RG"))
        return takeRegister(label, answer, state);
    const auto code = GetFieldDouble(text, '=', 0);
    return code && startsWithAny(command, {"PV", "WX", "WG", "WA"}) ? takeWriteResult(label, *code, state) : Verdict();
}

} // namespace t2
