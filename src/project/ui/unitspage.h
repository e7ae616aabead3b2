#pragma once

#include "project/settings/unitchoice.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;
class QLabel;
class SwitchBtn;

/// The page for units, decimals, directions and scale factor of the project. In a new project, everything can be
/// chosen; later, the families of units are fixed.
class CPageSettingsMisc : public CXGDialog {
    Q_OBJECT

public:
    /// If the axes point south, the two kinds of azimuth exchange their names.
    CPageSettingsMisc(
        const UnitChoice &choice, bool isNewProject, QWidget *parent = nullptr, bool axesPointSouth = false);
    /// Shows an example below the field of the scale factor, which helps to choose it.
    void setScaleExample(const QString &text);

    const UnitChoice &choice() const { return m_choice; }
    /// Returns whether new projects should begin with these units, too.
    bool isDefault() const { return m_isDefault; }

protected:
    void OnOK() override;
    void OnCancel() override;
    void OnCommand(int command) override;

private:
    void refill();
    void showHowNumbersAreRead();
    bool takeScale();
    void finish(bool isDefault);

    UnitChoice m_choice;
    bool m_isNewProject;
    bool m_isDefault = false;
    CComboEx *m_distanceFamily;
    CComboEx *m_distanceForm;
    CComboEx *m_distanceDecimals;
    CComboEx *m_angleFamily;
    CComboEx *m_angleForm;
    CComboEx *m_angleDecimals;
    CComboEx *m_directions;
    QLabel *m_typedBearing, *m_typedFeet; // notes on how typed numbers are read
    CEditEx *m_scale;
    QLabel *m_scaleExample;
    SwitchBtn *m_correction;
};
