#pragma once

#include "instrument/reading.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CSurveyUtility;
class TypedField;

/// An observation that is typed: degrees, and the project's unit.
class CDlgManualShot : public CXGDialog {
public:
    CDlgManualShot(const CSurveyUtility &units, const Want &want);

    /// What the fields propose.
    void SetLastValues(const Shot &shot);
    const Shot &shot() const { return m_shot; }

private:
    void OnOK() override;
    void refuse(TypedField *field, int reason);
    bool readZenith();
    bool readSlope();

    const Want::MinimumEntry m_least;
    Shot m_shot;
    TypedField *m_horizontal;
    TypedField *m_zenith;
    TypedField *m_slope;
};
