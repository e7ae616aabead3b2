#pragma once

#include "gnss/measure/gnssreading.h"
#include "gnss/ui/gnsscontext.h"
#include "instrument/measuretool.h"
#include "instrument/ui/storereading.h"
#include "uikit/ui/dialogs/xgdialog.h"

class Instruments;
class TypedField;

/// The ways in which a rover stores points: one at a time, beside the pole, and by itself while walking.
class GnssModes {
public:
    using Store = std::function<bool(const Reading &reading, const StoreOptions &options)>;
    /// Adds the modes to the instruments for as long as it lives. Instruments and desk are borrowed.
    GnssModes(Instruments &instruments, GnssContext &context, const Store &store);
    ~GnssModes();

private:
    void add(MeasureMode mode, std::unique_ptr<MeasureTool> tool, int title, const QString &icon);

    Instruments &m_instruments;
    std::vector<std::unique_ptr<MeasureTool>> m_tools;
};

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
