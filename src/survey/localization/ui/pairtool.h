#pragma once

#include "instrument/measuretool.h"

class InstrumentTools;
struct Workbench;

/// The rover's mode for control points: it measures grid coordinates as they are before the local transformation.
class PairTool : public MeasureTool {
public:
    using MeasuredHandler = std::function<void(const PntXYZ &grid)>;
    /// Offers the mode for as long as it lives. `measured` is called when the occupation's windows have gone.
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
    std::optional<PntXYZ> m_grid; // measured, and not yet handed on
    QObject m_receiver;
};
