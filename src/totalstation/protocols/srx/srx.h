#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// Commands stand between "*ST0", which stops the status output, and "*ST1" or, while tracking, "*ST3".
class Srx : public Protocol {
public:
    PartRole roleOf(const QByteArray &part, const DriverState &state) const override;
    void afterTrackingSwitched(DriverState &state) override;
};

} // namespace t2
