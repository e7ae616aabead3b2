// Tests staking with the simulated total station and with manual shots. It starts from the map, far from the origin.
#include "mapview/ndcview.h"
#include "points/ui/pointcontext.h"
#include "project/projectcoordsys.h"
#include "setupfixture.h"
#include "shell/livesettings.h"
#include "shell/ui/programmaphost.h"
#include "shell/ui/subjects/settingsdlg.h"
#include "shell/ui/viewcontrolbar.h"
#include "survey/stakeout/ui/stkmanager.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_job_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/forms/valuecard.h"
#include "uikit/ui/lists/optiontree.h"

namespace {

const PntXYZ design{1052, 1986, 99.5}, rod{1050, 1990, 99.8};

struct StakeDoors : SetupFixture, testing::WithParamInterface<ProjectKind> {
    StakeDoors()
    {
        begin("Yard", GetParam());
        station.measureExactly(); // read-outs are compared word by word, and noise would change them near the stake
        station.setUp();
        program.addPoint("25", station.inProject(design));
        settings.roboticMode = false;
        settings.addToId = "1000";
    }
    const double tolerance = GetParam() == ProjectKind::Bearings ? 0.0012 : 0.0007; // inches are rounded to sixteenths
    /// Waits for the read-out to show these words, with lengths in metres on the ground.
    SurveyorHand &reads(const std::vector<std::pair<QString, double>> &wanted)
    {
        return hand.at({}).until("the read-out " + wanted.front().first, [=, this] {
            const auto cells = bench.subjects.get<InstrumentTools>().readout().findChild<Readout *>()->cells();
            lastRead.clear();
            for (const Readout::Cell &cell : cells)
                lastRead += cell.label + ' ' + cell.value + " | ";
            return std::ranges::all_of(wanted, [&](const auto &words) {
                return std::ranges::any_of(cells, [&](const Readout::Cell &cell) {
                    const double shown = bench.units.RecallDistance(cell.value, 0, 0, false).value_or(0);
                    const double metres = bench.units.toMetres(shown);
                    return cell.label == words.first && std::abs(metres - words.second) < tolerance;
                });
            });
        });
    }
    SurveyorHand &measureAt(const PntXYZ &metres, int face = 1, double constantMm = StationWorld::roundPrismMm)
    {
        // A turn that is still in progress would take the telescope off the prism again.
        hand.at({}).until("the bar", [this] { return instruments().canMeasure() && !station.station().isBusy(); });
        return hand
            .then([=, this] {
                station.aimAt(station.inProject(metres), face);
                station.sim.change([=](StationWorld &world) { world.prisms.front().constantMm = constantMm; });
            })
            .tap("Measure");
    }
    SurveyorHand &tapMap(const PntXYZ &metres)
    {
        return hand.at({}).then([this] { bench.map.FitWorld(); }).tapMap(station.inProject(metres));
    }
    /// Chooses the surface to stake to, in the settings, which must be open.
    void chooseSurface(int entry)
    {
        COptionTreeModel &rows = bench.frame.findChild<CSettingsDlg *>()->tree()->model();
        for (const auto &row : rows.item(rows.index(0, 0))->children()) {
            if (row->GetLabelText() == "Stake to surface")
                rows.enter(row.get(), entry);
        }
    }
    void finish() { ASSERT_TRUE(program.run()) << "Last read: " << lastRead.toStdString(); }

