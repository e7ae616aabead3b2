#include "totalstation/protocols/basic/basic.h"
#include "totalstation/protocols/geocom/geocom.h"
#include "totalstation/protocols/rts/rts.h"
#include "totalstation/protocols/srx/srx.h"

namespace t2 {

std::unique_ptr<Protocol> makeProtocol(Family family)
{
    switch (family) {
    case Family::Basic:
        return std::make_unique<Basic>();
    case Family::GeoCom:
        return std::make_unique<GeoCom>();
    case Family::Rts:
        return std::make_unique<Rts>();
    case Family::Srx:
        return std::make_unique<Srx>();
    default:
        return std::make_unique<Protocol>();
    }
}

} // namespace t2
