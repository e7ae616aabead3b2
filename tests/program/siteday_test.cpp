// A kerb is being measured while the surveyor sets up again, stakes and computes. The kerb, the surface, the names and
// the cut sheet must contain only what belongs there.
#include "project/projectcoding.h"
#include "setupfixture.h"
#include "shell/livesettings.h"
#include "survey/stakeout/stakereport.h"
#include "survey/stakeout/ui/stakebar.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"

namespace {

struct SiteDay : SetupFixture, testing::WithParamInterface<ProjectKind> {
    SiteDay()
    {
        begin("Yard", GetParam());
        const std::pair<const char *, PntXYZ> marks[] = {{"3", {1080, 1930, 103}}, {"25", {1040, 1990, 100}},
            {"26", {1045, 1990, 100}}, {"27", {1050, 1990, 100}}, {"28", {1055, 1990, 100}}};
        for (const auto &[name, place] : marks)
            program.addPoint(name, station.inProject(place), "PEG");
        station.measureExactly(); // the free station must lie exactly on point 1
        station.setUp();
        bench.settings->staking.roboticMode = false;
        bench.settings->staking.addToId = "1000";
    }
    void measureAndRest(const PntXYZ &metres)
    {
        hand.at({}).until("the bar", [this] { return instruments().canMeasure(); });
        hand.then([=, this] { station.aimAt(station.inProject(metres)); }).tap("Measure");
        hand.until("the shot", [this] { return !instruments().current().isMeasuring(); });
    }
    void moveToFreeStation()
    {
        chooseMode("Resection").enter("Instrument height", "1.5 m").enter("Known point", "2");
        measureAndRest(backsightMark);
        hand.enter("Known point", "3");
        measureAndRest({1080, 1930, 103});
        hand.tap("Accept").at("New point").enter("Name", "FREE").tap("Store").at("Backsight summary").tap("Accept");
    }
    /// Stakes the target, with the pole half a metre above it, and stores the stake.
    SurveyorHand &stakeTarget()
    {
        hand.tap("Stake").at("*").tap("Continue").at({});
        // A turn that is still in progress would take the telescope off the prism again.
        const auto isIdle = [this] { return instruments().canMeasure() && !station.station().isBusy(); };
        hand.until("the bar", isIdle).then([this] {
            PntXYZ pole = ToolBar::of<CStakeBar>(bench).controller().target().design;
            pole.z += bench.units.fromMetres(0.5);
            station.aimAt(pole);
        });
        hand.tap("Measure").until(
            "a position", [this] { return ToolBar::of<CStakeBar>(bench).controller().canStore(); });
        return hand.tap("Store").at("Staked point").tap("Store");
    }
    std::string kerb() const
    {
        QStringList names;
        for (const auto &figure : bench.coding.figures().figures())
            for (const PathVertex &vertex : figure->vertices)
                names << vertex.point.name;
        return names.join(' ').toStdString();
    }
    double ground() const
    {
        const PntXYZ place = station.inProject({1047, 1990, 0});
        return surfacesOf(program.bench())->elevationAt("Points", place.x, place.y);
    }
};

TEST_P(SiteDay, EverythingStaysWhereItBelongs)
{
    hand.at({}).then([this] {
        surfacesOf(bench)->toggle("Points");
        std::ignore = bench.coding.codes().addToList("KERB");
        bench.coding.topo().SetDescription("KERB");
        bench.coding.topo().SetSelectionMode(DrawLine);
    });
    for (const auto &[name, east] : {std::pair{"101", 1070.0}, {"102", 1075.0}}) {
        shoot({east, 1929, 99.5});
        hand.enter("Name", name).tap("Store");
    }
    moveToFreeStation();

    hand.menu("Stake out", "Points").at("Stake points").enter("Point", "25");
    stakeTarget().at("Stake points").enter("Point", "25"); // once more, because the peg was crooked
    stakeTarget().at("New point").tap("Store").see("Point 1025 already exists").tap("Replace").at("Stake points");
    hand.enter("Point", "26")
        .enter("Offset direction", GetParam() == ProjectKind::Bearings ? "N90E" : "90")
        .enter("Offset distance", "1 m");
    for (const char *name : {"26", "27", "28"}) {
        hand.at("Stake points").enter("Point", name);
        stakeTarget();
    }
    hand.at("Menu").tap("Map").at({}); // no further point is offered, because the others belong to the set-ups

    hand.menu("Calculations", "Traverse and intersect").select("Method", "Two distances").enter("Point A", "1");
    hand.enter("Distance A", "47 m").enter("Point B", "25").enter("Distance B", "10 m").tap("Store");
    hand.at("*").tap("Solution 1").at("New point").enter("Name", "X").tap("Store").at({}).tap("Done");
    hand.at("Menu").tap("Map").at({});
    shoot({1080, 1929, 99.5});
    hand.enter("Name", "107").tap("Store").at({});
    ASSERT_TRUE(run());

    EXPECT_EQ(bench.points.FindPoint("107")->getCode(), "KERB");
    const double withStakes = ground();
    for (const char *stage : {"live", "reopened", "recomputed"}) {
        SCOPED_TRACE(stage);
        EXPECT_EQ(kerb(), "101 102 107");
        EXPECT_NEAR(ground(), withStakes, 1e-4);
        EXPECT_EQ(bench.project.nextPointId().GetNextPointIdString(), "108");
        const QString path = bench.project.place().file(".csv");
        ASSERT_FALSE(WriteStakeReport(bench.points, StakeReportType::Deltas, bench.units, path));
        QFile sheet(path);
        ASSERT_TRUE(sheet.open(QIODevice::ReadOnly));
        const QByteArrayList rows = sheet.readAll().trimmed().split('\n');
        ASSERT_EQ(rows.size(), 6);
        for (const QByteArray &row : rows.sliced(1, 2))
            EXPECT_TRUE(row.startsWith("25,PEG,0.00")) << row.constData();
        for (const QByteArray &row : rows.sliced(3))
            EXPECT_TRUE(row.contains("PEG; ")) << row.constData();
        if (stage[0] == 'l') {
            program.reopenProject();
        } else {
            ASSERT_FALSE(bench.project.Replay(ReplayMode::RecomputeAll));
        }
    }
}

INSTANTIATE_TEST_SUITE_P(
    Projects, SiteDay, testing::Values(ProjectKind::Plain, ProjectKind::Awkward, ProjectKind::Bearings));

} // namespace
