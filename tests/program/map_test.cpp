#include "finger.h"
#include "gnssrover.h"
#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "mapview/ndcview.h"
#include "program.h"
#include "project/projectcoordsys.h"
#include "project/projectsession.h"
#include "shell/livesettings.h"
#include "shell/ui/programmaphost.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/subjects/projecttools.h"
#include "shell/ui/viewcontrolbar.h"

#include <QFileInfo>

#include <random>

namespace {

struct Map : testing::Test {
    Map() { program.newProject("Site"); }

    /// Adds two kerbs, of which the second is still being drawn, among trees and manholes.
    void addSite(int count)
    {
        std::mt19937 random(3);
        const auto within = [&](int metres) { return double(random() % unsigned(metres * 100)) / 100; };
        TopoState &topo = bench.coding.topo();
        for (int i = 0; i < count; ++i) {
            const int ofKerbs = i - (count - 40);
            Pnt point(PntXYZ{1000 + within(120), 2000 + within(120), 10 + within(12)});
            point.code = i % 3 ? "TREE" : "MH";
            if (ofKerbs >= 0) {
                const double along = ofKerbs % 20 * 6;
                point
                    = Pnt(PntXYZ{1000 + along, 2040 + ofKerbs / 20 * 15 + 12 * std::sin(along / 30), 10 + along / 10});
                point.code = "KERB";
            }
            if (ofKerbs == 0 || ofKerbs == 20) {
                topo.SetSelectionMode(NoLineCommand);
                topo.SetSelectionMode(DrawLine);
            }
            point.name = QString::number(1000 + i);
            PointToStore stored{.record = point, .origin = PointOrigin::typed(), .line = LineJoin()};
            if (ofKerbs >= 0)
                stored = {.record = point, .origin = PointOrigin::measured(PointOrigin::OnGround)};
            ASSERT_FALSE(bench.coding.store(stored));
        }
        bench.view.ZoomExtents();
    }
    scene::Box drawn(const QString &grid) const
    {
        const scene::Scene &drawing = bench.model.scene();
        const auto items = drawing.items(drawing.find(bench.model.SceneKey(), grid));
        return items.empty() ? scene::Box() : drawing.extents(items.front());
    }
    /// Returns how many marks tools have drawn below the segment.
    std::size_t marksBelow(scene::Key segment) const
    {
        const scene::Scene &drawing = bench.model.scene();
        std::size_t count = 0;
        for (const scene::Key item : drawing.items(segment))
            count += drawing.type(item) == scene::Type::Marker;
        for (const scene::Key child : drawing.children(segment))
            count += marksBelow(child);
        return count;
    }
    void open3D() { finger.touch("More buttons").touch("Rotate in 3D"); }

    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    Finger finger{program};
};

} // namespace

TEST_F(Map, ALineBeingDrawnKeepsItsMarksWhenAnotherToolClearsItsOwn)
{
    addSite(40);
    const std::size_t before = marksBelow(bench.model.WorkareaKey());
    EXPECT_EQ(before, 20u);
    hand.menu("Survey", "Raw data file")
        .at("Raw data file")
        .tap("Done")
        .at("Menu")
        .tap("Map")
        .at({})
        .picture("active-line");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(marksBelow(bench.model.WorkareaKey()), before);
}

TEST_F(Map, OneFingerMovesItEvenFromAPoint)
{
    addSite(300);
    hand.picture("site").then([&] {
        bench.settings->display.mapColour = 1;
        bench.settings->display.labelDesc = true;
        bench.settings.save();
    });
    hand.picture("site-dark");
    const Pnt point = *bench.points.pointRecord("1007");
    QPointF before;
    hand.then([&] {
        bench.map.ZoomToPoint(point, false);
        before = bench.map.view().toPixel(scenePoint(point));
    });
    finger.drag({60, -40});
    hand.then([] {});
    ASSERT_TRUE(program.run());
    EXPECT_LT(QLineF(bench.map.view().toPixel(scenePoint(point)), before + QPointF(60, -40)).length(), 0.01);
    EXPECT_FALSE(bench.frame.pages().top());
}