    ProgramSettings::Staking &settings = bench.settings->staking;
    QString lastRead;
};

TEST_P(StakeDoors, ATappedPointIsStakedAndThePrismCountsOnce)
{
    station.station().GetCurrentTarget(T2::Foresight)->SetFromLeicaConstant(-30);
    station.station().ApplyTargetEDMMode();
    tapMap(design).tap("Stake").at("Stake points").tap("Stake").at("Turn to 25").tap("Continue");
    hand.at({}).until("the turn", [this] { return std::abs(station.sim.world().circle() - 60.0685) < 0.0003; });
    measureAt(rod, 1, -30).at("Prism changed on the instrument").tap("Continue");
    for (const int face : {1, 2}) {
        measureAt(design, face, -30);
        reads({{"On grade", 0}});
        measureAt(rod, face, -30);
        reads({{"Away", 2.746}, {"Left", 3.530}, {"Cut", 0.3}});
    }
    hand.tap("Store").at("Staked point").tap("Store");
    hand.at("Stake points").tap("Cancel").at({});
    finish();
    expectAfterReplay({{"1025", rod}, {"25", design}}, 0.0003);
}

TEST_P(StakeDoors, AnotherTargetHeightHoldsForTheWholeStake)
{
    tapMap(design).tap("Stake").at("Stake points").tap("Stake").at("Turn to 25").tap("Continue");
    measureAt(rod);
    reads({{"Cut", 0.3}}).tap("Target").at("Targets").enter("Target height", "1.5 m").tap("Use");
    reads({{"No position", 0}}); // the measurement was made with the old height
    measureAt(rod);
    reads({{"Cut", 0.3}}).tap("Target").at("Targets").tap("Another height for one shot");
    hand.enter("Height for one shot", "2.5 m").tap("Use");
    measureAt(rod);
    reads({{"Cut", 0.3}}).tap("Store").at("Staked point").tap("Again").at({}).tap("Store");
    hand.at("Staked point").tap("Store").at("Stake points").tap("Cancel").at({});
    finish();
    EXPECT_NEAR(station.station().GetTargetHeight(), 1.5, 1e-6);
    expectAfterReplay({{"1025", rod}}, 0.0003);
}

TEST_P(StakeDoors, APointThatIsReplacedWhileItIsOfferedIsStakedWhereItLiesNow)
{
    const PntXYZ moved = station.inProject({1060, 1976, 98});
    const auto length = [this](double value) { return bench.units.FormatDistance(value); };
    settings.referenceModeTotalStation = 0;
    tapMap(design).tap("Stake").at("Stake points").tap("Fetch a value").choose("New point");
    hand.at("New point").enter("Name", "25").enter("Northing", length(moved.y)).enter("Easting", length(moved.x));
    hand.enter("Elevation", length(moved.z)).tap("Store").at("New point").tap("Replace");
    hand.at("Stake points")
        .enter("Offset direction",
            GetParam() == ProjectKind::Plain         ? "90"
                : GetParam() == ProjectKind::Awkward ? "300"
                                                     : "N90E");
    hand.enter("Offset distance", "1 m").tap("Stake").at("Turn to 25").tap("Continue");
    measureAt({1060, 1976, 98});
    reads({{"East", 1}, {"North", 0}, {"On grade", 0}}).tap("Stop");
    finish();
}

TEST_P(StakeDoors, NorthIsWhereTheCoordinateSystemHasIt)
{
    settings.referenceModeTotalStation = 0;
    const auto work = [this](const QString &system, double mapRotation) {
        bench.coordSys.SetMapRotation(mapRotation);
        EXPECT_FALSE(bench.coordSys.ChangeProjectSystem({system, "Ellipsoidal", {}}));
    };
    bench.coordSys.SetMapRotation(180);
    EXPECT_TRUE(bench.mapHost.SouthOriented()) << "without a system the surveyor says so by turning the map";
    work("UTM84-11N", 180); // the map is still rotated for another project
    EXPECT_FALSE(bench.mapHost.SouthOriented());
    tapMap(design).tap("Stake").at("Stake points").tap("Stake").at("Turn to 25").tap("Continue");
    measureAt(rod);
    reads({{"South", 4}, {"East", 2}, {"Cut", 0.3}}).then([&] { work("HART94.LO29", 0); });
    measureAt(rod);
    reads({{"North", 4}, {"West", 2}, {"Cut", 0.3}});
    finish();
}

TEST_P(StakeDoors, ATypedShotIsStoredAsTyped)
{
    hand.then([this] { station.tools().instruments().ChooseInstrument(); });
    hand.at("Instrument").tap("Manual shots").tap("Connect").at("Set-up").tap("Still there");
    hand.at({}).then([this] { station.setTargetHeight(2); });
    tapMap(design).tap("Stake").at("Stake points").tap("Stake").at("Turn to 25").then([this] {
        EXPECT_FALSE(bench.frame.pages().top()->extraButton()->isEnabled()) << "no program turns this circle to 0";
    });
    hand.tap("Continue");
    const auto angle = [this](double degrees) {
        return GetParam() == ProjectKind::Awkward ? QString::number(degrees / 0.9, 'f', 5)
                                                  : bench.units.FormatAngle(degrees);
    };
    hand.at({}).tap("Measure").at("Manual shot").picture("stake-typed").enter("Circle reading", angle(56.309932));
    hand.enter("Zenith angle", angle(89.662905)).enter("Slope distance", "50.99108 m").tap("Use");
    reads({{"Away", 2.746}, {"Left", 3.530}, {"Cut", 0.3}}).tap("Store").at("Staked point").tap("Store");
    hand.at("Stake points").tap("Cancel").at({});
    finish();
    expectAfterReplay({{"1025", rod}}, 0.0003);
}

TEST_P(StakeDoors, ARobotFollowsThePoleUntilItLosesIt)
{
    settings.roboticMode = true;
    hand.then([this] { station.aimAt(station.inProject(rod)); });
    hand.then([this] { EXPECT_TRUE(bench.keys.RunAction(KeyId::PrismSearch, 0, TopoMode)); });
    hand.until("a lock", [this] { return station.station().state().lock == t2::Lock::Locked; });
    tapMap(design).tap("Stake").at("Stake points").tap("Stake");
    reads({{"Away", 2.746}, {"Left", 3.530}, {"Cut", 0.3}});
    hand.tap("Store").at("Staked point").tap("Store");
    hand.at("Stake points").enter("Point", "25").tap("Stake");
    reads({{"Away", 2.746}}).then([this] { station.sim.change([](StationWorld &world) { world.prisms.clear(); }); });
    reads({{"No position", 0}}).tap("Stop");
    finish();
    expectAfterReplay({{"1025", rod}}, 0.0003);
}

TEST_P(StakeDoors, TheBarSaysWhichButtonComesNext)
{
    const auto says = [this](const QString &words) -> SurveyorHand & {
        return hand.at({}).until(words, [this, words] {
            return std::ranges::any_of(bench.frame.findChildren<QWidget *>(),
                [&](const QWidget *shown) { return shown->isVisible() && shown->accessibleDescription() == words; });
        });
    };
    tapMap(design).tap("Stake").at("Stake points").tap("Stake").at("Turn to 25").tap("Continue");
    says("Tap Measure").then([this] { station.aimAt(station.inProject(design)); }).tap("Measure");
    says("On the point. Tap Store").then([this] { settings.roboticMode = true; }).tap("Stop");
    tapMap(design).tap("Stake").at("Stake points").tap("Stake");
    says("Tap Search").then([this] { station.aimAt(station.inProject(rod)); });
    hand.then([this] { bench.keys.RunAction(KeyId::PrismSearch, 0, TopoMode); });
    reads({{"Away", 2.746}}).tap("Stop");
    finish();
}

TEST_P(StakeDoors, ARobotStillFollowsThePoleToTheNextPoint)
{
    settings.roboticMode = true;
    settings.showPointLayout = false; // so that the next stake begins at the moment when the last one ends
    program.addPoint("26", station.inProject({design.x, design.y, design.z - 1}));
    hand.then([this] { station.aimAt(station.inProject(rod)); });
    hand.then([this] { EXPECT_TRUE(bench.keys.RunAction(KeyId::PrismSearch, 0, TopoMode)); });
    hand.until("a lock", [this] { return station.station().state().lock == t2::Lock::Locked; });
    hand.then([this] { bench.pointContext.run(text::DatabaseStake, {"25"}); });
    reads({{"Away", 2.746}, {"Cut", 0.3}}).tap("Store").at("Staked point").tap("Store");
    reads({{"Away", 2.746}, {"Cut", 1.3}}).then([this] { station.aimAt(station.inProject(design)); });
    reads({{"Cut", 1}}).tap("Stop");
    finish();
}

TEST_P(StakeDoors, ATappedFigureAndASurface)
{
    program.addPoint("E", station.inProject({1100, 2000, 102}));
    program.addPoint("S", station.inProject({1050, 1900, 101}));
    program.addFigure({{"1", Straight}, {"E", Straight}});
    settings.referenceModeTotalStation = 0;
    tapMap({1075, 2000, 0}).tap("Stake").at("Stake line").tap("To the line").tap("Stake line");
    measureAt(rod).select("Show", "North, east");
    reads({{"North", 10}, {"Fill", 1.2}}).picture("stake-figure").tap("Stop").at("Stake line").tap("Cancel");

    hand.at({}).then([this] { bench.points.DeletePoint("25", false); });
    hand.then([this] { surfacesOf(bench)->toggle(surfacesOf(bench)->sets().front().surfaces.front()->name()); });
    hand.menu("Stake out", "Surface").at("Choose a surface").tap("Use");
    measureAt({1050, 1950, 101.5}); // the plane through 1, E and S has the elevation 101 all along E 1050
    reads({{"Cut", 0.5}}).tap("Settings").at("Settings").picture("stake-settings").tap("Save");
    reads({{"Cut", 0.5}}).tap("Store").at("Staked point").picture("stake-surface-result").tap("Change");
    hand.at("New point").enter("Name", "G").tap("Store");
    measureAt({900, 1950, 101.5});
    reads({{"Cut or fill", 0}}).picture("stake-off-surface").tap("Stop");

    // Points are staked to their own elevation until the settings choose a surface. The stake G, set to that surface,
    // does not change it.
    tapMap({1100, 2000, 0}).tap("Stake").at("Stake points").tap("Stake").at("Turn to E").tap("Continue");
    measureAt({1050, 1980, 101.5});
    hand.select("Show", "North, east");
    reads({{"East", 50}, {"North", 20}, {"Fill", 0.5}}).tap("Settings").at("Settings").then([this] {
        chooseSurface(1);
    });
    hand.tap("Save");
    // The file of the surface to stake to may be on a memory card that isn't inserted.
    QString &staked = bench.project.settings().surfaces.staked;
    reads({{"Cut to surface", 0.5}}).then([&] { staked = "PAD"; });
    hand.tap("Settings").at("Settings").tap("Save").at({}).tap("Stop");
    hand.then([this] { program.addPoint("P", station.inProject({1020, 1930, undefined})); });
    tapMap({1020, 1930, 0}).tap("Stake").at("Stake points").tap("Stake").at("Turn to P").then([this] {
        EXPECT_EQ(bench.frame.pages().top()->findChild<ValueCard *>()->rows().at(1).value, "no elevation");
    });
    hand.tap("Cancel").at({});
    finish();
    EXPECT_EQ(staked, "PAD");
    expectAfterReplay({{"G", {1050, 1950, 101.5}}}, 0.0003);
}

TEST_P(StakeDoors, AVolumeMeanwhileLeavesTheSurfaceThatIsStaked)
{
    program.addPoint("E", station.inProject({1100, 2000, 102}));
    program.addPoint("S", station.inProject({1050, 1900, 101}));
    bench.points.DeletePoint("25", false);
    ProjectSurfaces &surfaces = *surfacesOf(bench);
    const QString ground = "Points", file = program.projectFolder("Yard") + "/pad.nvb";
    surfaces.toggle(ground);
    ASSERT_FALSE(surfaces.write(ground, file, "PAD"));
    ASSERT_FALSE(surfaces.AddSurfaceSet(file));
    surfaces.toggle("PAD");
    program.addPoint("M", station.inProject({1050, 1950, 101.5}));
    hand.menu("Stake out", "Surface").at("Choose a surface").select("Surface", "PAD").tap("Use");
    measureAt({1050, 1950, 101.5});
    reads({{"Cut", 0.5}}).then([this] { emit bench.viewBar.commandGiven(CViewControlDlg::Surfaces); });
    hand.at("Surfaces").tap("Volume").at("Volume").select("Top surface", ground).tap("Done").at("Surfaces").tap("Done");
    hand.at({}).tap("Settings").at("Settings").tap("Save");
    measureAt({1050, 1950, 101.5});
    reads({{"Cut", 0.5}}).tap("Stop");
    finish();
}

TEST_P(StakeDoors, AVertexOfADrawingIsStakedAsItLies)
{
    const PntXYZ vertex = station.inProject({1060, 2020, 99.5}), end = station.inProject({1060, 2060, 99.5});
    QTemporaryDir office;
    QFile plan(office.filePath("plan.dxf"));
    ASSERT_TRUE(plan.open(QIODevice::WriteOnly));
    plan.write(
        QString::asprintf("0\nSECTION\n2\nENTITIES\n0\nLINE\n8\nWALL\n10\n%f\n20\n%f\n30\n%f\n11\n%f\n21\n%f\n31\n"
                          "%f\n0\nENDSEC\n0\nEOF\n",
            vertex.x, vertex.y, vertex.z, end.x, end.y, end.z)
            .toLatin1());
    plan.close();
    settings.referenceModeTotalStation = 0;
    hand.menu("Import and export", "Import DXF").at("Import DXF");
    hand.then([&] { program.chooseFile(plan.fileName()); }).tap("Open").at("Map layers").tap("Done");
    tapMap({1060, 2020, 0}).tap("Stake").at("Stake points").tap("Stake").at("Turn to point").tap("Continue");
    hand.at({}).until("the turn", [this] { return std::abs(station.sim.world().circle() - 26.5651) < 0.0003; });
    measureAt({1058, 2024, 99.8});
    reads({{"South", 4}, {"East", 2}, {"Cut", 0.3}}).tap("Stop");
    tapMap({1060, 2045, 0}).tap("Stake").at("Stake line").tap("To the line").tap("Stake line");
    measureAt({1057, 2030, 99.4}).select("Show", "North, east");
    reads({{"East", 3}, {"Fill", 0.1}});
    finish();
}

INSTANTIATE_TEST_SUITE_P(
    Projects, StakeDoors, testing::Values(ProjectKind::Plain, ProjectKind::Awkward, ProjectKind::Bearings));

} // namespace
