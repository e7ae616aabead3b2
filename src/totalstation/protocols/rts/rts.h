#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// Instruments that keep their atmosphere and options themselves; one of them streams distances in its loop modes.
class Rts : public Protocol {
public:
    Outcome afterEDMModeSet(Driver &driver) override;
    Outcome GetEDMConfig(Driver &driver) override;
    Outcome SetEDMConfig(Driver &driver, const T2EDMConfig &config) override;
};

} // namespace t2
