#pragma once

#include "totalstation/scangrid.h"
#include "uikit/ui/dialogs/xgdialog.h"

class AngleField;
class CProgressWnd;
class CSetupManager;
class QLabel;
class SwitchBtn;
class TotalStationTools;
struct Failure;

/// Measures a grid of directions without a prism, and stores a point for each.
class CT2ScanDlg : public CXGDialog {
public:
    explicit CT2ScanDlg(CSetupManager &manager);

protected:
    void OnOK() override;
    void OnCommand(int) override { OnPickCorners(); }

private:
    void OnEditChanged();
    void UpdateFields();
    void OnPickCorners();
    void switchLaser(bool on);
    std::optional<int> reflectorlessTarget() const;
    bool confirm();
    void scan();
    [[nodiscard]] std::optional<Failure> scanPoint(const Shot &direction, CProgressWnd &progress);
    bool wantsToStop(CProgressWnd &progress);
    bool hasLostInstrument() const;

    CSetupManager &m_manager;
    TotalStationTools &m_tools;
    ScanGrid m_grid;
    std::vector<std::pair<AngleField *, double ScanGrid::*>> m_fields;
    SwitchBtn *m_passesFailures = nullptr;
    QLabel *m_count = nullptr;
};

/// Adds the scan to the list of measuring modes.
void installScanTool(CSetupManager &manager);
