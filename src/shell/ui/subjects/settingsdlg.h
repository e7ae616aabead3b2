#pragma once

#include "shell/settings/settingssheet.h"
#include "uikit/ui/dialogs/xgdialog.h"

class COptionTree;
class COptionTreeItem;

/// Shows the rows of a settings sheet as a tree. It ends with Ok only if all values are valid.
class CSettingsDlg : public CXGDialog {
    Q_OBJECT

public:
    /// Borrows `sheet`.
    CSettingsDlg(SettingsSheet &sheet, SettingsPage page, QWidget *parent = nullptr);

    COptionTree *tree() const { return m_tree; }

protected:
    void OnOK() override;

private:
    struct Shown {
        const SettingRow *row;
        COptionTreeItem *item;
        std::optional<Failure> refusal = {}; // why the entered text was refused; nullopt if it was accepted
    };
    COptionTreeItem *addItem(COptionTreeItem *branch, const SettingRow &row);
    void take(const COptionTreeItem *item);
    void showValues();
    void refuse(int label, const QString &message);

    SettingsSheet &m_sheet;
    COptionTree *m_tree;
    std::vector<Shown> m_shown;
};
