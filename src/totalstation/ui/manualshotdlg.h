#pragma once

#include "foundation/geometry/cogorecords.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CSurveyUtility;
class TypedField;

/// An observation that is typed: degrees, and the project's unit.
class CDlgManualShot : public CXGDialog {
public:
    CDlgManualShot(const CSurveyUtility &units, bool withDistance);

    /// What the fields propose.
    void SetLastValues(const Shot &shot);
    const Shot &shot() const { return m_shot; }

private:
    void OnOK() override;
    void OnCancel() override;
    void refuse(TypedField *field, int reason);

    Shot m_shot;
    TypedField *m_horizontal;
    TypedField *m_zenith;
    TypedField *m_slope;
};
