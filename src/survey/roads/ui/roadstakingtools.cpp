#include "survey/roads/ui/roadstakingtools.h"

#include "document/roads/allroads.h"
#include "document/roads/coordgeomqm.h"
#include "document/roads/roadpoints.h"
#include "foundation/text.h"
#include "job/points/movewatch.h"
#include "project/perproject.h"
#include "shell/livesettings.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/workbench.h"
#include "survey/roads/projectroads.h"
#include "survey/roads/roaddraft.h"
#include "survey/roads/roadstake.h"
#include "survey/roads/roadstaking.h"
#include "survey/roads/ui/alignstakedlg.h"
#include "survey/roads/ui/cutsheetrpt.h"
#include "survey/roads/ui/roadtools.h"
#include "survey/stakeout/ui/stkmanager.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_answers.h"
#include "text_exchange.h"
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
    double knownGap = 0; // its width, when the surveyor stakes the road in spite of it
    QTimer roadsChanged;
};

struct RoadStakingSubject {
    explicit RoadStakingSubject(Workbench &bench) : last(bench.project, [&bench] { return make(bench); }) { }
    static std::unique_ptr<LastRoadStake> make(Workbench &bench)
    {
        auto last = std::make_unique<LastRoadStake>(fileOf(bench));
        last->roadsChanged.setSingleShot(true);
        last->roadsChanged.callOnTimeout(last.get(), [&bench] { stakeoutOf(bench).followRoads(); });
        QObject::connect(roadsOf(bench), &ProjectRoads::changed, &last->roadsChanged, qOverload<>(&QTimer::start));
        return last;
    }
    static QString fileOf(const Workbench &bench)
    {
        return bench.project.place().file(QStringLiteral("_roadstake.json"));
    }
    PerProject<LastRoadStake> last;
};

bool CheckAlignmentUsable(const AlignmentQM &road)
{
    const QString lost = lostPointOf(road);
    if (lost.isEmpty() && road.geometry().length() > 0)
        return true;
    const QString reason = !lost.isEmpty()
        ? CLoadStr(text::RoadLostPoint).arg(lost)
        : CLoadStr(road.getLength() > 0 ? text::RoadHasOnlyCorners : text::RoadHasNoLength);
    CPrompt(CLoadStr(text::RoadNotStakeable)).ShowMessage(reason);
    return false;
}

std::optional<Failure> closeGaps(Workbench &bench, AlignmentQM &road)
{
    RoadDraft draft(road);
    const auto &program = bench.settings->program;
    draft.closeGaps({.turns = program.dynamicHorizontal, .smooths = program.forceTangential});
    return roadsOf(bench)->store(road, draft);
}

/// A point that moved leaves a gap, and both sides of it would be staked as if the other were wrong. False: the
/// surveyor wants to look at the road first.
bool settleGap(Workbench &bench, AlignmentQM &road, double &knownGap)
{
    const auto gap = gapOf(road);
    if (!gap || gap->width == knownGap)
        return true;
    const bool isClosable = RoadDraft(road).closeGaps({});
    CPrompt question(CLoadStr(text::RoadHasGap));
    question.SetOkButton(CLoadStr(isClosable ? text::RoadCloseGap : text::RoadStakeWithGap));
    if (isClosable)
        question.SetExtraButton(CLoadStr(text::RoadStakeWithGap));
    question.SetCancelButton(CLoadStr(text::AnswerCancel));
    const QString width = lengthText(road, gap->width);
    const QString words
        = (gap->element == 0
                  ? CLoadStr(text::RoadStartGapText).arg(road.getStart()->getPntRef(), width)
                  : CLoadStr(text::RoadGapText).arg(stationText(road, road.DistanceToStation(gap->distance)), width))
        + u'\n' + CLoadStr(isClosable ? text::RoadGapClosable : text::RoadGapTied);
    const int answer = isClosable   ? question.PromptWithExtraButton(words)
        : question.Prompt(words, 0) ? int(CPrompt::Extra)
                                    : int(CPrompt::Cancel);
    if (answer == CPrompt::Extra)
        knownGap = gap->width;
    if (answer != CPrompt::Ok)
        return answer == CPrompt::Extra;
    const auto failure = closeGaps(bench, road);
    if (failure)
        CPrompt(CLoadStr(text::RoadHasGap)).ShowMessage(failure->text);
    return !failure;
}

/// False: the surveyor has not said which of several profiles, templates, sections or surfaces counts.
bool settleDesign(Workbench &bench, const QString &name)
{
    const auto isSettled = [&bench, &name] {
        const AlignmentQM *road = roadsOf(bench)->find(name);
        return road && !roadsOf(bench)->isOpen(*road, roadsOf(bench)->choicesOf(*road));
    };
    if (!isSettled())
        OpenRoadSettings(bench, name, false);
    return isSettled();
}

