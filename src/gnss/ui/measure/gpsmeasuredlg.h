#pragma once

#include "gnss/measure/gnssmeasure.h"
#include "gnss/ui/gnssdesk.h"
#include "uikit/ui/dialogs/xgdialog.h"

class LimitsList;
class ProgressCard;

/// Measures one point: shows how the occupation goes, and stores its result.
class CGPSMeasureDlg : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSMeasureDlg(GnssDesk &desk, QWidget *parent = nullptr);

    /// The kind is a G2::MeasureMode. Ok when a point was stored.
    int RunForKind(int kind);

protected:
    void OnInitDialog() override;
    void OnOK() override;
    void OnCancel() override;
    void OnCommand(int command) override;

private:
    void show();
    void showProgress(const GnssMeasure::View &view);
    bool store();
    bool storeOffset();
    void nameForLog();

    GnssDesk &m_desk;
    std::unique_ptr<GnssMeasure> m_measure;
    int m_kind = G2::Topo;
    bool m_isBusy = false; // a question about the point is open
    ProgressCard *m_progress;
    ProgressCard *m_logging;
    LimitsList *m_limits;
};
