#pragma once

#include "instrument/ui/instrumentkindentry.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <functional>
#include <vector>

class CBtn;
class CComboEx;

/// Lets the surveyor choose the kind and the profile of the instrument, and connect or disconnect it.
class CInstProfDlg : public CXGDialog {
    Q_OBJECT
public:
    /// `setType` is called for each choice of a kind. `mayChange` is asked before the instrument or its profile
    /// changes.
    CInstProfDlg(std::vector<InstrumentKindEntry> kinds, InstrumentKind type,
        std::function<void(InstrumentKind)> setType, std::function<bool()> mayChange,
        const std::function<bool()> &isAdministrator, QWidget *parent = nullptr);

    /// Returns Ok if the dialog ended with its button to connect.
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