/// A surface that is switched off is built now.
void switchSurfaceOn(Workbench &bench, const RoadChoices &choices)
{
    if (choices.source != ElevationSource::Surface)
        return;
    ProjectSurfaces &surfaces = *surfacesOf(bench);
    if (!surfaces.names().contains(choices.surface))
        surfaces.setDisplay(choices.surface, SurfaceQM::Contours);
    surfaces.selectForStaking(choices.surface);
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
    -> decltype(use(std::declval<RoadStaking &>(), RoadChoices()))
{
    AlignmentQM *road = roadsOf(bench) ? roadsOf(bench)->findRenamed(stake.road) : nullptr;
    if (!road || !lostPointOf(*road).isEmpty() || !(road->geometry().length() > 0))
        return {};
    const RoadChoices choices = roadsOf(bench)->choicesOf(*road);
    if (roadsOf(bench)->isOpen(*road, choices))
        return {};
    const auto keepProfile = qScopeGuard([road, name = road->currentProfileName()] { road->setCurrentProfile(name); });
    road->setCurrentProfile(choices.profile);
    RoadStaking staking(*road, sourceOf(bench, *road, choices), stake.choice);
    return use(staking, choices);
}

constexpr double samePlace = 0.01;

/// Where the road has the stake's station by now, however far from its start: the station stands on the peg. Of several
/// such places the one nearest to where the stake belonged counts. Beyond its ends a road has only what it had there
/// before. Undefined for none.
double distanceNow(const AlignmentGeometry &road, const RoadStakeChoice &choice, const PntXYZ &former)
{
    const std::vector<double> distances = road.stations().distancesOf(choice.station);
    const auto farAway = [&](double distance) {
        const auto place = road.PointAtDistance(distance, choice.side * choice.totalOffset());
        return place && crds_xyDefined(former) ? dist(*place, former) : std::abs(distance - choice.distance);
    };
    const auto nearest = std::ranges::min_element(distances, {}, farAway);
    const bool isThere = nearest != distances.end()
        && ((*nearest >= -samePlace && *nearest <= road.length() + samePlace) || farAway(*nearest) <= samePlace);
    return isThere ? *nearest : undefined;
}

/// The target of the stake that is under way. Nothing where the road is gone, or has no such station.
std::optional<StakeTarget> presentTarget(Workbench &bench, RoadStake stake, const PntXYZ &former)
{
    return ofPresentRoad(bench, stake, [&](RoadStaking &staking, const RoadChoices &choices) {
        stake.choice->carryTo(distanceNow(staking.line(), *stake.choice, former));
        if (!isDefined(stake.choice->distance))
            return std::optional<StakeTarget>();
        staking.returnTo(*stake.choice);
        if (choices.source == ElevationSource::CrossSections && !staking.section())
            return std::optional<StakeTarget>();
        return targetOf(staking, stake.isSlope, bench.units);
    });
}

/// Whatever is staked beside it. Who stakes the sub-grade checks that between the stations, too.
SectionCorner roadAt(Workbench &bench, const RoadStake &stake, const StationOffset &place)
{
    return ofPresentRoad(bench, stake, [&place](RoadStaking &staking, const RoadChoices &) {
        if (!staking.setStation(place.station))
            return SectionCorner();
        staking.setAdjustment(0);
        staking.setOffset(place.offset);
        return SectionCorner{staking.choice().side * staking.elevationOffset(), staking.designElevation()};
    });
}

void startStaking(Workbench &bench, const RoadStake &stake, StakeTarget target)
{
    const PntXYZ place = target.slope ? target.slope->hinge : PntXYZ(target.design);
    target.renewed = [&bench, stake, place] { return presentTarget(bench, stake, place); };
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
    AlignmentQM *road = known.isEmpty() ? nullptr : roadsOf(bench)->findRenamed(known);
    if (!road || !CheckAlignmentUsable(*road))
        return ChooseAlignment(bench, known);
    const QString name = road->getName();
    if (roadsOf(bench)->findRenamed(last->road) == road)
        last->road = name;
    const int unit = CSurveyUtility::GetUnitCode(bench.units.GetDistanceUnits());
    const bool isOther = last->road != name || last->unit != unit; // an offset in metres is none in feet
    last->road = name;
    last->unit = unit;
    const std::optional<RoadStakeChoice> former = isOther ? std::nullopt : last->choice;
    if (isOther || from == StakeFrom::Start) {
        last->choice.reset();
        last->isSlope = false;
        last->knownGap = 0;
    }
    if (!settleGap(bench, *road, last->knownGap))
        return ChooseAlignment(bench, name);
    if (!settleDesign(bench, name))
        return;

    const RoadChoices choices = roadsOf(bench)->choicesOf(*road);
    std::optional<StakeTarget> target;
    int wish = CXGDialog::Cancel;
    {
        // The road's editors may replace what this borrows.
        switchSurfaceOn(bench, choices);
        RoadStaking staking(*road, sourceOf(bench, *road, choices), last->choice);
        CAlignStakeDlg dialog(bench, *road, choices, staking);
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
    offerRoadStaking(bench, [&bench](const QString &road) { StakeAlignment(bench, road, StakeFrom::Start); });
    bench.subjects.get<MoveWatch>().alsoTell([&bench](const std::vector<Pnt> &marks) {
        const ProjectRoads *roads = roadsOf(bench);
        return roads ? roads->tellLeft(marks) : QString();
    });
    bench.menu.bind(MenuId::StakeRoad, [&bench] { StakeAlignment(bench); });
    for (const MenuId entry : {MenuId::CutSheet, MenuId::ExportCutSheet})
        bench.menu.bind(entry, [&bench] { RunCutSheetReport(bench); });
}
