#include "totalstation/protocols/rts/rts.h"

#include "totalstation/protocols/fields.h"

namespace t2 {

namespace {

constexpr int afterFirstOptionMs = 500;

struct Option {
    size_t word;
    const char *command;
};
constexpr Option options[]
    = {{9, "/Dn 0,"}, {8, "/Dn 1,"}, {7, "/Dn 3,"}, {10, "/Dn 4,"}, {6, "/Do 3,"}, {12, "/Do 4,"}, {13, "/Do 6,"}};

} // namespace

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
    driver.state.lock = isLoop ? Lock::Locked : Lock::None; // it has no lock, but its stream counts as one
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
