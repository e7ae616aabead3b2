#pragma once

#include "gnss/measure/gnssmeasure.h"
#include "gnss/ui/gnsscontext.h"
#include "instrument/instrument.h"
#include "uikit/ui/dialogs/xgdialog.h"

class LimitsList;
class ProgressCard;
class ValueCard;

/// Measures one point: shows how the occupation goes, and hands its result on.
class CGPSMeasureDlg : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSMeasureDlg(GnssContext &context, QWidget *parent = nullptr);

    /// Ok when `take` used the reading. Until then the occupation stays, so that the surveyor can try again.
    int RunForKind(const Want &want, Instrument::ReadingHandler take);
    /// The receiver's log ends the occupation under this point's name.
    void noteStored(const Pnt &point) { m_point = point; }
    /// Ends it from outside, without a question.
    void abandon();
    bool hasOpenEdit() const override { return true; }

protected:
    void OnInitDialog() override;
    void OnOK() override;
    void OnCancel() override;
    void OnCommand(int command) override;

private:
    void checkLogging();
    void begin();
    void show();
    void showPlace(const GnssMeasure::View &view);
    void showProgress(const GnssMeasure::View &view);
    bool deliverReading();
    void nameForLog();

    GnssContext &m_context;
    std::unique_ptr<GnssMeasure> m_measure;
    Want m_want;
    Instrument::ReadingHandler m_take;
    Pnt m_point;
    bool m_isAbandoned = false;
    bool m_isBusy = false; // a question about the point is open
    ProgressCard *m_progress;
    ProgressCard *m_logging;
    LimitsList *m_limits;
    ValueCard *m_place;
};
