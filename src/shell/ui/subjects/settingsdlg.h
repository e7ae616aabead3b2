#pragma once

#include "shell/settings/settingssheet.h"
#include "uikit/ui/dialogs/xgdialog.h"

class COptionTree;
class COptionTreeItem;

/// Shows the rows of a sheet as a tree. It ends with Ok only when every value can be used.
class CSettingsDlg : public CXGDialog {
    Q_OBJECT

public:
    /// The sheet is borrowed.
    CSettingsDlg(SettingsSheet &sheet, SettingsPage page, QWidget *parent = nullptr);

    COptionTree *tree() const { return m_tree; }

protected:
    void OnOK() override;

private:
    struct Shown {
        const SettingRow *row;
        COptionTreeItem *item;
        std::optional<Failure> refusal = {}; // of the text that stands in it
    };
    COptionTreeItem *addItem(COptionTreeItem *branch, const SettingRow &row);
    void take(const COptionTreeItem *item);
    void showValues();
    void refuse(int label, const QString &message);

    SettingsSheet &m_sheet;
    COptionTree *m_tree;
    std::vector<Shown> m_shown;
};
