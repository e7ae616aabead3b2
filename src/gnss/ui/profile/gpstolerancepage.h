#pragma once

#include "gnss/viewmodels/profilepages.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <array>

class COptionTree;
class COptionTreeItem;
class COptionTreeItemCheckBox;
class COptionTreeItemComboBox;
class COptionTreeItemEdit;

/// One tolerance set: when a position is good enough, and for how long raw data are logged.
class CPageGPSCfgTol : public CXGDialog {
    Q_OBJECT
public:
    /// `set` is 0, 1 or 2.
    CPageGPSCfgTol(CGPSConfig &config, const CSurveyUtility &units, int set, QWidget *parent = nullptr);

protected:
    void OnOK() override;

private:
    void addRealTime();
    void addPostProcessing();
    COptionTreeItemComboBox *addChoices(
        COptionTreeItem *group, int label, const ChoiceList &list, const QString &info = {});
    void showParts();
    void store();
    COptionTreeItem *rowOf(TolerancePage::Item item) const;

    TolerancePage m_page;
    const CSurveyUtility &m_units;
    COptionTree *m_tree;
    COptionTreeItemEdit *m_description;
    COptionTreeItemCheckBox *m_realTime;
    COptionTreeItemEdit *m_observations;
    COptionTreeItemComboBox *m_solution;
    COptionTreeItemEdit *m_elevationMask = nullptr; // nullptr if the receiver has no elevation mask
    COptionTreeItemEdit *m_pdop;
    COptionTreeItemEdit *m_satellites;
    COptionTreeItemEdit *m_horizontal;
    COptionTreeItemEdit *m_vertical;
    // nullptr if post-processing is not offered, like everything below.
    COptionTreeItemCheckBox *m_postProcess = nullptr;
    COptionTreeItemComboBox *m_usage = nullptr;
    std::array<COptionTreeItemEdit *, 5> m_times{};
};