TEST_F(Map, KeepsItsMiddleWhenTheDeviceIsTurned)
{
    addSite(40);
    const QSize upright(480, 800), sideways(800, 480);
    scene::Camera atFirst;
    const auto expectSeen = [&](const scene::Camera &camera) {
        const scene::Camera &now = bench.map.GetCamera();
        EXPECT_LT(length(now.target - camera.target), 0.001);
        EXPECT_NEAR(now.width, camera.width, 0.001);
        EXPECT_EQ(now.height, camera.height);
    };
    const auto turn = [&] {
        const scene::Camera before = bench.map.GetCamera();
        for (const QSize &screen : {sideways, upright, sideways, upright}) {
            bench.frame.resize(screen);
            expectSeen(before);
        }
    };
    hand.then([&] { bench.frame.resize(upright); }).at({}).then([&] { atFirst = bench.map.GetCamera(); }).then(turn);
    hand.menu("Calculations", "Inverse").at({}).then(turn).tap("Done").at("Menu").tap("Map").at({});
    ASSERT_TRUE(program.run());
    expectSeen(atFirst);
}

TEST_F(Map, TheViewBeforeIsNeverThatOfAnotherProject)
{
    addSite(50);
    program.newProject("Far away");
    program.addPoint("1", {6500000, 2100000, 10});
    program.addPoint("2", {6500100, 2100000, 10});
    program.reopenProject();
    const double there = bench.map.GetCamera().target.x;
    bench.view.PushCameraHistory(0);
    EXPECT_EQ(bench.map.GetCamera().target.x, there);
}

TEST_F(Map, ANewProjectDoesNotHaveTheScaleOfTheLastOne)
{
    const double width = bench.map.GetCamera().width;
    program.addPoint("1", {0, 0, 0});
    program.addPoint("2", {2100000, 6500000, 0});
    program.reopenProject();
    EXPECT_GT(bench.map.GetCamera().width, 2100000);
    program.newProject("Next");
    EXPECT_EQ(bench.map.GetCamera().width, width);
}

TEST_F(Map, IsTurnedForEachProjectAndNotForANewOne)
{
    const auto isTurned = [&] { return bench.map.GetCamera().up.y < 0; };
    const auto enter = [&](const QString &name, bool isNew) {
        const QString folder = program.projectFolder(name);
        hand.then([=, this] { EXPECT_TRUE(isNew ? NewProject(bench, folder) : OpenProject(bench, folder)); });
        hand.at("Project files").tap("Start work");
        if (isNew)
            hand.at("Units and scale").tap("Use").at(name).tap("Later");
        hand.at({});
    };
    enter("Cape", true);
    hand.then([&] {
        bench.settings->display.mapRotation = 180;
        bench.settings.save();
        EXPECT_TRUE(isTurned());
    });
    enter("Local", true);
    hand.then([&] {
        EXPECT_FALSE(isTurned());
        EXPECT_FALSE(bench.coordSys.isSouthOriented()) << "an azimuth of 0 would lead to a lower northing";
    });
    enter("Cape", false);
    hand.then([&] { EXPECT_TRUE(isTurned()); });
    enter("Local", false);
    ASSERT_TRUE(program.run());
    EXPECT_FALSE(isTurned());
}

TEST_F(Map, AProjectOfBeforeWithASouthernSystemIsTurned)
{
    ASSERT_FALSE(bench.coordSys.ChangeProjectSystem({"HART94.LO29", "Ellipsoidal", {}}));
    QFile settings(bench.project.place().file(".ini"));
    program.newProject("Local");
    ASSERT_TRUE(settings.open(QIODevice::ReadWrite));
    const QByteArray text = settings.readAll().replace("CoordinatesOriented", "Unknown");
    ASSERT_TRUE(settings.resize(0) && settings.seek(0) && settings.write(text) == text.size());
    settings.close();
    hand.at({}).then([&] { EXPECT_TRUE(OpenProject(bench, program.projectFolder("Site"))); });
    hand.at("Project files").tap("Start work").at({});
    ASSERT_TRUE(program.run());
    EXPECT_EQ(bench.coordSys.GetMapRotation(), 180);
}

