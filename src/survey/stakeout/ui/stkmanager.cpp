#include "survey/stakeout/ui/stkmanager.h"

#include "coding/stakinglist.h"
#include "drawing/ndcmodel.h"
#include "exchange/backgrounds/backgroundlayers.h"
#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "job/renamedpoint.h"
#include "points/ui/finddlg.h"
#include "points/ui/pointdatabase.h"
#include "project/projectcoding.h"
#include "project/projectsession.h"
#include "shell/keymap.h"
#include "shell/livesettings.h"
#include "shell/mappick.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/subjects/settingstools.h"
#include "shell/ui/tools/selectlinebar.h"
#include "shell/ui/tools/selectpointbar.h"
#include "shell/ui/tools/toolresults.h"
#include "survey/cogo/boundary/projectlines.h"
#include "survey/setup/ui/setupmanager.h"
#include "survey/stakeout/ui/stakebar.h"
#include "survey/stakeout/ui/stakeinfodlg.h"
#include "survey/stakeout/ui/stakelistdlg.h"
#include "survey/stakeout/ui/stklinedlg.h"
#include "survey/stakeout/ui/stkpntdlg.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_answers.h"
#include "text_job_ui.h"
#include "text_settings.h"
#include "text_stakeout_ui.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/dialogs/prompt.h"

/// What staking remembers for as long as the project is open.
struct StkManager::Memory : QObject {
    explicit Memory(const CSvPnts &points)
    {
        connect(&points, &CSvPnts::pointsChanged, this, [this](const std::vector<PointEvent> &events) {
            // an undone stake no longer marks its point
            if (std::ranges::any_of(events, [](const PointEvent &point) { return point.isUndo; }))
                marks.reset();
            eachRenamed(events, [this](const QString &from, const QString &to) {
                last = last == from ? to : last;
                if (marks && marks->remove(from))
                    marks->insert(to);
            });
        });
    }

    std::optional<QSet<QString>> marks; // names of the points marked on the ground; empty until read from the records
    PntXYZ pole; // last position of the pole
    QString last; // design point that was chosen or staked last
    QString justStaked; // set only while the next point is proposed
    PointOffset offset;
    LineStations stations;
    double elevation = undefined;
    std::unique_ptr<CFindDlg> find;
    std::function<void()> waitsForSetup;
};

StkManager::StkManager(Workbench &bench, InstrumentTools &tools)
    : m_bench(bench),
      m_tools(tools),
      m_memory(bench.project, [&bench] { return std::make_unique<Memory>(bench.points); })
{
    bindCommands();
    bindSettings(bench, [this](SettingsSheet &sheet) {
        sheet.row(text::SettingShowStakePoint).isEnabled
            = [this] { return !m_memory || !m_memory->offset.HasOffset(); };
        bindSurfaceSetting(sheet);
    });
    connect(&setup(), &CSetupManager::setupEnded, this, &StkManager::resume, Qt::QueuedConnection);
    const auto notePole = [this](const std::optional<Reading> &reading) {
        if (m_memory && reading && crds_xyDefined(reading->place))
            m_memory->pole = reading->place;
    };
    const Instruments &instruments = tools.instruments();
    connect(&instruments, &Instruments::measured, this, notePole);
    connect(
        &instruments, &Instruments::liveChanged, this, [=, &instruments] { notePole(instruments.current().live()); });
}

StkManager::~StkManager() { m_bench.frame.hideTool(StakeMode); }

CSetupManager &StkManager::setup() const { return m_bench.subjects.get<CSetupManager>(); }

