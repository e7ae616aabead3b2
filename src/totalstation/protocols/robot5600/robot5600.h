#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// The protocol of the 5600 Robot: numbered registers, called labels. "RG,7" reads one; "PV", "WG", "WX" and "WA"
/// write. Angles are in gons.
/// The instrument streams only after a handshake in register 127, whose rule is not known. So the driver requests every
/// value, and the level can be checked but not shown.
class Robot5600 : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return Parse5600Robot(answer, state); }
    QByteArray syncRequest(const ModelRecord &) override { return "RG,13\x04"; }
    Outcome InitRadioLink(Driver &driver) override;
    Outcome InitRadioModem(Driver &driver) override;
    Outcome finishConnecting(Driver &driver) override;
    Outcome turn(Driver &driver, double horizontal, double zenith, bool isPrecise) override;
    Outcome setCircle(Driver &driver, double angle) override;
    Outcome planSearch(Driver &driver, SearchKind kind, SearchPlan &plan) override;

private:
    static Verdict Parse5600Robot(const Answer &answer, DriverState &state);
    static void Setup5600Radio(Driver &driver);
};

} // namespace t2
