#pragma once

#include "instrument/ui/instrumentoffer.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <functional>
#include <vector>

class CBtn;
class CComboEx;

/// Chooses the instrument: its kind and profile; connects and disconnects it.
class CInstProfDlg : public CXGDialog {
    Q_OBJECT
public:
    /// `setType` hears of every choice of a kind.
    CInstProfDlg(std::vector<InstrumentOffer> kinds, InstrumentKind type, std::function<void(InstrumentKind)> setType,
        const std::function<bool()> &isAdministrator, QWidget *parent = nullptr);

    /// Ok after a connection was made.
    int Run() { return DoModal(); }

protected:
    void OnOK() override;

private:
    const InstrumentOffer &kind() const { return m_kinds[m_kind]; }
    void choose(std::size_t kind);
    void Refresh();
    void UpdateConnectButton();
    void newProfile();
    void deleteProfile();
    void editProfile();
    void Finish();

    std::vector<InstrumentOffer> m_kinds;
    std::size_t m_kind = 0;
    std::function<void(InstrumentKind)> m_setType;
    bool m_isAdministrator;
    QList<CBtn *> m_kindButtons;
    CComboEx *m_profile;
    CBtn *m_new;
    CBtn *m_edit;
    CBtn *m_delete;
};
