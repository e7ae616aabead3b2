#include "survey/roads/ui/roadstakingtools.h"

#include "document/roads/allroads.h"
#include "document/roads/coordgeomqm.h"
#include "document/roads/roadpoints.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/points/movewatch.h"
#include "project/perproject.h"
#include "project/ui/dialogquestions.h"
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
#include "survey/stakeout/countedstakes.h"
#include "survey/stakeout/ui/stakesources.h"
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

void settleNames(Workbench &bench);
void settleLeftSources(Workbench &bench);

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
        last->roadsChanged.callOnTimeout(last.get(), [&bench] {
            settleNames(bench);
            settleLeftSources(bench); // before the stakes are compared
            stakeoutOf(bench).followRoads();
        });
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

/// What `use` makes of the road as it is now; nothing where it is gone, or cannot be staked. Without choices, its
/// present ones count.
template <class Use>
auto ofPresentRoad(Workbench &bench, const RoadStake &stake, const std::optional<RoadChoices> &chosen, const Use &use)
    -> decltype(use(std::declval<RoadStaking &>(), RoadChoices()))
{
    AlignmentQM *road = roadsOf(bench) ? roadsOf(bench)->findRenamed(stake.road) : nullptr;
    if (!road || !lostPointOf(*road).isEmpty() || !(road->geometry().length() > 0))
        return {};
    const ProjectRoads &roads = *roadsOf(bench);
    const RoadChoices choices = chosen ? roads.present(*road, *chosen) : roads.choicesOf(*road);
    if (roads.isOpen(*road, choices))
        return {};
    const auto keepProfile = qScopeGuard([road, name = road->currentProfileName()] { road->setCurrentProfile(name); });
    road->setCurrentProfile(choices.profile);
    RoadStaking staking(*road, sourceOf(bench, *road, choices), stake.choice);
    return use(staking, choices);
}

constexpr double samePlace = 0.01;

/// Of what such a stake marks, from where that was. Undefined where it has no place.
double distanceFrom(const PntXYZ &former, const std::optional<StakeTarget> &stake)
{
    return stake && crds_xyDefined(former) ? dist(stake->slope ? stake->slope->hinge : stake->design, former)
                                           : undefined;
}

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

/// The road is counted otherwise, and no place has the station of the stake any more. But it still runs beside it,
/// where another station is now. Undefined where it does not.
double distanceBeside(const AlignmentGeometry &road, const RoadStakeChoice &choice, const PntXYZ &former, double metre)
{
    const auto beside = crds_xyDefined(former) ? road.DistanceOffsetOfPoint(former, true) : std::nullopt;
    return beside && std::abs(beside->offset - choice.side * choice.totalOffset()) <= metre ? beside->station
                                                                                            : undefined;
}

/// The target of a stake that belonged there. Nothing where the road is gone, or has no such station; one of another
/// day, whose choices are given, still belongs to its place then. So it does where the road has that station far along
/// by now, but runs hardly aside of the stake: it begins elsewhere, and is wider or was moved a little.
std::optional<StakeTarget> presentTarget(
    Workbench &bench, RoadStake stake, const PntXYZ &former, const std::optional<RoadChoices> &chosen = {})
{
    return ofPresentRoad(bench, stake, chosen, [&](RoadStaking &staking, const RoadChoices &choices) {
        const AlignmentGeometry &line = staking.line();
        const auto targetAt = [&](double distance) {
            stake.choice->carryTo(distance);
            if (!isDefined(stake.choice->distance))
                return std::optional<StakeTarget>();
            staking.returnTo(*stake.choice);
            if (!chosen && choices.source == ElevationSource::CrossSections && !staking.section())
                return std::optional<StakeTarget>(); // a stored section that is being staked has gone
            auto target = targetOf(staking, stake.isSlope, bench.units);
            if (target) {
                target->recipe = recipeOf(stake, choices);
                target->typedAbove = staking.typedAboveRevised(*stake.choice);
            }
            return target;
        };
        const auto targetWhereNow = [&](double distance) {
            stake.choice->station = line.stations().DistanceToStation(distance);
            return targetAt(distance);
        };
        const double distance = distanceNow(line, *stake.choice, former);
        const double metre = bench.units.ConvertDistance(1, unit::Metre, unit::Display);
        if (!isDefined(distance) && chosen)
            return targetWhereNow(distanceBeside(line, *stake.choice, former, metre));
        auto target = targetAt(distance);
        const double left = chosen ? distanceFrom(former, target) : 0;
        const auto beside
            = left > (stake.isSlope ? samePlace : metre) ? line.DistanceOffsetOfPoint(former, true) : std::nullopt;
        // It is counted from its other end, where this side is the other one.
        const bool isTurned = beside && !stake.isSlope
            && std::abs(beside->offset + stake.choice->side * stake.choice->totalOffset()) <= samePlace;
        const auto there = beside && !isTurned ? targetWhereNow(beside->station) : std::nullopt;
        if (!there || (isDefined(target->design.z) && !isDefined(there->design.z)))
            return target;
        const double aside = distanceFrom(former, there);
        const bool isAsBefore = aside <= samePlace, isLittleAside = left > metre && aside < left / 10;
        if (isAsBefore)
            target->offsetAtStake = there->offset;
        // A slope stake marks no station. That of any other one is told where only the stations have moved along.
        return (stake.isSlope ? isAsBefore || isLittleAside : !isAsBefore && isLittleAside) ? there : target;
    });
}

