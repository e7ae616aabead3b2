#include "totalstation/protocols/basic/basic.h"

#include "foundation/text.h"
#include "text_stationfamilies.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/values.h"
#include "units/surveyutility.h"
#include <QRegularExpression>

namespace t2 {

namespace {

using Word = T2EDMConfig::Word;

struct Item {
    QByteArray keyword;
    QByteArray value;
};

/// Returns the keyword that matches `pattern`, with its value up to the next keyword; nullopt unless exactly one
/// keyword matches.
std::optional<Item> onlyItem(const QByteArray &text, const char *pattern)
{
    const QRegularExpression item(QStringLiteral("(%1)([^A-Z]*)(?=[A-Z]{3}|$)").arg(QLatin1String(pattern)));
    const QString line = QString::fromLatin1(text).remove(u' ');
    const auto match = item.match(line);
    if (!match.hasMatch() || line.count(QRegularExpression(QLatin1String(pattern))) != 1)
        return std::nullopt;
    return Item{match.captured(1).toLatin1(), match.captured(2).toLatin1()};
}

/// Reads degrees, minutes and seconds that are separated by points. A third digit of the seconds is tenths.
double pointedDms(const QByteArray &text)
{
    const QByteArrayList parts = text.split('.');
    if (parts.size() != 3 || parts[1].size() != 2)
        return undefined;
    return packedAngle(parts[0] + '.' + parts[1] + parts[2]);
}

Verdict takeShot(const QByteArray &text, const QByteArray &command, const Answer &answer, DriverState &state)
{
    const auto horizontal = onlyItem(text, "HH[DCGM]"), vertical = onlyItem(text, "V[VCH][DCGM]");
    if (!horizontal || !vertical)
        return {};
    Shot shot{validCircleAngle(Basic::ParseBasicAngle(horizontal->keyword, horizontal->value)),
        validCircleAngle(Basic::ParseBasicAngle(vertical->keyword, vertical->value))};
    if (const auto slope = onlyItem(text, "SL[MF]"); slope && command != "e")
        shot.slope = Basic::ParseBasicDistance(slope->keyword, slope->value);
    const bool isComplete = hasAngles(shot) && (isDefined(shot.slope) || command == "e" || command.isEmpty());
    return isComplete ? completeWith(state, shot, answer, isDefined(shot.slope)) : Verdict();
}

void takeTilt(const QByteArray &text, DriverState &state)
{
    QByteArray angle = text.mid(text.lastIndexOf('_') + 1).replace("leveling", "").replace(' ', "").replace(':', "");
    const double tilt = pointedDms(angle.replace('\xDF', '.').replace('\'', '.').replace('"', ""));
    (text.startsWith('X') ? state.level.crossTilt : state.level.lengthTilt) = tilt;
    state.level.status = Status::Good;
}

void takeAtmosphere(const QByteArray &text, T2EDMConfig &config)
{
    using enum CSurveyUtility::TemperatureUnit;
    using enum CSurveyUtility::PressureUnit;
    const auto temperature = onlyItem(text, "TE[CF]"), pressure = onlyItem(text, "PR[BMI]");
    const double ppm = numberOf(onlyItem(text, "PPM").value_or(Item()).value);
    T2EDMConfig read{0, 0, ppm, config.words};
    if (temperature && pressure) {
        const char unit = pressure->keyword.back();
        read.temperatureCelsius = CSurveyUtility::ConvertTemperature(
            numberOf(temperature->value), temperature->keyword == "TEF" ? Fahrenheit : Celsius, Celsius);
        read.pressureHectopascals = CSurveyUtility::ConvertPressure(numberOf(pressure->value),
            unit == 'M'       ? MillimetresOfMercury
                : unit == 'I' ? InchesOfMercury
                              : Hectopascals,
            Hectopascals);
    }
    if (bool(temperature) == bool(pressure) && isDefined(read.temperatureCelsius + read.pressureHectopascals + ppm))
        config = read;
}

bool takeSettings(const QByteArray &text, const QByteArray &command, T2EDMConfig &config)
{
    const auto whole = [&](int field) { return GetFieldInt(text, ':', field); };
    if (command == "f")
        return takeAtmosphere(text, config), true;
    if (command == "03010" && text.startsWith("Setting1:") && whole(1) && whole(4) && whole(5)) {
        config.words[Word::AtmosphereMode] = *whole(1);
        config.words[Word::Refraction] = *whole(4);
        config.words[Word::Compensator] = *whole(5);
        return true;
    }
    if (command == "02214" && whole(1))
        return config.words[Word::Plummet] = *whole(1), true;
    double *value = command == "02320" ? &config.temperatureCelsius
        : command == "02330"           ? &config.pressureHectopascals
        : command == "02340"           ? &config.ppm
                                       : nullptr;
    const double number = numberOf(QString::fromLatin1(text).remove(QRegularExpression("[^-+.0-9]")).toLatin1());
    if (value && isDefined(number))
        return *value = number, true;
    return (command == "03020" && text.startsWith("Setting2:")) || (command == "03040" && text.startsWith("Setting4:"))
        || (command == "03060" && text.startsWith("Setting6:"));
}

} // namespace

double Basic::ParseBasicAngle(const QByteArray &keyword, const QByteArray &value)
{
    if (keyword.endsWith('D'))
        return pointedDms(value);
    return numberOf(value)
        * (keyword.endsWith('C')        ? 1
                : keyword.endsWith('G') ? degreesPerGon
                : keyword.endsWith('M') ? degreesPerMil
                                        : undefined);
}

double Basic::ParseBasicDistance(const QByteArray &keyword, const QByteArray &value)
{
    return positiveOrUndefined(numberOf(value)
        * (keyword.endsWith('M')        ? 1
                : keyword.endsWith('F') ? metresPerFoot
                                        : undefined));
}

bool Basic::takeInformation(const QByteArray &text, const QByteArray &command, DriverState &state)
{
    const QString line = QString::fromLatin1(text);
    if (command == "03900")
        state.info[1] = CLoadStr(text::T2InfoSerialNumber).arg(line);
    else if (command == "00101")
        SetInstrumentModelCode(line);
    else if (command == "02240")
        state.info[4] = CLoadStr(text::T2InfoBatteryPower).arg(line.section(u':', 1));
    else if (text.startsWith('V'))
        SetInstrumentVersion(line);
    else
        return false;
    return true;
}

Verdict Basic::ParseBasic(const Answer &answer, DriverState &state)
{
    const QByteArray text = QByteArray(answer.text).replace('\r', "").replace('\n', "");
    const QByteArray command = answer.waiting.trimmed();
    const QByteArrayList errors{
        "Er:Unsuitable Condition", "Er:Target is too close", "Er:Mismatched Target", "Er:Too strong Sunlight"};
    if (text == "i" || text == "j" || text.isEmpty())
        return {text == "i" && answer.awaited == Awaited::Nothing};
    if (text == "Wa:Out of tilt range")
        return completeWith(state, Status::NotLevel);
    if (errors.contains(text))
        return completeWith(state, Status::NoDistance, int(errors.indexOf(text)) + 1);
    if (startsWithAny(text, {"X_leveling", "Y_leveling"}))
        return takeTilt(text, state), Verdict();
    if (text.startsWith("Out"))
        return state.status = state.level.status = Status::NotLevel, Verdict();
    if (QByteArrayList{"", "e", "a", "02020", "02022", "02023", "02013"}.contains(command))
        return takeShot(text, command, answer, state);
    return {takeSettings(text, command, state.edmConfig) || takeInformation(text, command, state)};
}

} // namespace t2
