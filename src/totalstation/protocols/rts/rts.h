#pragma once

#include "totalstation/protocols/set/set.h"

namespace t2 {

/// The protocol of the RTS family, whose instruments keep atmospheric values and options themselves. One model streams
/// distances in its loop modes.
class Rts : public Set {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseRTS(answer, state); }
    Outcome afterEDMModeSet(Driver &driver) override;
    Outcome GetEDMConfig(Driver &driver) override;
    Outcome SetEDMConfig(Driver &driver, const T2EDMConfig &config) override;

private:
    Verdict ParseRTS(const Answer &answer, DriverState &state);

    bool m_isTilted = false; // at the last reading of the level
};

} // namespace t2
