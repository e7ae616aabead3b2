#pragma once

#include "gnss/measure/gnssreading.h"
#include "gnss/ui/gnsscontext.h"
#include "instrument/measuretool.h"
#include "instrument/ui/storereading.h"
#include "uikit/ui/dialogs/xgdialog.h"

class Instruments;
class TypedField;

/// The ways in which a rover stores points: one at a time, at an offset from the antenna, or automatically while the
/// surveyor walks.
class GnssModes {
public:
    using Store = std::function<bool(const Reading &reading, const StoreOptions &options)>;
    /// Adds the modes to `instruments`, until this object is destroyed. Borrows `instruments` and `context`.
    GnssModes(Instruments &instruments, GnssContext &context, const Store &store);
    ~GnssModes();

private:
    void add(MeasureMode mode, std::unique_ptr<MeasureTool> tool, int title, const QString &icon);

    Instruments &m_instruments;
    std::vector<std::unique_ptr<MeasureTool>> m_tools;
};

/// Asks for the offset from the antenna to a point on which it cannot stand.
class CGPSOffsetDlg : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSOffsetDlg(const CSurveyUtility &units, QWidget *parent = nullptr);

    /// Returns the entered offset. Valid after DoModal() has returned Ok.
    const GnssOffset &offset() const { return m_offset; }

protected:
    void OnOK() override;

private:
    GnssOffset m_offset;
    TypedField *m_azimuth;
    TypedField *m_distance;
    TypedField *m_rise;
};