TEST_F(Map, FollowsThePositionUntilItIsDragged)
{
    bench.viewBar.offer(CViewControlDlg::Follow);
    const auto walkTo
        = [&](double east) { hand.then([=, this] { bench.map.UpdatePositionMarker(2000, east, 5, 1, 90); }); };
    finger.touch("Follow the position");
    walkTo(1500);
    hand.then([&] { EXPECT_NEAR(bench.map.GetCamera().target.x, 1500, 1e-9); });
    finger.drag({0, 50});
    walkTo(1900);
    hand.then([&] { EXPECT_NEAR(bench.map.GetCamera().target.x, 1500, 1e-9); });
    finger.touch("Follow the position").touch("Previous view");
    walkTo(1950);
    ASSERT_TRUE(program.run());
    EXPECT_NEAR(bench.map.GetCamera().target.x, 1500, 1e-9) << "the view before the drag";
}

TEST_F(Map, GoesToWhereTheWorkIs)
{
    program.addPoint("1", {1000, 2000, 5});
    bench.view.ZoomExtents();
    const GnssRover rover(program);
    const auto isInView = [this] {
        const auto live = bench.subjects.get<InstrumentTools>().instruments().current().live();
        const QRectF window(QPointF(0, 0), bench.map.view().size());
        return live && window.contains(bench.map.view().toPixel(scenePoint(live->place)));
    };
    rover.useSystem();
    rover.connectByTaps();
    program.hand.until("the first position", isInView);
    for (const char *system : {"UTM83-12", "UTM83-11"}) // hundreds of kilometres apart in coordinates
        program.hand.then([&] { rover.useSystem(system); }).until("the position in another system", isInView);
    ASSERT_TRUE(program.run());

    program.addPoint("2", {614000, 5660000, undefined});
    const QPointF pixel = bench.map.view().toPixel(scenePoint({614000, 5660000, 0}));
    EXPECT_TRUE(QRectF(QPointF(0, 0), bench.map.view().size()).contains(pixel));
}

TEST_F(Map, IsTurnedAndGetsAGridByTaps)
{
    addSite(60);
    program.addPoint("ORIGIN", {960, 1960, 8});
    open3D();
    finger.touch("Grid").touch("Set grids");
    hand.at("Grids").picture("grid-settings");
    finger.fill("Length east", "100").fill("Cell east", "0").touch("Use").touch("Continue");
    finger.fill("Cell east", "30").touch("Filled").touch("Pick origin");
    hand.at({}).tapMap({960, 1960, 0});
    hand.at("Grids");
    finger.touch("Use");
    hand.at({}).then([&] {
        EXPECT_EQ(drawn("xygrid").low.x, 960);
        EXPECT_EQ(drawn("xygrid").high.x, 1080);
        EXPECT_EQ(drawn("xygrid").low.z, 8);
    });
    finger.touch("Set grids");
    hand.at("Grids");
    finger.fill("Easting", "5").touch("Cancel");
    hand.at({}).then([&] { EXPECT_EQ(drawn("xygrid").low.x, 960); });

    finger.touch("Centre");
    hand.tapMap({960, 1960, 0}).until("the centre moves", [&] { return bench.map.GetCamera().target.x == 960; });
    finger.touch("More buttons").touch("Zoom to project").touch("Orbit").drag({0, -130}).drag({40, 0});
    hand.picture("orbit").then([&] { EXPECT_FALSE(bench.map.view().isPlan()); });
    finger.touch("Zoom to project");
    hand.then([&] { EXPECT_TRUE(bench.map.view().isPlan()); });
    finger.touch("Orbit").touch("Done");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(bench.view.operatorMode(), CQuillmarkView::Pick);

    program.newProject("Other", ProjectKind::Awkward);
    EXPECT_TRUE(drawn("xygrid").isEmpty());
    EXPECT_FALSE(isDefined(bench.project.settings().grid.originX));
    program.openProject("Site");
    EXPECT_EQ(bench.project.settings().grid.intervalX, 30);
}

