#include "survey/stakeout/stakeoutcontroller.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/reduction.h"
#include "project/projectcoding.h"
#include "shell/livesettings.h"
#include "survey/stakeout/aiming.h"
#include "survey/stakeout/stakereadout.h"
#include "survey/surfaces/projectsurfaces.h"
#include "text_stakeout.h"

namespace {

constexpr int startDelayMs = 500;

double poleHeight(const Reading &reading)
{
    const double height = reading.shot ? reading.shot->targetHeight
        : reading.gnss                 ? reading.gnss->record.measuredAntennaHeight
                                       : 0;
    return isDefined(height) ? height : 0;
}

} // namespace

StakeoutController::StakeoutController(const Context &context)
    : m_context(context),
      m_ellipsoidal(context.project.points().ellipsoidal())
{
    m_startDelay.setSingleShot(true);
    m_startDelay.setInterval(startDelayMs);
    connect(&m_startDelay, &QTimer::timeout, this, [this] {
        if (m_phase == Starting)
            m_phase = Leading;
        navigate();
    });

    const Instruments *instruments = &context.instruments;
    connect(instruments, &Instruments::liveChanged, this, &StakeoutController::followLive);
    connect(instruments, &Instruments::measured, this, &StakeoutController::SetMeasurement);
    connect(instruments, &Instruments::changed, this, [this] {
        if (isUnderWay() && m_reading && instrument().telescope() && instrument().whyNotReady(want()))
            SetMeasurement(std::nullopt);
    });
    connect(instruments, &Instruments::targetHeightChanged, this, [this] { SetMeasurement(std::nullopt); });
    connect(&context.settings, &LiveSettings::changed, this, &StakeoutController::ApplySettings);
    connect(&context.project, &CQuillmarkDoc::designChanged, this, &StakeoutController::updateTarget);
    connect(&context.project.points(), &CSvPnts::pointsChanged, this, &StakeoutController::updateTarget);
    connect(&context.coding.figures(), &CFigures::figuresChanged, this, &StakeoutController::updateTarget);
}

double StakeoutController::GetTolerance() const
{
    return stakingTolerance(m_context.settings, m_context.project.job().units);
}

bool StakeoutController::isFollowingPole() const
{
    const Telescope *telescope = instrument().telescope();
    return !telescope || (m_context.settings->staking.roboticMode && telescope->hasRunningMeasurement());
}

bool StakeoutController::isPositionStale() const
{
    return m_reading && !m_isTracked && instrument().telescope() && isFollowingPole();
}

std::optional<Shot> StakeoutController::GetTurnTarget() const
{
    const Telescope *telescope = isUnderWay() ? instrument().telescope() : nullptr;
    return telescope ? sightTo(target().design, telescope->targetHeight(Want::Foresight), m_context.project.job())
                     : std::nullopt;
}

// ---- Beginning and end

void StakeoutController::start(
    StakeTarget target, StakeEndHandler ended, StakeMethod method, std::vector<Choice> others)
{
    if (!isUnderWay() && !m_context.instruments.LeaveMode())
        return;
    const bool hasPoint = target.kind == StakeTarget::Point && method == StakeMethod::Points;
    if (hasPoint && !isFollowingPole() && !m_context.questions.turnTo(target))
        return abort();
    m_guide = Guide(std::move(target), m_context.project.job().units.fromMetres(1));
    m_ended = std::move(ended);
    m_others = std::move(others);
    m_method = method;
    BeginStaking();
}

void StakeoutController::BeginStaking()
{
    const bool wasUnderWay = isUnderWay();
    m_phase = Starting;
    m_isTracked = m_wasReached = false;
    m_reading.reset();
    m_way = {};
    m_circle = undefined;
    emit begins(wasUnderWay);
    if (!wasUnderWay) {
        m_context.instruments.addTool(MeasureMode::StakeOut, *this);
        m_context.instruments.SetMeasureMode(MeasureMode::StakeOut);
    }
    if (m_context.settings->staking.roboticMode)
        instrument().track(true);
    ApplySettings();
    followLive();
    m_startDelay.start();
    // Measure was off since the slope stake was stored, and is on again for its hub
    emit m_context.instruments.changed();
}

void StakeoutController::StopStaking()
{
    if (m_phase == Starting || m_phase == Leading)
        end(StakeEnd::Stopped);
}

