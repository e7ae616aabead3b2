#pragma once

#include "gnss/ui/gnsscontext.h"
#include "gnss/viewmodels/mountpointlist.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class GridView;

/// The caster's mountpoints. The chosen one is confirmed with its format, and connected.
class CGPSDlgNTRIP : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSDlgNTRIP(GnssContext &context, QWidget *parent = nullptr);

    /// Downloads the source table first; Cancel when that fails. Ok: the mountpoint is connected.
    int DoModal() override;
    /// Connects the mountpoint of the profile; only a refusal brings up the page.
    bool ConnectToLastMountpoint();

protected:
    void OnOK() override;

private:
    bool DownloadSourceTable();
    void showConfirmation(const G2DataNTRIPMountpoint &entry);

    GnssContext &m_context;
    G2 &m_gnss;
    MountpointList m_list;
    GridView *m_grid;
    QString m_chosen; // empty while choosing
    CComboEx *m_format = nullptr;
    CComboEx *m_sendsPosition = nullptr;
};
