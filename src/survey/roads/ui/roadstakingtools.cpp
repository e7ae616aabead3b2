#include "survey/roads/ui/roadstakingtools.h"

#include "document/roads/coordgeomqm.h"
#include "document/roads/roadpoints.h"
#include "foundation/text.h"
#include "project/perproject.h"
#include "shell/livesettings.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/workbench.h"
#include "survey/roads/projectroads.h"
#include "survey/roads/roadstaking.h"
#include "survey/roads/ui/alignstakedlg.h"
#include "survey/roads/ui/cutsheetrpt.h"
#include "survey/roads/ui/roadtools.h"
#include "survey/stakeout/ui/stkmanager.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_road_staking.h"
#include "text_stakeout.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/surveyutility.h"

#include <QTimer>

namespace {

/// What the surveyor last staked on a road.
struct RoadStake {
    QString road = {};
    int unit = 0; // the length unit of the choice, from CSurveyUtility::GetUnitCode()
    std::optional<RoadStakeChoice> choice = {};
    bool isSlope = false; // a slope stake, not a point of the road
};

/// Updates the stake in progress after roads have changed. The timer waits until the whole operation is complete.
struct RoadWatch : QTimer {
    explicit RoadWatch(Workbench &bench)
    {
        setSingleShot(true);
        callOnTimeout(this, [&bench] { stakeoutOf(bench).followRoads(); });
        connect(roadsOf(bench), &ProjectRoads::changed, this, qOverload<>(&QTimer::start));
    }
};

bool CheckAlignmentUsable(const ProjectRoads &roads, const AlignmentQM &road)
{
    const QString lost = missingPointOf(road), lostChoice = roads.missingChoiceOf(road);
    const bool hasLength = road.geometry().length() > 0;
    if (lost.isEmpty() && lostChoice.isEmpty() && hasLength)
        return true;
    const QString reason = !lost.isEmpty() ? CLoadStr(text::RoadLostPoint).arg(lost)
        : hasLength                        ? CLoadStr(text::RoadLostChoice).arg(lostChoice)
                    : CLoadStr(road.getLength() > 0 ? text::RoadHasOnlyCorners : text::RoadHasNoLength);
    CPrompt(CLoadStr(text::RoadNotStakeable)).ShowMessage(reason);
    return false;
}

/// Switches on the chosen surface, which also builds it.
void switchSurfaceOn(Workbench &bench, const RoadChoices &choices)
{
    if (choices.source != ElevationSource::Surface)
        return;
    ProjectSurfaces &surfaces = *surfacesOf(bench);
    if (!surfaces.names().contains(choices.surface))
        surfaces.setDisplay(choices.surface, SurfaceQM::Contours);
    surfaces.select(choices.surface);
}

RoadStaking::Source sourceOf(Workbench &bench, const AlignmentQM &road, const RoadChoices &choices)
{
    RoadStaking::Source source{choices.source, nullptr, choices.sectionSurface};
    for (const auto &[name, each] : roadsOf(bench)->templatesOf(road))
        if (name == choices.roadTemplate)
            source.roadTemplate = each;
    source.surface = surfacesOf(bench)->elevationFunction(choices.surface);
    source.halfWidth = bench.units.fromMetres(source.halfWidth);
    return source;
}

/// Returns what to stake. If the stake stands beside, above or below the marked point, its code says so. Otherwise the
/// cut sheet would seem to show another edge of the road.
std::optional<StakeTarget> targetOf(
    const RoadStaking &staking, const RoadChoices &choices, bool isSlope, const CSurveyUtility &units)
{
    auto target = isSlope ? staking.slopeTarget() : staking.pointTarget();
    if (!target)
        return target;
    if (choices.source == ElevationSource::Surface)
        target->surfaceName = choices.surface;
    const RoadStakeChoice &choice = staking.choice();
    QStringList words{target->design.code};
    if (!isSlope && choice.adjustment != 0)
        words << stakeOffsetText(choice, units);
    if (const QString up = units.FormatDistance(std::abs(choice.verticalOffset)); up != units.FormatDistance(0))
        words << CLoadStr(choice.verticalOffset > 0 ? text::StkHigher : text::StkLower).arg(up);
    target->design.code = words.join(QStringLiteral(", "));
    return target;
}

/// Returns the target after a change of the road. It keeps its station; returns nullopt if the road can't be staked or
/// no longer has that station.
std::optional<StakeTarget> presentTarget(Workbench &bench, const RoadStake &stake)
{
    constexpr double sameStation = 0.0001;
    const AlignmentQM *road = roadsOf(bench) ? roadsOf(bench)->find(stake.road) : nullptr;
    if (!road || !missingPointOf(*road).isEmpty() || !roadsOf(bench)->missingChoiceOf(*road).isEmpty()
        || !(road->geometry().length() > 0))
        return std::nullopt;
    const RoadChoices choices = roadsOf(bench)->choicesOf(*road);
    const RoadStaking staking(*road, sourceOf(bench, *road, choices), stake.choice);
    const bool isThere = std::abs(staking.choice().station - stake.choice->station) <= sameStation;
    return isThere ? targetOf(staking, choices, stake.isSlope, bench.units) : std::nullopt;
}

void startStaking(Workbench &bench, const RoadStake &stake, StakeTarget target)
{
    target.renewed = [&bench, stake] { return presentTarget(bench, stake); };
    stakeoutOf(bench).whenReady([&bench, road = stake.road, target] {
        stakeoutOf(bench).stake(target, [&bench, road](StakeEnd) { StakeAlignment(bench, road); });
    });
}

} // namespace

