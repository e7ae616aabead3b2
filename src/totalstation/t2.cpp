#include "totalstation/t2.h"

#include "totalstation/protocols/protocol.h"
#include <QMetaMethod>

using namespace t2;

T2::T2(DriverSetup setup, QObject *parent) : QObject(parent), m_setup(std::move(setup)) { m_targets.SetDefaults(); }

T2::~T2() = default;

void T2::InitState()
{
    if (m_thread)
        Disconnect();
    m_profiles.DeleteAllProfiles();
    m_targets = {};
    m_targets.SetDefaults();
    SetSight(Foresight);
}

// ---- Settings

bool T2::SelectModel(ModelId id, bool reset)
{
    if (!findModel(id))
        return false;
    CProfileT2 &profile = GetProfile();
    const bool hadConstantInInstrument = isGeoCom(std::exchange(profile.ModelId, id));
    if (reset) {
        profile.ResetForModel();
        // For a GeoCOM instrument, which applies the constant itself, the switch was off. Other instruments need it on.
        profile.PrismOffsetApply |= hadConstantInInstrument;
        m_edmMode = 0;
    }
    emit changed();
    return true;
}

const ModelRecord &T2::model() const
{
    static const ModelRecord none;
    if (m_state.isOpen)
        return m_state.record;
    const ModelRecord *record = findModel(GetProfile().ModelId);
    return record ? *record : none;
}

bool T2::SetEGLLevel(int level)
{
    if (level < 1 || level > 3 || !model().guideLight(level).exists())
        return false;
    GetProfile().EGLLevel = level;
    return true;
}

void T2::setOriented(bool isOriented)
{
    if (std::exchange(m_isOriented, isOriented) != isOriented)
        sendSettings();
}

void T2::SetTrackReading(bool on)
{
    if (std::exchange(m_readsForDisplay, on) != on)
        sendSettings();
}

DriverSettings T2::settings() const
{
    const CTarget target = targetInUse();
    return {.profile = GetProfile(),
        .target = target,
        .targetHeightMetres = m_sight == OtherSight ? GetProfile().TargetHeightTemp : target.GetHeight(),
        .edmMode = m_edmMode,
        .isOriented = m_isOriented,
        .readsForDisplay = m_readsForDisplay,
        .switchesBluetoothOff = m_switchesBluetoothOff,
        .isDistoAwaited = isSignalConnected(QMetaMethod::fromSignal(&T2::distoRead)),
        .lengthUnit = m_lengthUnit};
}

// ---- Targets and EDM mode

int T2::targetIndex(Sight sight) const
{
    const bool isBacksight = (sight == OtherSight ? m_targetSight : sight) == Backsight;
    return isBacksight ? GetProfile().CurrentBacksightIndex : GetProfile().CurrentForesightIndex;
}

CTarget *T2::GetCurrentTarget(Sight sight) { return m_targets.GetAt(targetIndex(sight)); }

CTarget T2::targetInUse() const
{
    const CTarget *target = m_targets.GetAt(targetIndex(m_sight));
    return target ? target->withConstantFrom(CTarget::constantReferenceOf(model().id)) : CTarget();
}

void T2::SetCurrentTarget(Sight sight, int index)
{
    (sight == Backsight ? GetProfile().CurrentBacksightIndex : GetProfile().CurrentForesightIndex) = index;
    if (sight == m_targetSight)
        ApplyTargetEDMMode();
}

bool T2::RemoveTarget(int index)
{
    if (!m_targets.RemoveAt(index))
        return false;
    m_profiles.targetRemoved(index);
    SelectForModel();
    return true;
}

void T2::SelectForModel()
{
    for (int *index : {&GetProfile().CurrentForesightIndex, &GetProfile().CurrentBacksightIndex}) {
        if (!m_targets.GetAt(*index))
            continue;
        if (!m_targets.GetAt(*index)->suits(GetGeoComFamily()))
            *index = m_targets.FindFirstForMake(GetGeoComFamily());
        m_targets.GetAt(*index)->CheckEDMMode(model());
    }
    ApplyTargetEDMMode();
}

void T2::SetSight(Sight sight)
{
    m_sight = sight;
    if (sight != OtherSight)
        m_targetSight = sight;
    ApplyTargetEDMMode();
}

void T2::ApplyTargetEDMMode()
{
    CTarget *target = GetCurrentTarget(m_sight);
    if (target)
        target->CheckEDMMode(model());
    SetEDMMode(target ? target->GetEDMMode() : m_edmMode);
}

void T2::SetEDMMode(int mode)
{
    m_edmMode = mode;
    sendSettings();
    emit changed();
}

QString T2::edmModeNote() const
{
    const QString name = model().GetEDMModeName(m_edmMode);
    return name.isEmpty() ? name : QStringLiteral("EDM Mode: ") + name;
}

