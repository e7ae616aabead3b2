#pragma once

#include "gnss/profile/g2config.h"
#include "gnss/services/settingrows.h"
#include "uikit/ui/dialogs/xgdialog.h"

class COptionTree;
class COptionTreeItem;

/// Shows the settings of a radio or a correction service in a tree. Each change is stored at once; Cancel restores the
/// previous settings of the profile.
class SettingRowsDlg : public CXGDialog {
    Q_OBJECT
public:
    explicit SettingRowsDlg(CGPSConfig &config);

    /// Returns Cancel, without opening a window, if the settings cannot be read.
    int DoModal() override;

protected:
    virtual bool read() = 0;
    virtual SettingGroups rows() = 0;
    /// Sends the settings to the receiver. Returns true if the window may close.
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
    QList<COptionTreeItem *> m_items; // one for each row of m_rows
    // A refused entry that the surveyor has not been told of yet.
    std::optional<std::pair<COptionTreeItem *, Failure>> m_refusal;
};
