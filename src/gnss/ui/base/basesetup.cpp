#include "gnss/ui/base/basesetup.h"

#include "foundation/text.h"
#include "gnss/measure/gnssreading.h"
#include "gnss/ui/base/basequestions.h"
#include "gnss/ui/corrections/gpslinkpage.h"
#include "gnss/ui/profile/gpsantennapage.h"
#include "gnss/ui/receiverwait.h"
#include "points/ui/editpoints.h"
#include "shell/ui/workbench.h"
#include "text_gnss_base.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/unitcodes.h"

namespace {

void writePosition(
    RawWriter &records, const GnssDesk &desk, const GeodeticPosition &mark, const std::optional<Pnt> &point)
{
    const CGPSConfig &config = desk.gnss.Config;
    const auto shown
        = [&](double metres) { return desk.host.Units().ConvertDistance(metres, unit::Metre, unit::Display); };
    records.WriteAntenna(shown(config.GetAntennaHeight(HeightToPhaseCentre)),
        shown(config.GetAntennaHeight(HeightAsMeasured)), false, antennaNote(config));
    records.WriteBasePosition(point, mark.latitude, mark.longitude, shown(mark.height));
}

bool append(CSvPnts &points, const std::function<void(RawWriter &)> &write)
{
    RawRecords records = points.raw().records();
    write(records);
    const auto failure = points.raw().Append(records);
    if (failure)
        CPrompt(CLoadStr(text::KindBase)).ShowMessage(failure->text);
    return !failure;
}

} // namespace

bool BaseSetup::isReady(const GeodeticPosition &position)
{
    if (desk.gnss.Config.LacksAntenna()) {
        AskForAntenna(desk);
        return false; // the receiver's own position changes with the antenna
    }
    return desk.host.ConfirmPlace(position.latitude, position.longitude);
}

std::optional<Pnt> BaseSetup::storePoint(const KnownPosition &position, const QString &title)
{
    GnssPointRecord measured;
    measured.latitude = position.geodetic.latitude;
    measured.longitude = position.geodetic.longitude;
    measured.height = position.geodetic.height;
    measured.measuredAntennaHeight = desk.gnss.Config.GetAntennaHeight(HeightAsMeasured);
    CDlgEditPnts dialog(bench.pointDesk);
    dialog.writeRecords = [&](RawWriter &records, const Pnt &stored) {
        writePosition(records, desk, position.geodetic, stored);
        records.WriteGnssPoint(stored);
    };
    Pnt point(position.place);
    constexpr int flags = PointEntry::HasFixedPlace | PointEntry::HasFixedHeight;
    if (dialog.DoModal(point, PointOrigin::measuredAside(PointOrigin::OfGround), flags, nullptr, &measured, title)
        != CXGDialog::Ok)
        return std::nullopt;
    return point;
}

bool BaseSetup::record(const GeodeticPosition &position, const std::optional<Pnt> &point)
{
    return append(bench.points, [&](RawWriter &records) {
        writePosition(records, desk, position, point);
        if (!point)
            return;
        // A replay would otherwise take the control point for a measured one, and move it with the next transformation.
        records.WriteNote({ReplayNote::Keep, point->name});
        records.WriteGnssPoint(*point);
    });
}

bool BaseSetup::recordAgain(const BaseSite &site)
{
    return append(bench.points, [&](RawWriter &records) { writePosition(records, desk, site.mark, site.point); });
}

void BaseSetup::start(const BaseSite &site)
{
    G2 &gnss = desk.gnss;
    SetBaseMark(desk, site.mark);
    if (gnss.DriverState().LinkState != LinkIsClosed) // it would go on sending the position before
        RunReceiverTask(gnss, g2tasks::closeCorrectionLink());
    gnss.Site = site;
    gnss.Site->antennaHeight = gnss.Config.GetAntennaHeight(HeightToPhaseCentre);
    gnss.Site->grid = gridOf(site.mark, desk.host);
    gnss.Site->project = desk.host.ProjectFolder();
    if (site.point)
        gnss.Site->point = bench.points.pointRecord(site.point->name);
    ShowLinkPage(desk);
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
