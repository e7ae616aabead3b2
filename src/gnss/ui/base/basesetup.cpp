#include "gnss/ui/base/basesetup.h"

#include "foundation/text.h"
#include "gnss/measure/gnssreading.h"
#include "gnss/ui/corrections/gpslinkpage.h"
#include "gnss/ui/profile/gpsantennapage.h"
#include "gnss/ui/receiverwait.h"
#include "job/ui/editpoints.h"
#include "shell/ui/workbench.h"
#include "text_gnss_base.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/unitcodes.h"

namespace {

void writeBase(RawWriter &records, const GnssDesk &desk, const GeodeticPosition &position,
    const std::optional<Pnt> &point, bool keepsPoint)
{
    const CGPSConfig &config = desk.gnss.Config;
    const auto shown
        = [&](double metres) { return desk.host.Units().ConvertDistance(metres, unit::Metre, unit::Display); };
    const double toPhaseCentre = shown(config.GetAntennaHeight(HeightToPhaseCentre));
    const double measured = shown(config.GetAntennaHeight(HeightAsMeasured));
    if (!point || !keepsPoint)
        return records.WriteGnssBase(point, toPhaseCentre, measured, position.latitude, position.longitude,
            shown(position.height), antennaNote(config));
    // A replay would otherwise take the control point for a measured one, and move it with the next transformation.
    records.WriteAntenna(toPhaseCentre, measured, false, antennaNote(config));
    records.WriteBasePosition(point, position.latitude, position.longitude, shown(position.height));
    records.WriteNote({ReplayNote::Keep, point->name});
    records.WriteGnssPoint(*point);
}

} // namespace

bool BaseSetup::isReady(const GeodeticPosition &position)
{
    if (desk.gnss.Config.NeedsAntennaDimensions()) {
        CPageGPSCfgAnt(desk).DoModal();
        return false; // the receiver's own position changes with the antenna
    }
    return desk.host.ConfirmPlace(position.latitude, position.longitude);
}

bool BaseSetup::storePoint(const KnownPosition &position, const QString &title)
{
    GnssPointRecord measured;
    measured.latitude = position.geodetic.latitude;
    measured.longitude = position.geodetic.longitude;
    measured.height = position.geodetic.height;
    measured.measuredAntennaHeight = desk.gnss.Config.GetAntennaHeight(HeightAsMeasured);
    CDlgEditPnts dialog(bench.pointDesk);
    dialog.writeRecords
        = [&](RawWriter &records, const Pnt &point) { writeBase(records, desk, position.geodetic, point, false); };
    Pnt point(position.place);
    constexpr int flags = PointEntry::Measured | PointEntry::HasFixedPlace | PointEntry::HasFixedHeight;
    return dialog.DoModal(point, flags, nullptr, &measured, title) == CXGDialog::Ok;
}

bool BaseSetup::record(const GeodeticPosition &position, const std::optional<Pnt> &point)
{
    RawRecords records = bench.points.raw().records();
    writeBase(records, desk, position, point, true);
    const auto failure = bench.points.raw().Append(records);
    if (failure)
        CPrompt(CLoadStr(text::KindBase)).ShowMessage(failure->text);
    return !failure;
}

void BaseSetup::start(const GeodeticPosition &position)
{
    G2 &gnss = desk.gnss;
    structReferenceG2 &reference = gnss.Config.Profile.Reference;
    reference.ReferenceLatitude = position.latitude;
    reference.ReferenceLongitude = position.longitude;
    reference.ReferenceHeight = position.height;
    desk.host.SaveSettings();
    if (gnss.DriverState().LinkState != LinkIsClosed) // it would go on sending the position before
        RunReceiverTask(gnss, g2tasks::closeCorrectionLink());
    gnss.BaseStarted = true;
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
