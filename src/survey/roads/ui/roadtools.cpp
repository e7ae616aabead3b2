#include "survey/roads/ui/roadtools.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "mapview/ndcview.h"
#include "project/perproject.h"
#include "shell/mappick.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/workbench.h"
#include "survey/roads/projectroads.h"
#include "survey/roads/ui/alignmentdlg.h"
#include "survey/roads/ui/alignsettings.h"
#include "survey/roads/ui/curveeditor.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_survey_roads.h"
#include "uikit/ui/dialogs/prompt.h"

namespace {

std::unique_ptr<ProjectRoads> makeRoads(Workbench &bench)
{
    auto roads = std::make_unique<ProjectRoads>(bench.project, bench.model);
    QObject::connect(roads.get(), &ProjectRoads::changed, &bench.frame, [&bench] { bench.map.UpdateSafe(); });
    roads->hasSurface = [&bench](const QString &name) {
        const ProjectSurfaces *surfaces = surfacesOf(bench);
        return surfaces && surfaces->find(name);
    };
    return roads;
}

struct RoadSubject {
    explicit RoadSubject(Workbench &bench) : roads(bench.project, [&bench] { return makeRoads(bench); }) { }
    PerProject<ProjectRoads> roads;
    std::function<void(const QString &)> stake;
};

/// Shows a pending failure. Returns nullptr while no project is open.
RoadSubject *readySubject(Workbench &bench)
{
    ProjectRoads *roads = roadsOf(bench);
    if (const auto failure = roads ? roads->takePendingFailure() : std::nullopt)
        CPrompt(CLoadStr(text::RoadsTitle)).ShowMessage(failure->text);
    return roads ? bench.subjects.find<RoadSubject>() : nullptr;
}

} // namespace

ProjectRoads *roadsOf(Workbench &bench)
{
    const auto *subject = bench.subjects.find<RoadSubject>();
    return subject ? subject->roads.get() : nullptr;
}

void ChooseAlignment(Workbench &bench, const QString &road)
{
    const RoadSubject *subject = readySubject(bench);
    if (!subject)
        return;
    const auto toStake = CAlignmentDlg(bench, *subject->roads, bool(subject->stake)).Open(road);
    if (toStake)
        subject->stake(*toStake);
}

void OpenRoadSettings(Workbench &bench, const QString &road, bool offersStaking)
{
    const RoadSubject *subject = readySubject(bench);
    AlignmentQM *found = subject ? subject->roads->find(road) : nullptr;
    if (!found)
        return;
    const int result = CAlignSettings(bench, *subject->roads, *found, offersStaking && subject->stake).Open();
    if (result == CXGDialog::Extra)
        subject->stake(road);
}

void setRoadStakingHandler(Workbench &bench, std::function<void(const QString &)> stake)
{
    bench.subjects.get<RoadSubject>().stake = std::move(stake);
}

void installRoadTools(Workbench &bench)
{
    bench.subjects.make<RoadSubject>(bench);
    bench.menu.bind(MenuId::Roads, [&bench] { ChooseAlignment(bench); });
    bench.menu.bind(MenuId::CurveCalculator, [&bench] { ShowCurveCalculator(bench); });
    bench.commands.bind(
        MapCommand::OpenAlignment, [&bench](const MapPick &pick) { OpenRoadSettings(bench, pick.name); });
}
