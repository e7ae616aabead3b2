#pragma once

#include "foundation/geometry/cogorecords.h"
#include "uikit/ui/dialogs/xgdialog.h"

class DistanceField;
class Instrument;
class SwitchBtn;
struct StakeTarget;
class ValueCard;
struct Workbench;

/// Shows where to point a total station for a design point, and can make its circle read 0 there.
class CStakeInfoDlg : public CXGDialog {
    Q_OBJECT
public:
    /// The instrument has a telescope and is set up.
    CStakeInfoDlg(Workbench &bench, Instrument &instrument, const StakeTarget &target);

    bool turns() const;
    /// With the circle as it is now; nothing when the set-up has ended.
    std::optional<Shot> sight() const;

protected:
    void OnOK() override;
    void OnCommand(int command) override;

private:
    void showSight();
    void setBusy(bool isBusy);

    Workbench &m_bench;
    Instrument &m_instrument;
    Pnt m_design;
    ValueCard *m_values;
    SwitchBtn *m_turns = nullptr; // only with motors
};

/// Asks for the elevation to stake.
class CStakeHgtDlg : public CXGDialog {
    Q_OBJECT
public:
    /// The elevation is borrowed, and changed by Ok.
    CStakeHgtDlg(Workbench &bench, double &elevation);

protected:
    void OnOK() override;

private:
    double &m_elevation;
    DistanceField *m_field;
};
