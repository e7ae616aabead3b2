// A slope that is watched from pillars: prisms measured in sets on two days, with instruments of two makers whose own
// errors are larger than the movements that are looked for.
#include "foundation/geometry/cogocalc.h"
#include "job/jobstate.h"
#include "silentsurveyor.h"
#include "support/stationrig.h"
#include "survey/control/multiset.h"
#include "survey/setup/setupcommit.h"
#include "totalstation/plainfront.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include <ranges>

namespace {

constexpr int prismCount = 20, setCount = 4;
constexpr double instrumentHeight = 0.235, prismHeight = 0.1; // above the pillars' plates

PntXYZ pillar(int number)
{
    const PntXYZ places[] = {{1000, 2000, 100}, {1380, 2110, 104}, {1250, 2710, 109}, {930, 2420, 103}};
    return places[number - 1];
}

/// 50 to 150 m from the first pillar.
PntXYZ prism(int number)
{
    const double metres = 50 + number * 100.0 / (prismCount - 1);
    PntXYZ place = traversed(pillar(1), 40 + number * 14, metres);
    place.z = pillar(1).z + 3 * std::sin(number);
    return place;
}

struct Slope {
    Slope()
    {
        EXPECT_TRUE(project.CreateProject(folder.filePath("Slope")));
        for (int number = 1; number <= 4; ++number) {
            Pnt point(pillar(number));
            point.name = pillarName(number);
            EXPECT_FALSE(project.points().AddOrReplacePoint({.record = point, .origin = PointOrigin::typed()}));
        }
    }
    static QString pillarName(int number) { return QStringLiteral("P%1").arg(number); }
    static QString prismName(const QString &day, int number) { return day + QString::number(number); }
    SetupRecord setup()
    {
        SetupRecord setup{.orientation = COrientate(&project.points())};
        setup.orientation.SetOccupiedPoint(pillarName(1));
        setup.orientation.SetBacksightPoint(pillarName(3));
        setup.orientation.instrumentHeight = instrumentHeight;
        return setup;
    }
    PntXYZ place(const QString &name) { return project.points().pointRecord(name).value_or(Pnt()); }
    void expectNoMovement(const char *when)
    {
        SCOPED_TRACE(when);
        for (int number = 0; number < prismCount; ++number) {
            const PntXYZ first = place(prismName("A", number)), second = place(prismName("B", number));
            EXPECT_NEAR(std::hypot(second.x - first.x, second.y - first.y), 0, 0.0015) << number;
            EXPECT_NEAR(second.z, first.z, 0.0015) << number;
            EXPECT_LT(dist(first, prism(number)), 0.003) << number;
        }
    }

    QTemporaryDir folder;
    ProgramSettings settings;
    SilentSurveyor surveyor;
    CQuillmarkDoc project{settings, folder.filePath("settings.ini"), surveyor};
};

/// On the first pillar.
struct Instrument : StationRig {
    Instrument(t2::ModelId model, std::unique_ptr<StationFront> front, double circleZero, double misadjusted)
        : StationRig(model, std::move(front))
    {
        const PntXYZ mark = pillar(1);
        sim.change([&](StationWorld &world) {
            world.mark = {mark.x, mark.y, mark.z};
            world.height = instrumentHeight;
            world.circleZero = circleZero;
            world.noise = {.seconds = 1, .millimetres = 1};
            world.misadjustment = {.collimationSeconds = 5 * misadjusted, .indexSeconds = 8 * misadjusted};
        });
        EXPECT_TRUE(connect().isGood());
    }
    void sight(structMultiSetListRec &target, const PntXYZ &centre, int face, double height)
    {
        sim.change([&](StationWorld &world) {
            world.prisms = {{{centre.x, centre.y, centre.z}, prismMm}};
            world.aimAt(world.prisms.front().centre, face);
        });
        T2Result result = measure();
        ASSERT_TRUE(result.isGood()) << result.message.toStdString();
        result.shot.targetHeight = height;
        target.AddObservation(result.shot);
    }

    double prismMm = StationWorld::roundPrismMm; // as the first target of its list has it
};

/// By the means of the first set.
void setUp(Slope &slope, MultiSet &sets)
{
    ASSERT_TRUE(sets.hasRound());
    JobState &job = slope.project.job();
    SetupRecord setup{.orientation = sets.meanOrientation()};
    ComputeOrientationResult(setup, job);
    EXPECT_NEAR(setup.distanceDifference, 0, 0.002);
    EXPECT_NEAR(setup.elevationDifference, 0, 0.006) << "at 750 m";
    const auto failure = putSetupInForce(setup, {}, slope.project.points(), job);
    ASSERT_FALSE(failure) << qPrintable(failure->text);
    sets.rest(job.orientation);
}

/// Some sight each prism more often on face 1.
void measureSets(Slope &slope, Instrument &instrument, const QString &day, int sightsOnFaceOne)
{
    MultiSet sets;
    sets.NewList(slope.setup().orientation);
    for (int number = 0; number < prismCount; ++number)
        sets.AddTarget(Slope::prismName(day, number));
    const PntXYZ mark = pillar(3);
    const auto sightAll = [&](int face) {
        for (int number = 0; number < prismCount; ++number)
            instrument.sight(sets.targets[std::size_t(number + 1)], prism(number), face, 0);
    };
    const auto sightBacksight = [&](int face) {
        instrument.sight(sets.targets.front(), {mark.x, mark.y, mark.z + prismHeight}, face, prismHeight);
    };
    for (int set = 0; set < setCount; ++set) {
        for (int sight = 0; sight < sightsOnFaceOne; ++sight) {
            sightBacksight(1);
            sightAll(1);
        }
        sightAll(2);
        sightBacksight(2);
        if (!sets.isSetUp())
            setUp(slope, sets);
    }
    JobState &job = slope.project.job();
    for (const structMultiSetListRec &target : sets.targets | std::views::drop(1)) {
        const Shot mean = target.ReduceTarget().mean;
        job.orientation = sets.meanOrientation();
        const auto place = reduceObservation(mean, job.orientation, reductionRules(job));
        ASSERT_TRUE(place);
        Pnt point(*place);
        point.name = target.name;
        RawRecords records = slope.project.rawFile().records();
        sets.WriteRawRecords(records, target, point, 0, true);
        records.WriteSideshot(*job.orientation.GetOccupiedPoint(), point, mean);
        const auto failure = slope.project.points().AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::measured(PointOrigin::OfGround)}, records);
        ASSERT_FALSE(failure) << qPrintable(failure->text);
    }
}

} // namespace

TEST(Pillars, NothingMovesBetweenTwoInstrumentsAndUnequalFaces)
{
    for (const int sightsOnFaceOne : {1, 2}) {
        SCOPED_TRACE(sightsOnFaceOne);
        Slope slope;
        Instrument first(t2::model::TpsRobot, StationRig::geoCom(t2::model::TpsRobot), 45, 1);
        Instrument second(t2::model::Srx, makeFront(t2::GetModelName(t2::model::Srx).toLatin1()), 211, -1);
        second.prismMm = 0;
        measureSets(slope, first, "A", 1);
        measureSets(slope, second, "B", sightsOnFaceOne);
        slope.expectNoMovement("live");
        const QString folder = slope.project.place().folder;
        slope.project.OnCloseDocument();
        ASSERT_TRUE(slope.project.OnOpenDocument(folder));
        slope.expectNoMovement("after a restart");
        ASSERT_FALSE(slope.project.Replay(ReplayMode::RecomputeAll));
        slope.expectNoMovement("recomputed");
    }
}
