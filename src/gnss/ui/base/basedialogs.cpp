#include "gnss/ui/base/basedialogs.h"

#include "foundation/text.h"
#include "gnss/base/baseposition.h"
#include "gnss/ui/profile/gpsantennapage.h"
#include "points/ui/editpoints.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_gnss_base.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/unitcodes.h"

std::optional<Pnt> BaseDialogs::storePoint(
    const BasePlace &base, const KnownPosition &position, const RecordsOfBase &records)
{
    const int question = base.isAverage ? text::BaseAverageStoreQuestion : text::BaseKnownStoreQuestion;
    if (!base.tiedTo.isEmpty())
        PassingNotice::say(CLoadStr(text::BaseAverageStoreNotice));
    else if (!CPrompt(m_desk.baseTitle).askToDo(CLoadStr(question), text::AnswerStore, text::AnswerSkip))
        return std::nullopt;
    GnssPointRecord measured;
    measured.latitude = position.geodetic.latitude;
    measured.longitude = position.geodetic.longitude;
    measured.height = position.geodetic.height;
    measured.measuredAntennaHeight = m_desk.gnss.Config.GetAntennaHeight(HeightAsMeasured);
    CDlgEditPnts dialog(m_bench.pointDesk);
    dialog.writeRecords = records;
    Pnt point(position.place);
    constexpr int flags = PointEntry::HasFixedPlace | PointEntry::HasFixedHeight;
    const bool isStored
        = dialog.DoModal(point, PointOrigin::measuredAside(), flags, nullptr, &measured, CLoadStr(text::BasePointTitle))
        == CXGDialog::Ok;
    return isStored ? m_bench.points.pointRecord(point.name) : std::nullopt;
}

void BaseDialogs::tell(const QString &text) { CPrompt(m_desk.baseTitle).ShowMessage(text); }

bool BaseSetup::knowsAntenna() { return !desk.gnss.Config.LacksAntenna() || AskForAntenna(desk); }

bool BaseSetup::setUp(const BasePlace &place, const QString &title)
{
    desk.baseTitle = title;
    return desk.base.setUp(place);
}

bool BaseSetup::isReady(const GeodeticPosition &position)
{
    if (desk.gnss.Config.LacksAntenna()) {
        AskForAntenna(desk);
        return false; // the receiver's own position changes with the antenna
    }
    return desk.host.ConfirmPlace(position.latitude, position.longitude);
}

QString BaseSetup::antennaHeightText() const
{
    return desk.host.Units().FormatDistance(desk.gnss.Config.GetAntennaHeight(HeightAsMeasured), false, unit::Metre);
}
