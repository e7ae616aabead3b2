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

/// The first row that fits counts: one model, or all of a maker.
constexpr struct {
    quint32 code;
    bool isModel;
    const char *driverClass;
} drivers[] = {
    {0x10000, false, "G2Altus"},
    {0x20001, true, "G2Novatel5"},
    {0x20002, true, "G2TBD900"},
    {0x20004, true, "G2TBD900"},
    {0x30001, true, "G2TBD900"},
    {0x30002, true, "G2TBD900"},
    {0x30003, true, "G2TBD900"},
    {0x30004, true, "G2South"},
    {0x30008, true, "G2South"},
    {0x40001, true, "G2Hemisphere"},
    {0x40002, true, "G2Hemisphere2"},
    {0x40004, true, "G2Hemisphere2"},
    {0x80000, false, "G2Javad"},
    {0x100001, true, "G2Leica"},
    {0x100002, true, "G2Leica"},
    {0x100004, true, "G2Leica"},
    {0x100008, true, "G2Leica"},
    {0x100010, true, "G2Leica"},
    {0x100020, true, "G2Leica"},
    {0x100040, true, "G2Leica2"},
    {0x100080, true, "G2Leica2"},
    {0x100100, true, "G2Leica2"},
    {0x100200, true, "G2Icon"},
    {0x200001, true, "G2Thales"},
    {0x200002, true, "G2NMEA"},
    {0x400000, false, "G2NMEA"},
    {0x800002, true, "G2Novatel3"},
    {0x800000, false, "G2Novatel5"},
    {0x1000001, true, "G2Topcon"},
    {0x1000008, true, "G2Novatel3"},
    {0x1000000, false, "G2Novatel5"},
    {0x2000001, true, "G2Novatel5"},
    {0x2000002, true, "G2Geomax"},
    {0x4000000, false, "G2Topcon"},
    {0x8000000, false, "G2Trimble"},
    {0x10000001, true, "G2TBD900"},
    {0x10000002, true, "G2TBD900"},
    {0x20000001, true, "G2Navcom"},
    {0x20000002, true, "G2Navcom"},
    {0x40000001, true, "G2Altus"},
    {0x40000002, true, "G2Altus"},
    {0x40000004, true, "G2Altus"},
    {0x40000008, true, "G2Pentax"},
    {0x80000001, true, "G2TBD900"},
    {0x80010001, true, "G2Geomax"},
    {0x80010002, true, "G2Leica2"},
    {0x80020001, true, "G2Geomax"},
    {0x80030001, true, "G2TBD900"},
    {0x80040001, true, "G2TBD900"},
    {0x80080001, true, "G2CHC"},
    {0x80080002, true, "G2CHC"},
    {0x80100001, true, "G2TBD900"},
    {0x80110001, true, "G2TBD900"},
    {0x80110002, true, "G2TBD900"},
};

template <class Driver> std::unique_ptr<G2Base> make(G2Setup setup)
{
    return std::make_unique<Driver>(std::move(setup));
}

} // namespace

QByteArray driverClassOf(quint32 modelCode)
{
    const auto found = std::find_if(std::begin(drivers), std::end(drivers), [modelCode](const auto &driver) {
        return driver.code == (driver.isModel ? modelCode : modelCode & 0xFFFF0000u);
    });
    return found == std::end(drivers) ? QByteArray() : QByteArray(found->driverClass);
}

G2DriverFactory::G2DriverFactory()
{
    add("G2Altus", make<G2Altus>);
    add("G2Geomax", make<G2Geomax>);
    add("G2Navcom", make<G2Navcom>);
    add("G2Thales", make<G2Thales>);
    add("G2Hemisphere", make<G2Hemisphere>);
    add("G2Hemisphere2", make<G2Hemisphere2>);
    add("G2Icon", make<G2Icon>);
    add("G2Leica", make<G2Leica>);
    add("G2Leica2", make<G2Leica2>);
    add("G2South", make<G2South>);
    add("G2NMEA", make<G2NMEA>);
    add("G2Novatel3", make<G2Novatel3>);
    add("G2Novatel5", make<G2Novatel5>);
    add("G2Pentax", make<G2Pentax>);
    add("G2CHC", make<G2CHC>);
    add("G2Javad", make<G2Javad>);
    add("G2TBD900", make<G2TBD900>);
    add("G2Topcon", make<G2Topcon>);
    add("G2Trimble", make<G2Trimble>);
}

std::unique_ptr<G2Base> G2DriverFactory::CreateDriver(G2Setup setup) const
{
    const auto maker = m_makers.find(driverClassOf(setup.Model.ModelCode));
    return maker == m_makers.end() ? nullptr : maker->second(std::move(setup));
}
