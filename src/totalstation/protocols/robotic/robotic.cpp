#include "totalstation/protocols/robotic/robotic.h"

#include "foundation/geometry/angles.h"
#include "text_stationfamilies.h"
#include "text_totalstation.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/values.h"

namespace t2 {

namespace {

const QByteArray stopOutput = "N078\x03";
const QByteArray startOutput = "F123118\x03";
const QByteArray askSearchResult = "C50070\x03";
const QByteArray askRemoteSearch = "\x02O81\x03";
const QByteArray askRemoteLock = "C56064\x03";
const QByteArray askIndicator = "\x02I1072\x03";
const QByteArray standBy = "T30087\x03";
const QByteArray followPrism = "T34083\x03";

constexpr int secondMs = 1000;
constexpr int channelSeconds = 3;
constexpr int afterChannelMs = 3000;
constexpr int lockPolls = 3;
constexpr int remoteUnitBaud = 4800;

void useRemoteControl(ModelRecord &record)
{
    const auto surround = [](Slot &slot) { slot.set(stopOutput + slot.text + startOutput); };
    record.afterConnect.text += "ZB21027\x03";
    record.levelStart.set(stopOutput + "F323116\x03");
    record.levelStop.set(stopOutput + startOutput);
    record.angles.set("Angle\x03", Slot::Unsent);
    record.distance.set("F103116\x03");
    record.distance.isResent = false;
    record.info.text += "\x02Y91\x03\x02T86\x03";
    for (Slot *slot : {&record.afterDistance, &record.guideLightOff, &record.guideLight3, &record.info})
        surround(*slot);
    for (size_t mode = 0; mode <= 3; ++mode)
        record.edm[mode].command.text.prepend(stopOutput);
    record.lockOff.set(stopOutput + standBy);
    record.lockOn.set(startOutput);
    record.secondPortSearch.use = Slot::Off;
    record.levelRead.use = record.status.use = Slot::Unsent;
    record.hasJoystick = false;
}

Outcome selectModemChannel(Driver &driver, int channel)
{
    const char digit = channel >= 0 && channel < 16 ? "0123456789ABCDEF"[channel] : ' ';
    driver.port().SetTerminators("K");
    const Outcome error = driver.SendCommand({QByteArray("SLC0") + digit, channelSeconds});
    driver.port().SetTerminators(driver.record().terminators);
    return error;
}

Outcome selectFramedChannel(Driver &driver, int channel)
{
    std::ignore = driver.SendCommand({.text = AppendSumChecksum("\x02V4"), .manner = Command::Lenient});
    const Outcome error
        = driver.SendCommand({.text = AppendSumChecksum(compose("\x02V3%02d", channel)), .manner = Command::Lenient});
    return error ? error : driver.pause(afterChannelMs);
}

/// Starts the search by the remote-control unit, which has a port of its own or shares the instrument's port at another
/// speed.
Outcome startSearchByUnit(Driver &driver)
{
    const QByteArray text = driver.record().secondPortSearch.text;
    if (driver.port(true).IsOpen())
        return driver.SendCommand({.text = text, .toSecondPort = true});
    const auto &[line, unitLine] = driver.settings.profile.Ports;
    if (unitLine.Port <= 0 || unitLine.Port != line.Port)
        return errorWithText(text::T2SecondPortNeeded);
    const auto reopen = [&](int baud) {
        const auto failure = driver.port().OpenPort(baud, line.DataBits, line.StopBits, line.Parity);
        return failure ? Error{.text = failure->text} : Outcome();
    };
    Outcome error = reopen(remoteUnitBaud);
    error = error ? error : driver.SendCommand({.text = text, .manner = Command::Lenient});
    const Outcome notReopened = reopen(line.Baud);
    return error ? error : notReopened;
}

QByteArray signedTurn(double degrees) { return (degrees < 0 ? '-' : '+') + dmsDigits(std::abs(degrees)); }

} // namespace

PartRole Robotic::roleOf(const QByteArray &part, const DriverState &) const
{
    return part == startOutput ? PartRole::Closing : PartRole::Counts;
}

QByteArray Robotic::syncRequest(const ModelRecord &record)
{
    return m_isRemote ? QByteArray() : Protocol::syncRequest(record);
}

QByteArray Robotic::withoutOutput(const QByteArray &command) const
{
    return m_isRemote ? stopOutput + command + startOutput : command;
}

// ---- Connecting

Outcome Robotic::InitRadioLink(Driver &driver)
{
    const CRadio &radio = driver.settings.profile.Radio;
    if (driver.record().id == model::ApL1a)
        return radio.GetConnection() == CRadio::ExternalModem ? selectModemChannel(driver, radio.GetChannel())
                                                              : Outcome();
    if (radio.GetConnection() == CRadio::FramedChannels)
        return selectFramedChannel(driver, radio.GetChannel());
    return radio.GetConnection() == CRadio::RemoteControl ? startRemoteControl(driver) : Outcome();
}

/// Connects through the remote-control unit. The link is a beam of light, so the instrument must first find the unit.
Outcome Robotic::startRemoteControl(Driver &driver)
{
    m_isRemote = true;
    useRemoteControl(driver.record());
    driver.state.newSearchMode = driver.settings.profile.Search.Mode = SearchByRemoteControl;
    Outcome error = driver.SendCommand({stopOutput + askRemoteSearch});
    if (error && !(error = driver.SendCommand({"\x02Y91\x03"})))
        error = driver.SearchPrism(SearchKind::Search);
    error = error ? error : driver.SendCommand({stopOutput});
    return error ? error : driver.pause(secondMs);
}

// ---- Moving

Outcome Robotic::turn(Driver &driver, double horizontal, double zenith, bool)
{
    // The motors turn by the difference from the current angles, so switch the lock off before reading these: a
    // telescope that follows its prism would move on.
    Shot now;
    Outcome error = m_isRemote ? Outcome() : driver.SetLockMode(false);
    if (error || (error = driver.measureRaw(MeasureKind::AnglesOnly, now)))
        return error;
    const QByteArray command = AppendXorChecksum(
        "T10" + signedTurn(-difazm(now.zenith, zenith)) + signedTurn(difazm(now.horizontal, horizontal)) + 'd');
    if (m_isRemote)
        return driver.sendTurn(withoutOutput(command));
    m_searchSentMs.reset();
    error = driver.SendCommand({command, 0, text::T2Turning});
    return error ? error : driver.sendTurn(askSearchResult);
}

Outcome Robotic::setCircle(Driver &driver, double angle)
{
    return driver.SendCommand({withoutOutput(AppendXorChecksum("ZB1+" + dmsDigits(angle) + 'd'))});
}

Outcome Robotic::fineAdjust(Driver &driver)
{
    constexpr int startSeconds = 5, resultSeconds = 40, resendSeconds = 2;
    m_searchSentMs = driver.nowMs();
    if (auto error = driver.SendCommand({driver.record().fineAdjust.text, startSeconds, text::T2FineAdjusting}))
        return error;
    return driver.SendCommand(
        {.text = askSearchResult, .timeoutSeconds = resultSeconds, .resendSeconds = resendSeconds});
}

Outcome Robotic::tryToLock(Driver &driver)
{
    if (driver.record().id == model::ApL1a)
        return {};
    Outcome error = driver.SendCommand({followPrism, 0, text::T2Locking});
    for (int poll = 0; poll < lockPolls && !error && driver.state.lock != Lock::Locked; ++poll)
        if (!(error = driver.pause(secondMs)))
            error = driver.PollStatus();
    return error;
}

Outcome Robotic::planSearch(Driver &driver, SearchKind, SearchPlan &plan)
{
    const T2SearchSettings &window = driver.settings.profile.Search;
    ModelRecord &record = driver.record();
    record.search.isResent = true;
    if (auto error = driver.SetATR(false); error || window.Mode != SearchAroundTelescope)
        return error ? error : planRemoteSearch(driver, plan);
    plan.prepare = AppendXorChecksum(compose("ZC4%04.0f%04.0fd0", window.RangeVert / 2, window.RangeHorz / 2))
        + (record.id == model::ApL1a ? "T31086\x03" : followPrism);
    plan.search = askSearchResult;
    if (record.id != model::ApL1a)
        record.searchEnd.set("T1C+000+000038\x03");
    m_searchSentMs = driver.nowMs();
    return {};
}

Outcome Robotic::planRemoteSearch(Driver &driver, SearchPlan &plan)
{
    ModelRecord &record = driver.record();
    if (m_isRemote) {
        plan.prepare = "\x02Kt93\x03";
        plan.search = askRemoteSearch;
        record.searchEnd.set("\x03");
        return {};
    }
    const bool isFramed = driver.settings.profile.Radio.GetConnection() == CRadio::FramedChannels;
    const bool isFast = isFramed || driver.settings.profile.Search.Mode == SearchByRemoteControlFast;
    Outcome error = isFramed ? driver.send(record.secondPortSearch) : startSearchByUnit(driver);
    if (error || (error = driver.pause(secondMs)))
        return error;
    if (isFast) // errors are ignored, since only the unit's lamp needs this answer
        std::ignore = driver.SendCommand(
            {.text = askIndicator, .manner = Command::Lenient, .toSecondPort = driver.port(true).IsOpen()});
    plan.search = isFast ? askRemoteLock : "ZRC000000075\x03";
    record.search.isResent = isFast;
    record.searchEnd.set((isFramed ? "\x02Kn87\x03" : "") + standBy);
    return {};
}

Outcome Robotic::joystick(Driver &driver, Direction direction, int speed)
{
    const bool isApL1a = driver.record().id == model::ApL1a;
    const double steps = QList<double>{0, isApL1a ? 70.0 : 20.0, 85, 105}.value(speed, 0);
    const auto [left, down] = speedsFor(direction, steps);
    const double up = 0 - down;
    // A stop is sent even if the lock cannot be switched off.
    if (auto error = driver.SetLockMode(false); error && steps > 0)
        return error;
    const QByteArray text = AppendXorChecksum(compose("T1C%+04.0f%+04.0f", isApL1a ? left : up, isApL1a ? up : left));
    return driver.SendCommand({steps > 0 ? text : text + "ZB52031\x03"});
}

} // namespace t2