/// Whatever is staked beside it. Who stakes the sub-grade checks that between the stations, too.
SectionCorner roadAt(
    Workbench &bench, const RoadStake &stake, const StationOffset &place, const std::optional<RoadChoices> &chosen = {})
{
    return ofPresentRoad(bench, stake, chosen, [&place](RoadStaking &staking, const RoadChoices &) {
        if (!staking.setStation(place.station))
            return SectionCorner();
        staking.setAdjustment(0);
        staking.setOffset(place.offset);
        return SectionCorner{staking.choice().side * staking.elevationOffset(), staking.designElevation()};
    });
}

/// Of a stake whose road goes by another one by now; else empty.
QString formerSource(RoadChoices choices, const RoadChoices &now)
{
    if (choices.source == ElevationSource::Template && sourceLine(choices) == sourceLine(now)
        && choices.profile != now.profile)
        choices.source = ElevationSource::Profile;
    return sourceLine(choices) == sourceLine(now) ? QString() : sourceLine(choices);
}

/// Of a stake from another day. What was staked in other units, or on a road that cannot be computed now, is compared
/// with what it was. Its design is gone, too, where the road has no elevation any more that it had.
PresentDesign designOfRecipe(Workbench &bench, const QString &recipe, const PntXYZ &former)
{
    auto [stake, choices] = fromRecipe(recipe);
    if (!stake.choice || stake.unit != CSurveyUtility::GetUnitCode(bench.units.GetDistanceUnits()))
        return {};
    const AlignmentQM *road = roadsOf(bench) ? roadsOf(bench)->findRenamed(stake.road) : nullptr;
    if (!road)
        return {.isGone = true};
    choices = roadsOf(bench)->present(*road, choices);
    if (roadsOf(bench)->isOpen(*road, choices))
        return {.isGone = true};
    const bool hadElevation = stake.isSlope || isDefined(former.z);
    const auto targetNow = [&](const RoadStake &wanted) {
        auto target = presentTarget(bench, wanted, former, choices);
        if (target)
            target->roadAt = [&bench, wanted, choices](
                                 const StationOffset &place) { return roadAt(bench, wanted, place, choices); };
        return target ? std::make_shared<StakeTarget>(*target) : nullptr;
    };
    if (const auto target = targetNow(stake)) {
        std::shared_ptr<StakeTarget> asDesigned;
        if (stake.choice->typed) {
            stake.choice->forgetTypedElevation();
            asDesigned = targetNow(stake);
            asDesigned->typedAbove = 0;
        }
        return {.target = target,
            .isGone = hadElevation && !isDefined(target->design.z) && !stake.isSlope,
            .source = formerSource(choices, roadsOf(bench)->choicesOf(*road)),
            .asDesigned = asDesigned};
    }
    const bool lacksPlace = ofPresentRoad(bench, stake, choices, [&](RoadStaking &staking, const RoadChoices &) {
        return !isDefined(distanceNow(staking.line(), *stake.choice, former)) || (stake.isSlope && hadElevation);
    });
    return {.isGone = lacksPlace};
}

/// Stakes that were set by another profile or template, say, than the road goes by now, and would be elsewhere by that.
struct LeftSource {
    QString road;
    RoadChoices choices;
    QStringList stakes;
};

std::vector<RecordedStake> countedStakes(Workbench &bench)
{
    std::vector<RecordedStake> stakes;
    const bool hasRoads = !allRoads(roadsOf(bench)->design()).empty();
    if (!hasRoads || readCountedStakes(bench.points, bench.units, stakeSourcesOf(bench), stakes))
        return {};
    return stakes;
}

