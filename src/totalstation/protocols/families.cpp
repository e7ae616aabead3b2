#include "totalstation/protocols/basic/basic.h"
#include "totalstation/protocols/disto/disto.h"
#include "totalstation/protocols/elta/elta.h"
#include "totalstation/protocols/geocom/geocom.h"
#include "totalstation/protocols/gsi/gsi.h"
#include "totalstation/protocols/nonrobotic/nonrobotic.h"
#include "totalstation/protocols/robot5600/robot5600.h"
#include "totalstation/protocols/robotic/robotic.h"
#include "totalstation/protocols/rts/rts.h"
#include "totalstation/protocols/series/series.h"
#include "totalstation/protocols/set/set.h"
#include "totalstation/protocols/srx/srx.h"
#include "totalstation/protocols/trigger/trigger.h"

namespace t2 {

std::unique_ptr<Protocol> makeProtocol(Family family)
{
    switch (family) {
    case Family::Basic:
        return std::make_unique<Basic>();
    case Family::Disto:
        return std::make_unique<Disto>();
    case Family::Elta:
        return std::make_unique<Elta>();
    case Family::GeoCom:
        return std::make_unique<GeoCom>();
    case Family::Gsi:
        return std::make_unique<Gsi>();
    case Family::Gsi8:
        return std::make_unique<Gsi8>();
    case Family::Impulse:
        return std::make_unique<Impulse>();
    case Family::NonRobotic:
        return std::make_unique<NonRobotic>();
    case Family::Nts:
        return std::make_unique<Nts>();
    case Family::Plain5600:
        return std::make_unique<Plain5600>();
    case Family::Robot5600:
        return std::make_unique<Robot5600>();
    case Family::Robotic:
        return std::make_unique<Robotic>();
    case Family::Rts:
        return std::make_unique<Rts>();
    case Family::Series:
        return std::make_unique<Series>();
    case Family::Set:
        return std::make_unique<Set>();
    case Family::SetBasic:
        return std::make_unique<SetBasic>();
    case Family::Srx:
        return std::make_unique<Srx>();
    case Family::Trigger:
        return std::make_unique<Trigger>();
    case Family::None:
        break;
    }
    return std::make_unique<Protocol>();
}

} // namespace t2
