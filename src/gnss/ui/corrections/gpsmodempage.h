#pragma once

#include "gnss/viewmodels/modempage.h"
#include "uikit/ui/dialogs/xgdialog.h"

class COptionTree;
class COptionTreeItem;
class G2;

/// The settings of the modem, and the source of the corrections with its address and login.
class CPageGPSCfgMod : public CXGDialog {
    Q_OBJECT
public:
    explicit CPageGPSCfgMod(G2 &gnss, QWidget *parent = nullptr);

protected:
    void OnCancel() override;

private:
    void BuildTree();
    COptionTreeItem *addRow(COptionTreeItem *group, const ModemPage::Row &row);
    void store(COptionTreeItem *item);
    QString take(const ModemPage::Value &value, const QString &typed);
    bool Validate();

    G2 &m_gnss;
    ModemPage m_page;
    COptionTree *m_tree;
    QHash<COptionTreeItem *, ModemPage::Value> m_values;
};

void ShowModemPage(G2 &gnss);
