#include "survey/roads/ui/roadstakingtools.h"

#include "document/roads/coordgeomqm.h"
#include "document/roads/roadpoints.h"
#include "foundation/text.h"
#include "project/perproject.h"
#include "shell/livesettings.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/workbench.h"
#include "survey/roads/projectroads.h"
#include "survey/roads/roadstake.h"
#include "survey/roads/roadstaking.h"
#include "survey/roads/ui/alignstakedlg.h"
#include "survey/roads/ui/cutsheetrpt.h"
#include "survey/roads/ui/roadtools.h"
#include "survey/stakeout/ui/stkmanager.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_answers.h"
#include "text_road_staking.h"
#include "text_stakeout.h"
#include "text_survey_roads.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/buttonbar.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/surveyutility.h"

#include <QTimer>

namespace {

/// Where the surveyor stopped, also when the battery ended the work.
struct LastRoadStake : QObject, RoadStake {
    explicit LastRoadStake(const QString &file) : RoadStake(readRoadStake(file)) { }
};

/// Stakes follow the roads, once all is done that belongs to a change.
struct RoadWatch : QTimer {
    explicit RoadWatch(Workbench &bench)
    {
        setSingleShot(true);
        callOnTimeout(this, [&bench] { stakeoutOf(bench).followRoads(); });
        connect(roadsOf(bench), &ProjectRoads::changed, this, qOverload<>(&QTimer::start));
    }
};

struct RoadStakingSubject {
    explicit RoadStakingSubject(Workbench &bench)
        : last(bench.project, [&bench] { return std::make_unique<LastRoadStake>(fileOf(bench)); })
    {
    }
    static QString fileOf(const Workbench &bench)
    {
        return bench.project.place().file(QStringLiteral("_roadstake.json"));
    }
    PerProject<LastRoadStake> last;
};

bool CheckAlignmentUsable(const ProjectRoads &roads, const AlignmentQM &road)
{
    const QString lost = lostPointOf(road), lostChoice = roads.lostChoiceOf(road);
    const bool hasLength = road.geometry().length() > 0;
    if (lost.isEmpty() && lostChoice.isEmpty() && hasLength)
        return true;
    const QString reason = !lost.isEmpty() ? CLoadStr(text::RoadLostPoint).arg(lost)
        : hasLength                        ? CLoadStr(text::RoadLostChoice).arg(lostChoice)
                    : CLoadStr(road.getLength() > 0 ? text::RoadHasOnlyCorners : text::RoadHasNoLength);
    CPrompt(CLoadStr(text::RoadNotStakeable)).ShowMessage(reason);
    return false;
}

/// A surface that is switched off is built now.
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
    source.halfWidth = bench.units.ConvertDistance(source.halfWidth, unit::Metre, unit::Display);
    return source;
}

/// A stake that stands beside what it marks, or above or below it, says so in the cut sheet, where it would read as
/// another edge of the road.
std::optional<StakeTarget> targetOf(const RoadStaking &staking, bool isSlope, const CSurveyUtility &units)
{
    auto target = isSlope ? staking.slopeTarget() : staking.pointTarget();
    if (!target)
        return target;
    const RoadStakeChoice &choice = staking.choice();
    QStringList words{target->design.code};
    if (!isSlope && choice.adjustment != 0)
        words << stakeOffsetText(choice, units);
    if (const QString up = units.FormatDistance(std::abs(choice.verticalOffset)); up != units.FormatDistance(0))
        words << CLoadStr(choice.verticalOffset > 0 ? text::StkHigher : text::StkLower).arg(up);
    target->design.code = words.join(QStringLiteral(", "));
    return target;
}

/// What `use` makes of the road as it is now; nothing where it is gone, or cannot be staked.
template <class Use> auto ofPresentRoad(Workbench &bench, const RoadStake &stake, const Use &use)
    -> decltype(use(std::declval<RoadStaking &>()))
{
    const AlignmentQM *road = roadsOf(bench) ? roadsOf(bench)->find(stake.road) : nullptr;
    if (!road || !lostPointOf(*road).isEmpty() || !roadsOf(bench)->lostChoiceOf(*road).isEmpty()
        || !(road->geometry().length() > 0))
        return {};
    RoadStaking staking(*road, sourceOf(bench, *road, roadsOf(bench)->choicesOf(*road)), stake.choice);
    return use(staking);
}

