#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// The Series protocol. Commands are framed and have a check character; answers begin with "TC". Once a distance
/// measurement was started, its result comes by itself.
class Series : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseSeries(answer, state); }
    Outcome setCircle(Driver &driver, double angle) override;

    static QByteArray framed(const QByteArray &command);

private:
    Verdict ParseSeries(const Answer &answer, DriverState &state);
    bool takeConditions(const QByteArray &text);

    // The length of one unit of the last digit; nullopt until the instrument has reported its unit. Distances are then
    // taken to be in thousandths of the project's unit.
    std::optional<double> m_metresPerDigit;
};

} // namespace t2
