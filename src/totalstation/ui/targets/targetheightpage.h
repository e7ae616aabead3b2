#pragma once

#include "foundation/undefined.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CSurveyUtility;
class DistanceField;

/// Asks how high a prism is, before its first distance or when it was another one.
class TargetHeightPage : public CXGDialog {
public:
    TargetHeightPage(const CSurveyUtility &units, const QString &target, double height = undefined);

    /// In the project's unit.
    double height() const { return m_height; }

private:
    void OnOK() override;

    double m_height = 0;
    DistanceField *m_field;
};