void StakeoutController::end(StakeEnd how)
{
    const StakeEndHandler then = m_ended;
    abort();
    if (then)
        then(how);
}

void StakeoutController::abort()
{
    if (std::exchange(m_phase, Idle) == Idle)
        return;
    m_startDelay.stop();
    m_context.instruments.removeTool(*this);
    instrument().track(false);
    emit ended();
}

// ---- Target and settings

void StakeoutController::ApplySettings()
{
    if (!isUnderWay())
        return;
    m_rules.scale = target().isRoad ? 1 : m_context.project.job().scale.cogoCalc_getScaleFactor();
    m_rules.lineMode = LineMode(m_context.settings->staking.lineMode);
    completeTarget();
    updateTarget();
}

/// Adds the side slopes and the surface that the settings give.
void StakeoutController::completeTarget()
{
    m_guide.setSlopes(m_context.settings->staking.cutSlope, m_context.settings->staking.fillSlope);
    takeSurface();
}

// A staked surface stays the same, even if another one is selected for a volume or on the map meanwhile. Points and
// lines keep their own elevations unless the settings name a surface for them.
void StakeoutController::takeSurface()
{
    ProjectSurfaces *surfaces = m_context.surfaces ? m_context.surfaces() : nullptr;
    StakeTarget &staked = m_guide.target();
    if (!surfaces || staked.isRoad || staked.kind == StakeTarget::Elevation)
        return;
    const bool isSurface = staked.kind == StakeTarget::Surface;
    const QString name = isSurface ? staked.surfaceName : surfaces->stakingSurface();
    if (name.isEmpty() && isSurface)
        return;
    staked.surfaceName = name;
    staked.surface = name.isEmpty() ? nullptr : surfaces->elevationFunction(name);
}

/// Brings the target up to date with the project; returns false if it was deleted. While a stake is being stored, its
/// target stays as the surveyor saw it.
bool StakeoutController::renewTarget()
{
    const auto renew = target().renewed;
    if (!renew)
        return true;
    auto present = renew();
    const bool isLedTo = m_phase == Starting || m_phase == Leading;
    if (!present || !isLedTo)
        return present.has_value();
    present->renewed = renew;
    m_guide.target() = std::move(*present);
    completeTarget();
    return true;
}

void StakeoutController::updateTarget()
{
    if (!isUnderWay())
        return;
    Pnt &design = m_guide.target().design;
    const CgPointQM *point = design.id != 0 ? m_context.project.points().PointFromHandle(design.id) : nullptr;
    if (point)
        design = point->NewPnt();
    const bool isGone = (design.id != 0 && !point) || !renewTarget();
    if (std::exchange(m_isGone, isGone) != isGone)
        emit m_context.instruments.changed();
    emit targetRenewed();
    takeReference();
    navigate();
}

void StakeoutController::takeReference()
{
    auto &settings = m_context.settings->staking;
    int &mode = instrument().telescope() ? settings.referenceModeTotalStation : settings.referenceModeGnss;
    const auto station
        = instrument().telescope() ? m_context.project.job().orientation.GetOccupiedPoint() : std::nullopt;
    const auto reference = findReference(mode, settings, target(), m_context.project.points(), station);
    m_rules.reference = reference.value_or(Reference());
    if (reference)
        return;
    mode = Reference::North;
    m_context.settings.save();
    emit referenceLost();
}

// ---- Following the pole

// The position of a single shot is kept until the next shot. A live position is discarded when the prism or the GNSS
// solution is lost.
void StakeoutController::followLive()
{
    if (!isUnderWay())
        return;
    const std::optional<Reading> live = instrument().live();
    const bool hasPlace = live && crds_xyDefined(live->place);
    if (std::exchange(m_isTracked, hasPlace) || hasPlace || !instrument().telescope())
        return SetMeasurement(live);
    m_circle = live && live->shot ? onFaceOne(*live->shot).horizontal : m_circle;
    emit changed();
}

void StakeoutController::SetMeasurement(const std::optional<Reading> &reading)
{
    const bool hasPlace = reading && crds_xyDefined(reading->place);
    if (!isUnderWay())
        return;
    const auto pole = hasPlace ? std::pair(poleHeight(*reading), reading->isCoarse) : m_pole;
    if (std::exchange(m_pole, pole) != pole)
        m_guide.discardPositions();
    m_reading = hasPlace ? reading : std::nullopt;
    m_circle = reading && reading->shot ? onFaceOne(*reading->shot).horizontal : undefined;
    navigate();
}

