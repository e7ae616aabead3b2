#pragma once

#include "gnss/measure/gnssmeasure.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CEditEx;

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
    bool read(CEditEx *edit, double &value);

    const CSurveyUtility &m_units;
    GnssOffset m_offset;
    CEditEx *m_azimuth;
    CEditEx *m_distance;
    CEditEx *m_rise;
};
