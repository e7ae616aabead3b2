#pragma once

#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/dialogs/xgdialog.h"

class AngleField;
class CComboEx;
class SwitchBtn;

/// Turns a motorised instrument to typed angles, by typed angles, by 90 degrees, or to the other face.
class CT2SetAngleDlg : public CXGDialog {
public:
    explicit CT2SetAngleDlg(TotalStationTools &tools);

private:
    void turnAsTyped(bool isRelative);
    void turnBy(double horizontal, double zenith);
    void turnTo(double horizontal, double zenith);
    void changeFace();

    TotalStationTools &m_tools;
    AngleField *m_horizontal;
    AngleField *m_vertical;
};

/// Returns where the telescope points; nullopt if that cannot be read. The surveyor is not told about a failure.
std::optional<Shot> readAngles(TotalStationTools &tools);

/// The settings of the prism search. Each change is stored in the profile at once.
class CT2CfgSearchDlg : public CXGDialog {
public:
    explicit CT2CfgSearchDlg(TotalStationTools &tools);

protected:
    void OnCancel() override;

private:
    struct Angle {
        AngleField *field;
        double T2SearchSettings::*value;
    };

    void addAngle(int label, double T2SearchSettings::*value);
    void showSettings();
    std::optional<Shot> sight(int request);
    void takeCentre();
    void takeWindow();

    TotalStationTools &m_tools;
    T2SearchSettings &m_search;
    CComboEx *m_mode;
    std::vector<Angle> m_angles; // the two ranges, then the centre
    CBtn *m_sightWindow = nullptr;
    CBtn *m_sightCentre = nullptr;
    SwitchBtn *m_automatic = nullptr;
};
