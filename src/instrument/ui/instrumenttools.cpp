#include "instrument/ui/instrumenttools.h"

#include "instrument/ui/instprofdlg.h"
#include "instrument/ui/t2dialogbar.h"
#include "instrument/unfinishedwork.h"
#include "mapview/ndcview.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "shell/keymap.h"
#include "shell/livesettings.h"
#include "shell/settings/adminmode.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/programmaphost.h"
#include "shell/ui/viewcontrolbar.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_instrument.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QApplication>

namespace {

constexpr int refreshIntervalMs = 100; // nobody could read faster updates
const QString settingsGroup = QStringLiteral("INSTRUMENT");
const QString kindKey = QStringLiteral("Type");

/// Converts the kind in a settings file. Older files have a kind of its own for distance meters, which are now total
/// stations.
InstrumentKind storedKind(int type)
{
    return InstrumentKind(type) == InstrumentKind::DistanceMeter ? InstrumentKind::TotalStation : InstrumentKind(type);
}

} // namespace

InstrumentTools::InstrumentTools(Workbench &bench) : m_bench(bench), m_position(bench.map, bench.units)
{
    m_kindEntries[InstrumentKind::None] = {.caption = CLoadStr(text::KindNone),
        .icon = QStringLiteral("slash-circle"),
        .modesHelpPage = QStringLiteral("measurement_modes.htm")};
    buildBars();
    bindKeysAndMenu();
    followInstrument();
    followProject();
    bench.settings.addGroups(
        this, [this](IniStore &file) { m_kind = storedKind(file.config_getItemIntValue(settingsGroup, kindKey)); },
        [this](IniStore &file) { file.config_setItemIntValue(settingsGroup, kindKey, int(offer().type)); });
}

void InstrumentTools::buildBars()
{
    m_bar = new CT2DialogBar(m_instruments);
    m_bench.frame.setMeasuringBar(m_bar);
    m_bar->CreateButtons(offer());
    connect(m_bar, &CT2DialogBar::connectionWanted, this, [this] {
        if (!offer().isConnected())
            offer().disconnect(); // an instrument that does not answer may still keep its port open
        ChooseInstrument();
    });
    m_readout = new CObservationToolbar(m_bench.settings->display.observationFontSize);
    m_bench.frame.setReadout(m_readout);
    connect(m_readout, &CObservationToolbar::textSizeChanged, this, [this](int size) {
        m_bench.settings->display.observationFontSize = size;
        m_bench.frame.RecalcBars();
        m_bench.settings.save();
    });
    connect(&m_bench.viewBar, &CViewControlDlg::commandGiven, this, [this](int command) {
        if (command == CViewControlDlg::ObservationBar)
            showReadout(!m_bench.frame.situation().wantsObservationBar);
    });
}

void InstrumentTools::bindKeysAndMenu()
{
    const auto whereMeasuring = [this](auto action) {
        return [this, action](int barMode, int) {
            const bool hasButton = barsFor(m_bench.frame.situation()).instrument;
            if (!(hasButton || isIdleMode(barMode)) || !offer().instrument)
                return false;
            action();
            return true;
        };
    };
    m_bench.keys.bind(KeyId::Measure, whereMeasuring([this] { m_bar->measure(); }));
    m_bench.frame.endMethod = [this] {
        if (!isPlainMode(m_instruments.mode()))
            m_instruments.LeaveMode();
    };
    m_bench.keys.bind(KeyId::MeasureMode, [this](int, int) {
        if (!barsFor(m_bench.frame.situation()).instrument || !offer().instrument)
            return false;
        m_bar->OnModeMenu();
        return true;
    });
    m_bench.menu.bind(MenuId::Instrument, [this] {
        m_wasConnected = false;
        ChooseInstrument();
        if (m_wasConnected && offer().isConnected()) // the menu does not show the connection
            PassingNotice::showText(CLoadStr(text::InstrumentConnected).arg(offer().caption));
    });
    m_bench.menu.bindWithFollowUp(MenuId::MeasuringModes,
        [this] { return m_bar->ChooseMeasureMode() ? MenuFollowUp::Closes : MenuFollowUp::Stays; });
}

