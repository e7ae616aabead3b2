#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

// Handheld distance meters send a reading when their key is pressed. Only the greeting is ever answered.

/// Words like those of GSI: 31 is a distance, 50 one of the arrow keys.
class Disto : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseDisto(answer, state); }

private:
    static Verdict ParseDisto(const Answer &answer, DriverState &state);
};

/// "$PLTIT,HV," sentences.
class Impulse : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseImpulse(answer, state); }

private:
    static Verdict ParseImpulse(const Answer &answer, DriverState &state);
};

} // namespace t2