QString nameOfStake(Workbench &bench, const RecordedStake &stake)
{
    return stake.isPoint ? bench.points.nameInRecords(stake.staked.name.trimmed())
                         : bench.units.FormatDistance(stake.station, true);
}

std::vector<LeftSource> findLeftSources(Workbench &bench)
{
    const ProjectRoads &roads = *roadsOf(bench);
    const int unit = CSurveyUtility::GetUnitCode(bench.units.GetDistanceUnits());
    std::vector<LeftSource> left;
    for (const RecordedStake &each : countedStakes(bench)) {
        auto [stake, choices] = fromRecipe(each.recipe);
        const AlignmentQM *road = stake.choice && stake.unit == unit ? roads.findRenamed(stake.road) : nullptr;
        if (!road || !roads.isLeft(*road, choices = roads.present(*road, choices)))
            continue;
        const auto then = presentTarget(bench, stake, each.design, choices),
                   now = presentTarget(bench, stake, each.design, roads.choicesOf(*road));
        if (!then || !now || (!stake.isSlope && Pnt(then->design).IsNear(now->design, stakeRounding)))
            continue;
        const auto isSame = [&, words = sourceInWords(choices)](const LeftSource &other) {
            return other.road == road->getName() && sourceInWords(other.choices) == words;
        };
        auto source = std::ranges::find_if(left, isSame);
        if (source == left.end())
            source = left.insert(left.end(), {road->getName(), choices, {}});
        source->stakes << nameOfStake(bench, each);
    }
    return left;
}

void settleNames(Workbench &bench)
{
    ProjectRoads &roads = *roadsOf(bench);
    std::vector<AlignmentQM *> guessed = allRoads(roads.design());
    std::erase_if(guessed, [&roads](const AlignmentQM *road) { return roads.guessedName(*road).isEmpty(); });
    if (guessed.empty())
        return;
    QStringList names, stakes;
    for (const AlignmentQM *road : guessed)
        names << CLoadStr(text::DesignRoadNewName).arg(road->getName(), roads.guessedName(*road));
    for (const RecordedStake &each : countedStakes(bench)) {
        const QString name = fromRecipe(each.recipe).first.road;
        if (!name.isEmpty() && !roads.find(name)
            && std::ranges::find(guessed, roads.findRenamed(name)) != guessed.end())
            stakes << nameOfStake(bench, each);
    }
    const bool areNext = stakes.isEmpty()
        || bench.questions.askToDo(CLoadStr(text::RoadsTitle),
            CLoadStr(text::RoadNamesGuessed).arg(shortList(names), shortList(stakes)),
            {text::RoadCompareStakes, text::AnswerKeep});
    for (AlignmentQM *road : guessed)
        if (const auto failure = roads.settleName(*road, areNext))
            return bench.questions.tell(road->getName(), failure->text);
}

/// Only the surveyor knows whether a second profile takes the place of the first one, or is staked beside it.
void settleLeftSources(Workbench &bench)
{
    ProjectRoads &roads = *roadsOf(bench);
    for (const auto &[name, choices, stakes] : findLeftSources(bench)) {
        const AlignmentQM *road = roads.find(name);
        if (!road)
            continue;
        const RoadChoices now = roads.choicesOf(*road);
        const bool isReplaced = bench.questions.askToDo(name,
            CLoadStr(text::RoadStakesLeft)
                .arg(name, formerSource(now, choices), formerSource(choices, now), shortList(stakes)),
            {text::RoadCompareStakes, text::AnswerKeep});
        if (const auto failure = roads.settleLeft(*road, choices, isReplaced))
            return bench.questions.tell(name, failure->text);
    }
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
        target->recipe = recipeOf(*last, choices);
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
    stakeoutOf(bench).designOfRoad
        = [&bench](const QString &recipe, const PntXYZ &former) { return designOfRecipe(bench, recipe, former); };
    offerRoadStaking(bench, [&bench](const QString &road) { StakeAlignment(bench, road, StakeFrom::Start); });
    bench.subjects.get<MoveWatch>().alsoTell([&bench](const std::vector<Pnt> &marks) {
        const ProjectRoads *roads = roadsOf(bench);
        return roads ? roads->tellLeft(marks) : QString();
    });
    bench.menu.bind(MenuId::StakeRoad, [&bench] { StakeAlignment(bench); });
    for (const MenuId entry : {MenuId::CutSheet, MenuId::ExportCutSheet})
        bench.menu.bind(entry, [&bench] { RunCutSheetReport(bench); });
}
