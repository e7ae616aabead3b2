#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// The Trigger protocol: numbered registers with packed angles, and with distances in the project's unit. "RG" is
/// answered by items such as "7=90.3000", every other command by a prompt.
class Trigger : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseTrigger(answer, state); }
    Outcome turn(Driver &driver, double horizontal, double zenith, bool isPrecise) override;
    Outcome setCircle(Driver &driver, double angle) override;

protected:
    static Verdict ParseTrigger(const Answer &answer, DriverState &state);
};

/// The protocol of the 5600 without a robot: that of Trigger, with one item in each line.
class Plain5600 : public Trigger {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return Parse5600(answer, state); }

private:
    static Verdict Parse5600(const Answer &answer, DriverState &state) { return ParseTrigger(answer, state); }
};

} // namespace t2
