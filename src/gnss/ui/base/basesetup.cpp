#include "gnss/ui/base/basesetup.h"

#include "gnss/ui/profile/gpsantennapage.h"
#include "job/points/pointstore.h"
#include "shell/ui/workbench.h"
#include "units/unitcodes.h"

#include <QScopedValueRollback>

bool BaseSetup::knowsAntenna() { return !desk.gnss.Config.LacksAntenna() || AskForAntenna(desk); }

bool BaseSetup::isReady(const GeodeticPosition &position)
{
    if (desk.gnss.Config.LacksAntenna()) {
        AskForAntenna(desk);
        return false; // the receiver's own position changes with the antenna
    }
    return desk.host.ConfirmPlace(position.latitude, position.longitude);
}

bool BaseSetup::setUp(const BasePlace &place, const QString &title)
{
    const QScopedValueRollback titled(desk.baseTitle, title);
    return desk.base.setUp(place);
}

KnownPosition BaseSetup::positionOfPoint(const QString &name) const
{
    const CgPointQM *point = bench.points.FindPoint(name);
    if (!point)
        return {};
    return KnownPosition::ofPoint(desk.host, *bench.points.pointRecord(name), bench.points.positionOf(*point));
}

QString BaseSetup::antennaHeightText() const
{
    return desk.host.Units().FormatDistance(desk.gnss.Config.GetAntennaHeight(HeightAsMeasured), false, unit::Metre);
}
