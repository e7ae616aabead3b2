#pragma once

#include "gnss/profile/g2config.h"
#include "gnss/services/settingrows.h"
#include "uikit/ui/dialogs/xgdialog.h"

class COptionTree;
class COptionTreeItem;

/// Shows the settings of a radio or a correction service in a tree, and hands each change on at once. Cancel brings
/// back what the profile had.
class SettingRowsDlg : public CXGDialog {
    Q_OBJECT
public:
    explicit SettingRowsDlg(CGPSConfig &config);

    /// Cancel, without a window, when the settings cannot be read.
    int DoModal() override;

protected:
    virtual bool read() = 0;
    virtual SettingGroups rows() = 0;
    /// True closes the window.
    virtual bool send() = 0;
    void refuse(const QString &label);
    void OnOK() override;
    void OnCancel() override;

private:
    void showRows();
    void take(COptionTreeItem *item);
    bool showRefusal();

    auto chosen()
    {
        return std::tie(m_config.Profile.LBand, m_config.Profile.OmniStar, m_config.Profile.Radio, m_config.Services);
    }

    CGPSConfig &m_config;
    std::tuple<structLBandG2, structOmniStarG2, structRadioG2, CorrectionServices> m_before;
    COptionTree *m_tree;
    std::vector<ReceiverSettingRow> m_rows;
    QList<COptionTreeItem *> m_items; // one for each row
    std::optional<std::pair<COptionTreeItem *, Failure>> m_refusal; // not told yet
};
