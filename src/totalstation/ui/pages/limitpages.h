#pragma once

#include "totalstation/profile/profilet2.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CEditEx;
class CSurveyUtility;
class SwitchBtn;
class T2;
class TypedField;

/// A page for limits in the working profile. Its only button stores what was entered.
class LimitsPage : public CXGDialog {
protected:
    LimitsPage(T2 &station, const CSurveyUtility &units, int title, const QString &helpPage);
    void addDistance(int label, CProfileT2::Tolerance kind);
    /// Reads a number from 0 to a million. If the text is anything else, tells the surveyor and returns nullopt.
    std::optional<double> readNumber(CEditEx *field);
    void OnOK() override;

    T2 &m_station;

private:
    const CSurveyUtility &m_units;
    std::vector<std::pair<TypedField *, CProfileT2::Tolerance>> m_distances;
};

/// The limits and the time-out of distance measurements, and the guide light.
class CT2CfgEDMDlg : public LimitsPage {
public:
    CT2CfgEDMDlg(T2 &station, const CSurveyUtility &units);

private:
    void OnOK() override;
    void addGuideLight();

    SwitchBtn *m_usesDefault;
    CEditEx *m_timeOut;
};

/// The tolerances for the differences between repeated measurements.
class CT2CfgToleranceDlg : public LimitsPage {
public:
    CT2CfgToleranceDlg(T2 &station, const CSurveyUtility &units);

private:
    void OnOK() override;

    CEditEx *m_horizontal;
    CEditEx *m_vertical;
};
