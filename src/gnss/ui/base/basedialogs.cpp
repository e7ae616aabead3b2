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
        PassingNotice::showText(CLoadStr(text::BaseAverageStoreNotice));
    else if (!CPrompt(m_context.baseTitle).confirmAction(CLoadStr(question), text::AnswerStore, text::AnswerSkip))
        return std::nullopt;
    GnssPointRecord measured;
    measured.latitude = position.geodetic.latitude;
    measured.longitude = position.geodetic.longitude;
    measured.height = position.geodetic.height;
    measured.measuredAntennaHeight = m_context.gnss.Config.GetAntennaHeight(HeightAsMeasured);
    CDlgEditPnts dialog(m_bench.pointContext);
    dialog.writeRecords = records;
    Pnt point(position.place);
    constexpr int flags = PointEntry::HasFixedPlace | PointEntry::HasFixedHeight;
    const bool isStored = dialog.DoModal(point, PointOrigin::measuredAuxiliary(), flags, nullptr, &measured,
                              CLoadStr(text::BasePointTitle))
        == CXGDialog::Ok;
    return isStored ? m_bench.points.pointRecord(point.name) : std::nullopt;
}

void BaseDialogs::tell(const QString &text) { CPrompt(m_context.baseTitle).ShowMessage(text); }

bool BaseSetup::knowsAntenna() { return !context.gnss.Config.NeedsAntennaCheck() || AskForAntenna(context); }

bool BaseSetup::setUp(const BasePlace &place, const QString &title)
{
    context.baseTitle = title;
    return context.base.setUp(place);
}

bool BaseSetup::isReady(const GeodeticPosition &position)
{
    if (context.gnss.Config.NeedsAntennaCheck()) {
        AskForAntenna(context);
        return false; // the receiver's position changes with the antenna, so the surveyor must check it again
    }
    return context.host.ConfirmPlace(position.latitude, position.longitude);
}

QString BaseSetup::antennaHeightText() const
{
    return context.host.Units().FormatDistance(
        context.gnss.Config.GetAntennaHeight(HeightAsMeasured), false, unit::Metre);
}