void T2::markCloned(const CTarget &cloned)
{
    for (int index = 0; index < m_targets.GetCount(); ++index) {
        CTarget *target = m_targets.GetAt(index);
        if (target->GetName() == cloned.GetName() && target->GetKind() == cloned.GetKind())
            target->SetLeicaStyle(true);
    }
}

// ---- State of the instrument

std::optional<Shot> T2::liveShot() const
{
    if (!m_state.live
        || (m_state.isTracking && model().IsReflectorlessEDMMode(m_edmMode) && !model().IsTrackingEDMMode(m_edmMode)))
        return std::nullopt; // the tracked prism would get the reflectorless offset and not its own constant
    const DriverSettings now = settings();
    if (isGeoCom(model().id) && !m_state.appliesConstantOf(now.target))
        return std::nullopt; // measured with the constant of the previous target
    return now.completed(*m_state.live, model());
}

Shot T2::displayedShot() const
{
    if (m_state.isMeasureRunning)
        return settings().completed(m_state.running, model());
    if (m_state.isTracking)
        return liveShot().value_or(Shot{.targetHeight = GetTargetHeight()});
    return settings().completed(m_state.displayed.value_or(Shot()), model());
}

QString T2::infoText() const
{
    QStringList lines;
    qsizetype widest = 0;
    for (const QString &line : m_state.info) {
        if (!line.isEmpty())
            lines += line;
        widest = std::max(widest, line.indexOf(u':'));
    }
    for (QString &line : lines)
        if (const qsizetype colon = line.indexOf(u':'); colon >= 0)
            line.insert(colon, QString(widest - colon, u' '));
    return lines.join(u'\n');
}

void T2::take(const DriverState &state)
{
    m_state = state;
    if (state.newSearchMode)
        GetProfile().Search.Mode = *state.newSearchMode;
    // Windows edit targets in place, so tell the driver if the current one has changed.
    if (targetInUse() != m_sentTarget)
        sendSettings();
    emit changed();
}

// ---- The thread

void T2::startThread()
{
    m_thread = std::make_unique<InstrumentThread<Driver>>();
    m_thread->setProgressListener([this](int request, const QString &text) { emit progress(request, text); });
    DriverListeners listeners{.stateChanged = [this](const DriverState &state) { take(state); },
        .notice = [this](const Notice &driverNotice) { emit notice(driverNotice.caption, driverNotice.text); },
        .targetCloned = [this](const CTarget &target) { markCloned(target); },
        .distoRead = [this](const T2DistoReading &reading, bool isDirection) { emit distoRead(reading, isDirection); },
        .measureKeyPressed = [this] { emit measureKeyPressed(); }};
    m_thread->start(std::make_unique<Driver>(*m_thread, m_setup, std::move(listeners)),
        {.idle = &Driver::idle, .interrupt = &Driver::interrupt, .shutDown = &Driver::Disconnect});
}

void T2::sendSettings()
{
    if (!m_state.isOpen)
        return;
    const DriverSettings now = settings();
    m_sentTarget = now.target;
    m_thread->request([now](Driver &driver) { return driver.settings = now, true; }, [](int, std::optional<bool>) {});
}

void T2::connectNotify(const QMetaMethod &signal)
{
    if (signal == QMetaMethod::fromSignal(&T2::distoRead))
        QMetaObject::invokeMethod(this, &T2::sendSettings, Qt::QueuedConnection);
}

int T2::measuringRequest(Operation operation, Done done)
{
    if (!m_thread)
        startThread();
    ++m_openRequests;
    const DriverSettings now = settings();
    m_sentTarget = now.target;
    const auto run = [now, operation = std::move(operation)](Driver &driver) {
        driver.settings = now;
        Shot shot;
        const Outcome error = operation(driver, shot);
        driver.publish();
        return error ? T2Result{error, GetErrorText(*error, driver.record().id)} : T2Result{.error = {}, .shot = shot};
    };
    return m_thread->request(run, [this, done = std::move(done)](int, const std::optional<T2Result> &result) {
        --m_openRequests;
        emit changed();
        if (done)
            done(result.value_or(T2Result{Error{Status::Cancelled}}));
    });
}

int T2::request(std::function<Outcome(Driver &)> operation, Done done)
{
    return measuringRequest([operation](Driver &driver, Shot &) { return operation(driver); }, std::move(done));
}

void T2::Cancel(int request)
{
    if (m_thread)
        m_thread->cancel(request);
}

void T2::TraceText(const QString &text)
{
    if (!m_state.isOpen || !m_setup.isTraceWanted || !m_setup.isTraceWanted())
        return;
    const auto write = [note = text.toUtf8()](Driver &driver) {
        driver.port().Trace().write(PortTrace::Note, note);
        return true;
    };
    m_thread->request(write, [](int, std::optional<bool>) {});
}