void StakeAlignment(Workbench &bench, const QString &wanted, StakeFrom from)
{
    RoadStake *last = bench.subjects.get<PerProject<RoadStake>>().get();
    if (!last)
        return;
    const QString known = wanted.isEmpty() ? last->road : wanted;
    AlignmentQM *road = known.isEmpty() ? nullptr : roadsOf(bench)->find(known);
    if (!road || !CheckAlignmentUsable(*roadsOf(bench), *road))
        return ChooseAlignment(bench, known);
    const QString name = road->getName();
    const int unit = CSurveyUtility::GetUnitCode(bench.units.GetDistanceUnits());
    const bool isOther = last->road != name || last->unit != unit; // an offset in metres is wrong in feet
    last->road = name;
    last->unit = unit;
    if (isOther || from == StakeFrom::Start) {
        last->choice.reset();
        last->isSlope = false;
    }

    const RoadChoices choices = roadsOf(bench)->choicesOf(*road);
    std::optional<StakeTarget> target;
    int wish = CXGDialog::Cancel;
    {
        // These objects end before the road's editors open, which may replace what they borrow.
        switchSurfaceOn(bench, choices);
        RoadStaking staking(*road, sourceOf(bench, *road, choices), last->choice);
        CAlignStakeDlg dialog(bench, *road, choices, staking);
        dialog.stakesSlopes = last->isSlope;
        dialog.setPrimaryButton(last->isSlope ? dialog.extraButton() : dialog.okButton());
        wish = dialog.DoModal();
        last->choice = staking.choice();
        if (wish == CAlignStakeDlg::StakePoint || wish == CAlignStakeDlg::StakeSlope)
            target = targetOf(staking, choices, wish == CAlignStakeDlg::StakeSlope, bench.units);
    }
    if (target) {
        last->isSlope = wish == CAlignStakeDlg::StakeSlope;
        startStaking(bench, *last, *target);
    } else if (wish == CAlignStakeDlg::OpenRoad) {
        OpenRoadSettings(bench, name, false);
        StakeAlignment(bench, name); // continues where the surveyor was
    }
}

void RunCutSheetReport(Workbench &bench) { CCutSheetRpt(bench).DoModal(); }

void installRoadStakingTools(Workbench &bench)
{
    bench.subjects.make<PerProject<RoadStake>>(bench.project, [] { return std::make_unique<RoadStake>(); });
    bench.subjects.make<PerProject<RoadWatch>>(bench.project, [&bench] { return std::make_unique<RoadWatch>(bench); });
    setRoadStakingHandler(bench, [&bench](const QString &road) { StakeAlignment(bench, road, StakeFrom::Start); });
    bench.menu.bind(MenuId::StakeRoad, [&bench] { StakeAlignment(bench); });
    for (const MenuId entry : {MenuId::CutSheet, MenuId::ExportCutSheet})
        bench.menu.bind(entry, [&bench] { RunCutSheetReport(bench); });
}
