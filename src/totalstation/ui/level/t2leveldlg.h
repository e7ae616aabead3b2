#pragma once

#include "totalstation/levelbubble.h"
#include "uikit/ui/dialogs/xgdialog.h"

class LevelView;
class CComboEx;
class LimitsList;
class SwitchBtn;
class TotalStationTools;

/// Shows the instrument's electronic level, which is polled while the dialog is open.
class CT2LevelBaseDlg : public CXGDialog {
public:
    int DoModal() override;

protected:
    CT2LevelBaseDlg(TotalStationTools &tools, CLevelBubbleLogic::Display display);
    CComboEx *addChoice(
        int label, const QList<std::pair<QString, int>> &items, int selected, std::function<void(int)> take);
    void addSwitches();
    /// Shows the failure of a request that nobody waits for as a passing notice.
    static void showFailureNotice(const struct T2Result &result);

    TotalStationTools &m_tools;
    T2 &m_station;
    SwitchBtn *m_checksOnClose = nullptr;

private:
    void OnLevelMessage();
    void Shutdown(bool wasTracking);

    CLevelBubbleLogic m_logic;
    LevelView *m_view;
    LimitsList *m_tilts;
};

class CT2LevelDlg : public CT2LevelBaseDlg {
public:
    explicit CT2LevelDlg(TotalStationTools &tools);

private:
    void addPlummet();
};

/// The level dialog of an instrument that keeps the settings of its tilt sensor and plummet in its EDM configuration.
class CT2LevelFOIFDlg : public CT2LevelBaseDlg {
public:
    explicit CT2LevelFOIFDlg(TotalStationTools &tools);

private:
    void send(std::size_t word, int value);

    T2EDMConfig m_config;
};
