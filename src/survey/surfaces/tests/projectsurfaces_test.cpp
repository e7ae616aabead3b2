#include "exchange/backgrounds/designlayer.h"
#include "job/jobstate.h"
#include "project/cogohistory.h"
#include "project/perproject.h"
#include "project/projectdesign.h"
#include "project/tests/openproject.h"
#include "survey/surfaces/projectsurfaces.h"

#include <QRegularExpression>
#include <QSignalSpy>
#include <QTest>
#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
constexpr double east = 500'000, north = 5'400'000;
const QString ofPoints = QStringLiteral("Points");

Pnt named(const QString &name, double x, double y, double z, const QString &code = {})
{
    Pnt point(east + x, north + y, z);
    point.name = name;
    point.code = code;
    return point;
}

/// A pyramid without its west face, which leaves a bay that a free triangulation would fill. The lines before it are no
/// surface, nor is the place for the lines of a survey without any.
const QByteArray design = R"(<LandXML version="1.2"><Units><Metric linearUnit="meter"/></Units>
<CgPoints><CgPoint name="A">5400000 500000</CgPoint><CgPoint name="B">5400010 500000</CgPoint></CgPoints><Surfaces>
<Surface name="Day" desc="Figures"><SourceData><Chain name="KERB1">A B</Chain></SourceData></Surface>
<Surface name="Night" desc="Figures"><SourceData></SourceData></Surface>
<Surface name="Pad"><Definition surfType="TIN"><Pnts><P id="1">5400000 500000 0</P><P id="2">5400000 500020 0</P>
<P id="3">5400020 500020 0</P><P id="4">5400020 500000 0</P><P id="9">5400010 500010 3</P></Pnts>
<Faces><F>1 2 9</F><F>2 3 9</F><F>3 4 9</F><F i="1">4 1 9</F></Faces></Definition></Surface></Surfaces></LandXML>)";

struct ProjectSurfacesTest : testing::Test, OpenProject {
    ProjectSurfacesTest()
    {
        for (const Pnt &point : {named("1", 0, 0, 0), named("2", 20, 0, 0), named("3", 20, 20, 0), named("4", 0, 20, 0),
                 named("5", 10, 10, 6)})
            store(point);
        surfaces->toggle(ofPoints);
    }
    double at(double x, double y, const QString &name = ofPoints)
    {
        return surfaces->elevationAt(name, east + x, north + y);
    }
    std::string report(const VolumeQuestion &question)
    {
        const auto result = surfaces->volumeReport(question);
        return (result.index() == 0 ? std::get<QString>(result) : std::get<Failure>(result).text).toStdString();
    }
    Path lastFigure() { return Path::of(*coding.figures().figures().back()); }

    PerProject<ProjectSurfaces> surfaces{
        project, [this] { return std::make_unique<ProjectSurfaces>(project, coding, model, surveyor); }};
};

TEST_F(ProjectSurfacesTest, ReportsCutAndFillInWordsAndKeepsTheReport)
{
    EXPECT_THAT(report({ofPoints, {}, 3}),
        testing::AllOf(HasSubstr("Cut (top is above): 100.0 m³"), HasSubstr("Fill (top is below): 500.0 m³"),
            HasSubstr("Net: 400.0 m³ fill"), HasSubstr("Area covered: 400.000")));
    EXPECT_TRUE(readCogoHistory(project.place()).contains("400.0 m³ fill"));
    project.job().scale.cogoCalc_setScaleFactor(0.9996);
    EXPECT_THAT(report({ofPoints}), HasSubstr("Net: 800.6 m³ cut"));
}

