#pragma once

#include "totalstation/totalstationinstrument.h"

class TotalStationTools;

/// A total station whose readings the surveyor types: for an instrument without a cable, and for trying things out.
class TypedInstrument : public TotalStationInstrument {
public:
    /// Asks for one shot and returns it in degrees and metres; nothing when the surveyor cancels.
    using Ask = std::function<std::optional<Shot>(const Want &want)>;
    TypedInstrument(TotalStationTools &tools, Ask ask);

    void setConnected(bool isConnected);

    InstrumentKind kind() const override { return InstrumentKind::SimulatedTotalStation; }
    bool isConnected() const override { return m_isConnected; }
    [[nodiscard]] std::optional<Failure> whyNot(const Want &want) const override;
    MeasureMode defaultMode() const override;

    // Whatever model its profile names, the surveyor points it and sets its circle by hand.
    void track(bool) override { }
    bool isMotorised() const override { return false; }
    bool hasRunningMeasurement() const override { return false; }
    bool canSetCircle() const override { return true; }
    void setCircle(double, WhenEnded ended) override { ended(std::nullopt); }

private:
    void startMeasuring(const Want &want) override;

    TotalStationTools &m_tools;
    Ask m_askShot;
    bool m_isConnected = false;
};
