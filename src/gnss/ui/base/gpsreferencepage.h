#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CEditEx;
class CGPSConfig;
struct structToleranceG2;

/// The limits of a base, which its profile keeps in the first set of tolerances.
class CPageGPSCfgRef : public CXGDialog {
    Q_OBJECT
public:
    explicit CPageGPSCfgRef(CGPSConfig &config, QWidget *parent = nullptr);

protected:
    void OnOK() override;

private:
    void FillControls();
    bool Validate(CEditEx *field, bool isGood, int message);

    structToleranceG2 &m_limits;
    CEditEx *m_mask;
    CEditEx *m_pdop;
    CEditEx *m_satellites;
};
