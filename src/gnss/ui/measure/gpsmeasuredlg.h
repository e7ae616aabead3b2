#pragma once

#include "gnss/measure/gnssmeasure.h"
#include "gnss/ui/gnsscontext.h"
#include "instrument/instrument.h"
#include "uikit/ui/dialogs/xgdialog.h"

class LimitsList;
class ProgressCard;
class ValueCard;

/// Measures one point: shows the progress of the occupation, and delivers its result.
class CGPSMeasureDlg : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSMeasureDlg(GnssContext &context, QWidget *parent = nullptr);

    /// Returns Ok if `take` has used the reading. If not, the occupation is kept, so that the surveyor can try again.
    int RunForKind(const Want &want, Instrument::ReadingHandler take);
    /// Sets the point whose name the receiver's log gets at the end of the occupation.
    void noteStored(const Pnt &point) { m_point = point; }
    /// Ends the measurement without a question, because something else has ended it.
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
    bool m_isBusy = false; // whether a question about the point is open
    ProgressCard *m_progress;
    ProgressCard *m_logging;
    LimitsList *m_limits;
    ValueCard *m_place;
};