/// The road may be edited while it is staked. The station stays the same, and there is none where that has gone.
std::optional<StakeTarget> presentTarget(Workbench &bench, const RoadStake &stake)
{
    constexpr double sameStation = 0.0001;
    return ofPresentRoad(bench, stake, [&](const RoadStaking &staking) {
        const bool isThere = std::abs(staking.choice().station - stake.choice->station) <= sameStation;
        return isThere ? targetOf(staking, stake.isSlope, bench.units) : std::nullopt;
    });
}

/// Whatever is staked beside it. Who stakes the sub-grade checks that between the stations, too.
SectionCorner roadAt(Workbench &bench, const RoadStake &stake, const StationOffset &place)
{
    return ofPresentRoad(bench, stake, [&place](RoadStaking &staking) {
        if (!staking.setStation(place.station))
            return SectionCorner();
        staking.setAdjustment(0);
        staking.setOffset(place.offset);
        return SectionCorner{staking.choice().side * staking.elevationOffset(), staking.designElevation()};
    });
}

void startStaking(Workbench &bench, const RoadStake &stake, StakeTarget target)
{
    target.renewed = [&bench, stake] { return presentTarget(bench, stake); };
    target.roadAt = [&bench, stake](const StationOffset &place) { return roadAt(bench, stake, place); };
    stakeoutOf(bench).whenReady([&bench, road = stake.road, target] {
        stakeoutOf(bench).stake(target, [&bench, road](StakeEnd) { StakeAlignment(bench, road); });
    });
}

} // namespace

void StakeAlignment(Workbench &bench, const QString &wanted, StakeFrom from)
{
    LastRoadStake *last = bench.subjects.get<RoadStakingSubject>().last.get();
    if (!last)
        return;
    const QString known = wanted.isEmpty() ? last->road : wanted;
    AlignmentQM *road = known.isEmpty() ? nullptr : roadsOf(bench)->find(known);
    if (!road || !CheckAlignmentUsable(*roadsOf(bench), *road))
        return ChooseAlignment(bench, known);
    const QString name = road->getName();
    const int unit = CSurveyUtility::GetUnitCode(bench.units.GetDistanceUnits());
    const bool isOther = last->road != name || last->unit != unit; // an offset in metres is none in feet
    last->road = name;
    last->unit = unit;
    const std::optional<RoadStakeChoice> former = isOther ? std::nullopt : last->choice;
    if (isOther || from == StakeFrom::Start) {
        last->choice.reset();
        last->isSlope = false;
    }

    const RoadChoices choices = roadsOf(bench)->choicesOf(*road);
    std::optional<StakeTarget> target;
    int wish = CXGDialog::Cancel;
    {
        // The road's editors may replace what this borrows.
        switchSurfaceOn(bench, choices);
        RoadStaking staking(*road, sourceOf(bench, *road, choices), last->choice);
        CAlignStakeDlg dialog(bench, *road, choices, staking);
        dialog.stakesSlopes = last->isSlope;
        fillOneOf(*dialog.extraButton(), *dialog.okButton(), last->isSlope);
        wish = dialog.DoModal();
        // Who has only looked at the start of the road goes on later where he staked last.
        const bool keepsFormer = wish == CXGDialog::Cancel && from == StakeFrom::Start && former;
        last->choice = keepsFormer ? former : staking.choice();
        if (wish == CAlignStakeDlg::StakePoint || wish == CAlignStakeDlg::StakeSlope)
            target = targetOf(staking, wish == CAlignStakeDlg::StakeSlope, bench.units);
    }
    if (target) {
        last->isSlope = wish == CAlignStakeDlg::StakeSlope;
        std::ignore = writeRoadStake(RoadStakingSubject::fileOf(bench), *last); // without it, he chooses once more
        startStaking(bench, *last, *target);
    } else if (wish == CAlignStakeDlg::OpenRoad) {
        OpenRoadSettings(bench, name, false);
        StakeAlignment(bench, name); // where he was
    }
}

void RunCutSheetReport(Workbench &bench) { CCutSheetRpt(bench).DoModal(); }

void installRoadStakingTools(Workbench &bench)
{
    bench.subjects.make<RoadStakingSubject>(bench);
    bench.subjects.make<PerProject<RoadWatch>>(bench.project, [&bench] { return std::make_unique<RoadWatch>(bench); });
    offerRoadStaking(bench, [&bench](const QString &road) { StakeAlignment(bench, road, StakeFrom::Start); });
    bench.menu.bind(MenuId::StakeRoad, [&bench] { StakeAlignment(bench); });
    for (const MenuId entry : {MenuId::CutSheet, MenuId::ExportCutSheet})
        bench.menu.bind(entry, [&bench] { RunCutSheetReport(bench); });
}
