#include "totalstation/protocols/geocom/geocom.h"

#include "foundation/geometry/angles.h"
#include "foundation/text.h"
#include "text_totalstation.h"
#include "totalstation/protocols/fields.h"

namespace t2 {

namespace {

constexpr int syncIds = 99; // ids of the sync requests; other requests use the larger numbers of their procedures
constexpr int observationSeconds = 30; // the time that the instrument is given to measure a distance
constexpr int noLicence = 27;
constexpr double maxPowerSearchMetres = 400;
constexpr double nudgeDegrees = 10;

QByteArray lockModeOn(const ModelRecord &record)
{
    const bool isOlder = record.lockOff.text == GeoCom::request(GeoCom::OldLockMode, "0");
    return GeoCom::request(isOlder ? GeoCom::OldLockMode : GeoCom::LockMode, "1");
}

/// Sends a command, and if the instrument refuses it, the command's other form. Instruments differ in which one they
/// accept.
Outcome sendEither(Driver &driver, const QByteArray &preferred, const QByteArray &alternative)
{
    const Outcome error = driver.SendCommand({preferred});
    return error && error->detail != 0 ? driver.SendCommand({alternative}) : error;
}

Outcome limitPowerSearch(Driver &driver)
{
    const CProfileT2 &profile = driver.settings.profile;
    const QByteArray range
        = compose("%.0f,%.0f", std::max(profile.EDMDistMin, 0.0), std::min(profile.EDMDistMax, maxPowerSearchMetres));
    return sendEither(
        driver, GeoCom::request(GeoCom::SearchRange, range), GeoCom::request(GeoCom::OtherSearchRange, range));
}

} // namespace

QByteArray GeoCom::request(Procedure procedure, const QByteArray &parameters)
{
    return compose("%%R1Q,%d,%d:", procedure, procedure) + parameters + "\r\n";
}

PartRole GeoCom::roleOf(const QByteArray &part, const DriverState &state) const
{
    // The reflectorless modes begin by switching the lock off, which instruments without a lock refuse.
    return !state.record.lockOff.exists() && part == request(LockMode, "0") ? PartRole::Optional : PartRole::Counts;
}

QByteArray GeoCom::syncRequest(const ModelRecord &)
{
    // Each request gets another id, so that a late answer is not taken for that to the next one.
    m_syncId = m_syncId % syncIds + 1;
    return compose("%%R1Q,%d,%d:\r\n", Nothing, m_syncId);
}

int GeoCom::maxAnswerSeconds(const QByteArray &part) const
{
    return GetFieldInt(part, ',', 1) == Observation ? observationSeconds : 0;
}

void GeoCom::finishInfo(Driver &driver)
{
    if (!isGeoComRobot(driver.record().id))
        return;
    const Outcome error = sendEither(driver, request(LicenceCheck, "0"), request(LicenceCheck));
    if (error && error->detail == 0)
        return;
    const bool hasLicence = !error || error->detail != noLicence;
    driver.state.info[5]
        = CLoadStr(text::T2InfoLicence) + CLoadStr(hasLicence ? text::T2InfoPresent : text::T2InfoMissing);
}

Outcome GeoCom::runningStep(Driver &driver, bool isFirst, Shot &shot)
{
    if (auto error = isFirst ? driver.SendCommand({request(EdmMode, "8") + request(DoMeasure, "1,1")}) : Outcome())
        return error;
    const Outcome error
        = driver.SendCommand({.text = request(Observation, "30000,1"), .awaited = Awaited::Observation});
    shot = driver.state.single;
    return error;
}

Outcome GeoCom::ReadPlummetIntensity(Driver &driver)
{
    driver.state.plummetPercent = -1;
    return driver.SendCommand({request(GetPlummet)});
}

Outcome GeoCom::SetPlummetIntensity(Driver &driver, int percent)
{
    if (percent < 0 || percent > driver.record().GetPlummetIntensityMax())
        return notAvailable();
    const Outcome error = driver.SendCommand({request(SetPlummet, QByteArray::number(percent))});
    driver.state.plummetPercent = error ? driver.state.plummetPercent : percent;
    return error;
}

Outcome GeoCom::turn(Driver &driver, double horizontal, double zenith, bool isPrecise)
{
    if (auto error = driver.SetLockMode(false))
        return error;
    return driver.sendTurn(
        request(Position, compose("%f,%f,%d,0,0", degToRad(horizontal), degToRad(zenith), isPrecise)));
}

Outcome GeoCom::setCircle(Driver &driver, double angle)
{
    // The instrument accepts a new circle reading only after its last distance was cleared.
    if (auto error = sendEither(driver, request(DoMeasure, "3"), request(DoMeasure, "3,1")))
        return error;
    return driver.SendCommand({request(SetCircle, compose("%f", degToRad(angle)))});
}

Outcome GeoCom::planSearch(Driver &driver, SearchKind kind, SearchPlan &plan)
{
    plan.prepare = lockModeOn(driver.record());
    if (kind != SearchKind::WithoutLock) {
        const Outcome error = driver.SendCommand({plan.prepare + request(LockIn), 0, text::T2Locking});
        plan.isLockedAlready = !error;
        if (!error || error->detail == 0) // locked, or no answer at all
            return error;
    }
    const T2SearchSettings &window = driver.settings.profile.Search;
    const QByteArray size = compose("%f,%f", degToRad(window.RangeHorz), degToRad(window.RangeVert));
    if (window.Mode == SearchAroundTelescope) {
        plan.search = request(SpiralSearch, size + ",0");
        return driver.SetATR(false);
    }
    if (auto error = limitPowerSearch(driver))
        return error;
    plan.prepare += request(UseSearchRange, "1");
    if (window.Mode == PowerSearchWindow) {
        const QByteArray centre = compose("%f,%f,", degToRad(window.CenterHorz), degToRad(window.CenterVert));
        plan.prepare += request(SearchArea, centre + size + ",1");
        plan.search = request(PowerSearchArea);
    } else {
        plan.search = request(PowerSearchNext, window.Mode == PowerSearchRight ? "1,1" : "-1,1");
    }
    return driver.SetATR(false);
}

void GeoCom::afterSearchFailed(Driver &driver)
{
    // Turn away, so that the next search begins elsewhere.
    if (const int mode = driver.settings.profile.Search.Mode; IsPowerSearchMode(mode))
        std::ignore = driver.TurnByAngles(mode == PowerSearchRight ? -nudgeDegrees : nudgeDegrees, 0, false);
}

Outcome GeoCom::joystick(Driver &driver, Direction direction, int speed)
{
    const QList<double> radiansPerSecond{0, 0.06, 0.13, 0.26, 0.5, 0.79};
    if (speed == 0)
        return driver.SendCommand({request(StopMotors, "0") + request(StartMotors, "2")});
    if (auto error = driver.SetLockMode(false))
        return error;
    const auto [horizontal, zenith] = speedsFor(direction, radiansPerSecond.value(speed));
    return driver.SendCommand({request(StartMotors, "1") + request(MotorSpeeds, compose("%f,%f", horizontal, zenith))});
}

} // namespace t2
