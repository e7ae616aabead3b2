#pragma once

#include "gnss/ui/gnsscontext.h"
#include "gnss/viewmodels/mountpointlist.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class GridView;

/// Lists the mountpoints of an NTRIP caster. The surveyor chooses one and confirms its format; then the dialog connects
/// to it.
class CGPSDlgNTRIP : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSDlgNTRIP(GnssContext &context, QWidget *parent = nullptr);

    /// Downloads the source table first, and returns Cancel if that fails. Returns Ok if a mountpoint is connected.
    int DoModal() override;
    /// Connects to the mountpoint in the profile. If that fails, opens the page, so that the surveyor can change the
    /// format. Returns true if the mountpoint is connected.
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
    QString m_chosen; // empty until a mountpoint was chosen
    CComboEx *m_format = nullptr;
    CComboEx *m_sendsPosition = nullptr;
};
