#include "gnss/ui/base/basedialogs.h"

#include "foundation/text.h"
#include "gnss/base/baseposition.h"
#include "gnss/ui/gnssdesk.h"
#include "points/ui/editpoints.h"
#include "project/ui/recomputednotice.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_gnss_base.h"
#include "uikit/ui/dialogs/prompt.h"

QString BaseDialogs::title() const { return m_desk.baseTitle.isEmpty() ? CLoadStr(text::KindBase) : m_desk.baseTitle; }

void BaseDialogs::tellTooFar(double metres)
{
    CPrompt(title()).ShowMessage(CLoadStr(text::BaseTooFar).arg(metres / 1000, 0, 'f', 3));
}

QString BaseDialogs::storePoint(const BasePlace &base, const KnownPosition &position, const RecordsOfBase &records)
{
    const int question
        = base.origin == BasePlace::Averaged ? text::BaseAverageStoreQuestion : text::BaseKnownStoreQuestion;
    if (!base.tiedTo.isEmpty())
        CPrompt(title()).ShowNotice(CLoadStr(text::BaseAverageStoreNotice));
    else if (CPrompt(title()).AskYesNo(
                 CLoadStr(question), 1, {}, CLoadStr(text::AnswerStore), CLoadStr(text::AnswerSkip))
        != 1)
        return {};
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
    return isStored ? point.name : QString();
}

/// Not at once: it comes while the receiver is being handled.
void BaseDialogs::tellSilent()
{
    emit m_desk.gnss.notified(CLoadStr(text::KindBase), CLoadStr(text::BaseWasSilent), G2Remedy::CorrectionLink);
}

void BaseDialogs::tellCorrected(const std::optional<Failure> &failure)
{
    tellRecomputed(m_bench.project, title(), failure);
}

void BaseDialogs::tellFailure(const Failure &failure) { CPrompt(title()).ShowMessage(failure.text); }

bool AskToStartAgain()
{
    return CPrompt(CLoadStr(text::KindBase))
        .AskYesNo(
            CLoadStr(text::BaseMustBeStarted), 1, {}, CLoadStr(text::BaseStartAgain), CLoadStr(text::BaseStartLater));
}
