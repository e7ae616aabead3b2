#include "gnss/ui/base/basedialogs.h"

#include "foundation/text.h"
#include "gnss/base/baseposition.h"
#include "gnss/ui/gnssdesk.h"
#include "points/ui/editpoints.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_gnss_base.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/shownunits.h"
#include "units/unitcodes.h"

#include <cmath>

QString BaseDialogs::title() const { return m_desk.baseTitle.isEmpty() ? CLoadStr(text::KindBase) : m_desk.baseTitle; }

QString BaseDialogs::length(double metres) const { return m_bench.units.FormatDistance(metres, false, unit::Metre); }

bool BaseDialogs::ask(QString question, const BaseEffect &along, bool yesIsDefault, int yes, int no) const
{
    if (!along.isNothing())
        question += QStringLiteral("\n\n")
            + CLoadStr(yes == text::BaseHeightWasWrong ? text::BaseIfWrong : text::BaseIfSo) + u' '
            + along.text(m_bench.units);
    return CPrompt(title()).AskYesNo(question, yesIsDefault, {}, CLoadStr(yes), CLoadStr(no)) == 1;
}

bool BaseDialogs::usesDespite(const BaseDoubt &doubt)
{
    const auto asks
        = [this](const QString &text) { return ask(text, {}, false, text::BaseUseAnyway, text::BaseCheckAgain); };
    switch (doubt.kind) {
    case BaseDoubt::NoOwnPosition:
        return asks(CLoadStr(text::BaseHasNoOwnPosition));
    case BaseDoubt::TooFar:
        CPrompt(title()).ShowMessage(CLoadStr(text::BaseTooFar).arg(doubt.misfit.distance / 1000, 0, 'f', 3));
        return false;
    case BaseDoubt::Far:
        return asks(CLoadStr(text::BaseIsFar).arg(length(doubt.misfit.distance)));
    case BaseDoubt::HeightDiffers:
        break;
    }
    if (doubt.isUsual) {
        // Vectors that begin too low open by so much on their way up to the ground.
        constexpr double earthRadius = 6.378e6, example = 1000;
        const CSurveyUtility &units = m_bench.units;
        const QString aside = units.FormatDistance(example * std::abs(doubt.misfit.rise) / earthRadius),
                      from = units.FormatDistance(example, false, 0, 0, 1);
        return ask(withSpacedUnits(CLoadStr(text::BaseIsAtElevation).arg(length(doubt.misfit.rise), aside, from)), {},
            true, text::BaseKnownButton, text::BaseCheckAgain);
    }
    return asks(CLoadStr(text::BaseHeightDiffers).arg(length(doubt.misfit.rise)));
}

bool BaseDialogs::standsThere(const BasePlace &base, std::optional<double> metresFromReceiver)
{
    QString question
        = base.point ? CLoadStr(text::BaseStillOnPoint).arg(base.point->name) : CLoadStr(text::BaseStillOnMark);
    if (metresFromReceiver)
        question += u' ' + CLoadStr(text::BaseIsFromReceiver).arg(length(*metresFromReceiver));
    return ask(question, {}, false, text::BaseStandsThere, text::BaseSetUpAnew);
}

bool BaseDialogs::isSameMark(
    const BaseRecords::Base &earlier, const BasePlace &here, double metres, const BaseEffect &along)
{
    const bool isSamePoint = here.point && here.point->name == earlier.pointNow;
    const QString question = earlier.pointNow.isEmpty()
        ? CLoadStr(text::BaseEarlierMark).arg(length(metres))
        : CLoadStr(isSamePoint ? text::BaseEarlierPlace : text::BaseEarlierPoint).arg(earlier.pointNow, length(metres));
    constexpr double usualMove = 1; // of what was measured from a known place; an average may be off by more
    const bool movesFar = along.largestMove > usualMove || (along.needsNewFit && metres > usualMove);
    return ask(question, along, earlier.isAverage || !movesFar, text::BaseSameMark, text::BaseOtherMark);
}

bool BaseDialogs::wasHeightWrong(double before, const BaseEffect &along)
{
    return ask(CLoadStr(text::BaseHeightChanged).arg(length(before)), along, true, text::BaseHeightWasWrong,
        text::BaseAntennaMoved);
}

bool BaseDialogs::takesNewPlace(const BasePlace &base, double metres, bool isPointCorrected, const BaseEffect &along)
{
    const QString question = isPointCorrected ? CLoadStr(text::BasePointHasMoved).arg(base.point->name, length(metres))
                                              : CLoadStr(text::BaseIsReckonedElsewhere).arg(length(metres));
    constexpr double otherMark = 5; // which may only have got the name
    return ask(question, along, isPointCorrected && metres < otherMark, text::BaseNewPosition, text::BaseKeepPosition);
}

bool BaseDialogs::keepsWithoutPoint(const Pnt &point)
{
    return ask(CLoadStr(text::BasePointIsGone).arg(point.name), {}, true, text::BaseKeepPosition, text::BaseSetUpAnew);
}

std::optional<Pnt> BaseDialogs::storePoint(
    const BasePlace &base, const KnownPosition &position, const RecordsOfBase &records)
{
    const int question = base.isAverage ? text::BaseAverageStoreQuestion : text::BaseKnownStoreQuestion;
    if (!base.tiedTo.isEmpty())
        CPrompt(title()).ShowNotice(CLoadStr(text::BaseAverageStoreNotice));
    else if (!ask(CLoadStr(question), {}, true, text::AnswerStore, text::AnswerSkip))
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

void BaseDialogs::tell(News news, double metres)
{
    constexpr double moved = 0.0005;
    const auto say = [this](const QString &text) { CPrompt(title()).ShowMessage(text); };
    switch (news) {
    case StartedAgain:
        return PassingNotice::say(CLoadStr(metres > moved ? text::BaseFollowedPoint : text::BaseFollowedAntenna));
    case Ended:
        return say(CLoadStr(metres > moved ? text::BasePositionIsLost : text::BaseMustBeSetUp));
    case SendsOldPlace:
        return say(CLoadStr(text::BaseLeftElsewhere).arg(length(metres)));
    case SendsOldHeight:
        return say(CLoadStr(text::BaseLeftWithOldAntenna).arg(length(metres)));
    case IsSilent: // not at once: it comes while the receiver is being handled
        return emit m_desk.gnss.notified(CLoadStr(text::KindBase), CLoadStr(text::BaseWasSilent));
    case FitsNoFit:
        return say(CLoadStr(text::BaseFitsNoTransformation));
    case IsOfOtherProject:
        return say(CLoadStr(text::BaseIsOfOtherProject));
    }
}

void BaseDialogs::tellOfCorrection(const BaseEffect &along)
{
    CPrompt(title()).ShowMessage(
        CLoadStr(text::BaseCorrectedElsewhere) + QStringLiteral("\n\n") + along.text(m_bench.units));
}

void BaseDialogs::tellFailure(const Failure &failure) { CPrompt(title()).ShowMessage(failure.text); }