void InstrumentTools::followInstrument()
{
    m_showTimer.setSingleShot(true);
    connect(&m_showTimer, &QTimer::timeout, this, &InstrumentTools::showReading);
    connect(&m_instruments, &Instruments::liveChanged, this, [this] { showSoon(std::nullopt); });
    connect(&m_instruments, &Instruments::pressed, this, [] { CEditEx::finishTyping(QApplication::focusWidget()); });
    connect(&m_instruments, &Instruments::measured, this, &InstrumentTools::showSoon);
    // With another set-up or none, the last shot has other coordinates or none.
    connect(&m_bench.points, &CSvPnts::orientationLost, this, [this] { showSoon(std::nullopt); });
    connect(&m_instruments, &Instruments::failed, this,
        [](const QString &text) { CPrompt(CLoadStr(text::InstrumentTitle)).ShowMessage(text); });
    connect(&m_instruments, &Instruments::changed, this, &InstrumentTools::showWhyNotReady);
    connect(&m_instruments, &Instruments::changed, this, [this] {
        if (m_instruments.isMeasuringSetup())
            showSoon(std::nullopt);
    });
    connect(&m_bench.frame, &CMainFrame::toolChanged, this, &InstrumentTools::showWhyNotReady);
    m_instruments.confirmDiscard = [](const QString &mode, const QString &question) {
        return CPrompt(mode).confirmDestructive(question, text::AnswerEnd, text::AnswerStay);
    };
    m_bench.frame.addCloseCheck([this] { return m_instruments.confirmCloseProject(); });
}

// Measurements, series and methods end with the project in which they began.
void InstrumentTools::followProject()
{
    connect(&m_bench.project, &CQuillmarkDoc::closing, this, [this] {
        m_instruments.current().cancel();
        m_instruments.SetMeasureMode(MeasureMode::Idle);
        m_position.clearTrack();
        m_position.show(std::nullopt);
        m_measured.reset();
    });
    connect(&m_bench.project, &CQuillmarkDoc::opened, &m_instruments, &Instruments::ResetMeasureMode);
    connect(&m_bench.frame, &CMainFrame::projectOpened, this, &InstrumentTools::beginWork);
}

void InstrumentTools::beginWork(bool isNewProject)
{
    if (!offer().isConnected())
        return ChooseInstrument();
    offer().projectOpened(isNewProject);
    WriteSelectionNote();
    noteConnected();
}

std::optional<StoredReading> InstrumentTools::store(const Reading &reading, const StoreOptions &options)
{
    return storeReading(m_bench.pointContext, m_instruments.current(), reading, options);
}

// ---- The kinds

const InstrumentKindEntry &InstrumentTools::offer() const
{
    return m_kindEntries.at(m_kindEntries.contains(m_kind) ? m_kind : InstrumentKind::None);
}

void InstrumentTools::addKind(InstrumentKindEntry offer)
{
    const InstrumentKind added = offer.type;
    m_kindEntries[added] = std::move(offer);
    if (added == m_kind)
        setKind(added);
}

void InstrumentTools::removeKind(InstrumentKind kind)
{
    m_kindEntries.erase(kind);
    if (kind == m_kind)
        setKind(kind);
}

void InstrumentTools::setKind(InstrumentKind kind)
{
    m_kind = kind;
    const InstrumentKindEntry &chosen = offer();
    chosen.chosen();
    m_instruments.setCurrent(chosen.instrument);
    m_bar->CreateButtons(chosen);
    m_bench.mapHost.instrumentKind = m_bench.frame.situation().instrumentKind = chosen.type;
    m_bench.map.ShowInstrumentArrow();
    m_bench.viewBar.offer(CViewControlDlg::ObservationBar, bool(chosen.readout));
    m_bench.viewBar.offer(CViewControlDlg::Follow, chosen.instrument != nullptr);
    const auto display = !chosen.readout ? CObservationToolbar::NoDisplay
        : isGnssKind(chosen.type)        ? CObservationToolbar::Gnss
                                         : CObservationToolbar::TotalStation;
    m_readout->SetDisplayMode(
        display, std::vector<CObservationToolbar::Labels>(chosen.readout ? chosen.readout().size() : 0));
    showReadout(chosen.readout && m_bench.frame.situation().wantsObservationBar);
    showWhyNotReady();
}

