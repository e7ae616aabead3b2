#pragma once

#include "foundation/geometry/cogorecords.h"
#include "uikit/ui/dialogs/xgdialog.h"

class DistanceField;
class Instrument;
class SwitchBtn;
struct StakeTarget;
class ValueCard;
struct Workbench;

/// Shows the angles and distances from the total station to a design point, and can set the circle to 0 in that
/// direction.
class CStakeInfoDlg : public CXGDialog {
    Q_OBJECT
public:
    /// The instrument must be a total station that is set up.
    CStakeInfoDlg(Workbench &bench, Instrument &instrument, const StakeTarget &target);

    bool turns() const;
    /// Returns the observation that sees the design point, with the circle as it is now; nullopt if the set-up has
    /// ended.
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
    SwitchBtn *m_turns = nullptr; // only if the instrument has motors
};

/// Asks for the elevation to stake.
class CStakeHgtDlg : public CXGDialog {
    Q_OBJECT
public:
    /// Borrows `elevation`, and changes it when the surveyor confirms.
    CStakeHgtDlg(Workbench &bench, double &elevation);

protected:
    void OnOK() override;

private:
    double &m_elevation;
    DistanceField *m_field;
};