TEST_F(ProjectSurfacesTest, AReportTellsWhatItsSurfacesWereMadeFrom)
{
    ASSERT_FALSE(project.points().AddOrReplacePoint(
        {.record = named("6", 60, 10, 0, "KERB"), .origin = PointOrigin::measured(PointOrigin::OnGround)}));
    ASSERT_FALSE(project.points().EditPoints({"1"}, [](CgPointQM &point) {
        point.setTimeStamp("2026-03-05T08:00:00");
        point.setRole(EnumSurveyRoleType::null); // like a point that was created as the corner of a line
    }));
    ASSERT_FALSE(surfaces->write(ofPoints, file("may.nvb"), "May"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(file("may.nvb")));
    surfaces->toggle("MAY");
    store(named("7", 30, 10, undefined));
    EXPECT_THAT(report({ofPoints, "MAY"}),
        testing::AllOf(
            HasSubstr(
                "Points: 6 of 7 points. By code: none 5, KERB 1. By origin: Typed or imported 4, Measured 1, None 1. "),
            HasSubstr("Stored from 2026-03-05 to "), HasSubstr("MAY: as it was saved on "),
            HasSubstr("Points without elevation, left out: 1")));
    surfaces->applySettings({.maximumSide = 25});
    EXPECT_THAT(report({ofPoints}), HasSubstr("Left out by Limit triangle sides: 400.000"));
}

TEST_F(ProjectSurfacesTest, WhatTheSurveyorKeepsOutIsNoCornerNorPartOfAnEdge)
{
    const auto use = [this](const QString &name, int attribute) {
        ASSERT_FALSE(project.points().EditPoints({name}, [=](CgPointQM &point) { point.setDTMAttribute(attribute); }));
    };
    addFigure("RIM", {{named("11", 2, 5, 9, "RIM"), Straight}, {named("12", 18, 5, 9, "RIM"), Straight}});
    EXPECT_DOUBLE_EQ(at(10, 5), 9);
    use("11", EnumDTMAttributeType::donotinclude);
    EXPECT_NE(at(10, 5), 9);
    use("12", EnumDTMAttributeType::donotinclude);
    EXPECT_NEAR(at(10, 5), 3, 1e-9);
    ASSERT_FALSE(coding.codes().automap().find("RIM")->SetExcludeFromSurface(true));
    use("12", EnumDTMAttributeType::determinebyfeature);
    EXPECT_NEAR(at(18, 5), 1.2, 1e-9) << "by its code";
    use("12", EnumDTMAttributeType::ground);
    EXPECT_DOUBLE_EQ(at(18, 5), 9) << "whatever its code says";
}

TEST_F(ProjectSurfacesTest, AVolumeTellsTheScaleOfThePlace)
{
    surfaces->scaleAt = [](const PntXYZ &place) { return place.x == east + 10 && place.y == north + 10 ? 0.9996 : 0; };
    EXPECT_THAT(
        report({ofPoints}), HasSubstr("with the scale factor 1.00000000. The scale factor here is 0.99960000."));
}

TEST(TappedBoundaryTest, RemoveTakesTheLastTapBackAndLetsTheSurveyorGoOn)
{
    const auto names = [](const TappedBoundary &tapped) {
        QString all;
        for (const PathVertex &corner : tapped.corners().vertices)
            all += corner.point.name;
        return all.toStdString();
    };
    const auto corner = [](const char *name) { return named(name, name[0], 0, 0); };
    const Path line{{{corner("a")}, {corner("b")}, {corner("m"), ShortArc}, {corner("c")}, {corner("a")}}};
    TappedBoundary tapped(Path{{{corner("p")}, {corner("q")}, {corner("r")}}});
    tapped.takePoint(corner("x"));
    EXPECT_EQ(names(tapped), "x");
    tapped.remove();
    EXPECT_EQ(names(tapped), "pqr") << "twenty corners are long work";
    tapped.takePoint(corner("s"));
    tapped.takePoint(corner("p"));
    EXPECT_EQ(names(tapped), "pqrsp") << "closed by tapping the first corner again, which stays";
    EXPECT_EQ(tapped.corners().pointCount(), 4u);
    tapped.takeLine(line);
    tapped.remove();
    tapped.remove();
    tapped.remove();
    EXPECT_EQ(names(tapped), "pqr");
    tapped.remove();
    EXPECT_EQ(names(tapped), "pq") << "as it was kept, corner by corner";

    TappedBoundary kept(line);
    kept.remove();
    EXPECT_EQ(names(kept), "ab") << "no arc without its end";
    kept.remove();
    kept.remove();
    EXPECT_FALSE(kept.canRemove());
}

TEST_F(ProjectSurfacesTest, ABoundaryMayBeALineWithItsArcs)
{
    // A half circle of radius 10 below the south half of the pyramid, through points without elevation.
    addFigure("EDGE",
        {{named("11", 0, 10, undefined), Straight}, {named("12", 10, 0, undefined), ArcThrough},
            {named("13", 20, 10, undefined), Straight}});
    const double expected = 6 * 50 * M_PI - 0.6 * 4 * (1000.0 / 3) * std::sin(M_PI / 4);
    const std::string text = report({.top = ofPoints, .isBounded = true, .boundary = lastFigure()});
    EXPECT_THAT(text, HasSubstr(QString("Net: %1 m³ cut").arg(expected, 0, 'f', 1).toStdString()));
    EXPECT_THAT(text, HasSubstr("Points without elevation, left out: 3"));
}

TEST_F(ProjectSurfacesTest, TheBoundaryFollowsItsCornersUntilOneIsDeleted)
{
    VolumeQuestion &question = surfaces->lastVolume();
    question = {.top = ofPoints,
        .isBounded = true,
        .boundary = Path{{{named("1", 0, 0, 0)}, {named("2", 20, 0, 0)}, {named("5", 10, 10, 6)}}}};
    EXPECT_THAT(report(question), HasSubstr("200.0 m³ cut"));
    ASSERT_TRUE(project.points().DeletePoint("2", false));
    EXPECT_THAT(report(question), HasSubstr("No longer in the project: point 2."));
}

TEST_F(ProjectSurfacesTest, AHeapOnSlopingGroundIsComputedToItsFoot)
{
    std::vector<PathVertex> foot;
    const auto ground = [](double x, double y) { return 50 + x / 10 - y / 20; };
    for (const auto &[x, y] : {std::pair(100, 0), {120, 0}, {120, 20}, {100, 20}})
        foot.push_back({store(named(u'F' + QString::number(foot.size()), x, y, ground(x, y)))});
    store(named("TOP", 110, 10, ground(110, 10) + 6));
    store(named("G", 140, 10, ground(140, 10)));
    VolumeQuestion question{.top = ofPoints, .isToFoot = true, .boundary = {foot}};
    EXPECT_THAT(report(question), HasSubstr("Net: 800.0 m³ cut")); // 400 m² times a third of 6 m
    question.boundary.vertices.push_back({store(named("BARE", 90, 10, undefined))});
    EXPECT_THAT(report(question), HasSubstr("with elevations"));
}

TEST_F(ProjectSurfacesTest, AnswersForTheGroundWhileThatIsSwitchedOff)
{
    surfaces->toggle(ofPoints);
    EXPECT_DOUBLE_EQ(at(10, 10), 6);
    store(named("6", 5, 10, 20));
    EXPECT_DOUBLE_EQ(at(5, 10), 20);
    EXPECT_TRUE(surfaces->names().isEmpty());
    EXPECT_EQ(shown(project.design().surfaces().segmentKey()), 0);
}

TEST_F(ProjectSurfacesTest, NeverAnswersWhileStaleAndEqualsAFreshSurface)
{
    EXPECT_DOUBLE_EQ(at(5, 10), 3);
    ASSERT_FALSE(project.points().AddOrReplacePoint(
        {.record = named("5", 10, 10, 8), .origin = PointOrigin::correction(), .replace = true}));
    EXPECT_DOUBLE_EQ(at(5, 10), 4);
    AutomapObjectQM *pole = coding.codes().automap().AddCode("POLE");
    store(named("6", 5, 10, 20, "POLE"));
    EXPECT_DOUBLE_EQ(at(5, 10), 20);
    ASSERT_FALSE(pole->SetExcludeFromSurface(true));
    EXPECT_DOUBLE_EQ(at(5, 10), 4);
    ASSERT_TRUE(project.points().DeletePoint("5", false));
    EXPECT_DOUBLE_EQ(at(5, 10), 0);
    ASSERT_FALSE(project.points().AddOrReplacePoints({{.record = named("7", 10, 9, 4), .origin = PointOrigin::typed()},
        {.record = named("8", 10, 11, 4), .origin = PointOrigin::typed()},
        {.record = named("0", 10, 11, 9), .origin = PointOrigin::typed()}}));
    EXPECT_DOUBLE_EQ(at(10, 10), 4);
    addFigure("DITCH", {{named("1", 0, 0, 0), Straight}, {named("3", 20, 20, 0), Straight}});
    EXPECT_NEAR(at(10, 10), 0, 1e-9);

    const std::string live = report({ofPoints});
    const auto old = surfaces->elevationFunction(ofPoints);
    reopen();
    EXPECT_FALSE(isDefined(old(east + 10, north + 10)));
    EXPECT_EQ(report({ofPoints}), live);
}

TEST_F(ProjectSurfacesTest, IsRebuiltOnceBehindTheStore)
{
    QCoreApplication::processEvents();
    QSignalSpy rebuilt(surfaces.get(), &ProjectSurfaces::changed);
    const scene::Key drawn = project.design().surfaces().segmentKey();
    EXPECT_EQ(shown(drawn), 1 + 5);
    store(named("6", 30, 10, 0));
    store(named("7", 5, 10, 8.5));
    EXPECT_EQ(rebuilt.size(), 0);
    ASSERT_TRUE(rebuilt.wait());
    EXPECT_EQ(rebuilt.size(), 1);
    EXPECT_EQ(shown(drawn), 1 + 8);
}

TEST_F(ProjectSurfacesTest, APointStoredWhileItIsBuiltIsInItToo)
{
    const scene::Key drawn = project.design().surfaces().segmentKey();
    const auto storeWhileBuilding = [this](const QString &first, const QString &second, double x, double height) {
        store(named(first, x, 8, 4));
        QCoreApplication::processEvents(); // now the surface is being built in the background
        if (x < 10) {
            EXPECT_DOUBLE_EQ(at(x, 8), 4);
            store(named(first + "a", x, 9, 4));
            QCoreApplication::processEvents();
        }
        store(named(second, x, 12, height)); // with a contour for each metre of height
    };
    storeWhileBuilding("6", "7", 5, 20);
    EXPECT_DOUBLE_EQ(at(5, 12), 20);
    const int contours = shown(drawn);
    QTest::qWait(50); // the surface without that point is ready now, but too late
    EXPECT_EQ(shown(drawn), contours);
    storeWhileBuilding("8", "9", 15, 50);
    EXPECT_TRUE(QTest::qWaitFor([&] { return shown(drawn) > contours + 20; }));
}

TEST_F(ProjectSurfacesTest, AnArcAsBreakLineRunsThroughItsMeasuredMiddle)
{
    addFigure("KERB",
        {{named("11", 4, 5, 1), Straight}, {named("12", 10, 2, 3), ArcThrough}, {named("13", 16, 5, 1), Straight}});
    EXPECT_NEAR(at(10.01, 2), 3, 0.01);
    EXPECT_NEAR(at(10 + 7.5 * std::sin(std::asin(0.8) / 2), 9.5 - 7.5 * std::cos(std::asin(0.8) / 2)), 2, 0.001);
}

TEST_F(ProjectSurfacesTest, ADesignKeepsItsOutlineOrSaysThatItDoesNot)
{
    DesignLayer layer(project, model, surveyor);
    ASSERT_TRUE(layer.importFile(given("pad.xml", design), false, {}).isDone());
    ASSERT_EQ(surfaces->sets().back().surfaces.size(), 1u);
    surfaces->toggle("Pad");
    EXPECT_EQ(surfaces->selected(), "Pad");
    EXPECT_THAT(report({ofPoints, "Pad"}), testing::AllOf(HasSubstr("300.0 m³ cut"), HasSubstr("covered: 300.000")));
    surfaces->applySettings({.maximumSide = 5});
    EXPECT_DOUBLE_EQ(at(15, 10, "Pad"), 1.5);
    EXPECT_FALSE(isDefined(at(15, 10)));
    EXPECT_TRUE(surveyor.told.isEmpty());

    settings.display.surfacePreserveTin = false;
    surfaces->applySettings({});
    EXPECT_THAT(report({"Pad"}), testing::AllOf(HasSubstr("400.0 m³ cut"), HasSubstr("were not kept")));
    ASSERT_FALSE(layer.remove());
    EXPECT_EQ(surfaces->names(), QStringList{ofPoints});
    EXPECT_EQ(surfaces->selected(), "");
    // Another version of the file is read with the present settings. The surface stays selected for staking.
    ASSERT_TRUE(layer.importFile(given("pad.xml", QByteArray(design).replace(" 3</P>", " 4</P>")), false, {}).isDone());
    EXPECT_EQ(surfaces->selected(), "Pad");
    EXPECT_DOUBLE_EQ(at(15, 10, "Pad"), 2);
    surfaces->setStakingSurface("Pad");
    reopen();
    EXPECT_EQ(surfaces->stakingSurface(), "Pad");
}

TEST_F(ProjectSurfacesTest, SurfacesMayHaveNamesOfAnyLanguage)
{
    DesignLayer layer(project, model, surveyor);
    for (const QString &name : QStringList{"Straße", "Yapı", "İnşaat", "Μαΐου"}) {
        SCOPED_TRACE(name.toStdString());
        const QByteArray renamed = QByteArray(design).replace("\"Pad\"", '"' + name.toUtf8() + '"');
        ASSERT_TRUE(layer.importFile(given("named.xml", renamed), false, {}).isDone());
        surfaces->toggle(name);
        EXPECT_DOUBLE_EQ(at(15, 10, name), 1.5);
        ASSERT_FALSE(surfaces->write(ofPoints, file(name + ".nvb"), "Points"));
        ASSERT_FALSE(surfaces->AddSurfaceSet(file(name + ".nvb")));
        EXPECT_DOUBLE_EQ(at(10, 10, surfaces->sets().back().surfaces.front()->name()), 6) << "named after its file";
        ASSERT_FALSE(layer.remove());
    }
}

TEST_F(ProjectSurfacesTest, ASurfaceWithoutVisibleTrianglesIsNotSaved)
{
    surfaces->applySettings({.maximumSide = 5});
    const auto failure = surfaces->write(ofPoints, file("may.nvb"), "May");
    ASSERT_TRUE(failure) << "its file would show all triangles";
    EXPECT_THAT(failure->text.toStdString(), HasSubstr("Limit triangle sides"));
}

TEST_F(ProjectSurfacesTest, AFileInAnotherUnitIsRefused)
{
    ASSERT_FALSE(surfaces->write(ofPoints, file("may.nvb"), "May"));
    project.job().units.SetDistanceUnits(unit::UsFoot);
    const auto failure = surfaces->AddSurfaceSet(file("may.nvb"));
    ASSERT_TRUE(failure) << "its metres are no feet";
    EXPECT_THAT(failure->text.toStdString(), HasSubstr("may.nvb was saved in Metres"));
}

TEST_F(ProjectSurfacesTest, SurfacesOfOneNameAreNotMistakenForEachOtherTheNextMorning)
{
    const QString may = project.place().folder + "may.nvb", june = project.place().folder + "june.nvb";
    for (const QString &file : {may, june}) {
        ASSERT_FALSE(surfaces->write(ofPoints, file, "Pad"));
        ASSERT_FALSE(surfaces->AddSurfaceSet(file));
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named("5", 10, 10, 9), .origin = PointOrigin::correction(), .replace = true}));
    }
    DesignLayer layer(project, model, surveyor);
    ASSERT_TRUE(layer.importFile(given("pad.xml", design), false, {}).isDone());
    ASSERT_EQ(surfaces->sets()[1].source, SurfaceQM::LandXml);
    const QString planned = surfaces->sets()[1].surfaces.front()->name();
    const auto tops = [&] { return std::array{at(10, 10, "PAD"), at(10, 10, "PAD (june)"), at(10, 10, planned)}; };
    surfaces->setStakingSurface("PAD");
    EXPECT_EQ(tops(), (std::array{6., 9., 3.}));
    reopen();
    EXPECT_EQ(tops(), (std::array{6., 9., 3.})) << "what is staked to one would be staked to another one";
    surfaces->RemoveSurfaceSet(may);
    reopen();
    EXPECT_EQ(at(10, 10, "PAD (june)"), 9);
    ASSERT_FALSE(surfaces->write(ofPoints, folder.filePath("june.nvb"), "Pad"));
    QFile::remove(june);
    ASSERT_TRUE(QFile::copy(folder.filePath("june.nvb"), june));
    surfaces->toggle(ofPoints); // this looks for the file
    EXPECT_EQ(at(10, 10, "PAD (june)"), 9) << "also when the office replaces it";
}

