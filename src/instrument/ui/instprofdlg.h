#pragma once

#include "instrument/ui/instrumentkindentry.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <functional>
#include <vector>

class CBtn;
class CComboEx;

/// Chooses the instrument: its kind and profile; connects and disconnects it.
class CInstProfDlg : public CXGDialog {
    Q_OBJECT
public:
    /// `setType` hears of every choice of a kind. `mayChange` is asked before another instrument is chosen.
    CInstProfDlg(std::vector<InstrumentKindEntry> kinds, InstrumentKind type,
        std::function<void(InstrumentKind)> setType, std::function<bool()> mayChange,
        const std::function<bool()> &isAdministrator, QWidget *parent = nullptr);

    /// Ok after a connection was made.
    int Run() { return DoModal(); }

protected:
    void OnOK() override;

private:
    const InstrumentKindEntry &kind() const { return m_kinds[m_kind]; }
    void choose(std::size_t kind);
    void chooseProfile();
    void Refresh();
    void UpdateConnectButton();
    void newProfile();
    void deleteProfile();
    void editProfile(const std::function<void()> &edit);
    void Finish();

    std::vector<InstrumentKindEntry> m_kinds;
    std::size_t m_kind = 0;
    std::function<void(InstrumentKind)> m_setType;
    std::function<bool()> m_mayChange;
    bool m_isAdministrator;
    QList<CBtn *> m_kindButtons;
    CComboEx *m_profile;
    CBtn *m_new;
    CBtn *m_edit;
    CBtn *m_delete;
};
