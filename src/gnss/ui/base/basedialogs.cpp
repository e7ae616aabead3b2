#include "gnss/ui/base/basedialogs.h"

#include "foundation/text.h"
#include "gnss/base/baseposition.h"
#include "gnss/ui/gnssdesk.h"
#include "points/ui/editpoints.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_gnss_base.h"
#include "uikit/ui/dialogs/prompt.h"

QString BaseDialogs::title() const { return m_desk.baseTitle.isEmpty() ? CLoadStr(text::KindBase) : m_desk.baseTitle; }

std::optional<Pnt> BaseDialogs::storePoint(
    const BasePlace &base, const KnownPosition &position, const RecordsOfBase &records)
{
    const int question = base.isAverage ? text::BaseAverageStoreQuestion : text::BaseKnownStoreQuestion;
    if (!base.tiedTo.isEmpty())
        CPrompt(title()).ShowNotice(CLoadStr(text::BaseAverageStoreNotice));
    else if (CPrompt(title()).AskYesNo(
                 CLoadStr(question), 1, {}, CLoadStr(text::AnswerStore), CLoadStr(text::AnswerSkip))
        != 1)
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
    const bool isStored = dialog.DoModal(point, PointOrigin::measuredAside(PointOrigin::OfGround), flags, nullptr,
                              &measured, CLoadStr(text::BasePointTitle))
        == CXGDialog::Ok;
    return isStored ? m_bench.points.pointRecord(point.name) : std::nullopt;
}

void BaseDialogs::tell(const QString &text) { CPrompt(title()).ShowMessage(text); }