// ---- Requests

int T2::Connect(Done done)
{
    SelectForModel();
    return request(&Driver::Connect, [this, done](const T2Result &result) {
        if (result.isGood())
            SelectForModel(); // only now is it known which EDM modes the instrument has
        if (done)
            done(result);
    });
}

int T2::Disconnect(Done done)
{
    if (m_thread)
        m_thread->cancelAll();
    m_readsForDisplay = false;
    return request([](Driver &driver) { return driver.Disconnect(), Outcome(); }, done);
}

int T2::Measure(MeasureKind kind, Done done)
{
    return measuringRequest([=](Driver &driver, Shot &shot) { return driver.Measure(kind, shot); }, done);
}

int T2::SendEDMMode(Done done) { return request(&Driver::SetEDMMode, done); }

int T2::SendPrismDefinition(Done done) { return request(&Driver::SendPrismDefinition, done); }

int T2::SetContinuousMeasure(bool on, Done done)
{
    return request([=](Driver &driver) { return driver.SetContinuousMeasure(on, true); }, done);
}

int T2::SetMeasureRunning(bool on, Done done)
{
    return request([=](Driver &driver) { return driver.SetMeasureRunning(on); }, done);
}

int T2::ReadRunningMeasurement(Done done)
{
    const auto read = [](Driver &driver, Shot &shot) {
        const Outcome error = driver.ReadRunningMeasurement(true);
        shot = driver.settings.completed(driver.state.running, driver.record());
        return error;
    };
    return measuringRequest(read, done);
}

int T2::SetHorizontalAngle(double angle, Done done)
{
    return request([=](Driver &driver) { return driver.SetHorizontalAngle(angle); }, done);
}

int T2::TurnToAngles(double horizontal, double zenith, bool isPrecise, Done done)
{
    return request([=](Driver &driver) { return driver.TurnToAngles(horizontal, zenith, isPrecise); }, done);
}

int T2::TurnByAngles(double horizontal, double zenith, bool isPrecise, Done done)
{
    return request([=](Driver &driver) { return driver.TurnByAngles(horizontal, zenith, isPrecise); }, done);
}

int T2::Joystick(Direction direction, int speed, Done done)
{
    // A stop cancels the moves before it. Otherwise it would have to wait for them.
    if (direction == Direction::None || speed == 0)
        for (const int earlier : std::exchange(m_steering, {}))
            Cancel(earlier);
    m_steering += request([=](Driver &driver) { return driver.Joystick(direction, speed); }, done);
    return m_steering.last();
}

int T2::startRotator(Direction direction, int startCount)
{
    return request([=](Driver &driver) { return driver.rotator.RequestStart(direction, startCount), Outcome(); }, {});
}

int T2::stopRotator()
{
    return request([](Driver &driver) { return driver.rotator.RequestStop(), Outcome(); }, {});
}

int T2::SearchPrism(SearchKind kind, Done done)
{
    return request([=](Driver &driver) { return driver.SearchPrism(kind); }, done);
}

int T2::SetLockMode(bool on, Done done)
{
    return request([=](Driver &driver) { return driver.SetLockMode(on); }, done);
}

int T2::SetATR(bool on, Done done)
{
    return request([=](Driver &driver) { return driver.SetATR(on); }, done);
}

int T2::SetLaserPointer(bool on, Done done)
{
    return request([=](Driver &driver) { return driver.SetLaserPointer(on); }, done);
}

int T2::SetGuideLight(bool on, Done done)
{
    return request([=](Driver &driver) { return driver.SetGuideLight(on); }, done);
}

int T2::LevelMode(LevelKind kind, Done done)
{
    return request([=](Driver &driver) { return driver.LevelMode(kind); }, done);
}

int T2::ReadLevelOnce(Done done) { return request(&Driver::ReadLevelOnce, done); }

int T2::ReadPlummetIntensity(Done done)
{
    return request([](Driver &driver) { return driver.protocol().ReadPlummetIntensity(driver); }, done);
}

int T2::SetPlummetIntensity(int percent, Done done)
{
    return request([=](Driver &driver) { return driver.protocol().SetPlummetIntensity(driver, percent); }, done);
}

int T2::GetInstrumentInfo(Done done) { return request(&Driver::GetInstrumentInfo, done); }

int T2::GetEDMConfig(Done done)
{
    return request([](Driver &driver) { return driver.protocol().GetEDMConfig(driver); }, done);
}

int T2::SetEDMConfig(const T2EDMConfig &config, Done done)
{
    return request([=](Driver &driver) { return driver.protocol().SetEDMConfig(driver, config); }, done);
}
