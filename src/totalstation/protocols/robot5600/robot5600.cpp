#include "totalstation/protocols/robot5600/robot5600.h"

#include "foundation/geometry/angles.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/values.h"

namespace t2 {

namespace {

constexpr int modemGuardMs = 500;

double gons(double degrees) { return degrees / degreesPerGon; }

bool usesModem(const Driver &driver) { return driver.settings.profile.Radio.GetConnection() == CRadio::ExternalModem; }

Outcome sendLeniently(Driver &driver, const QByteArray &text, int seconds = 0)
{
    return driver.SendCommand({.text = text, .timeoutSeconds = seconds, .manner = Command::Lenient});
}

} // namespace

Outcome Robot5600::InitRadioLink(Driver &driver)
{
    if (usesModem(driver)) {
        std::ignore = driver.pause(modemGuardMs);
        std::ignore = sendLeniently(driver, "+++");
        std::ignore = driver.pause(modemGuardMs);
    } else {
        std::ignore = sendLeniently(driver, "PV,17=2\x04PV,17=2\x04");
    }
    driver.port().SetTerminators("\r"); // ends the lines of the greeting and of the modem
    return {};
}

Outcome Robot5600::InitRadioModem(Driver &driver)
{
    if (!usesModem(driver))
        return {};
    const CRadio &radio = driver.settings.profile.Radio;
    const std::pair<QByteArray, int> unchecked[] = {{"ATK8\r", 0},
        {compose("ATS51=%d\r", radio.GetStationAddress()), 0}, {compose("ATS52=%d\r", radio.GetRemoteAddress()), 0},
        {"ATS185=4\r", 0}, {"ATS30=28\r", 0}, {compose("AT$$C%d\r", radio.GetChannel()), 3}, {"ATH0\r", 10}};
    for (const auto &[text, seconds] : unchecked)
        std::ignore = sendLeniently(driver, text, seconds);
    if (auto error = sendLeniently(driver, "AT$$RATK5\r", 10))
        return error;
    std::ignore = sendLeniently(driver, "AT$$RATS30=28\r", 5);
    return sendLeniently(driver, compose("ATD%d\r", radio.GetStationAddress()), 5);
}

void Robot5600::Setup5600Radio(Driver &driver)
{
    const CRadio &radio = driver.settings.profile.Radio;
    std::ignore = sendLeniently(driver, "PV,16=1\x04", 3);
    std::ignore = sendLeniently(driver,
        compose("WX,67=%d\x04WX,51=%d\x04WX,52=%d\x04", radio.GetChannel(), radio.GetRemoteAddress(),
            radio.GetStationAddress()));
    std::ignore = sendLeniently(driver, "PV,16=0\x04", 3);
}

Outcome Robot5600::finishConnecting(Driver &driver)
{
    driver.record().levelRead.use = Slot::Off;
    if (driver.settings.profile.Radio.GetConnection() == CRadio::OwnLink)
        Setup5600Radio(driver);
    return {};
}

Outcome Robot5600::turn(Driver &driver, double horizontal, double zenith, bool isPrecise)
{
    if (auto error = driver.SetLockMode(false))
        return error;
    const int tolerance = isPrecise ? 5 : 60;
    return driver.sendTurn(compose("PV,7=%f:%d#%f:%d\x04", gons(horizontal), tolerance, gons(zenith), tolerance));
}

/// Sets the circle through register 102, the angle that the instrument adds to its own reading.
Outcome Robot5600::setCircle(Driver &driver, double angle)
{
    Shot now;
    if (Outcome error = driver.measureRaw(MeasureKind::AnglesOnly, now);
        error || (error = driver.SendCommand({"RG,102\x04"})))
        return error;
    const double added = normang(driver.state.single.horizontal + angle - now.horizontal);
    return driver.SendCommand({compose("WG,102=%f\x04", gons(added))});
}

Outcome Robot5600::planSearch(Driver &driver, SearchKind, SearchPlan &plan)
{
    const T2SearchSettings window = driver.settings.profile.Search;
    Shot centre{window.CenterHorz, window.CenterVert};
    if (auto error = window.Mode == SearchFixedWindow ? Outcome() : driver.measureRaw(MeasureKind::AnglesOnly, centre))
        return error;
    plan.prepare = compose("PV,4=2\x04PV,15=L%fR%fT%fB%f\x04", gons(centre.horizontal - window.RangeHorz / 2),
        gons(centre.horizontal + window.RangeHorz / 2), gons(centre.zenith + window.RangeVert / 2),
        gons(centre.zenith - window.RangeVert / 2));
    plan.search = "PV,13\x04";
    return {};
}

} // namespace t2
