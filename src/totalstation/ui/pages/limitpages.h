#pragma once

#include "totalstation/profile/profilet2.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CEditEx;
class CSurveyUtility;
class SwitchBtn;
class T2;
class TypedField;

/// A page of the working profile's limits. Its one button keeps what was entered.
class LimitsPage : public CXGDialog {
protected:
    LimitsPage(T2 &station, const CSurveyUtility &units, int title, const QString &helpPage);
    void addDistance(int label, CProfileT2::Tolerance kind);
    /// Nothing when the text is no number of at least 0; the surveyor is told.
    std::optional<double> readNumber(CEditEx *field);
    void OnOK() override;

    T2 &m_station;

private:
    const CSurveyUtility &m_units;
    std::vector<std::pair<TypedField *, CProfileT2::Tolerance>> m_distances;
};

/// Guide light, time-out and the range of the distance meter.
class CT2CfgEDMDlg : public LimitsPage {
public:
    CT2CfgEDMDlg(T2 &station, const CSurveyUtility &units);

private:
    void OnOK() override;
    void addGuideLight();

    SwitchBtn *m_usesDefault;
    CEditEx *m_timeOut;
};

/// By how much repeated measurements may differ.
class CT2CfgToleranceDlg : public LimitsPage {
public:
    CT2CfgToleranceDlg(T2 &station, const CSurveyUtility &units);

private:
    void OnOK() override;

    CEditEx *m_horizontal;
    CEditEx *m_vertical;
};
