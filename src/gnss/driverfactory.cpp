#include "gnss/driverfactory.h"

#include "gnss/drivers/altus/g2altus.h"
#include "gnss/drivers/chc/g2chc.h"
#include "gnss/drivers/geomax/g2geomax.h"
#include "gnss/drivers/greis/g2javad.h"
#include "gnss/drivers/greis/g2topcon.h"
#include "gnss/drivers/hemisphere/g2hemisphere.h"
#include "gnss/drivers/hemisphere/g2hemisphere2.h"
#include "gnss/drivers/leica/g2leica.h"
#include "gnss/drivers/leica/g2leica2.h"
#include "gnss/drivers/navcom/g2navcom.h"
#include "gnss/drivers/nmea/g2nmea.h"
#include "gnss/drivers/novatel/g2novatel3.h"
#include "gnss/drivers/novatel/g2pentax.h"
#include "gnss/drivers/south/g2south.h"
#include "gnss/drivers/stx/g2tbd900.h"
#include "gnss/drivers/stx/g2trimble.h"
#include "gnss/drivers/thales/g2thales.h"
#include <algorithm>

namespace {

template <class Driver> std::unique_ptr<G2Base> make(G2Setup setup)
{
    return std::make_unique<Driver>(std::move(setup));
}

/// A driver class, the models it serves, and the manufacturers of which it serves all models without another driver.
const struct {
    const char *driverClass;
    std::unique_ptr<G2Base> (*make)(G2Setup setup);
    std::vector<quint32> models;
    std::vector<quint32> makers = {};
} drivers[] = {
    {"G2Altus", make<G2Altus>, {0x40000001, 0x40000002, 0x40000004}, {0x10000}},
    {"G2CHC", make<G2CHC>, {0x80080001, 0x80080002}},
    {"G2Geomax", make<G2Geomax>, {0x2000002, 0x80010001, 0x80020001}},
    {"G2Hemisphere", make<G2Hemisphere>, {0x40001}},
    {"G2Hemisphere2", make<G2Hemisphere2>, {0x40002, 0x40004}},
    {"G2Icon", make<G2Icon>, {0x100200}},
    {"G2Javad", make<G2Javad>, {}, {0x80000}},
    {"G2Leica", make<G2Leica>, {0x100001, 0x100002, 0x100004, 0x100008, 0x100010, 0x100020}},
    {"G2Leica2", make<G2Leica2>, {0x100040, 0x100080, 0x100100, 0x80010002}},
    {"G2NMEA", make<G2NMEA>, {0x200002}, {0x400000}},
    {"G2Navcom", make<G2Navcom>, {0x20000001, 0x20000002}},
    {"G2Novatel3", make<G2Novatel3>, {0x800002, 0x1000008}},
    {"G2Novatel5", make<G2Novatel5>, {0x20001, 0x2000001}, {0x800000, 0x1000000}},
    {"G2Pentax", make<G2Pentax>, {0x40000008}},
    {"G2South", make<G2South>, {0x30004, 0x30008}},
    {"G2TBD900", make<G2TBD900>,
        {0x20002, 0x20004, 0x30001, 0x30002, 0x30003, 0x10000001, 0x10000002, 0x80000001, 0x80030001, 0x80040001,
            0x80100001, 0x80110001, 0x80110002}},
    {"G2Thales", make<G2Thales>, {0x200001}},
    {"G2Topcon", make<G2Topcon>, {0x1000001}, {0x4000000}},
    {"G2Trimble", make<G2Trimble>, {}, {0x8000000}},
};

} // namespace

QByteArray driverClassOf(quint32 modelCode)
{
    for (const auto &driver : drivers)
        if (std::ranges::count(driver.models, modelCode))
            return driver.driverClass;
    for (const auto &driver : drivers)
        if (std::ranges::count(driver.makers, modelCode & 0xFFFF0000u))
            return driver.driverClass;
    return {};
}

G2DriverFactory::G2DriverFactory()
{
    for (const auto &driver : drivers)
        add(driver.driverClass, driver.make);
}

std::unique_ptr<G2Base> G2DriverFactory::CreateDriver(G2Setup setup) const
{
    const auto maker = m_creators.find(driverClassOf(setup.Model.ModelCode));
    return maker == m_creators.end() ? nullptr : maker->second(std::move(setup));
}