void InstrumentTools::ChooseInstrument()
{
    std::vector<InstrumentKindEntry> offers;
    for (const auto &[kind, offer] : m_kindEntries)
        offers.push_back(offer);
    CInstProfDlg(
        std::move(offers), offer().type, [this](InstrumentKind kind) { setKind(kind); },
        [this] { return m_instruments.LeaveMode(); }, [this] { return isAdministrator(); })
        .Run();
    setKind(offer().type); // the profile may have changed, even if the kind is the same
    m_bench.settings.save();
    WriteSelectionNote();
    emit instrumentChosen();
}

bool InstrumentTools::isAdministrator() const
{
    const AdminMode *mode = m_bench.subjects.find<AdminMode>();
    return !mode || mode->IsAdminMode();
}

void InstrumentTools::WriteSelectionNote()
{
    if (offer().selectionNote && m_bench.project.isOpen())
        m_bench.project.rawFile().WriteLine(offer().selectionNote());
}

QString InstrumentTools::instrumentInUse() const
{
    return QString::number(int(offer().type)) + (offer().selectionNote ? offer().selectionNote() : QString());
}

void InstrumentTools::noteConnected()
{
    m_wasConnected = true;
    m_instruments.noteConnected(instrumentInUse());
    m_position.bringIntoView();
    m_readout->SetFirstPage(offer().firstPage());
    showReadout(bool(offer().readout));
}

// ---- Read-out, hint and position

void InstrumentTools::showReadout(bool isShown)
{
    m_bench.frame.situation().wantsObservationBar = isShown;
    m_bench.viewBar.button(CViewControlDlg::ObservationBar)->setChecked(isShown);
    fillReadout();
    m_bench.frame.RecalcBars();
}

/// Shows on the map why the large button cannot measure, because its disabled look does not explain that.
void InstrumentTools::showWhyNotReady()
{
    const bool hasButton = barsFor(m_bench.frame.situation()).instrument;
    m_bench.map.SetHint(hasButton ? m_instruments.whyNotReady() : QString());
}

void InstrumentTools::showSoon(const std::optional<Reading> &measured)
{
    m_measured = measured;
    if (measured || !m_showTimer.isActive())
        m_showTimer.start(measured ? 0 : refreshIntervalMs);
}

void InstrumentTools::showReading()
{
    fillReadout();
    // After a change of the coordinate system, begin a new track and move the map. Otherwise the track would lead from
    // the old coordinates to the new ones.
    const ProjectPositions positions = m_bench.coordSys.positions();
    if (std::exchange(m_trackPositions, positions) != positions) {
        m_position.clearTrack();
        m_position.bringIntoView();
        m_readout->SetFirstPage(offer().firstPage());
    }
    const std::optional<Reading> measured = std::exchange(m_measured, std::nullopt);
    m_position.show(m_instruments.isMeasuringSetup() ? std::nullopt
            : measured                               ? measured
                                                     : m_instruments.current().live());
}

void InstrumentTools::fillReadout()
{
    if (!m_bench.frame.situation().wantsObservationBar || !offer().readout)
        return;
    int number = 0;
    for (const CObservationToolbar::Page &page : offer().readout()) {
        m_readout->SetPageLabels(number, page.labels);
        m_readout->SetPageValues(number++, page.values);
    }
}

InstrumentTools &installInstrumentTools(Workbench &bench)
{
    InstrumentTools &tools = bench.subjects.make<InstrumentTools>(bench);
    const UnfinishedWork &work = bench.subjects.make<UnfinishedWork>(bench.project, tools.instruments());
    QObject::connect(&bench.frame, &CMainFrame::closing, &work, &UnfinishedWork::forget);
    QObject::connect(&bench.frame, &CMainFrame::becameIdle, &work, &UnfinishedWork::restore);
    return tools;
}