void StkManager::bindCommands()
{
    const auto stakePoints = [this] {
        ChooseStakeMethod();
        StakePoint();
    };
    const auto showList = [this] { ShowStakeListDlg(); };
    const auto closesIf = [](bool hasBegun) { return hasBegun ? MenuFollowUp::Closes : MenuFollowUp::Stays; };
    m_bench.menu.bind(MenuId::StakePoints, stakePoints);
    m_bench.menu.bind(MenuId::StakeLine, [this] { StakeLine(); });
    m_bench.menu.bind(MenuId::StakingList, showList);
    m_bench.menu.bindWithFollowUp(MenuId::StakeSurface, [=, this] { return closesIf(StakeSurface()); });
    m_bench.menu.bindWithFollowUp(MenuId::StakeElevation, [=, this] { return closesIf(StakeElevation()); });

    const auto whenFree = [this](auto action) {
        return [this, action](int barMode, int) {
            if (!m_memory || !isIdleMode(barMode) || IsStoreMode(m_tools.instruments().mode()))
                return false;
            action();
            return true;
        };
    };
    m_bench.keys.bind(KeyId::StakePoint, whenFree(stakePoints));
    m_bench.keys.bind(KeyId::StakingList, whenFree(showList));

    m_bench.commands.bind(MapCommand::StakePoint, [this](const MapPick &pick) { stakePicked(pick); });
    m_bench.commands.bind(MapCommand::StakeLine, [this](const MapPick &pick) { StakeLine(pick); });
    const auto stakeOut = [this](const QStringList &names) {
        ChooseStakeMethod();
        StakePoint(m_bench.points.pointRecord(names.first()));
    };
    m_bench.pointContext.commands.push_back(
        {.caption = text::DatabaseStake, .icon = "stake", .run = stakeOut, .chosen = PointCommand::One});
}

/// Offers the built surfaces in the staking settings. Points and lines keep their own elevations unless one is chosen.
void StkManager::bindSurfaceSetting(SettingsSheet &sheet)
{
    ProjectSurfaces *surfaces = surfacesOf(m_bench);
    if (!surfaces)
        return;
    QStringList names = surfaces->names();
    const QString present = m_bench.project.settings().surfaces.staked;
    if (!present.isEmpty() && !names.contains(present))
        names << present; // it is switched off or missing, but stays chosen
    const auto chosen = std::make_shared<int>(int(names.indexOf(present)) + 1);
    SettingRow &row = sheet.row(text::SettingStakeSurface);
    row.value = [chosen] { return *chosen; };
    row.take = [chosen](const QVariant &value) {
        *chosen = value.toInt();
        return std::optional<Failure>();
    };
    row.entries = [names, none = row.entries] {
        QList<SettingRow::Entry> entries = none();
        for (int i = 0; i < names.size(); ++i)
            entries.append({names[i], i + 1});
        return entries;
    };
    sheet.whenAccepted.push_back([=] { surfaces->setStakingSurface(names.value(*chosen - 1)); });
}

// ---- Instrument and set-up

bool StkManager::EnsureInstrument()
{
    const Instruments &instruments = m_tools.instruments();
    if (!instruments.current().isConnected()) {
        CPrompt(CLoadStr(text::StkNoInstrument)).ShowMessage(CLoadStr(text::StkConnectFirst));
        m_tools.ChooseInstrument();
    }
    return instruments.current().isConnected() && instruments.current().ensureCoordinates();
}

bool StkManager::isSetUp() const
{
    Instrument &instrument = m_tools.instruments().current();
    return !instrument.telescope() || !instrument.whyNotReady({});
}

bool StkManager::whenReady(std::function<void()> work)
{
    if (!m_memory || !EnsureInstrument())
        return false;
    if (isSetUp()) {
        work();
        return true;
    }
    m_memory->waitsForSetup = std::move(work);
    setup().CheckSetupComplete();
    if (setup().awaitsBacksight())
        m_bench.menu.SetSuppressReturn(true); // the menu stays away, because the backsight is measured on the map
    else if (!isSetUp())
        m_memory->waitsForSetup = nullptr;
    return setup().awaitsBacksight() || isSetUp();
}

void StkManager::resume()
{
    if (!m_memory)
        return;
    m_memory->marks.reset(); // the former station is a marked point now
    if (setup().awaitsBacksight())
        return;
    if (const auto work = std::exchange(m_memory->waitsForSetup, nullptr); work && isSetUp())
        work();
}

void StkManager::stake(StakeTarget target, StakeEndHandler ended)
{
    ToolBar::of<CStakeBar>(m_bench).controller().start(std::move(target), std::move(ended));
}

// ---- Points

