#include "totalstation/totalstationinstrument.h"

#include "foundation/geometry/angles.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/reduction.h"
#include "text_totalstation.h"
#include "totalstation/t2.h"
#include "units/unitcodes.h"
#include <QPointer>

namespace {

T2::Sight sightOf(Want::Sight sight) { return sight == Want::Backsight ? T2::Backsight : T2::Foresight; }

T2::Done tell(CompletionHandler ended)
{
    return [ended = std::move(ended)](const T2Result &result) {
        if (ended)
            ended(result.isGood() ? std::nullopt : std::optional(Failure{result.message}));
    };
}

} // namespace

TotalStationInstrument::TotalStationInstrument(T2 &station, JobState &job, QObject *parent)
    : Instrument(parent),
      m_station(station),
      m_job(job)
{
    connect(&station, &T2::changed, this, &TotalStationInstrument::followStation);
    followStation();
}

TotalStationInstrument::~TotalStationInstrument() { cancelRequest(); }

bool TotalStationInstrument::isConnected() const { return m_station.IsConnected(); }

bool TotalStationInstrument::isOriented() const { return m_job.orientation.IsComplete(true); }

std::optional<Failure> TotalStationInstrument::whyNotReady(const Want &want) const
{
    // An instrument that is open but silent may be tried, as it may have been switched on again.
    if (!m_station.state().isOpen)
        return Failure{CLoadStr(text::T2NotConnected)};
    return whyNotReadyWithSetup(want);
}

std::optional<Failure> TotalStationInstrument::whyNotReadyWithSetup(const Want &want) const
{
    if ((want.quantity != Want::Place && !want.needsSetup) || isOriented())
        return std::nullopt;
    return Failure{CLoadStr(text::T2NotSetUp)};
}

Reading TotalStationInstrument::toReading(Shot shot) const
{
    shot.slope = m_job.units.fromMetres(shot.slope);
    shot.targetHeight = m_job.units.fromMetres(shot.targetHeight);
    const ReductionRules rules{m_job.units, m_job.scale.cogoCalc_getScaleFactor(), m_job.curvature};
    return {.place = reduceObservation(shot, m_job.orientation, rules).value_or(PntXYZ()), .shot = shot};
}

// ---- Measuring

/// Selects the sight for the measurement. A temporary target height stays until a shot was used, unless a backsight
/// comes first.
void TotalStationInstrument::prepareFor(const Want &want)
{
    if (want.sight == Want::Backsight || m_station.GetSight() != T2::OtherSight)
        m_station.SetSight(sightOf(want.sight));
}

void TotalStationInstrument::startMeasuring(const Want &want)
{
    m_want = want;
    prepareFor(want);
    measureNext();
}

void TotalStationInstrument::cancelRequest()
{
    ++m_measurement;
    m_station.Cancel(std::exchange(m_request, 0));
}

T2::Done TotalStationInstrument::whileMeasuring(void (TotalStationInstrument::*next)(const T2Result &))
{
    return [self = QPointer(this), measurement = m_measurement, next](const T2Result &result) {
        if (self && self->m_measurement == measurement)
            (self->*next)(result);
    };
}

void TotalStationInstrument::measureNext()
{
    using enum t2::MeasureKind;
    m_request = m_station.Measure(m_want.quantity == Want::AnglesOnly ? AnglesOnly : AnglesAndDistance,
        whileMeasuring(&TotalStationInstrument::takeShot));
}

void TotalStationInstrument::takeShot(const T2Result &result)
{
    const int measurement = m_measurement; // the surveyor may cancel while a question is open or the shot is delivered
    if (result.question() == t2::Question::StartTracking && m_ask) {
        const bool starts = m_ask(result.message);
        if (measurement == m_measurement && starts)
            m_request = m_station.SetContinuousMeasure(
                true, whileMeasuring(&TotalStationInstrument::measureAfterTrackingBegan));
        else if (measurement == m_measurement)
            finish(Failure());
        return;
    }
    if (!result.isGood())
        return fail(result);
    if (const auto failure = whyNotReady(m_want)) // the set-up may have ended during the measurement
        return finish(failure);
    describeToRecords();
    deliverShot(result.shot);
    if (measurement == m_measurement)
        finish();
}

void TotalStationInstrument::deliverShot(const Shot &shot)
{
    if (deliver(toReading(shot)) && isDefined(shot.slope))
        m_station.RestoreSight();
}

void TotalStationInstrument::measureAfterTrackingBegan(const T2Result &result)
{
    result.isGood() ? measureNext() : fail(result);
}

void TotalStationInstrument::fail(const T2Result &result)
{
    const int measurement = m_measurement;
    emit measuringFailed(result);
    if (measurement == m_measurement)
        finish(Failure{result.message});
}

/// Stores the prism constant and the target in the job, for the note in the raw data file.
void TotalStationInstrument::describeToRecords()
{
    const CTarget target = m_station.targetInUse();
    const bool isGeoCom = t2::isGeoCom(m_station.model().id);
    InstrumentState &state = m_job.instrument;
    state.prismOffset = isGeoCom ? target.GetPrismConstant() : m_station.GetPrismOffset() * 1000;
    state.prismOffsetApplied = !isGeoCom && m_station.GetProfile().PrismOffsetApply;
    state.constantInInstrument = m_station.model().hasConstantInNote;
    state.target.reset();
    if (m_station.GetCurrentTarget(m_station.GetSight()))
        state.target = {target.GetKind(), target.GetName(), target.GetPrismConstant()};
}

