#pragma once

#include "gnss/ui/gnsscontext.h"
#include "instrument/instrument.h"

#include <QPointer>
#include <QTimer>

class CGPSMeasureDlg;

/// The interface through which tools use a GNSS receiver. A measurement is an occupation in the measure dialog; a
/// series is automatic recording.
class GnssInstrument : public Instrument {
    Q_OBJECT
public:
    /// Borrows `context`.
    explicit GnssInstrument(GnssContext &context);

    /// Returns the latest epoch; an empty one if the solution was lost.
    const G2Data &epoch() const { return m_epoch; }

    InstrumentKind kind() const override { return m_gnss.Config.Profile.GNSSMode; }
    bool isConnected() const override { return m_gnss.IsReceiverResponding(); }
    [[nodiscard]] std::optional<Failure> whyNotReady(const Want &want) const override;
    bool ensureCoordinates() override;
    std::optional<Reading> live() const override;
    MeasureMode defaultMode() const override;
    double heightToPhaseCentre(double measuredMetres) const override;
    [[nodiscard]] std::optional<Failure> checkAntennaHeight(double measuredMetres) const override;
    void noteStored(const Reading &reading, const Pnt &point) override;

private:
    void startMeasuring(const Want &want) override;
    void stopMeasuring() override;
    void ShowMeasureDialog();
    bool isReadyToMeasure();
    bool occupy();
    void record(const G2Data &data);
    bool handOver(Reading reading);
    void followReceiver();

    GnssContext &m_context;
    G2 &m_gnss;
    G2Data m_epoch;
    Want m_want;
    // Number of cancellations, by which a closed window shows whether its measurement was cancelled meanwhile.
    int m_cancels = 0;
    QTimer m_start;
    QPointer<CGPSMeasureDlg> m_dialog;
    bool m_isRecording = false;
    bool m_isTakingEpoch = false;
};
