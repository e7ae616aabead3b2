#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CEditEx;
class CGPSConfig;
struct structToleranceG2;

/// The limits for a base. Its profile stores them in the first tolerance set.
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
