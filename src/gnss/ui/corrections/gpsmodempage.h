#pragma once

#include "gnss/viewmodels/modempage.h"
#include "uikit/ui/dialogs/xgdialog.h"

class COptionTree;
class COptionTreeItem;

/// The modem's settings, and the source of the corrections with its address and login.
class CPageGPSCfgMod : public CXGDialog {
    Q_OBJECT
public:
    explicit CPageGPSCfgMod(CGPSConfig &config, QWidget *parent = nullptr);

protected:
    void OnCancel() override;

private:
    void BuildTree();
    COptionTreeItem *addRow(COptionTreeItem *group, const ModemPage::Row &row);
    void store(COptionTreeItem *item);
    bool Validate();

    ModemPage m_page;
    COptionTree *m_tree;
    QHash<COptionTreeItem *, ModemPage::Value> m_values;
};

void ShowModemPage(CGPSConfig &config);
