#include "survey/stakeout/ui/storestake.h"

#include "coding/stakinglist.h"
#include "instrument/ui/instrumenttools.h"
#include "job/points/pointstore.h"
#include "points/ui/pointcontext.h"
#include "project/projectcoding.h"
#include "shell/livesettings.h"
#include "shell/ui/workbench.h"
#include "survey/stakeout/stakereadout.h"
#include "survey/stakeout/staketexts.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_job_ui.h"
#include "text_stakeout_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/resultpage.h"
#include "uikit/ui/forms/form.h"
#include "units/surveyutility.h"

namespace {

enum class Keeping { Point, PointThroughPage, RecordsOnly, Nothing };

struct MeasuredStakePage : ResultPage {
    using ResultPage::ResultPage;
    bool hasOpenEdit() const override { return true; }
};

/// Returns what the surveyor accepts together with the stake: name and code of the point, and the height of the pole.
ResultSheet::Group storedAs(const Workbench &bench, const Pnt &point, const Reading &reading)
{
    ResultSheet::Group group{CLoadStr(text::StkStoredAs), {{CLoadStr(text::FieldName), point.name}}};
    QList<ResultSheet::Row> &rows = group.rows;
    if (!point.code.isEmpty())
        rows.append({CLoadStr(text::FieldCode), point.code});
    if (reading.gnss)
        rows.append({CLoadStr(text::FieldAntennaHeight),
            bench.units.FormatDistance(bench.units.fromMetres(reading.gnss->record.measuredAntennaHeight))});
    else if (reading.shot && !bench.pointContext.hasTargetProfile())
        rows.append({CLoadStr(text::FieldTargetHeight), bench.units.FormatDistance(reading.shot->targetHeight)});
    return group;
}

Keeping ShowStakeResults(Workbench &bench, const StakeResult &result, const StakeTarget &target, double tolerance,
    const ResultSheet::Group &stored)
{
    auto &settings = bench.settings->staking;
    const bool isGood = result.isInTolerance(tolerance);
    if (isGood && !settings.showPointResults)
        return settings.storeStakePoint ? Keeping::Point : Keeping::RecordsOnly;

    ResultSheet sheet = resultSheet(result, target, tolerance, bench.units);
    sheet.groups.append(stored);
    MeasuredStakePage page(resultTitle(result), sheet);
    page.SetSubtitle(stakeTitle(target, bench.units));
    page.SetHelpPage(QStringLiteral("stake_result.htm"));
    page.SetHeaderStyle(CXGDialog::OkExtraCancel);
    page.SetOkButton(CLoadStr(text::StkStore), QStringLiteral("check-lg"));
    page.SetExtraButton(CLoadStr(text::StkRecordOnly), QStringLiteral("journal-text"));
    // Outside the tolerance, the surveyor next moves the pole and measures again.
    if (isGood)
        page.SetCancelButton(CLoadStr(text::StkCancel), QStringLiteral("x-lg"));
    else
        page.SetCancelButton(CLoadStr(text::StkMeasureAgain), QStringLiteral("arrow-repeat"));
    // A surface, an elevation or a whole line is staked to learn cut or fill, wherever the stake stands. So storing is
    // the next step there, whatever the difference.
    const bool isDone = isGood || !target.hasPlace();
    page.setPrimaryButton(isDone ? page.okButton() : page.cancelButton());
    bool isChanged = false;
    const CBtn *change = page.form()->addButtons({{CLoadStr(text::StkChangeStored), QStringLiteral("pencil")}}).first();
    QObject::connect(change, &CBtn::clicked, &page, [&] {
        isChanged = true;
        page.EndDialog(CXGDialog::Ok);
    });
    const SwitchBtn *staysAway = isGood ? page.form()->addSwitch(CLoadStr(text::StkAskOutside)) : nullptr;
    page.setFirstField(isDone ? page.okButton() : page.cancelButton());
    const int answer = page.DoModal();
    if (answer != CXGDialog::Ok && answer != CXGDialog::Extra)
        return Keeping::Nothing;
    if (staysAway && staysAway->isChecked()) {
        settings.showPointResults = false;
        settings.storeStakePoint = answer == CXGDialog::Ok;
        bench.settings.save();
    }
    return answer != CXGDialog::Ok ? Keeping::RecordsOnly : isChanged ? Keeping::PointThroughPage : Keeping::Point;
}

/// Returns the name of the design point that this stake completes in the staking list; empty if there is none.
QString listedPoint(const Workbench &bench, const StakeTarget &target)
{
    const bool isPoint = target.kind == StakeTarget::Point && !target.hub && !target.isLinePoint() && !target.isRoad;
    const CgPointQM *design = isPoint ? bench.points.FindPoint(target.design.name) : nullptr;
    return StakingListQM::isCompletedByStake(design, bench.settings->staking.useStakeList) ? design->getName()
                                                                                           : QString();
}

/// Returns how surfaces treat the stake. The surface to which it is staked must not pass through it afterwards, since
/// the next stakes beside it would then be on grade.
PointOrigin::Elevation elevationKind(Workbench &bench, const StakeTarget &target)
{
    const ProjectSurfaces *surfaces = surfacesOf(bench);
    const bool isToPoints = surfaces && target.surfaceName == surfaces->ofPoints().name();
    return isToPoints ? PointOrigin::ComparedWithPoints : PointOrigin::OnGround;
}

bool writeRecordsOnly(Workbench &bench, const StakeResult &result, const Reading &reading)
{
    RawRecords records = bench.points.raw().records();
    writeStake(records, bench.job, result, reading);
    if (const auto failure = bench.points.raw().Append(records)) {
        CPrompt(CLoadStr(text::StkTitle)).ShowMessage(failure->text);
        return false;
    }
    PassingNotice::showText(CLoadStr(text::StkRecorded));
    return true;
}

} // namespace

std::optional<StakeResult> StoreStakedPoint(Workbench &bench, InstrumentTools &tools, const Reading &reading,
    const Guide &guide, const NavigationRules &rules, double tolerance)
{
    StakeResult result = RecordStakeResult(Pnt(reading.place), guide, rules, bench.units);
    // Compares again, because the surveyor may have corrected the pole's height and with it the cut or fill.
    const auto writeRecords = [&](RawWriter &records, const Pnt &point, const Reading &corrected, bool) {
        result = RecordStakeResult(point, guide, rules, bench.units);
        writeStake(records, bench.job, result, corrected);
    };
    StoreOptions options{
        .origin = PointOrigin::staked(listedPoint(bench, guide.target()), elevationKind(bench, guide.target())),
        .name = MakeStakedPointName(guide.target().design, bench.settings->staking.addToId),
        .subtitle = stakeTitle(guide.target(), bench.units),
        .flags = PointEntry::HidesTraverseButton | PointEntry::HasPlainButtons,
        .writeRecords = writeRecords};
    const Pnt proposed = proposedPoint(reading, options, bench.coding.topo());
    const Keeping keeping
        = ShowStakeResults(bench, result, guide.target(), tolerance, storedAs(bench, proposed, reading));
    if (keeping == Keeping::Nothing)
        return std::nullopt;
    if (keeping == Keeping::RecordsOnly)
        return writeRecordsOnly(bench, result, reading) ? std::optional(result) : std::nullopt;
    options.isQuick = keeping == Keeping::Point;
    return tools.store(reading, options) ? std::optional(result) : std::nullopt;
}
