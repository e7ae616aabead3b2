#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;
class G2;

/// Sets the make of the reference receiver that sends the GLONASS corrections, or their bias as a number.
class CGPSDlgGlonassBias : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSDlgGlonassBias(G2 &gnss, QWidget *parent = nullptr);

    /// Reads the setting from the receiver first. If that fails, returns Cancel without opening the dialog.
    int DoModal() override;

protected:
    void OnOK() override;

private:
    void ShowBias();
    void OnSelchangeMode();
    void OnKillfocusBias();
    bool takeBias();

    G2 &m_gnss;
    CComboEx *m_modes;
    CEditEx *m_bias;
    int m_mode = 0;
    double m_value = 0;
};
