#pragma once

#include "instrument/measuretool.h"

class InstrumentTools;
struct Workbench;

/// The rover's measuring mode for control points. Measures grid coordinates, without the local transformation.
class PairTool : public MeasureTool {
public:
    using MeasuredHandler = std::function<void(const PntXYZ &grid)>;
    /// Offers the mode until this object is destroyed. `measured` is called after the windows of the occupation have
    /// closed.
    PairTool(Workbench &bench, InstrumentTools &instruments, MeasuredHandler measured);
    ~PairTool() override;

    QString caption() const override;
    Want want() const override;
    bool enter() override;
    void leave() override;
    bool take(const Reading &reading) override;
    void finished() override;

private:
    void record(const GnssReading &reading) const;

    Workbench &m_bench;
    InstrumentTools &m_instruments;
    MeasuredHandler m_measured;
    std::optional<PntXYZ> m_grid; // measured, but not yet passed to m_measured
    QObject m_receiver;
};
