#pragma once

#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/dialogs/xgdialog.h"

class AngleField;
class CComboEx;
class SwitchBtn;

/// Turns a motorised instrument to typed angles, by them, by a quarter, or to the other face.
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

/// Where the telescope points; nothing when that cannot be read. It does not tell the surveyor.
std::optional<Shot> readAngles(TotalStationTools &tools);

/// How and where the prism is searched. Every change goes into the profile at once.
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