/// Returns whether the pole's height is one above the ellipsoid. A total station measures heights of the same kind as
/// its station point has.
bool StakeoutController::isAboveEllipsoid()
{
    if (!m_reading)
        return false;
    if (const auto &gnss = m_reading->gnss)
        return m_ellipsoidal.contains(m_reading->place.z, gnss->height, gnss->record);
    const auto station = m_context.project.job().orientation.GetOccupiedPoint();
    const CgPointQM *point = station ? m_context.project.points().FindPoint(station->name) : nullptr;
    return point && m_ellipsoidal.contains(*point);
}

void StakeoutController::navigate()
{
    if (!isUnderWay() || m_phase == Storing)
        return;
    m_rules.isAboveEllipsoid = isAboveEllipsoid();
    m_way = m_guide.moveTo(isNavigating() && m_reading && !m_isGone ? m_reading->place : PntXYZ(), m_rules);
    emit changed();
    const bool isReachedNow = isReached();
    if (isNavigating() && !isFreeMethod(m_method) && std::exchange(m_wasReached, isReachedNow) != isReachedNow)
        emit reachedChanged(isReachedNow);
}

// ---- Storing

// Names what is going on, not an action: the mode button opens the choices for another point or the end.
QString StakeoutController::caption() const { return CLoadStr(text::StkUnderWay); }

std::vector<MeasureTool::Choice> StakeoutController::choices()
{
    std::vector<Choice> all = m_others;
    all.push_back({CLoadStr(text::StkEnd), [this] { StopStaking(); }});
    return all;
}

// Heights can only be marked on floors and ceilings where the horizontal position is within the tolerance.
bool StakeoutController::canStore() const
{
    const bool isInPlace = m_method == StakeMethod::Points
        || (isWithin(m_way.ahead, effectiveTolerance()) && isWithin(m_way.right, effectiveTolerance()));
    return isReady() && m_way.hasPosition() && !isFreeMethod(m_method) && isInPlace;
}

// A receiver's reading is stored as the stake. A total station's reading only shows the way, since measureAndStore()
// takes another one; a typed shot counts as used because it is stored later.
bool StakeoutController::take(const Reading &reading)
{
    return instrument().telescope() ? instrument().kind() == InstrumentKind::SimulatedTotalStation
                                    : storeReading(reading);
}

void StakeoutController::measureAndStore()
{
    if (!canStore() || instrument().isMeasuring())
        return;
    // the last typed shot is stored, not asked for again
    if (instrument().kind() == InstrumentKind::SimulatedTotalStation) {
        storeReading(Reading(*m_reading));
        return finished();
    }
    instrument().measure(
        want(), [this](const Reading &reading) { return storeReading(reading); },
        [this](const std::optional<Failure> &failure) {
            if (failure && !failure->text.isEmpty())
                emit m_context.instruments.failed(failure->text);
            finished();
        });
}

bool StakeoutController::storeReading(const Reading &reading)
{
    if (!isReady() || isFreeMethod(m_method) || !crds_xyDefined(reading.place))
        return false;
    m_phase = Storing;
    m_isMeasurementFinished = false;
    const auto result = m_context.questions.storeStake(reading, m_guide, m_rules, GetTolerance());
    if (m_phase != Storing) // staking was ended meanwhile
        return result.has_value();
    m_result = result.value_or(m_result);
    m_phase = result && target().hasPlace() ? Stored : Leading;
    updateTarget(); // the target may have changed while the surveyor decided
    if (m_isMeasurementFinished)
        finished();
    return result.has_value();
}

// The next step may open a window or start a measurement, so it waits until the instrument has completed this one. If
// the cable was pulled, the measurement ends before the stake is stored, and storeReading() calls this again.
void StakeoutController::finished()
{
    m_isMeasurementFinished = true;
    if (m_phase == Stored)
        QMetaObject::invokeMethod(this, &StakeoutController::AfterStakeStored, Qt::QueuedConnection);
}

void StakeoutController::AfterStakeStored()
{
    if (m_phase != Stored)
        return;
    m_phase = Storing;
    const auto hub = hubOf(m_result, target());
    const bool goesOn = hub && m_context.questions.wantsHub();
    if (m_phase != Storing)
        return;
    goesOn ? start(*hub, m_ended) : end(StakeEnd::Stored);
}
