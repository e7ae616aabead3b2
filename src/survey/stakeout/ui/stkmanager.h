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

/// Starts every stake-out: makes sure that the instrument is connected and set up, asks what to stake, opens the
/// toolbar, and continues with the next point.
class StkManager : public QObject {
    Q_OBJECT
public:
    StkManager(Workbench &bench, InstrumentTools &tools);
    ~StkManager() override;

    /// Runs `work` now, or as soon as the surveyor has connected an instrument and set it up. Returns false if
    /// the surveyor declined.
    bool whenReady(std::function<void()> work);
    /// Opens the toolbar to stake `target`. First shows how to point a total station at a design point, unless the
    /// instrument tracks the pole.
    void stake(StakeTarget target, StakeEndHandler ended = {});
    /// Updates the present target after a road was edited.
    void followRoads();

    void ChooseStakeMethod();
    /// Proposes the next point if none is given.
    void StakePoint(const std::optional<Pnt> &point = std::nullopt);
    /// Lets the surveyor choose a line on the map if none is given.
    void StakeLine(const std::optional<MapPick> &line = std::nullopt);
    // Both return false if the surveyor cancelled.
    bool StakeSurface();
    bool StakeElevation();
    /// Calls `back` if the surveyor leaves the list without staking.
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