TEST_F(ProjectSurfacesTest, FilesAndSettingsGoWithTheirProject)
{
    const QString may = project.place().folder + "may.nvb", june = folder.filePath("june.nvb");
    ASSERT_FALSE(surfaces->write(ofPoints, may, "heap"));
    ASSERT_FALSE(project.points().AddOrReplacePoint(
        {.record = named("5", 10, 10, 9), .origin = PointOrigin::correction(), .replace = true}));
    ASSERT_FALSE(surfaces->write(ofPoints, june, "heap"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(may));
    ASSERT_FALSE(surfaces->AddSurfaceSet(june));
    EXPECT_TRUE(surfaces->AddSurfaceSet(given("cut.nvb", "\x05\x0b")));
    surfaces->applySettings({.contourInterval = 0.25, .minimumElevation = -7});
    ASSERT_FALSE(project.design().SaveDesign());
    EXPECT_TRUE(project.design().surfaces().isEmpty());

    ASSERT_TRUE(project.CreateProject(folder.filePath("Other")));
    EXPECT_EQ(surfaces->sets().size(), 1u);
    EXPECT_EQ(project.settings().surfaces.contourInterval, 1);
    reopen();
    EXPECT_EQ(project.settings().surfaces.contourInterval, 0.25);
    EXPECT_EQ(project.settings().surfaces.minimumElevation, -7);
    surfaces->toggle("HEAP");
    surfaces->toggle("HEAP (june)");
    EXPECT_THAT(report({"HEAP (june)", "HEAP"}), HasSubstr("400.0 m³ cut"));
    surfaces->RemoveSurfaceSet(june);
    EXPECT_EQ(surfaces->names(), (QStringList{ofPoints, "HEAP"}));
    surfaces->setStakingSurface("HEAP");
    reopen();
    EXPECT_EQ(surfaces->stakingSurface(), "HEAP") << "points and lines are staked to it until somebody says otherwise";
    surfaces->toggle("HEAP");
    EXPECT_EQ(surfaces->stakingSurface(), "HEAP") << "whatever the map shows";
    EXPECT_TRUE(isDefined(at(7, 8, "HEAP")));
    QFile::rename(may, may + "-out"); // its memory card isn't inserted
    surveyor.told.clear();
    reopen();
    EXPECT_THAT(surveyor.told.join('\n').toStdString(), HasSubstr("staked to their own elevations"));
    QFile::rename(may + "-out", may);
    reopen();
    EXPECT_EQ(surfaces->stakingSurface(), "HEAP");
    surfaces->RemoveSurfaceSet(may);
    EXPECT_THAT(surveyor.told.takeLast().toStdString(), HasSubstr("staked to their own elevations"));
    EXPECT_EQ(project.settings().surfaces.staked, "");
    project.settings().surfaces.staked = "Point Database"; // by an earlier version
    reopen();
    EXPECT_EQ(at(10, 10, surfaces->stakingSurface()), 9);
}

TEST_F(ProjectSurfacesTest, OpensWithTheGroundAsItWasLeft)
{
    surfaces->setDisplay(ofPoints, SurfaceQM::Contours);
    reopen();
    EXPECT_EQ(surfaces->find(ofPoints)->display(), SurfaceQM::Contours);
    EXPECT_EQ(at(10, 10), 6);
    surfaces->toggle(ofPoints);
    reopen();
    EXPECT_TRUE(surfaces->names().isEmpty());
}

TEST_F(ProjectSurfacesTest, CancelledWorkLeavesTheSurfaceOff)
{
    surfaces->toggle(ofPoints);
    surfaces->setProgress([] { return [](int) { return false; }; });
    surfaces->toggle(ofPoints);
    EXPECT_TRUE(surfaces->names().isEmpty());
}

/// A solid with flat faces. Its volume follows from a formula.
struct Solid {
    const char *name;
    std::vector<PntXYZ> points;
    double base; // elevation down to which the volume is computed
    std::vector<int> boundary; // numbers of points; empty: the whole surface
    double volume;
    std::vector<std::vector<int>> edges = {};
};

std::vector<PntXYZ> onPlane(double height, double riseEast, std::vector<PntXYZ> points)
{
    for (PntXYZ &point : points)
        point.z += height + riseEast * point.x;
    return points;
}

std::vector<PntXYZ> ring(int corners, double radius, PntXYZ middle)
{
    std::vector<PntXYZ> points;
    for (int i = 0; i < corners; ++i)
        points.push_back({middle.x + radius * std::cos(2 * M_PI * i / corners),
            middle.y + radius * std::sin(2 * M_PI * i / corners), middle.z});
    return points;
}

std::vector<PntXYZ> together(std::vector<PntXYZ> points, const std::vector<PntXYZ> &others)
{
    points.insert(points.end(), others.begin(), others.end());
    return points;
}

std::vector<Solid> solids()
{
    const std::vector<PntXYZ> pyramid{{0, 0, 0}, {20, 0, 0}, {20, 20, 0}, {0, 20, 0}, {10, 10, 6}};
    const std::vector<PntXYZ> field{{-60, -60, 0}, {60, -60, 0}, {60, 60, 0}, {-60, 60, 0}};
    const auto square = [](double half, double z) {
        return std::vector<PntXYZ>{{-half, -half, z}, {half, -half, z}, {half, half, z}, {-half, half, z}};
    };
    const double frustum = 6.0 / 3 * (1600 + 400 + 800);
    std::vector<PntXYZ> benches, ridge;
    for (const auto &[x, z] : {std::pair(0, 0), {20, 0}, {24, 4}, {40, 4}, {44, 8}, {60, 8}})
        for (const double y : {0, 20})
            benches.push_back({double(x), y, double(z)});
    for (const double y : {0, 20, 40, 60, 80, 100})
        for (const auto &[x, z] : {std::pair(0, 5), {50, 10}, {100, 5}})
            ridge.push_back({double(x), y, double(z)});
    const std::vector<PntXYZ> stones{{20, 30, 7}, {80, 30, 7}, {80, 90, 7}, {20, 90, 7}};
    std::vector<PntXYZ> trench;
    for (const auto &[x, z] : {std::pair(0, 0), {10, 0}, {12, -3}, {14, -3}, {16, 0}, {26, 0}})
        for (const double y : {0, 8, 16, 24})
            trench.push_back({double(x), y, double(z)});
    return {
        {"a heap", pyramid, 0, {}, 800},
        {"a heap on a slope", onPlane(50, 0.1, pyramid), 50, {}, 800 + 400 * 1.0},
        {"a heap on a slope, by its foot", onPlane(50, 0.1, together(pyramid, {{40, 0, 0}, {-20, 10, 0}, {10, 45, 0}})),
            50, {1, 2, 3, 4}, 800 + 400 * 1.0, {{1, 2, 3, 4, 1}}},
        {"a flat top", together(square(20, 0), square(10, 6)), 0, {}, frustum},
        {"benches", benches, 0, {}, 20 * (4 * 2 + 16 * 4 + 4 * 6 + 16 * 8)},
        {"a pit, bounded by its rim", onPlane(10, 0, together(field, together(square(20, 0), square(10, -6)))), 10,
            {5, 6, 7, 8}, -frustum},
        {"a pit, whole", onPlane(10, 0, together(field, together(square(20, 0), square(10, -6)))), 10, {}, -frustum},
        {"a round heap", together(ring(36, 15, {0, 0, 0}), {{0, 0, 5}}), 0, {},
            5.0 / 3 * 36 / 2 * 15 * 15 * std::sin(2 * M_PI / 36)},
        {"a plot across a ridge", together(ridge, stones), 0, {19, 20, 21, 22}, 60 * (60 * 10 - 30 * 30 / 10.0)},
        {"a trench", trench, 0, {}, -24 * (6 + 2) / 2.0 * 3},
    };
}

TEST(KnownVolumes, AreRight)
{
    for (const Solid &solid : solids()) {
        OpenProject office;
        ProjectSurfaces surfaces(office.project, office.coding, office.model, office.surveyor);
        std::vector<Pnt> points;
        for (const PntXYZ &place : solid.points)
            points.push_back(office.store(named(QString::number(points.size() + 1), place.x, place.y, place.z)));
        for (const std::vector<int> &edge : solid.edges) {
            std::vector<std::pair<Pnt, int>> vertices;
            for (const int number : edge)
                vertices.emplace_back(points[std::size_t(number - 1)], Straight);
            office.addFigure("EDGE", vertices);
        }
        surfaces.toggle(ofPoints);
        VolumeQuestion question{.top = ofPoints, .elevation = solid.base, .isBounded = !solid.boundary.empty()};
        for (const int corner : solid.boundary)
            question.boundary.vertices.push_back({points[std::size_t(corner - 1)]});
        const auto result = surfaces.volumeReport(question);
        ASSERT_EQ(result.index(), 0u) << solid.name;
        const QString net
            = QRegularExpression("Net: ([0-9.]+ m³ (cut|fill))").match(std::get<QString>(result)).captured(1);
        const double volume = net.section(' ', 0, 0).toDouble() * (net.endsWith("cut") ? 1 : -1);
        EXPECT_NEAR(volume, solid.volume, 1e-4 * std::abs(solid.volume) + 0.05) << solid.name;
    }
}

} // namespace
