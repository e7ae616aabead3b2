#pragma once

#include "instrument/reading.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CSurveyUtility;
class TypedField;

/// Lets the surveyor type an observation, in degrees and in the project's unit.
class CDlgManualShot : public CXGDialog {
public:
    CDlgManualShot(const CSurveyUtility &units, const Want &want);

    /// Fills the fields with proposed values.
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
