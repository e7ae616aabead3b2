#include "totalstation/protocols/protocol.h"

#include "text_totalstation.h"
#include "totalstation/protocols/fields.h"

namespace t2 {

namespace {

constexpr int fineAdjustSeconds = 10;
constexpr int lockSettleMs = 1000;

} // namespace

Error Protocol::notAvailable() { return errorWithText(text::T2NotAvailable); }

QByteArray Protocol::syncRequest(const ModelRecord &record)
{
    return splitCommand(record.init.text, record.separator).first();
}

std::pair<QByteArray, bool> Protocol::completeObservation(Driver &driver)
{
    return {driver.record().completeObservation.text, true};
}

Outcome Protocol::runningStep(Driver &driver, bool, Shot &shot)
{
    return driver.measureRaw(MeasureKind::AnglesAndDistance, shot);
}

Outcome Protocol::turn(Driver &, double, double, bool) { return notAvailable(); }

Outcome Protocol::fineAdjust(Driver &driver)
{
    return driver.SendCommand({driver.record().fineAdjust.text, fineAdjustSeconds, text::T2FineAdjusting});
}

Outcome Protocol::tryToLock(Driver &driver)
{
    if (!driver.record().lockOn.isSent())
        return {};
    if (auto error = driver.SetLockMode(true))
        return error;
    if (auto error = driver.pause(lockSettleMs))
        return error;
    return driver.PollStatus();
}

std::pair<double, double> Protocol::speedsFor(Direction direction, double speed)
{
    const auto along = [&](Direction positive, Direction negative) {
        return direction == positive ? speed : direction == negative ? -speed : 0;
    };
    return {along(Direction::Left, Direction::Right), along(Direction::Down, Direction::Up)};
}

Outcome Protocol::joystick(Driver &driver, Direction direction, int speed)
{
    const QList<double> degreesPerPoll{0, 10, 20, 40};
    const auto [horizontal, zenith] = speedsFor(direction, degreesPerPoll.value(speed, 0));
    driver.setTurnRates(horizontal, zenith);
    return {};
}

} // namespace t2
