#pragma once

#include "foundation/undefined.h"
#include "totalstation/targets/targetcollection.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <array>

class CComboEx;
class CSurveyUtility;
class DistanceField;
class SwitchBtn;
class T2;
class TotalStationTools;
class TypedField;
class ValueCard;

/// Chooses the targets of backsight and foresight, with their EDM modes and heights. Works on a copy until it is
/// confirmed.
class CTargetManager : public CXGDialog {
public:
    CTargetManager(TotalStationTools &tools, bool isForBacksight);

private:
    void OnOK() override;
    void makeForm();
    /// Reads the typed heights and then runs `change`; does not run it if a height is invalid.
    void command(const std::function<void()> &change);
    bool UpdateFromControls();
    void Refresh();
    void showTargets();
    void showEDMModes();
    void showList();
    void keepList();
    void takeDefaultHeight();
    int &currentIndex() { return m_isBacksight ? m_backsight : m_foresight; }
    CTarget &current() { return *m_targets.GetAt(currentIndex()); }
    bool offersTemporary() const;

    TotalStationTools &m_tools;
    T2 &m_station;
    CTargetCollection m_targets;
    int m_foresight;
    int m_backsight;
    bool m_isBacksight;
    double m_temporaryMetres;

    QList<CBtn *> m_sights;
    CComboEx *m_target = nullptr;
    CComboEx *m_edmMode = nullptr;
    QLabel *m_edmNote = nullptr;
    TypedField *m_height = nullptr;
    ValueCard *m_constant = nullptr;
    SwitchBtn *m_isTemporary = nullptr;
    TypedField *m_temporaryHeight = nullptr;
};

/// Asks for the height of a prism, before its first distance or to correct it.
class TargetHeightPage : public CXGDialog {
public:
    TargetHeightPage(const CSurveyUtility &units, const QString &target, double height = undefined);

    /// Returns the height in the project's unit.
    double height() const { return m_height; }

private:
    void OnOK() override;

    double m_height = 0;
    DistanceField *m_field;
};
