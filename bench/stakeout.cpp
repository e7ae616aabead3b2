// Measures what staking computes for each position, and the search for the nearest of 50,000 listed points.
#include "coding/stakinglist.h"
#include "job/points/pointstore.h"
#include "printingsurveyor.h"
#include "project/projectsession.h"
#include "survey/stakeout/stakereadout.h"
#include "units/surveyutility.h"

#include <QTemporaryDir>

#include <benchmark/benchmark.h>

namespace {

void readoutOfOnePosition(benchmark::State &state)
{
    const CSurveyUtility units;
    Guide guide(StakeTarget::ofPoint({1052, 1986, 99.5}));
    for (auto _ : state)
        benchmark::DoNotOptimize(FormatReadout(guide.moveTo({1050, 1990, 99.8}, {}), guide.target(), {units}));
}
BENCHMARK(readoutOfOnePosition)->Unit(benchmark::kMicrosecond);

void nearestListedPoint(benchmark::State &state)
{
    QTemporaryDir folder;
    ProgramSettings settings;
    PrintingSurveyor surveyor;
    CQuillmarkDoc project{settings, folder.filePath("settings.ini"), surveyor};
    project.CreateProject(folder.filePath("Site"));
    StakingListQM list(project.points(), project.job(), surveyor);
    std::vector<PointToStore> points;
    for (int i = 0; i < 50000; ++i) {
        points.push_back(
            {.record = Pnt(i % 250, i / 250, 10), .origin = PointOrigin::designed(EnumSurveyRoleType::toStakeOut)});
        points.back().record.name = QString::number(i + 1);
    }
    if (project.points().AddOrReplacePoints(points) || list.entries().size() != points.size())
        return state.SkipWithError("The points were not listed");
    for (auto _ : state)
        benchmark::DoNotOptimize(list.FindNearestPoint(199, 249, InstrumentKind::GnssRover));
}
BENCHMARK(nearestListedPoint)->Unit(benchmark::kMillisecond)->Iterations(20);

} // namespace
