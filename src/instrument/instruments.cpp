#include "instrument/instruments.h"

#include "foundation/text.h"
#include "instrument/unsavedwork.h"
#include "text_instrument.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace {

class NoInstrument : public Instrument {
public:
    InstrumentKind kind() const override { return InstrumentKind::None; }
    bool isConnected() const override { return false; }
    std::optional<Failure> whyNotReady(const Want &) const override { return Failure{CLoadStr(text::InstrumentIsOff)}; }
    std::optional<Reading> live() const override { return std::nullopt; }
    MeasureMode defaultMode() const override { return MeasureMode::Idle; }

private:
    void startMeasuring(const Want &) override { }
    void stopMeasuring() override { }
};

} // namespace

Instruments::Instruments() : m_none(std::make_unique<NoInstrument>()), m_current(m_none.get()) { }

Instruments::~Instruments() = default;

void Instruments::setCurrent(Instrument *instrument)
{
    Instrument *const next = instrument ? instrument : m_none.get();
    if (std::exchange(m_kind, next->kind()) == next->kind() && next == m_current) {
        emit changed();
        return;
    }
    m_current->cancel();
    m_current->disconnect(this);
    m_current = next;
    connect(m_current, &Instrument::changed, this, &Instruments::changed);
    connect(m_current, &Instrument::liveChanged, this, &Instruments::liveChanged);
    connect(m_current, &Instrument::targetHeightChanged, this, &Instruments::targetHeightChanged);
    connect(m_current, &Instrument::measured, this, &Instruments::measured);
    ResetMeasureMode();
    emit liveChanged();
}

void Instruments::noteConnected(const QString &instrument)
{
    const bool isAnother = std::exchange(m_connected, instrument) != instrument;
    if (m_mode == MeasureMode::Idle || (isAnother && LeaveMode()))
        return ResetMeasureMode();
    m_current->prepareFor(tool() ? tool()->want() : Want());
    m_current->resume();
    emit changed();
}

// ---- Tools

void Instruments::addTool(MeasureMode mode, MeasureTool &tool, ModeListing listing)
{
    m_entries[mode] = {&tool, std::move(listing)};
    emit changed();
}

void Instruments::removeTool(const MeasureTool &removed)
{
    const bool isInUse = tool() == &removed;
    std::erase_if(m_entries, [&removed](const auto &entry) { return entry.second.tool == &removed; });
    if (isInUse) {
        m_current->cancel();
        RestoreMeasureMode();
    }
}

MeasureTool *Instruments::toolOf(MeasureMode mode) const
{
    const auto entry = m_entries.find(mode);
    return entry == m_entries.end() ? nullptr : entry->second.tool;
}

std::vector<Instruments::OfferedMode> Instruments::offeredModes() const
{
    std::vector<OfferedMode> offered;
    for (const auto &[mode, entry] : m_entries)
        if (entry.listing.isOffered && entry.listing.isOffered(*m_current))
            offered.push_back({mode, entry.listing.title, entry.listing.icon});
    std::ranges::stable_sort(offered, {}, [](const OfferedMode &entry) { return rankInList(entry.mode); });
    return offered;
}

// ---- The mode

void Instruments::OnModeCommand(MeasureMode mode)
{
    const auto entry = m_entries.find(mode);
    if (entry == m_entries.end())
        return;
    MeasureTool &chosen = *entry->second.tool;
    const bool hasWork = tool() && !tool()->unstored().isEmpty() && !entry->second.listing.isCommand;
    const bool resumes = hasWork && tool() == &chosen;
    if (hasWork && !resumes && !LeaveMode())
        return;
    m_current->cancel();
    if (resumes)
        chosen.resumeWork();
    else if (chosen.enter())
        SetMeasureMode(mode);
}

static QString titleOf(const MeasureTool &tool, const ModeListing &listing)
{
    return listing.title.isEmpty() ? tool.caption() : listing.title;
}

bool Instruments::confirmDiscardWork(const Entry &entry) const
{
    const QString unstored = entry.tool->unstored();
    return unstored.isEmpty()
        || confirmDiscard(titleOf(*entry.tool, entry.listing), CLoadStr(text::LeaveUnstored).arg(unstored));
}

