#include "totalstation/driver/rotator.h"

#include "foundation/geometry/angles.h"
#include "foundation/text.h"
#include "text_stationfamilies.h"
#include "totalstation/driver/driver.h"
#include "totalstation/protocols/fields.h"

using namespace t2;

namespace {

constexpr int stepsPerSpeed = 3;
constexpr double minStepMetres = 0.002;
constexpr double defaultDistanceMetres = 2;
constexpr int busyWaits = 5;
constexpr int busyWaitMs = 100;

bool isDistanceMeter(Driver &driver) { return driver.record().id == model::Disto3D; }

double stepDegrees(int stepCount, double metres)
{
    const double minDegrees = cogo_radToDeg(std::atan2(minStepMetres, metres));
    const std::pair<int, double> fromCount[] = {
        {18, 45}, {15, 22.5}, {12, 50 * minDegrees}, {9, 20 * minDegrees}, {6, 10 * minDegrees}, {2, 5 * minDegrees}};
    for (const auto &[count, degrees] : fromCount)
        if (stepCount >= count)
            return degrees;
    return minDegrees;
}

} // namespace

void CRotator::RequestStart(Direction direction, int startCount)
{
    m_direction = direction;
    m_stepCount = startCount;
    m_isStartRequested = true;
    m_isStopRequested = false;
}

void CRotator::RequestStop()
{
    m_isStopRequested = true;
    m_stepCount = 0;
}

Driver *CRotator::GetConnectedDriver(Driver &driver)
{
    if (driver.state.isConnected)
        return &driver;
    driver.notify({CLoadStr(isDistanceMeter(driver) ? text::T2RotatorDistoCaption : text::T2RotatorCaption),
        CLoadStr(text::T2RotatorNotConnected)});
    return nullptr;
}

void CRotator::Step(Driver &driver)
{
    const bool isTap = std::exchange(m_isStartRequested, false) && m_isStopRequested;
    const bool isEnding = m_isStopRequested || !GetConnectedDriver(driver);
    if (isDistanceMeter(driver) && (isTap || !isEnding))
        MoveDistanceMeter(driver);
    else if (!isEnding)
        TurnStep(driver);
    if (isEnding)
        StopTurn(driver);
    else
        m_isRunning = true;
}

void CRotator::TurnStep(Driver &driver)
{
    std::ignore = driver.Joystick(m_direction, (m_stepCount + stepsPerSpeed - 1) / stepsPerSpeed);
    ++m_stepCount;
}

void CRotator::StopTurn(Driver &driver)
{
    const Outcome error = m_isRunning && !isDistanceMeter(driver) ? driver.Joystick(m_direction, 0) : Outcome();
    *this = {};
    m_isStopRequested = m_isRunning = error && driver.state.isSteered; // after a failed stop, the next step tries again
}

void CRotator::MoveDistanceMeter(Driver &driver)
{
    driver.state.single.slope = undefined;
    const bool isMeasured = WaitReady(driver, "GET/M/WI31\r\n") && isDefined(driver.state.single.slope);
    const double step = stepDegrees(m_stepCount, isMeasured ? driver.state.single.slope : defaultDistanceMetres);
    const auto along = [&](Direction positive, Direction negative) {
        return m_direction == positive ? step : m_direction == negative ? -step : 0;
    };
    m_stepCount += WaitReady(driver,
        compose(
            "POSIT/R/%.3f/%.3f\r\n", along(Direction::Left, Direction::Right), along(Direction::Down, Direction::Up)));
}

bool CRotator::WaitReady(Driver &driver, const QByteArray &command)
{
    for (int wait = 0;; ++wait) {
        const Outcome error = driver.SendCommand({command, 1});
        if (!error || error->status != Status::GsiBusy)
            return !error;
        if (wait == busyWaits || driver.pause(busyWaitMs))
            return false;
    }
}
