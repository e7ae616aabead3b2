#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// Framed commands with a check character. Answers begin with "TC"; the distance comes by itself once it is started.
class Series : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseSeries(answer, state); }
    Outcome setCircle(Driver &driver, double angle) override;

    static QByteArray framed(const QByteArray &command);

private:
    Verdict ParseSeries(const Answer &answer, DriverState &state);
    bool takeConditions(const QByteArray &text);

    std::optional<double> m_metresPerDigit; // until the instrument has told its unit, thousandths of the project's
};

} // namespace t2