bool Instruments::confirmLeaveMode() const
{
    const auto entry = m_entries.find(m_mode);
    return entry == m_entries.end() || confirmDiscardWork(entry->second);
}

bool Instruments::LeaveMode()
{
    if (!confirmLeaveMode())
        return false;
    RestoreMeasureMode();
    return true;
}

bool Instruments::confirmCloseProject() const
{
    return std::ranges::all_of(m_entries,
        [this](const auto &entry) { return !isActive(entry.first, entry.second) || confirmDiscardWork(entry.second); });
}

QJsonObject Instruments::unsavedWork() const
{
    QJsonObject unsaved;
    for (const auto &[mode, entry] : m_entries) {
        if (!isActive(mode, entry) || entry.tool->unstored().isEmpty())
            continue;
        UnsavedWork work;
        entry.tool->exchange(work);
        unsaved[QString::number(int(mode))] = work.object();
    }
    return unsaved;
}

void Instruments::restoreWork(const QJsonObject &unsaved)
{
    std::vector<MeasureMode> modes;
    for (const QString &key : unsaved.keys()) {
        const auto mode = MeasureMode(key.toInt());
        const auto entry = m_entries.find(mode);
        if (entry == m_entries.end())
            continue;
        if (!entry->second.listing.isCommand)
            SetMeasureMode(mode);
        UnsavedWork work(unsaved[key].toObject());
        entry->second.tool->exchange(work);
        modes.push_back(mode);
    }
    for (const MeasureMode mode : modes) {
        if (const auto entry = m_entries.find(mode); entry != m_entries.end() && isActive(mode, entry->second))
            entry->second.tool->resumeWork();
    }
}

void Instruments::SetMeasureMode(MeasureMode mode)
{
    // A tool may change the mode while it takes its reading. That does not cancel the measurement, unless it is a
    // series.
    if (mode != m_mode && (!m_current->isDelivering() || m_current->isMeasuringSeries()))
        m_current->cancel();
    MeasureTool *before = toolOf(std::exchange(m_mode, mode));
    if (isPlainMode(mode))
        m_savedMode = mode;
    if (before && before != tool()) {
        const QScopedValueRollback leaving(m_isLeaving, true);
        before->leave();
    }
    m_current->prepareFor(tool() ? tool()->want() : Want());
    emit changed();
}

void Instruments::RestoreMeasureMode()
{
    if (!m_isLeaving)
        SetMeasureMode(m_savedMode);
}

void Instruments::ResetMeasureMode()
{
    m_savedMode = m_current->defaultMode();
    SetMeasureMode(m_savedMode);
}

bool Instruments::isMeasuringSetup() const { return makesSetup(m_mode) && !(tool() && tool()->want().needsSetup); }

// ---- The large button of the measuring bar

bool Instruments::canMeasure() const
{
    if (m_current->isMeasuring())
        return m_current->isMeasuringSeries();
    return tool() && tool()->isReady() && !m_current->whyNotReady(tool()->want());
}

QString Instruments::whyNotReady() const
{
    if (canMeasure() || m_current->isMeasuring())
        return {};
    if (const auto failure = m_current->whyNotReady(tool() ? tool()->want() : Want()))
        return failure->text;
    return tool() ? QString() : CLoadStr(text::ChooseMode);
}

void Instruments::Measure()
{
    if (m_isPressed || !canMeasure())
        return;
    if (m_current->isMeasuringSeries())
        return m_current->cancel();
    const QScopedValueRollback isPressed(m_isPressed, true);
    emit pressed();
    MeasureTool *serving = tool();
    if (!serving->press() || serving != tool())
        return;
    m_current->measure(
        serving->want(), [serving](const Reading &reading) { return serving->take(reading); },
        [this, serving](const std::optional<Failure> &failure) {
            if (failure && !failure->text.isEmpty())
                emit failed(failure->text);
            if (std::ranges::any_of(m_entries, [serving](const auto &entry) { return entry.second.tool == serving; }))
                serving->finished();
        });
}
