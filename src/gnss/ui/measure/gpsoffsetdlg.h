#pragma once

#include "gnss/measure/gnssreading.h"
#include "uikit/ui/dialogs/xgdialog.h"

class TypedField;

/// Asks where a point lies that the antenna cannot stand on, from where it stands.
class CGPSOffsetDlg : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSOffsetDlg(const CSurveyUtility &units, QWidget *parent = nullptr);

    /// After Ok.
    const GnssOffset &offset() const { return m_offset; }

protected:
    void OnOK() override;

private:
    GnssOffset m_offset;
    TypedField *m_azimuth;
    TypedField *m_distance;
    TypedField *m_rise;
};
