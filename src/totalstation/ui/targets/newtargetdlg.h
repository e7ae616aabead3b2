#pragma once

#include "totalstation/targets/targetcollection.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;

/// Name, kind and constant of a target of the surveyor's own.
class CNewTargetDlg : public CXGDialog {
public:
    enum Use { New, Edit, Copy };
    /// The collection is only asked whether a name is taken.
    CNewTargetDlg(const CTargetCollection &others, t2::ModelId model, const CTarget &target, Use use);

    const CTarget &GetTarget() const { return m_target; }

private:
    void OnOK() override;
    void addKinds();
    void addConstants();
    void refuse(CEditEx *field, const QString &reason);

    const CTargetCollection &m_others;
    t2::GeoComFamily m_family;
    t2::GeoComFamily m_roundPrism; // whose constants are counted from
    CTarget m_target;
    CEditEx *m_name;
    CComboEx *m_kind = nullptr;
    CComboEx *m_type = nullptr;
    CEditEx *m_constant = nullptr;
    CEditEx *m_absolute = nullptr; // only one make counts in two ways
};