void StkManager::ChooseStakeMethod()
{
    if (!m_bench.pointContext.hasTargetProfile()) {
        m_method = StakeMethod::Points;
        return;
    }
    using enum StakeMethod;
    constexpr std::pair<int, StakeMethod> methods[] = {{text::StkMethodPoints, Points},
        {text::StkMethodFreeFloor, FreeFloor}, {text::StkMethodFreeCeiling, FreeCeiling}, {text::StkMethodFloor, Floor},
        {text::StkMethodCeiling, Ceiling}};
    constexpr int firstCommand = 100;
    CMenuPage menu(CLoadStr(text::StkMethods));
    menu.SetHelpPage(QStringLiteral("staking_menu.htm"));
    for (const auto &[caption, method] : methods)
        menu.addEntry(CLoadStr(caption), QStringLiteral("stake"), firstCommand + int(method));
    if (const int chosen = menu.DoModal() - firstCommand; chosen >= int(Points) && chosen <= int(FreeCeiling))
        m_method = StakeMethod(chosen);
}

DesignPoints StkManager::designPoints() const
{
    if (!m_memory->marks)
        m_memory->marks = markedPointNames(m_bench.points);
    return {m_bench.points, m_bench.coding.stakingList(), m_bench.job, m_tools.kind(), *m_memory->marks};
}

PntXYZ StkManager::currentPosition() const
{
    return isGnssKind(m_tools.kind()) ? m_tools.instruments().current().live().value_or(Reading()).place
                                      : m_memory->pole;
}

bool StkManager::CheckPointToStake(const Pnt &point, bool asksAgain)
{
    if (designPoints().IsSetupPoint(point.name)) {
        CPrompt(CLoadStr(text::StkTitle)).ShowMessage(CLoadStr(text::StkIsStation));
        return false;
    }
    return !asksAgain || !designPoints().isStaked(point.name)
        || CPrompt(CLoadStr(text::StkTitle))
               .confirmAction(CLoadStr(text::StkStakeAgain).arg(point.name), text::StkAgain, text::StkCancel);
}

void StkManager::StakePoint(const std::optional<Pnt> &given)
{
    whenReady([this, given] {
        if (given) {
            if (CheckPointToStake(*given, m_bench.settings->staking.useStakeList))
                offerPoint(*given);
        } else if (isFreeMethod(m_method)) {
            stakeDesignPoint({});
        } else if (const auto point = proposePoint()) {
            offerPoint(*point);
        }
    });
}

void StkManager::stakePicked(const MapPick &pick)
{
    if (!m_bench.frame.isOpen(StakeMode))
        ChooseStakeMethod();
    if (const auto point = pickedPoint(pick))
        StakePoint(point);
}

/// Returns the picked point. The corner of a drawing is staked as a place, without storing a point first.
std::optional<Pnt> StkManager::pickedPoint(const MapPick &pick)
{
    if (pick.kind == MapPick::Place)
        return Pnt(crds_xyDefined(pick.point) ? PntXYZ(pick.point) : pick.tapped);
    if (pick.origin != MapPick::Drawing) {
        const auto name = projectPointOf(m_bench, pick, CLoadStr(text::StkTitle));
        return name ? m_bench.points.pointRecord(*name) : std::nullopt;
    }
    return Pnt(PntXYZ(pick.point));
}

std::optional<Pnt> StkManager::nextPoint() const
{
    const auto &settings = m_bench.settings->staking;
    return designPoints().PickPointToStake(
        currentPosition(), m_memory->last, settings.findNextNearest, settings.useStakeList);
}

std::optional<Pnt> StkManager::proposePoint()
{
    auto &settings = m_bench.settings->staking;
    if (auto point = nextPoint())
        return point;
    if (settings.useStakeList) {
        CPrompt prompt(CLoadStr(text::StkNothingToStake));
        if (prompt.AskYesNo(CLoadStr(text::StkListIsDone), 1, CLoadStr(text::StkTurnListOff),
                CLoadStr(text::StkChooseNext), CLoadStr(text::StkCancel))
            != 1)
            return std::nullopt;
        if (!prompt.isChecked()) {
            ShowStakeListDlg();
            return std::nullopt;
        }
        settings.useStakeList = false;
        m_bench.settings.save();
        if (auto point = nextPoint())
            return point;
    }
    if (m_bench.points.GetCount() == 0) { // the page also takes a new point
        choosePoint({});
        return std::nullopt;
    }
    PassingNotice::showText(CLoadStr(text::StkChoosePoint), PassingNotice::Caution);
    CCgPointDBFDlg list(m_bench.pointContext);
    const bool isChosen = list.DoModalInMode(CCgPointDBFDlg::Pick) == CXGDialog::Ok;
    return isChosen ? m_bench.points.pointRecord(list.pickedPoint()) : std::nullopt;
}