TEST_F(Map, PicksExactlyWhileItIsTurnedAndLeavesNothingBehind)
{
    program.newProject("Alp", ProjectKind::Awkward);
    for (int i = 0; i < 12; ++i)
        program.addPoint(QString::number(i), {6561680.0 + i % 4 * 30, 2099737.0 + i / 4 * 30, 4291.0 + i * 5 % 9});
    bench.view.ZoomExtents();
    const auto pick = [&](const QString &name) { hand.tapMap(*bench.points.pointRecord(name)); };
    open3D();
    finger.touch("Orbit").drag({0, -120}).drag({70, 10}).touch("Centre");
    hand.then([&] { EXPECT_TRUE(bench.map.view().isPerspective()); });
    pick("6");
    hand.then([&] { EXPECT_EQ(bench.map.GetCamera().target, scenePoint(*bench.points.pointRecord("6"))); });
    finger.drag({-40, 30});
    hand.press(Qt::Key_Escape).then([&] {
        EXPECT_EQ(bench.view.operatorMode(), CQuillmarkView::Pick);
        EXPECT_FALSE(bench.viewBar.isOrbitOn());
    });
    finger.touch("Done");
    pick("9");
    hand.then([&] { EXPECT_TRUE(bench.map.GetTitle().startsWith("Point 9")); });
    finger.touch("Rotate in 3D").touch("Orbit");
    ASSERT_TRUE(program.run());

    program.openProject("Site");
    EXPECT_TRUE(bench.map.view().isPlan());
    EXPECT_EQ(bench.view.operatorMode(), CQuillmarkView::Pick);
    finger.touch("Rotate in 3D").touch("Orbit").touch("Done");
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(bench.map.view().isPlan()) << "nobody turned it";
    EXPECT_FALSE(bench.map.GetScaleText().isEmpty());
}

TEST_F(Map, ShowsTheVerticalPlaneFromTheStation)
{
    program.addPoint("A", {1000, 2020, 10});
    program.addPoint("B", {1012, 2020, 10});
    program.addPoint("S", {1004, 2000, 10});
    open3D();
    hand.then([&] { EXPECT_FALSE(finger.find("Wall") || finger.find("Station")); });
    finger.touch("Done");
    hand.then([&] {
        bench.job.station.referenceA = *bench.points.pointRecord("A");
        bench.job.station.referenceB = *bench.points.pointRecord("B");
        COrientate &setup = bench.job.orientation;
        setup.SetOccupiedPoint("S");
        setup.SetBacksightPoint("A");
        setup.azimuthSet = setup.observationSet = setup.heightSet = true;
    });
    finger.touch("Rotate in 3D").touch("Wall").touch("Station");
    hand.picture("wall");
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(bench.map.view().isPerspective());
    EXPECT_EQ(drawn("vertgrid").high.z, 15);
    bench.view.ZoomExtents();
    EXPECT_FALSE(bench.map.view().isPerspective());
}

TEST_F(Map, MarksTheSelectionOfTheListUntilTheSurveyorGoesBack)
{
    addSite(60);
    hand.menu("Data", "Points").at("Points").tap("Several").row("1001").row("1003").tap("More").tap("Map");
    hand.at({}).picture("selection").then([&] {
        QStringList texts;
        for (const MapLabel &label : bench.mapHost.DrawPointLabels(bench.map.view(), bench.map.GetColorMode(), {}, {}))
            texts << label.text;
        EXPECT_EQ(texts, (QStringList{"1001", "1003"}));
    });
    hand.tap("Back").at("Points").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(bench.map.GetColorMode(), 1);
}

TEST_F(Map, GoesOnPaperFromTheMenu)
{
    addSite(45);
    hand.menu("Import and export", "Map as PDF or SVG").at("Map as PDF or SVG").tap("Whole drawing");
    hand.enter("File name", "plan").picture("save-file").tap("Save").backToMap();
    ASSERT_TRUE(program.run());
    EXPECT_GT(QFileInfo(program.projectFolder("Site") + "/plan.pdf").size(), 1000);
}