void TotalStationInstrument::noteStored(const Reading &reading, const Pnt &)
{
    CTarget *target = m_station.GetCurrentTarget(m_station.GetSight());
    if (!reading.shot || !isDefined(reading.shot->targetHeight) || !target)
        return;
    const double metres = m_job.units.toMetres(reading.shot->targetHeight);
    const double before = m_station.GetTargetHeight();
    if (m_station.GetSight() == T2::OtherSight)
        m_station.GetProfile().TargetHeightTemp = metres;
    else
        target->SetHeight(metres);
    emit changed();
    if (std::abs(metres - before) > 1e-6) // more than the rounding of the units
        emit targetHeightChanged();
}

// ---- Tracking

void TotalStationInstrument::track(bool on)
{
    const bool hasTrackingMode = m_station.model().IsTrackingEDMMode(m_station.GetEDMModeIndex());
    const bool isTracking = m_station.state().isTracking && !m_pendingStops;
    if (on && (hasTrackingMode || hasRunningMeasurement()) && !isTracking) {
        if (hasTrackingMode)
            m_station.SendEDMMode();
        m_station.SetContinuousMeasure(true);
        m_startedTracking = true;
    } else if (!on && std::exchange(m_startedTracking, false)) {
        ++m_pendingStops; // the next tool may want to track before the instrument has stopped
        m_station.SetContinuousMeasure(false, [self = QPointer(this)](const T2Result &) {
            if (self)
                --self->m_pendingStops;
        });
    }
}

void TotalStationInstrument::resume()
{
    if (std::exchange(m_startedTracking, false))
        track(true);
}

std::optional<Reading> TotalStationInstrument::live() const
{
    const auto shot = m_station.liveShot();
    if (!shot)
        return std::nullopt;
    Reading reading = toReading(*shot);
    if (m_station.lacksTargetHeight())
        reading.place.z = undefined;
    reading.speed = m_trail.value_or(Trail()).speed;
    reading.course = m_trail.value_or(Trail()).course;
    return reading;
}

void TotalStationInstrument::followStation()
{
    m_station.setOriented(isOriented());
    m_station.setLengthUnit(m_job.units.GetDistanceUnits());
    if (std::exchange(m_wasConnected, isConnected()) != isConnected()) {
        m_job.instrument.isConnected = isConnected();
        emit changed();
    }
    followPrism();
}

void TotalStationInstrument::followPrism()
{
    const auto reading = live();
    const qint64 atMs = m_station.state().trackingMs;
    if (reading ? m_trail && m_trail->atMs == atMs : !m_trail)
        return;
    const auto before = std::exchange(m_trail, reading ? std::optional(Trail{reading->place, atMs}) : std::nullopt);
    if (before && m_trail) {
        const double east = m_trail->place.x - before->place.x, north = m_trail->place.y - before->place.y;
        const double metres = m_job.units.toMetres(std::hypot(east, north));
        m_trail->speed = metres * 1000 / double(atMs - before->atMs);
        m_trail->course = metres > 0 ? normang(cogo_radToDeg(std::atan2(east, north))) : undefined;
    }
    emit liveChanged();
}

// ---- The telescope

bool TotalStationInstrument::isMotorised() const { return m_station.model().IsMotorised(); }

void TotalStationInstrument::turnTo(double horizontal, double zenith, CompletionHandler ended)
{
    const T2::Done done = tell(std::move(ended));
    if (isDefined(zenith)) {
        m_station.TurnToAngles(horizontal, zenith, true, done);
        return;
    }
    m_station.Measure(t2::MeasureKind::AnglesOnly, [&station = m_station, horizontal, done](const T2Result &now) {
        if (now.isGood())
            station.TurnToAngles(horizontal, now.shot.zenith, true, done);
        else
            done(now);
    });
}

void TotalStationInstrument::setCircle(double horizontal, CompletionHandler ended)
{
    m_station.SetHorizontalAngle(horizontal, tell(std::move(ended)));
}

double TotalStationInstrument::targetHeight(Want::Sight sight) const
{
    const CTarget *target = m_station.GetCurrentTarget(sightOf(sight));
    const bool isPresent = m_station.GetSight() != T2::Backsight && sight == Want::Foresight;
    const double metres = isPresent || !target ? m_station.GetTargetHeight() : target->GetHeight();
    return m_job.units.fromMetres(metres);
}

bool TotalStationInstrument::canSetCircle() const { return m_station.model().CanSetHorizontalAngle(); }

double TotalStationInstrument::angleTolerance() const { return m_station.GetProfile().ToleranceHorzAngle / 3600; }

bool TotalStationInstrument::hasRunningMeasurement() const { return m_station.model().HasContinuousMeasure(); }

void TotalStationInstrument::stopFollowing()
{
    if (!hasRunningMeasurement())
        return;
    m_station.SetLockMode(false);
    m_station.SetContinuousMeasure(false);
}
