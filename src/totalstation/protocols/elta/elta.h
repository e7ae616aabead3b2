#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// The Elta protocol. "FMS" and "FMW" measure, and are answered by a line of named values with their units. "!K" sets
/// and "?K" reads a setting.
class Elta : public Protocol {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseElta(answer, state); }
    QByteArray syncRequest(const ModelRecord &) override { return "?K00a\r\n"; }
    Outcome setCircle(Driver &driver, double angle) override;

private:
    static Verdict ParseElta(const Answer &answer, DriverState &state);
};

} // namespace t2
