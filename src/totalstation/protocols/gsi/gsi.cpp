#include "totalstation/protocols/gsi/gsi.h"

#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/values.h"

namespace t2 {

namespace {

const QByteArray motorsInDms = "PASSWORD\r\nGSI/EXTEND\r\nSET/40/2\r\n";

} // namespace

PartRole Gsi::roleOf(const QByteArray &part, const DriverState &) const
{
    const bool isOtherLightCommand
        = m_lacksFirstLightCommands ? startsWithAny(part, {"SET/80/", "SET/81/"}) : part.startsWith("SET/35/");
    return isOtherLightCommand || startsWithAny(part, {"PASSWORD", "GSI/EXTEND", "SET/80/0"}) ? PartRole::Optional
                                                                                              : PartRole::Counts;
}

Outcome Gsi::InitRadioModem(Driver &driver)
{
    const bool isRefused = driver.record().id == model::Disto3D && driver.state.statusDetail == UnknownCommand;
    return isRefused ? Error{Status::Error, UnknownCommand} : Outcome();
}

Outcome Gsi::turn(Driver &driver, double horizontal, double zenith, bool)
{
    if (driver.record().id == model::Disto3D)
        return driver.sendTurn(compose("SET/40/1\r\nPOSIT/A/%.4f/%.4f\r\n", horizontal, zenith));
    return driver.sendTurn(motorsInDms + "POSIT/A/" + packedText(horizontal) + '/' + packedText(zenith) + "\r\n");
}

Outcome Gsi::setCircle(Driver &driver, double angle)
{
    return driver.SendCommand({compose("PUT/21...3+%08d \r\n", qRound(angle * 100000) % 36000000)});
}

Outcome Gsi::planSearch(Driver &driver, SearchKind, SearchPlan &plan)
{
    const T2SearchSettings &window = driver.settings.profile.Search;
    plan.prepare = "SET/158/1\r\n" + motorsInDms;
    plan.search = compose("POSIT/S/%f/%f\r\n", window.RangeHorz, window.RangeVert);
    return driver.SetATR(false);
}

} // namespace t2
