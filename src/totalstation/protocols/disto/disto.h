#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

// Handheld distance meters send a reading when a key is pressed. They answer only the greeting.

/// Reads words like those of GSI: number 31 is a distance, 50 an arrow key.
class Disto : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseDisto(answer, state); }

private:
    static Verdict ParseDisto(const Answer &answer, DriverState &state);
};

/// Reads "$PLTIT,HV," sentences.
class Impulse : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseImpulse(answer, state); }

private:
    static Verdict ParseImpulse(const Answer &answer, DriverState &state);
};

} // namespace t2
