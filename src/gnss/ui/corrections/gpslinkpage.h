#pragma once

#include "gnss/ui/gnsscontext.h"
#include "gnss/viewmodels/linkpage.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;

/// The page for choosing how corrections reach the receiver. It sets up this link and closes it.
class CPageGPSCfgLnk : public CXGDialog {
    Q_OBJECT
public:
    explicit CPageGPSCfgLnk(GnssContext &context, QWidget *parent = nullptr);

protected:
    void OnOK() override;
    void OnCancel() override;

private:
    void FillControls();
    void choose(LinkPage::Row row);
    void showSettings();
    void CloseLinkIfOpen();
    bool StartLinkTask();
    bool chooseMountpoint();
    void save();

    GnssContext &m_context;
    LinkPage m_page;
    std::array<CComboEx *, LinkPage::RowCount> m_rows;
    CBtn *m_settings = nullptr;
};

/// Opens the page for the correction link, unless it is open already.
void ShowLinkPage(GnssContext &context);
