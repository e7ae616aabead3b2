#pragma once

#include "project/perproject.h"
#include "shell/mappick.h"
#include "survey/stakeout/designpoints.h"
#include "survey/stakeout/staketarget.h"

class CSetupManager;
class CStkPntDlg;
class InstrumentTools;
class SettingsSheet;
struct PointEvent;
struct Workbench;

/// Every way to staking out leads through here: it sees to instrument and set-up, asks what is to be staked, opens the
/// bar, and goes on to the next point.
class StkManager : public QObject {
    Q_OBJECT
public:
    StkManager(Workbench &bench, InstrumentTools &tools);
    ~StkManager() override;

    /// Runs `work` now, or as soon as the surveyor has connected an instrument and set it up.
    void whenReady(std::function<void()> work);
    /// Opens the bar. A total station is turned to a point first.
    void stake(StakeTarget target, StakeEndHandler ended = {});
    /// Some road was edited, maybe that which is staked.
    void followRoads();

    void ChooseStakeMethod();
    /// Without a point the next one is proposed.
    void StakePoint(const std::optional<Pnt> &point = std::nullopt);
    /// Without a line the surveyor chooses one on the map.
    void StakeLine(const std::optional<MapPick> &line = std::nullopt);
    // False: cancelled.
    bool StakeSurface();
    bool StakeElevation();
    /// `back` is called when the list is left without staking.
    void ShowStakeListDlg(const QString &selected = {}, const std::function<void()> &back = {});

private:
    struct Memory;

    void bindCommands();
    void bindSurfaceSetting(SettingsSheet &sheet);
    CSetupManager &setup() const;
    bool EnsureInstrument();
    bool isSetUp() const;
    void resume();

    DesignPoints designPoints() const;
    PntXYZ currentPosition() const;
    bool CheckPointToStake(const Pnt &point, bool asksAgain);
    std::optional<Pnt> nextPoint() const;
    std::optional<Pnt> proposePoint();
    void offerPoint(const Pnt &point);
    void choosePoint(const Pnt &proposed);
    void showPointPage(const std::shared_ptr<CStkPntDlg> &page);
    void skipPoint(const QString &point);
    void stakeDesignPoint(const StakeTarget &target);
    void stakePicked(const MapPick &pick);
    std::optional<Pnt> pickedPoint(const MapPick &pick);
    void addFromMap(const std::function<void()> &back);
    void chooseLine(const std::optional<MapPick> &present);
    void offerLine(const MapPick &chosen);

    Workbench &m_bench;
    InstrumentTools &m_tools;
    StakeMethod m_method = StakeMethod::Points;
    PerProject<Memory> m_memory;
};

void installStakeoutTools(Workbench &bench, InstrumentTools &tools);
StkManager &stakeoutOf(Workbench &bench);