void StkManager::offerPoint(const Pnt &point)
{
    const bool isSeen = m_bench.settings->staking.showPointLayout || m_memory->offset.HasOffset();
    if (!isSeen || isFreeMethod(m_method))
        return stakeDesignPoint(StakeTarget::ofPoint(point));
    choosePoint(point);
}

void StkManager::skipPoint(const QString &point)
{
    const PntXYZ there = m_bench.points.pointRecord(point).value_or(Pnt());
    const auto next = designPoints().PickPointToStake(there, point, false, m_bench.settings->staking.useStakeList);
    if (next && next->name != point)
        return offerPoint(*next);
    ToolBar::of<CStakeBar>(m_bench).controller().StopStaking();
}

void StkManager::choosePoint(const Pnt &proposed)
{
    const auto page
        = std::make_shared<CStkPntDlg>(m_bench, designPoints(), m_memory->offset, [this] { return currentPosition(); });
    page->proposeAfter(std::exchange(m_memory->justStaked, {}), proposed);
    showPointPage(page);
}

void StkManager::showPointPage(const std::shared_ptr<CStkPntDlg> &page)
{
    const PointOffset present = m_memory->offset;
    const int result = page->DoModal();
    if (result == CXGDialog::Cancel && m_bench.frame.isOpen(StakeMode))
        m_memory->offset = present; // the stake in progress and the next one keep their offset
    if (result == CXGDialog::Ok)
        stakeDesignPoint(page->stakeTarget());
    if (result != CStkPntDlg::ToList)
        return;
    m_memory->offset = page->typedOffset(); // also counts for a point that is chosen in the list
    ShowStakeListDlg(page->designPoint().name, [this, page, present] { // the page comes back as it was filled in
        m_memory->offset = present;
        showPointPage(page);
    });
}

void StkManager::stakeDesignPoint(const StakeTarget &target)
{
    const Pnt &point = target.design;
    if (point.id != 0 && !CheckPointToStake(point, false))
        return;
    m_memory->last = point.name;
    StakeoutController &controller = ToolBar::of<CStakeBar>(m_bench).controller();
    const auto continueStaking = [this, &controller](StakeEnd end) {
        if (end != StakeEnd::Stored)
            return;
        const QString name = m_memory->last = controller.target().design.name; // the point may have been renamed
        if (m_memory->marks)
            m_memory->marks->insert(name);
        m_bench.coding.stakingList().markDesignStaked(name, m_bench.settings->staking.useStakeList);
        m_memory->justStaked = name;
        if (isFreeMethod(m_method))
            StakePoint();
        else if (const auto next = nextPoint())
            whenReady([this, next] { offerPoint(*next); });
        else
            PassingNotice::showText(CLoadStr(text::StkAllStaked));
        m_memory->justStaked.clear();
    };
    std::vector<MeasureTool::Choice> others;
    if (m_method == StakeMethod::Points)
        others = {{CLoadStr(text::StkSkip), [this, &controller] { skipPoint(controller.target().design.name); }},
            {CLoadStr(text::StkAnotherPoint),
                [this, point] { choosePoint(m_bench.points.pointRecord(m_memory->last).value_or(point)); }}};
    controller.start(target, continueStaking, m_method, std::move(others));
}

// ---- The staking list

