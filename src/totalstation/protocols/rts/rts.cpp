#include "totalstation/protocols/rts/rts.h"

#include "foundation/text.h"
#include "text_stationfamilies.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/set/list.h"
#include "totalstation/protocols/values.h"

namespace t2 {

namespace {

constexpr int afterFirstOptionMs = 500;

struct Option {
    size_t word;
    const char *command;
};
constexpr Option options[]
    = {{9, "/Dn 0,"}, {8, "/Dn 1,"}, {7, "/Dn 3,"}, {10, "/Dn 4,"}, {6, "/Do 3,"}, {12, "/Do 4,"}, {13, "/Do 6,"}};

constexpr double maxTiltDegrees = 0.05;

Shot readTrackingRecord(const ListAnswer &list)
{
    constexpr double tenthsPerDegree = 36000;
    if (list.count() == 5) {
        return {validCircleAngle(list.number(3) / tenthsPerDegree), validCircleAngle(list.number(2) / tenthsPerDegree),
            positiveOrUndefined(list.number(1) / 10000)};
    }
    return list.count() == 11
        ? Shot{validCircleAngle(list.number(6)), validCircleAngle(list.number(5)), positiveOrUndefined(list.number(7))}
        : Shot();
}

void takeEquipment(const ListAnswer &list, ModelRecord &record)
{
    if (list.whole(1) == 0)
        for (EDMEntry &mode : record.edm)
            mode = mode.isReflectorless ? EDMEntry() : mode;
    if (list.whole(2) == 1)
        record.levelStart.use = record.levelStop.use = Slot::Off;
    if (list.whole(3) == 1)
        record.removeGuideLight();
}

/// Stores the answer to a query for an option. `setBy` is the command that sets it: "/Dm 3" reads what "/Dn 3" sets,
/// and "/Dp 3" what "/Do 3" sets.
void takeOption(const QByteArray &setBy, const ListAnswer &list, int field, T2EDMConfig &config)
{
    for (const Option &option : options)
        if (setBy + list.text(1).toLatin1() + ',' == option.command && list.whole(field))
            config.words[option.word] = *list.whole(field);
}

bool takeSettings(const ListAnswer &list, const QByteArray &waiting, DriverState &state)
{
    constexpr int battery = 8, temperature = 9;
    if (list.answers("Dq", 1)) {
        takeEquipment(list, state.record);
    } else if (list.answers("De", 6) && isDefined(list.number(3) + list.number(4) + list.number(5))) {
        state.edmConfig = {list.number(3), list.number(4), list.number(5), state.edmConfig.words};
    } else if (waiting.startsWith("/Dm ") && list.startsWith("Dm")) {
        takeOption("/Dn ", list, 4, state.edmConfig);
    } else if (waiting.startsWith("/Dp ") && list.startsWith("Dp")) {
        takeOption("/Do ", list, 2, state.edmConfig);
        if (list.whole(1) == battery)
            state.info[4] = CLoadStr(text::T2InfoBatteryLevel).arg(list.number(2));
        if (list.whole(1) == temperature)
            state.info[2] = CLoadStr(text::T2InfoTemperature).arg(list.number(2) / 10);
    } else if (list.answers("A", 2)) {
        state.info[1] = CLoadStr(text::T2InfoSerialNumber).arg(list.text(1));
    } else {
        return false;
    }
    return true;
}

} // namespace

Verdict Rts::ParseRTS(const Answer &answer, DriverState &state)
{
    const ListAnswer list(answer);
    if (list.acknowledges())
        return {true};
    if (const Shot shot = list.startsWith("Ef") ? readTrackingRecord(list) : Shot(); hasAngles(shot)) {
        // The stream continues while other commands wait, and is no answer to them.
        if (answer.waiting.startsWith("Ef") || answer.waiting.startsWith('\0'))
            return completeWith(state, shot, answer, true);
        return state.track(shot, answer.nowMs, true), Verdict();
    }
    if (const Shot shot = list.plainAngles(); hasAngles(shot))
        return completeWith(state, shot, answer);
    if (list.answers("Ea", 8)) {
        const Verdict verdict = list.takeObservation(state, false);
        return m_isTilted ? state.tracking = {}, completeWith(state, Status::NotLevel) : verdict;
    }
    if (!list.answers("Ee", 9))
        return {takeSettings(list, answer.waiting, state)};
    const Verdict verdict = list.takeTilts(state, 1);
    m_isTilted = std::hypot(state.level.crossTilt, state.level.lengthTilt) > maxTiltDegrees;
    return verdict;
}

Outcome Rts::afterEDMModeSet(Driver &driver)
{
    const EDMEntry *mode = driver.record().edmMode(driver.settings.edmMode);
    if (driver.record().id != model::Rts350 || !mode)
        return {};
    const bool isLoop = mode->command.text.contains("Ef\r\n");
    if (auto error = isLoop ? Outcome() : driver.SendCommand({.text = "\x12", .manner = Command::Lenient}))
        return error;
    if (auto error = driver.SendCommand({mode->command.text}))
        return error;
    driver.record().edmRead.use = isLoop ? Slot::Unsent : Slot::Send;
    driver.state.isTracking &= isLoop;
    // The instrument has no lock, but counts as locked while it streams distances.
    driver.state.lock = isLoop ? Lock::Locked : Lock::None;
    return {};
}

Outcome Rts::GetEDMConfig(Driver &driver)
{
    return driver.SendCommand({"De\r\n/Dm 0\r\n/Dm 1\r\n/Dm 3\r\n/Dm 4\r\n/Dp 3\r\n/Dp 4\r\n/Dp 6\r\n"});
}

Outcome Rts::SetEDMConfig(Driver &driver, const T2EDMConfig &config)
{
    T2EDMConfig &known = driver.state.edmConfig;
    if (config.temperatureCelsius != known.temperatureCelsius
        || config.pressureHectopascals != known.pressureHectopascals) {
        const QByteArray air
            = compose("/De 0.000,0.000,%.0f,%.0f\r\n", config.temperatureCelsius, config.pressureHectopascals);
        if (auto error = driver.SendCommand({air}))
            return error;
        known.temperatureCelsius = config.temperatureCelsius;
        known.pressureHectopascals = config.pressureHectopascals;
    }
    for (const Option &option : options) {
        const int value = config.words[option.word];
        Outcome error;
        if (value != known.words[option.word])
            error = driver.SendCommand({compose("%s%d\r\n", option.command, value)});
        if (error || (&option == options && (error = driver.pause(afterFirstOptionMs))))
            return error;
        known.words[option.word] = value;
    }
    known = config;
    return {};
}

} // namespace t2
