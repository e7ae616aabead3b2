#pragma once

#include "gnss/services/settingrows.h"
#include "uikit/ui/dialogs/xgdialog.h"

class COptionTree;
class COptionTreeItem;

/// Shows the settings of a radio or a correction service in a tree, and hands each change on at once.
class SettingRowsDlg : public CXGDialog {
    Q_OBJECT
public:
    explicit SettingRowsDlg(QWidget *parent = nullptr);

    /// Cancel, without a window, when the settings cannot be read.
    int DoModal() override;

protected:
    virtual bool read() = 0;
    virtual SettingGroups rows() = 0;
    /// True closes the window.
    virtual bool send() = 0;
    void refuse(const QString &label);
    void OnOK() override;

private:
    void showRows();
    void take(COptionTreeItem *item);
    bool tellRefusal();

    COptionTree *m_tree;
    std::vector<ReceiverSettingRow> m_rows;
    QList<COptionTreeItem *> m_items; // one for each row
    std::optional<std::pair<COptionTreeItem *, Failure>> m_refusal; // not told yet
};