void StkManager::ShowStakeListDlg(const QString &selected, const std::function<void()> &back)
{
    CStakeListDlg dialog(m_bench, m_tools.kind(), m_memory->find);
    const int result = dialog.Open(selected);
    if (result == CStakeListDlg::FromMap)
        return addFromMap(back);
    if (result != CXGDialog::Ok)
        return back ? back() : void();
    const QString name = dialog.selectedName();
    const bool isBegun = whenReady([this, name, back] {
        const auto point = m_bench.points.pointRecord(name);
        if (!point || !CheckPointToStake(*point, true))
            return ShowStakeListDlg(name, back);
        m_bench.settings->staking.useStakeList = true;
        m_bench.settings.save();
        m_memory->offset.HasOffset() ? choosePoint(*point) : stakeDesignPoint(StakeTarget::ofPoint(*point));
    });
    if (!isBegun)
        ShowStakeListDlg(name, back);
}

void StkManager::addFromMap(const std::function<void()> &back)
{
    const auto add = [this, back](const QStringList &names) {
        QStringList unlisted = names;
        unlisted.removeIf([this](const QString &name) {
            return !m_bench.points.PointExists(name) || m_bench.coding.stakingList().GetStakeOrderOf(name) > 0;
        });
        if (!unlisted.isEmpty())
            addToStakingList(m_bench, unlisted);
        else if (!names.isEmpty())
            PassingNotice::showText(CLoadStr(text::StkNotAdded));
        ShowStakeListDlg(names.value(0), back);
    };
    ToolBar::of<CSelectPointToolbar>(m_bench).startSeveral(CLoadStr(text::StkTapPoint), add);
}

// ---- Lines

void StkManager::StakeLine(const std::optional<MapPick> &line)
{
    whenReady([this, line] { line ? offerLine(*line) : chooseLine(std::nullopt); });
}

void StkManager::chooseLine(const std::optional<MapPick> &present)
{
    ToolBar::of<CSelectLineToolbar>(m_bench).start([this, present](const std::optional<MapPick> &chosen) {
        if (chosen || present)
            offerLine(chosen ? *chosen : *present);
    });
}

void StkManager::offerLine(const MapPick &chosen)
{
    const auto present = [this, chosen] {
        if (chosen.origin == MapPick::Project)
            return withCurrentCoordinates(chosen.path, m_bench.points);
        const bool isGone = chosen.origin == MapPick::Drawing && !m_bench.model.scene().exists(chosen.key);
        return isGone ? std::nullopt : std::optional(chosen.path);
    };
    MapPick line = chosen;
    if (const auto path = present())
        line.path = *path;
    else
        return chooseLine(std::nullopt);
    // Lines of a drawing keep the drawing's lengths, so that a station is the same place for everybody. Lines of the
    // project have ground lengths.
    const auto scale = [&job = m_bench.job, isOwn = chosen.origin == MapPick::Project] {
        return isOwn ? job.scale.cogoCalc_getScaleFactor() : 1;
    };
    CStkLineDlg dialog(m_bench, m_memory->stations);
    dialog.SetLine(line.path, scale());
    const int result = dialog.DoModal();
    if (result == CStkLineDlg::ToMap)
        return chooseLine(line);
    if (result != CXGDialog::Ok)
        return;
    StakeTarget target = dialog.target();
    target.renewed = [present, scale, stations = m_memory->stations] {
        const auto path = present();
        return path ? targetOnLine(*path, stations, scale()) : std::nullopt;
    };
    stake(target, [this, line](StakeEnd) { StakeLine(line); });
}

void StkManager::followRoads() { ToolBar::of<CStakeBar>(m_bench).controller().updateTarget(); }

// ---- Surfaces and elevations

bool StkManager::StakeSurface()
{
    if (!chooseSurface(m_bench))
        return false;
    whenReady([this] {
        const QString name = surfacesOf(m_bench)->selected();
        stake(StakeTarget::ofSurface(name, surfacesOf(m_bench)->elevationFunction(name)));
    });
    return true;
}

bool StkManager::StakeElevation()
{
    if (CStakeHgtDlg(m_bench, m_memory->elevation).DoModal() != CXGDialog::Ok)
        return false;
    whenReady([this] { stake(StakeTarget::ofElevation(m_memory->elevation), [this](StakeEnd) { StakeElevation(); }); });
    return true;
}

void installStakeoutTools(Workbench &bench, InstrumentTools &tools) { bench.subjects.make<StkManager>(bench, tools); }

StkManager &stakeoutOf(Workbench &bench) { return bench.subjects.get<StkManager>(); }
