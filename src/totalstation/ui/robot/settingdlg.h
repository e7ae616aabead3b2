#pragma once

#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/dialogs/xgdialog.h"

class COptionTree;
class COptionTreeItem;
class COptionTreeItemComboBox;
class COptionTreeItemEdit;

/// The atmospheric values and options that the instrument keeps itself. They are read when the dialog opens, and only
/// what the surveyor changes is sent back.
class CT2SettingDlg : public CXGDialog {
public:
    /// The units in which the values are shown, as codes of CSurveyUtility.
    struct Units {
        int temperature = 0;
        int pressure = 0;
    };

    /// Borrows `units`, so that the choice lasts from one run to the next.
    CT2SettingDlg(TotalStationTools &tools, Units &units);

    int DoModal() override;

protected:
    void OnCancel() override;

private:
    /// A list in the tree and the number that it sets.
    struct Choice {
        COptionTreeItemComboBox *item;
        int *value;
        bool isSentAtOnce;
    };
    using Entries = QList<std::pair<QString, int>>;

    void Build();
    COptionTreeItem *addChoice(
        COptionTreeItem *group, int label, const Entries &entries, int &value, bool isSentAtOnce = false);
    void showValues();
    bool takeEdit(COptionTreeItemEdit &edit);
    void takeChange(COptionTreeItem *item);
    bool Apply();
    bool query();

    TotalStationTools &m_tools;
    Units &m_units;
    // The instrument can take its atmospheric correction from sensors, typed values or a typed ppm value.
    const bool m_hasModes;
    T2EDMConfig m_config;
    bool m_isChanged = false;
    bool m_wasRefused = false;
    COptionTree *m_tree;
    std::vector<Choice> m_choices;
    COptionTreeItemEdit *m_temperature = nullptr;
    COptionTreeItemEdit *m_pressure = nullptr;
    COptionTreeItemEdit *m_ppm = nullptr;
    COptionTreeItemEdit *m_averageCount = nullptr;
    std::array<COptionTreeItem *, 2> m_unitLists{};
};
