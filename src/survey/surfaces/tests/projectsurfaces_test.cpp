#include "exchange/backgrounds/designlayer.h"
#include "exchange/backgrounds/drawndesign.h"
#include "exchange/landxmlexport.h"
#include "job/jobstate.h"
#include "project/basischange.h"
#include "project/cogohistory.h"
#include "project/formerlines.h"
#include "project/perproject.h"
#include "project/projectdesign.h"
#include "project/tests/openproject.h"
#include "survey/surfaces/groundchoice.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/stakedground.h"

#include <QRegularExpression>
#include <QSignalSpy>
#include <QTest>
#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
constexpr double east = 500'000, north = 5'400'000;
const QString ofPoints = QStringLiteral("Point Database");

Pnt named(const QString &name, double x, double y, double z, const QString &code = {})
{
    Pnt point(east + x, north + y, z);
    point.name = name;
    point.code = code;
    return point;
}

/// The pyramid, without its west face: a bay that a free triangulation would fill. The lines before it are no surface.
const QByteArray design = R"(<LandXML version="1.2"><Units><Metric linearUnit="meter"/></Units>
<CgPoints><CgPoint name="A">5400000 500000</CgPoint><CgPoint name="B">5400010 500000</CgPoint></CgPoints><Surfaces>
<Surface name="Day" desc="Figures"><SourceData><Chain name="KERB1">A B</Chain></SourceData></Surface>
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

TEST_F(ProjectSurfacesTest, AnExportTellsWhichSurfacesHaveNoContour)
{
    for (const auto &[interval, remark] :
        {std::pair(1, "The contours are those of: "), {100, "No contour line runs"}}) {
        surfaces->applySettings({.contourInterval = double(interval)});
        const QString told = project.design().surfaces().shownContours([](double, const auto &) {});
        EXPECT_TRUE(told.startsWith(remark)) << told.toStdString();
    }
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
    tapped.pointRenamed("p", "P");
    tapped.remove();
    EXPECT_EQ(names(tapped), "Pqr") << "twenty corners are long work";
    tapped.takePoint(corner("q"));
    tapped.takePoint(corner("s"));
    EXPECT_EQ(names(tapped), "Prs");
    tapped.takeLine(line);
    tapped.remove();
    tapped.remove();
    tapped.remove();
    EXPECT_EQ(names(tapped), "Pqr");
    tapped.remove();
    EXPECT_EQ(names(tapped), "Pq") << "as it was kept, corner by corner";

    TappedBoundary kept(line);
    kept.remove();
    EXPECT_EQ(names(kept), "ab") << "no arc without its end";
    kept.remove();
    kept.remove();
    EXPECT_FALSE(kept.canRemove());
}

TEST_F(ProjectSurfacesTest, ABoundaryMayBeALineWithItsArcs)
{
    // A half circle of radius 10 under the south half of the pyramid, on points without elevation.
    addFigure("EDGE",
        {{named("11", 0, 10, undefined), Straight}, {named("12", 10, 0, undefined), ArcThrough},
            {named("13", 20, 10, undefined), Straight}});
    const double expected = 6 * 50 * M_PI - 0.6 * 4 * (1000.0 / 3) * std::sin(M_PI / 4);
    const std::string text = report({ofPoints, {}, 0, lastFigure()});
    EXPECT_THAT(text, HasSubstr(QString("Net: %1 m³ cut").arg(expected, 0, 'f', 1).toStdString()));
    EXPECT_THAT(text, HasSubstr("Points without elevation, left out: 3"));
    EXPECT_THAT(text, testing::Not(HasSubstr("heights count as ground")));
}

TEST_F(ProjectSurfacesTest, ABoundaryOfPointsLeavesTheGroundAsItIs)
{
    const auto corner = [this](const QString &name) {
        Pnt point;
        EXPECT_TRUE(project.points().GetPointRecord(point, name)) << name.toStdString();
        return point;
    };
    // On the flank of the pyramid, each corner a metre above the ground: an edge along them would lift it.
    for (const Pnt &mark :
        {named("11", 2, 4, 3.4), named("12", 12, 4, 3.4), named("13", 12, 9, 6.4), named("14", 2, 9, 2.2)})
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = mark, .origin = PointOrigin::computed({}, PointOrigin::OfOther)}));
    TappedBoundary tapped;
    for (const char *name : {"11", "12", "5", "13", "14", "5"}) // the top by mistake, which a second tap takes out
        tapped.takePoint(corner(name));
    const auto isAsMeasured = testing::AllOf(HasSubstr("Net: 161.4 m³ cut"), HasSubstr("inside the boundary: 50.000"),
        testing::Not(HasSubstr("heights count as ground")));
    EXPECT_THAT(report({ofPoints, {}, 0, tapped.corners()}), isAsMeasured);

    coding.figures().InsertFigure(tapped.corners().toFigure());
    EXPECT_THAT(report({ofPoints, {}, 0, tapped.corners()}), isAsMeasured) << "a line beside the ground";
    addFigure("RIM",
        {{named("21", 4, 4, 2.4), Straight}, {named("22", 12, 4, 2.4), Straight}, {named("23", 12, 9, 5.4), Straight}});
    EXPECT_THAT(report({ofPoints, {}, 0, lastFigure()}), HasSubstr("heights count as ground"));
    ASSERT_TRUE(project.points().DeletePoint("11", false));
    EXPECT_THAT(report({ofPoints, {}, 0, tapped.corners()}), HasSubstr("A corner of the boundary was deleted"));
}

TEST_F(ProjectSurfacesTest, TellsWhatAReportHoldsAndLacksUnseen)
{
    const QString may = project.place().folder + "may.nvb";
    coding.figures().InsertFigure(Path{{{named("3", 20, 20, 0)}, {named("4", 0, 20, 0)}}}.toFigure());
    ASSERT_FALSE(surfaces->write(ofPoints, may, "May"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(may));
    surfaces->toggle("MAY");
    // June's pit is dug into May's heap, whose points are still there.
    ASSERT_FALSE(project.points().AddOrReplacePoint(
        {.record = named("5", 10, 10, 1), .origin = PointOrigin::asBefore(), .replace = true}));
    store(named("51", 10, 5, -3));
    // Rounded anew, as by a recomputation.
    ASSERT_FALSE(project.points().AddOrReplacePoint(
        {.record = named("1", 0.00005, 0, 0.00005), .origin = PointOrigin::asBefore(), .replace = true}));
    EXPECT_THAT(report({"MAY", ofPoints}), HasSubstr("Points that MAY has already: 4."));
    const QString june = project.place().folder + "june.nvb";
    ASSERT_FALSE(surfaces->write(ofPoints, june, "June"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(june));
    surfaces->toggle("JUNE");
    EXPECT_THAT(report({"JUNE", "MAY"}), HasSubstr("Points that MAY has already: 4."));
    store(named("61", 20, 0, undefined)); // has no height to compare
    project.points().TransformSelected({"1", "2", "3", "4"}, [](const PntXYZ &place) {
        return PntXYZ{place.x, place.y, place.z - 0.1};
    });
    const auto isOutOfDate = HasSubstr("Points that MAY has at another height: 5, by up to 5.000");
    for (const QString &second : {ofPoints, QString("JUNE"), QString()})
        EXPECT_THAT(report({"MAY", second}), isOutOfDate) << second.toStdString();
    ASSERT_FALSE(takeOutOfGround(project, {"2"}));
    EXPECT_THAT(report({"MAY", ofPoints}), isOutOfDate) << "June's ground does without it, but not May's";
    ASSERT_FALSE(project.points().EditPoints(
        {"2"}, [](CgPointQM &point) { point.setDTMAttribute(EnumDTMAttributeType::determinebyfeature); }));
    surfaces->applySettings({.maximumSide = 15});
    EXPECT_THAT(report({ofPoints}), HasSubstr("Left out by Limit triangle sides: 350.000"));
    const Path south{{{named("1", 0, 0, 0)}, {named("2", 20, 0, 0)}, {named("5", 10, 10, 1)}}};
    EXPECT_THAT(report({ofPoints, {}, 0, south}), HasSubstr("Left out by Limit triangle sides: 50.000"));
    surfaces->applySettings({.maximumSide = 1});
    EXPECT_THAT(report({ofPoints}),
        testing::AllOf(HasSubstr("No volume was computed"), HasSubstr("Left out by Limit triangle sides: 400.000")));
}

TEST_F(ProjectSurfacesTest, AVolumeTellsOfLinesThatASavedSurfaceLacks)
{
    const auto join = [this](const char *from, const char *to) {
        const auto vertex = [this](const char *name) { return PathVertex{*project.points().pointRecord(name)}; };
        coding.figures().InsertFigure(Path{{vertex(from), vertex(to)}}.toFigure());
    };
    store(named("6", 30, 10, 6));
    join("2", "3"); // across the ridge from 5 to 6
    ASSERT_FALSE(surfaces->write(ofPoints, project.place().folder + "may.nvb", "May"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(project.place().folder + "may.nvb"));
    surfaces->toggle("MAY");
    join("1", "2"); // along its edge
    EXPECT_THAT(report({"MAY", ofPoints}), testing::Not(HasSubstr("Lines joined since")));
    ASSERT_TRUE(coding.figures().DeleteFigure(*coding.figures().figures().front()));
    join("5", "6");
    EXPECT_THAT(report({"MAY", ofPoints}),
        HasSubstr("Lines joined since, up to 6.000m above or below it: the line from 5 to 6."));
    join("2", "3"); // the ground can't lie on both where they cross
    ASSERT_FALSE(surfaces->write(ofPoints, project.place().folder + "june.nvb", "June"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(project.place().folder + "june.nvb"));
    surfaces->toggle("JUNE");
    EXPECT_THAT(report({"JUNE", ofPoints}), testing::Not(HasSubstr("Lines joined since")));
}

TEST_F(ProjectSurfacesTest, ASavedSurfaceKnowsItsPointsByNameAndItsDay)
{
    const QString may = project.place().folder + "may.nvb", copy = folder.filePath("copy.nvb");
    const QStringList names{"1", "2", "3", "4", "5"};
    ASSERT_FALSE(surfaces->write(ofPoints, may, "May"));
    QFile file(may);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    ASSERT_TRUE(file.setFileTime(QDateTime(QDate(2001, 2, 3), QTime(4, 5)), QFile::FileModificationTime));
    file.close();
    ASSERT_FALSE(surfaces->AddSurfaceSet(may));
    surfaces->toggle("MAY");
    ASSERT_FALSE(surfaces->write("MAY", copy, "Copy"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(copy));
    surfaces->toggle("COPY");
    EXPECT_EQ(surfaces->othersOfItsPoints("COPY"), QStringList("MAY"));
    EXPECT_TRUE(surfaces->othersOfItsPoints(ofPoints).isEmpty());

    store(named("6", 0, 0, 4)); // a plan has another height there
    ASSERT_FALSE(
        project.points().EditPoints({"6"}, [](CgPointQM &point) { point.setTimeStamp("2001-01-31T08:00:00"); }));
    EXPECT_THAT(report({ofPoints, "MAY"}), testing::Not(HasSubstr("MAY has at another")));
    ASSERT_TRUE(project.points().DeletePoint("6", false));
    project.points().TransformSelected(names, [](const PntXYZ &place) {
        return PntXYZ{place.x + 0.03, place.y - 0.04, place.z + 0.12};
    });
    for (const char *saved : {"MAY", "COPY"})
        EXPECT_THAT(report({ofPoints, saved}),
            testing::AllOf(
                HasSubstr(
                    QString("%1 has at another place: 5, by up to 0.050m in plan and 0.120m").arg(saved).toStdString()),
                HasSubstr("As it was saved on "), testing::Not(HasSubstr("2001"))));
    // The same, but measured in a later month.
    ASSERT_FALSE(
        project.points().EditPoints(names, [](CgPointQM &point) { point.setTimeStamp("2999-01-31T08:00:00"); }));
    const auto isSeenAgain = HasSubstr("Measured again since MAY was saved, at the same place but up to 0.300m");
    EXPECT_THAT(report({ofPoints, "MAY"}),
        testing::AllOf(testing::Not(HasSubstr("at another place")), testing::Not(isSeenAgain)));
    ASSERT_FALSE(project.points().EditPoints({"1"},
        [](CgPointQM &point) { point.setEasting(east + 0.004), point.setNorthing(north), point.setElevation(0.3); }));
    EXPECT_THAT(report({ofPoints, "MAY"}), isSeenAgain) << "it may have been wrong before";

    project.job().units.SetDistanceUnits(unit::UsFoot);
    const auto failure = surfaces->AddSurfaceSet(may);
    ASSERT_TRUE(failure) << "its metres are no feet";
    EXPECT_THAT(failure->text.toStdString(), HasSubstr("may.nvb was saved in Metres"));
}

// Two feet lie a centimetre beyond the upper edge. The surface has them inside, where the points are not.
TEST_F(ProjectSurfacesTest, ASavedTrenchKnowsItsFeetBeyondTheEdge)
{
    const auto add = [this](const char *code, double inside, double beyond, double z) {
        const double south = 30 + inside, north = 31 - inside;
        std::vector<std::pair<Pnt, int>> corners;
        for (const auto &[x, y] : {std::pair(inside, south), {10., 30 - beyond}, {20 - inside, south},
                 {20 - inside, north}, {10., 31 + beyond}, {inside, north}})
            corners.push_back({named(code + QString::number(corners.size()), x, y, z, code), Straight});
        corners.push_back(corners.front());
        addFigure(code, corners);
    };
    for (const double x : {-5., 25.})
        store(named(QString::number(x), x, 45, 0));
    add("TOP", 0, 0, 0);
    const Path edge = lastFigure();
    add("BOT", 0.02, 0.01, -1.2);
    for (const VolumeQuestion &question : {VolumeQuestion{.top = ofPoints, .boundary = edge},
             {.top = ofPoints, .boundary = edge, .usesInsideAlone = true},
             {.top = ofPoints, .boundary = edge, .isToFoot = true}})
        EXPECT_THAT(report(question), HasSubstr("Net: 23.9 m³ fill"));
    ASSERT_FALSE(surfaces->write(ofPoints, project.place().folder + "may.nvb", "May"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(project.place().folder + "may.nvb"));
    surfaces->toggle("MAY");
    EXPECT_THAT(report({"MAY", ofPoints}), testing::Not(HasSubstr("at another place")));
}

TEST_F(ProjectSurfacesTest, TheSurfaceOfAProjectWithAnotherGeoidIsNamed)
{
    JobState &job = project.job();
    std::tie(job.coordinateSystem, job.geoid) = std::tuple("UTM83-32", "old.gtx");
    const QString march = folder.filePath("march.nvb"), copy = folder.filePath("copy.nvb");
    ASSERT_FALSE(surfaces->write(ofPoints, march, "March"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(march));
    surfaces->toggle("MARCH");
    job.geoid = "new.gtx";
    ASSERT_FALSE(surfaces->write("MARCH", copy, "Copy")) << "it keeps its heights";
    ASSERT_FALSE(surfaces->AddSurfaceSet(copy));
    surfaces->toggle("COPY");
    for (const char *saved : {"MARCH", "COPY"})
        EXPECT_TRUE(surfaces->faultsOf({ofPoints, saved}).isEmpty()) << "the points tell that nothing has changed";
    for (const auto &[name, x, y] : {std::tuple("1", 1, 1), {"2", 19, 1}, {"3", 19, 19}, {"4", 1, 19}, {"5", 9, 11}}) {
        ASSERT_TRUE(project.points().DeletePoint(name, false));
        store(named(QString("N") + name, x, y, 0.5));
    }
    for (const char *saved : {"MARCH", "COPY"})
        EXPECT_THAT(surfaces->faultsOf({ofPoints, saved}).join(u'|').toStdString(),
            HasSubstr(std::string("in ") + saved + " (old.gtx) than in this project (new.gtx)"));
    surfaces->selectForStaking("MARCH");
    EXPECT_THAT(surveyor.told.last().toStdString(), HasSubstr("stakes on it, may be wrong throughout"));
    job.geoid = "old.gtx";
    EXPECT_TRUE(surfaces->faultsOf({ofPoints, "MARCH"}).isEmpty());
    job.station.localization.heightShift = 0.05;
    EXPECT_THAT(
        surfaces->faultsOf({ofPoints, "MARCH"}).join(u'|').toStdString(), HasSubstr("(fitted to known points)"));
}

TEST_F(ProjectSurfacesTest, ASavedSurfaceWithAPostInItIsNamedOnceThatHasItsCode)
{
    const auto measure = [this](const QString &name, double x, double z, const QString &code) {
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named(name, x, 15, z, code), .origin = PointOrigin::measured(PointOrigin::OfGround)}));
    };
    const auto leaveOut = [this](const QString &code) {
        std::vector<GroundGroup> groups = groundGroups(project, coding);
        for (GroundGroup &group : groups)
            group.isIn = group.code != "POST" && group.code != code;
        ASSERT_FALSE(chooseGround(project, coding, groups));
    };
    measure("M1", 4, 0, "MEADOW"), measure("M2", 8, 0, "MEADOW"), measure("M3", 15, 0, "MEADOW");
    measure("P1", 12, 3, "MEADOW"), measure("P2", 10, 3, "POST");
    leaveOut("POST");
    const QString may = project.place().folder + "may.nvb";
    ASSERT_FALSE(surfaces->write(ofPoints, may, "May"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(may));
    surfaces->toggle("MAY");
    leaveOut("MEADOW");
    const auto isNamed = HasSubstr("ground in MAY, but have got a code since that is none: 1.");
    EXPECT_THAT(report({"MAY"}), testing::Not(isNamed)) << "June's ground has other codes";
    leaveOut("POST");
    surveyor.told.clear();
    ASSERT_FALSE(project.points().EditPoints({"P1"}, [](CgPointQM &point) { point.setCode("POST"); }));
    QCoreApplication::processEvents();
    EXPECT_THAT(surveyor.told.join(u'|').toStdString(), HasSubstr("may.nvb")) << "at once, too";
    leaveOut("MEADOW");
    EXPECT_THAT(report({"MAY"}), isNamed);
    // Its meadow was measured anew under the old names, and the other post is meadow now.
    ASSERT_FALSE(project.points().EditPoints({"P1", "P2"}, [](CgPointQM &point) { point.setCode("MEADOW"); }));
    ASSERT_FALSE(project.points().EditPoints(
        {"M1", "M2", "M3"}, [](CgPointQM &point) { point.setTimeStamp("2999-01-31T08:00:00"); }));
    EXPECT_THAT(report({"MAY"}), testing::Not(isNamed));
}

// They were left out of today's pit, and are missing from the ground of before.
TEST_F(ProjectSurfacesTest, NamesWhatWasLeftOutThoughItsCodeIsGround)
{
    for (const auto &[name, x] : {std::pair("M1", 4), {"M2", 8}})
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named(name, x, 15, 0, "MEADOW"), .origin = PointOrigin::measured(PointOrigin::OfGround)}));
    const auto isNamed = HasSubstr("though others of their code are in it: point M2");
    EXPECT_THAT(report({ofPoints}), testing::Not(isNamed));
    ASSERT_FALSE(takeOutOfGround(project, {"M2"}));
    EXPECT_THAT(report({ofPoints}), isNamed);
}

TEST_F(ProjectSurfacesTest, NeverAnswersWhileStaleAndEqualsAFreshSurface)
{
    EXPECT_DOUBLE_EQ(at(5, 10), 3);
    ASSERT_FALSE(project.points().AddOrReplacePoint(
        {.record = named("5", 10, 10, 8), .origin = PointOrigin::asBefore(), .replace = true}));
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
        QCoreApplication::processEvents(); // it is being built beside the window's thread
        if (x < 10) {
            EXPECT_DOUBLE_EQ(at(x, 8), 4);
            store(named(first + "a", x, 9, 4));
            QCoreApplication::processEvents();
        }
        store(named(second, x, 12, height)); // with a contour for each metre
    };
    storeWhileBuilding("6", "7", 5, 20);
    EXPECT_DOUBLE_EQ(at(5, 12), 20);
    const int contours = shown(drawn);
    QTest::qWait(50); // for the one without that point, which comes too late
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

TEST_F(ProjectSurfacesTest, ALineBesideTheGroundLeavesItAlone)
{
    for (const Pnt &computed : {named("11", 2, 5, 9), named("12", 18, 5, 9)})
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = computed, .origin = PointOrigin::computed({}, PointOrigin::OfOther)}));
    coding.figures().InsertFigure(Path{{{named("11", 2, 5, 9)}, {named("12", 18, 5, 9)}}}.toFigure());
    EXPECT_NEAR(at(10, 5), 3, 1e-9);
    // A measured line that touches it is still one up to there.
    coding.figures().InsertFigure(
        Path{{{named("1", 0, 0, 0)}, {named("5", 10, 10, 6)}, {named("12", 18, 5, 9)}}}.toFigure());
    EXPECT_NEAR(at(10, 5), 3, 1e-9);
}

TEST_F(ProjectSurfacesTest, AVolumeNamesOnlyTheBridgesThatAreInIt)
{
    DesignLayer layer(project, model, surveyor);
    ASSERT_TRUE(layer.bringIn(given("pad.xml", design), false, {}).isDone());
    surfaces->toggle("Pad");
    store(named("far", 120, 10, 0));
    const auto isNamed = HasSubstr("Not measured, between points far apart at its edge: 1000.000");
    EXPECT_THAT(report({ofPoints}), isNamed);
    EXPECT_THAT(report({ofPoints, "Pad"}), testing::AllOf(HasSubstr("300.0 m³ cut"), testing::Not(HasSubstr("far"))));
    const QString file = folder.filePath("saved.nvb");
    ASSERT_FALSE(surfaces->write(ofPoints, file, "SAVED"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(file));
    surfaces->toggle("SAVED");
    EXPECT_THAT(report({"SAVED"}), isNamed);
    EXPECT_THAT(report({"SAVED", "Pad"}), testing::Not(HasSubstr("far")));
}

TEST_F(ProjectSurfacesTest, ADesignKeepsItsOutlineOrSaysThatItDoesNot)
{
    DesignLayer layer(project, model, surveyor);
    ASSERT_TRUE(layer.bringIn(given("pad.xml", design), false, {}).isDone());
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
    // A newer version of the file has to be read so. What is staked to the surface goes on.
    ASSERT_TRUE(layer.bringIn(given("pad.xml", QByteArray(design).replace(" 3</P>", " 4</P>")), false, {}).isDone());
    EXPECT_EQ(surfaces->selected(), "Pad");
    EXPECT_DOUBLE_EQ(at(15, 10, "Pad"), 2);
    // And what was staked is compared with it while nobody looks at it.
    surfaces->toggle("Pad");
    EXPECT_EQ(surfaces->names(), QStringList{ofPoints});
    EXPECT_DOUBLE_EQ(at(15, 10, "Pad"), 2);
    ASSERT_TRUE(layer.bringIn(given("pad.xml", QByteArray(design).replace(" 3</P>", " 5</P>")), false, {}).isDone());
    EXPECT_DOUBLE_EQ(at(15, 10, "Pad"), 2.5);
}

TEST_F(ProjectSurfacesTest, WhatIsToBeStakedIsNoGroundUnlessItWasMeasured)
{
    using Role = EnumSurveyRoleType;
    const auto put = [this](const Pnt &point, const PointOrigin &origin, bool isByCode = false) {
        PointToStore stored{.record = point, .origin = origin};
        if (isByCode) // as earlier versions imported them
            stored.chosen
                = PointAttributes{.role = origin.role(), .dtmAttribute = EnumDTMAttributeType::determinebyfeature};
        ASSERT_FALSE(project.points().AddOrReplacePoint(stored));
    };
    put(named("M", 8, 5, 77), PointOrigin::measured(PointOrigin::OfGround));
    put(named("K", 12, 15, 5), PointOrigin::imported(Role::controlPoint));
    RawRecords adjustment = project.rawFile().records();
    adjustment.WriteAddPoint(named("M", 8, 5, 78)); // by a benchmark, say
    ASSERT_FALSE(project.Adjust(adjustment));
    const double ground = at(8, 15);
    int number = 100;
    for (const int role : {Role::toStakeOut, Role::stakedOut, Role::storedDuringStakeOut}) {
        for (const bool isByCode : {false, true})
            put(named(QString::number(++number), 8, 15, 50), PointOrigin::imported(role), isByCode);
    }
    addFigure("KERB", {{named("104", 8, 15, 50), Straight}, {named("106", 8, 15, 50), Straight}});
    StakingListQM &list = coding.stakingList();
    list.AddPoints({"M", "K"});
    // Found again by staking it out, and staked from the list, which is then cleared.
    put(named("S1", 11, 5, 66), PointOrigin::measured(PointOrigin::OfGround));
    put(named("S2", 14, 5, 55), PointOrigin::measured(PointOrigin::OfGround));
    put(named("S1-stake", 11, 5, 60), PointOrigin::staked("S1"));
    list.AddPoints({"S2"});
    list.MarkStaked("S2");
    list.RemovePoint("S2");
    for (const char *stage : {"live", "reopened"}) {
        SCOPED_TRACE(stage);
        EXPECT_EQ(at(8, 5), 78) << "it was measured before it was adjusted and listed";
        EXPECT_EQ(at(11, 5), 66) << "it was measured before it was staked";
        EXPECT_EQ(at(14, 5), 55) << "it was measured before it was listed, staked and taken off the list";
        EXPECT_EQ(at(8, 15), ground);
        EXPECT_EQ(at(12, 15), 5);
        EXPECT_THAT(report({ofPoints}), HasSubstr("Control points in Point Database: 1."));
        EXPECT_THAT(report({ofPoints}), HasSubstr("beside measured ones: "));
        reopen();
    }
    coding.stakingList().ClearList();
    EXPECT_EQ(at(8, 5), 78);
    EXPECT_EQ(at(8, 15), ground) << "points of earlier versions bend nothing when they leave the list";
    EXPECT_EQ(at(12, 15), 5);
}

TEST_F(ProjectSurfacesTest, SaysHowManyPointsTheStakingListKeepsOut)
{
    const auto keepsOut
        = [](const char *count) { return HasSubstr(std::string("on the staking list, left out: ") + count); };
    ASSERT_FALSE(project.points().AddOrReplacePoints({{.record = named("6", 5, 15, 9), .origin = PointOrigin::typed()},
        {.record = named("7", 15, 5, 9), .origin = PointOrigin::typed()},
        {.record = named("8", 15, 9, undefined), .origin = PointOrigin::typed()},
        {.record = named("9", 5, 5, 3), .origin = PointOrigin::measured(PointOrigin::OfGround)},
        {.record = named("10", 5, 9, 9), .origin = PointOrigin::imported(EnumSurveyRoleType::toStakeOut)}}));
    EXPECT_THAT(report({ofPoints}), testing::Not(keepsOut(""))) << "a design point was never taken for ground";
    coding.stakingList().AddPoints({"6", "7", "8", "9"});
    EXPECT_THAT(report({ofPoints}), keepsOut("2"));
    EXPECT_EQ(project.design().surfaces().leftOutPoints(), QStringList({"6", "7", "10"}));
    reopen();
    EXPECT_THAT(report({ofPoints}), keepsOut("2"));
    coding.stakingList().ClearList();
    EXPECT_THAT(report({ofPoints}), testing::Not(keepsOut("")));
    EXPECT_EQ(surfaces->find(ofPoints)->groundRemarks(), QStringList());
    coding.stakingList().AddPoints({"1", "2", "3", "4", "5"});
    EXPECT_THAT(report({ofPoints}), HasSubstr("no triangles")) << "only 9 was measured";
    EXPECT_EQ(surfaces->find(ofPoints)->groundRemarks().size(), 2) << "the page of the surfaces says that, and why";
}

TEST_F(ProjectSurfacesTest, SaysWhereEllipsoidalHeightsMeetElevations)
{
    const auto measure = [this](const QString &name, double x, double y, double height) {
        ASSERT_FALSE(project.points().AddOrReplacePoint({.record = named(name, x, y, height),
            .origin = PointOrigin::measured(PointOrigin::OfGround),
            .replace = true,
            .position = GnssPosition{48, 11, height}}));
    };
    const auto counts = [](const char *kinds) { return HasSubstr(std::string("Heights don't match: ") + kinds); };
    const auto isSilent = testing::Not(HasSubstr("llipsoidal"));
    EXPECT_THAT(report({ofPoints, {}, 3}), isSilent);
    measure("5", 10, 10, 42);
    EXPECT_THAT(report({ofPoints, {}, 3}), testing::StartsWith("Heights don't match: 1 ellipsoidal, 4 as elevation"));
    EXPECT_THAT(surfaces->infoText(ofPoints).toStdString(), counts("1 ellipsoidal"));

    for (const auto &[name, x, y] : {std::tuple("1", 0, 0), {"2", 20, 0}, {"3", 20, 20}, {"4", 0, 20}})
        measure(name, x, y, 36);
    EXPECT_THAT(report({ofPoints, {}, 3}), HasSubstr("an elevation from a plan"));
    DesignLayer layer(project, model, surveyor);
    ASSERT_TRUE(layer.bringIn(given("pad.xml", design), false, {}).isDone());
    surfaces->toggle("Pad");
    EXPECT_THAT(report({"Pad", ofPoints}), counts("5 ellipsoidal, 5 as elevation"));
}

TEST_F(ProjectSurfacesTest, WhatIsChosenToBeNoGroundIsNoneInAFileEither)
{
    coding.stakingList().AddPoints({"1", "2"});
    ASSERT_FALSE(project.points().AddOrReplacePoint(
        {.record = named("9", 5, 5, 3), .origin = PointOrigin::measured(PointOrigin::OfGround)}));
    std::vector<GroundGroup> groups = groundGroups(project, coding);
    for (GroundGroup &group : groups)
        group.isIn = group.role == EnumSurveyRoleType::measured;
    ASSERT_FALSE(chooseGround(project, coding, groups));
    for (const char *name : {"1", "2", "3"})
        EXPECT_EQ(project.points().FindPoint(name)->dtmAttributeInFile(), EnumDTMAttributeType::donotinclude) << name;
    EXPECT_EQ(project.points().FindPoint("9")->dtmAttributeInFile(), EnumDTMAttributeType::ground);
}

TEST_F(ProjectSurfacesTest, APointOfTheGroundThatIsReplacedLeavesNoHole)
{
    const PointOrigin measured = PointOrigin::measured(PointOrigin::OfGround);
    const auto put = [this](const PointOrigin &origin, const QString &code = "RT", const QString &name = "11") {
        ASSERT_FALSE(coding.store({.record = named(name, 3, 5, 2, code), .origin = origin, .replace = true}));
    };
    put(measured), put(measured, "RT", "12"), put(measured, "TREE", "13");
    std::vector<GroundGroup> groups = groundGroups(project, coding);
    for (GroundGroup &group : groups)
        group.isIn = group.code == "RT";
    ASSERT_FALSE(chooseGround(project, coding, groups));
    const struct {
        const char *name;
        PointOrigin origin;
        const char *code;
        int ground;
    } rows[] = {{"mean", PointOrigin::computed({"11", "12"}, PointOrigin::OfGround), "RT", 2},
        {"typed without its code", PointOrigin::typed(), "", 2}, {"measured again", measured, "RT", 2},
        {"checked while staking", PointOrigin::staked({}), "RT", 2}, {"once more", PointOrigin::staked({}), "RT", 2},
        {"aloft", PointOrigin::computed({"12"}, PointOrigin::OfOther), "RT", 1}, {"on the ground", measured, "RT", 2},
        {"something else", PointOrigin::typed(), "TREE", 1}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        put(row.origin, row.code);
        EXPECT_EQ(countGround(project, coding).first, row.ground);
        ASSERT_FALSE(project.Replay(ReplayMode::RecomputeAll));
        reopen();
        EXPECT_EQ(countGround(project, coding).first, row.ground);
        put(PointOrigin::staked({}), "RT", "15");
        EXPECT_EQ(GroundRule(project, coding).waits(*project.points().FindPoint("15")),
            QByteArray(row.name).contains("once") || QByteArray(row.name).contains("staking"))
            << "as the stakes of its kind that are ground";
        ASSERT_FALSE(project.points().DeletePoints({"15"}, project.rawFile().records()));
    }
    put(PointOrigin::computed({"11", "12"}, PointOrigin::OfGround), "RT", "14");
    EXPECT_EQ(countGround(project, coding).first, 1) << "a new computed point waits to be chosen";
}

TEST_F(ProjectSurfacesTest, ARevisedListLeavesNoHoleWhateverKindItsPointsAreOf)
{
    using Role = EnumSurveyRoleType;
    const auto import = [this](const char *name, double x, int role, const char *code = "SLAB") {
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named(name, x, 5, 2, code), .origin = PointOrigin::imported(role), .replace = true}));
    };
    const auto choose = [this] {
        std::vector<GroundGroup> groups = groundGroups(project, coding);
        for (GroundGroup &group : groups)
            group.isIn = group.code == "SLAB";
        ASSERT_FALSE(chooseGround(project, coding, groups));
    };
    const int kinds[]
        = {Role::toStakeOut, Role::userEnteredPoint, Role::controlPoint, Role::calculated, Role::measured};
    for (const int before : kinds) {
        for (const int after : kinds) {
            SCOPED_TRACE(testing::Message() << before << " replaced by " << after);
            import("21", 3, before), import("22", 4, before);
            choose();
            ASSERT_EQ(countGround(project, coding).first, 2);
            const bool wasMeasured = before == Role::measured;
            import("21", wasMeasured ? 3.9 : 13, after);
            EXPECT_EQ(countGround(project, coding).first, 2);
            ASSERT_FALSE(project.Replay(ReplayMode::RecomputeAll));
            EXPECT_EQ(countGround(project, coding).first, 2);
            if (wasMeasured && after != Role::measured) {
                import("22", 7, after, "");
                EXPECT_EQ(countGround(project, coding).first, 1) << "a plan that has something else by that number";
            }
            ASSERT_FALSE(project.points().DeletePoints({"21", "22"}, project.rawFile().records()));
        }
    }
    for (const int kind : {Role::userEnteredPoint, Role::toStakeOut}) {
        import("21", 3, kind);
        choose();
        import("22", 7, kind), import("23", 8, kind, "LAMP");
        EXPECT_EQ(countGround(project, coding).first, 2) << "the revised plan has another corner";
        ASSERT_FALSE(project.points().DeletePoints({"21", "22", "23"}, project.rawFile().records()));
    }
}

TEST_F(ProjectSurfacesTest, ADesignThatIsStakedOutStaysInItsSurface)
{
    ASSERT_FALSE(keepGround(project, coding));
    ASSERT_EQ(countGround(project, coding).first, 5);
    StakingListQM &list = coding.stakingList();
    const auto expectAll = [this](const char *stage) { EXPECT_EQ(countGround(project, coding).first, 5) << stage; };
    list.AddPoints({"1", "2", "3"});
    expectAll("listed");
    list.MarkStaked("1");
    ASSERT_FALSE(coding.store({.record = named("S4", 0, 20, 1), .origin = PointOrigin::staked("4")}));
    expectAll("staked");
    list.RemovePoint("2");
    reopen();
    coding.stakingList().ClearList();
    expectAll("off the list");
    ASSERT_FALSE(project.Replay(ReplayMode::RecomputeAll));
    expectAll("computed anew");
}

TEST_F(ProjectSurfacesTest, ATypedHeapIsGroundAndAPillarIsNotHoweverManyPointsWereMeasured)
{
    using Role = EnumSurveyRoleType;
    const auto put = [this](const QString &name, double x, double y, double z, const PointOrigin &origin) {
        ASSERT_FALSE(project.points().AddOrReplacePoint({.record = named(name, x, y, z), .origin = origin}));
    };
    EXPECT_FALSE(isGroundOpen(project, coding));
    put("PILLAR", 30, 5, 30, PointOrigin::imported(Role::controlPoint));
    EXPECT_TRUE(isGroundOpen(project, coding));
    EXPECT_FALSE(groundGroups(project, coding).front().isIn);
    put("NAIL", 32, 5, 0.1, PointOrigin::imported(Role::controlPoint));
    put("PEG", 6, 25, 0, PointOrigin::staked("1"));
    for (int i = 0; i < 12; ++i) {
        put(QString::number(11 + i), 24 + 3 * (i % 4), 2 + 6 * (i / 4), 0.1 * (i % 3),
            PointOrigin::measured(PointOrigin::OfGround));
        SCOPED_TRACE(i + 1);
        EXPECT_TRUE(isGroundOpen(project, coding));
        for (const GroundGroup &group : groundGroups(project, coding)) {
            const bool isOut = group.standsOff || group.role == Role::storedDuringStakeOut;
            EXPECT_EQ(group.names == QStringList("PILLAR"), group.standsOff) << group.names.join(u' ').toStdString();
            EXPECT_EQ(group.isIn, !isOut) << group.names.join(u' ').toStdString();
            EXPECT_EQ(group.whyOut().isEmpty(), group.isIn);
        }
    }
    // The middle between two corners of a roof is no ground either, but that between two points of the ground is.
    put("RIDGE", 28, 8, 9, PointOrigin::computed({"PILLAR"}, PointOrigin::OfGround));
    put("MIDDLE", 28.5, 8, 0.1, PointOrigin::computed({"11", "12"}, PointOrigin::OfGround));
    for (const GroundGroup &group : groundGroups(project, coding))
        if (group.role == Role::calculated)
            EXPECT_EQ(group.names, QStringList(group.isIn ? "MIDDLE" : "RIDGE"));
    // A design that came in as typed points is known by its stakes.
    for (const char *pile : {"P-1", "P-2"})
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named(pile, 30 + pile[2] % 2, 8, 0.2, "PILE"), .origin = PointOrigin::typed()}));
    const auto isIn = [this](const char *code) {
        const std::vector<GroundGroup> groups = groundGroups(project, coding);
        return std::ranges::find(groups, code, &GroundGroup::code)->isIn;
    };
    EXPECT_TRUE(isIn("PILE"));
    put("PEG2", 31.02, 8, 0.15, PointOrigin::staked({}));
    EXPECT_FALSE(isIn("PILE"));
    // The ground has no code either, and comes back without the pegs.
    const auto choose = [this](bool takesGround) {
        std::vector<GroundGroup> groups = groundGroups(project, coding);
        for (GroundGroup &group : groups)
            group.isIn = takesGround && group.role == Role::measured;
        ASSERT_FALSE(chooseGround(project, coding, groups));
    };
    for (const bool takesGround : {true, false, true})
        choose(takesGround);
    EXPECT_EQ(countGround(project, coding).first, 12);
}

TEST_F(ProjectSurfacesTest, WhatIsGroundMeetsTheGroundAround)
{
    for (int i = 0; i < 36; ++i) { // a slope, as rough as grass
        const double x = 100 + 8 * (i % 6), y = 8 * (i / 6);
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named(QString("G%1").arg(i), x, y, 0.1 * x + 0.02 * (i % 3), "GR"),
                .origin = PointOrigin::measured(PointOrigin::OfGround)}));
    }
    const struct {
        const char *name, *code;
        double x, y, above;
        bool isIn;
    } rows[] = {{"Q1", "SAND", 115, 15, 0.4, false}, {"Q2", "SAND", 120, 15, 0.4, false},
        {"Q3", "SAND", 150, 15, 0.4, false}, {"W1", "", 113, 22, -1.2, false}, {"W2", "", 129, 22, -1.2, false},
        {"TOE1", "HEAP", 117, 25, 0, true}, {"TOE2", "HEAP", 125, 25, 0, true}, {"TOP", "HEAP", 121, 27, 1.5, true},
        {"BESIDE", "KERB", 150, 20, 0.5, true}};
    for (const auto &row : rows)
        store(named(row.name, row.x, row.y, 0.1 * row.x + row.above, row.code));
    const std::vector<GroundGroup> groups = groundGroups(project, coding);
    for (const auto &row : rows) {
        const auto its = std::ranges::find_if(groups, [&](auto &group) { return group.names.contains(row.name); });
        ASSERT_NE(its, groups.end()) << row.name;
        EXPECT_EQ(its->isIn, row.isIn) << row.name;
    }
    for (int i = 0; i < 30; ++i)
        store(named(QString("T%1").arg(i), 200 + i, 5 * (i % 7), 0, "SAND"));
    for (const GroundGroup &group : groundGroups(project, coding))
        EXPECT_TRUE(group.isIn) << "the measured ones may be walls on that ground";
}

TEST_F(ProjectSurfacesTest, TheSurveyorChoosesWhatIsGround)
{
    using Role = EnumSurveyRoleType;
    const auto measure = [this](const QString &name, double x, double y, double z, const QString &code) {
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named(name, x, y, z, code), .origin = PointOrigin::measured(PointOrigin::OfGround)}));
    };
    EXPECT_FALSE(isGroundOpen(project, coding)) << "typed points alone are the ground";
    for (int i = 0; i < 6; ++i)
        measure(QString::number(11 + i), 3 + i, 5, 3, "");
    measure("21", 10, 15, 9, "TREE");
    measure("22", 12, 15, 9, "tree"); // from a file

    std::vector<GroundGroup> groups = groundGroups(project, coding);
    ASSERT_EQ(groups.size(), 3u);
    EXPECT_EQ(groups[0].count, 6);
    EXPECT_TRUE(groups[0].isIn);
    EXPECT_EQ(groups[1].role, Role::userEnteredPoint);
    EXPECT_TRUE(groups[1].isOpen && groups[1].isIn);
    EXPECT_EQ(groups[2].code, "TREE");
    groups[2].isIn = false;
    EXPECT_TRUE(isGroundOpen(project, coding));
    ASSERT_FALSE(chooseGround(project, coding, groups));
    EXPECT_EQ(countGround(project, coding), std::pair(11, 13));
    measure("23", 14, 15, 9, "TREE");
    EXPECT_FALSE(isGroundOpen(project, coding));
    EXPECT_EQ(countGround(project, coding), std::pair(11, 14)) << "the next tree is no ground either";

    groups = groundGroups(project, coding);
    for (GroundGroup &group : groups) {
        EXPECT_FALSE(group.isOpen) << "he has said so";
        group.isIn = group.code.isEmpty();
    }
    ASSERT_FALSE(chooseGround(project, coding, groups));
    for (const char *stage : {"live", "reopened"}) {
        SCOPED_TRACE(stage);
        EXPECT_EQ(countGround(project, coding), std::pair(11, 14));
        EXPECT_FALSE(groundGroups(project, coding).front().isOpen);
        EXPECT_THAT(report({ofPoints}), testing::Not(HasSubstr("beside measured ones")));
        ASSERT_FALSE(project.Replay(ReplayMode::RecomputeAll));
        EXPECT_EQ(countGround(project, coding), std::pair(11, 14));
        reopen();
    }
    ASSERT_FALSE(project.points().AddOrReplacePoint(
        {.record = named("MID", 10, 12, 40), .origin = PointOrigin::computed({"1", "2"}, PointOrigin::OfGround)}));
    measure("31", 9, 5, 0, "");
    measure("32", 16, 15, 9, "WALL, OLD");
    surfaces->applySettings({});
    EXPECT_EQ(countGround(project, coding), std::pair(12, 17))
        << "a midpoint and a new code wait until they are chosen";
    EXPECT_THAT(report({ofPoints}), HasSubstr(": points MID, 32"));
    const QString lacking = project.design().surfaces().shownContours([](double, const auto &) {});
    EXPECT_TRUE(lacking.endsWith(": points MID, 32.")) << lacking.toStdString();
    EXPECT_EQ(project.design().surfaces().leftOutPoints(), QStringList({"21", "22", "23", "MID", "32"}));
    EXPECT_TRUE(isGroundOpen(project, coding)) << "nobody has said whether the new code is ground";
    groups = groundGroups(project, coding);
    for (GroundGroup &group : groups) {
        EXPECT_EQ(group.isIn, group.used > 0) << group.code.toStdString();
        group.isIn = true;
    }
    ASSERT_FALSE(chooseGround(project, coding, groups));
    EXPECT_EQ(countGround(project, coding), std::pair(17, 17));
    measure("33", 15, 15, 9, "DITCH");
    EXPECT_EQ(countGround(project, coding), std::pair(17, 18)) << "not ticked, though he had left no code out";
    groups = groundGroups(project, coding);
    for (GroundGroup &group : groups)
        group.isIn = group.code != "DITCH";
    ASSERT_FALSE(chooseGround(project, coding, groups, true));
    EXPECT_FALSE(isGroundOpen(project, coding)) << "he has said that the ditch is none";
    measure("34", 15, 16, 9, "ditch");
    measure("35", 15, 17, 9, "BANK");
    reopen();
    EXPECT_TRUE(takesLaterCodes(project));
    EXPECT_EQ(countGround(project, coding), std::pair(18, 20)) << "all new codes, but no ditch";
    EXPECT_THAT(report({ofPoints}), HasSubstr("by code: none 13, TREE 3, BANK 1, WALL, OLD 1"));
    ASSERT_FALSE(project.points().EditPoints({"35"}, [](CgPointQM &point) { point.setCode("DITCH"); }));
    ASSERT_FALSE(project.points().EditPoints({"33"}, [](CgPointQM &point) { point.setCode("TREE"); }));
    EXPECT_THAT(report({ofPoints}), HasSubstr("by code: none 13, TREE 4, WALL, OLD 1"));

    ASSERT_FALSE(project.points().EditPoints(
        {"21", "23"}, [](CgPointQM &point) { point.setDTMAttribute(EnumDTMAttributeType::donotinclude); }));
    groups = groundGroups(project, coding);
    const auto trees = std::ranges::find(groups, "TREE", &GroundGroup::code);
    ASSERT_NE(trees, groups.end());
    EXPECT_EQ(std::pair(trees->used, trees->names), std::pair(2, QStringList{"22", "33"}));
}

TEST_F(ProjectSurfacesTest, AVolumeTellsOfNewCodesThatNobodyHasTicked)
{
    int count = 0;
    const auto measure = [&](const QString &code, double x, double y, double z) {
        ASSERT_FALSE(project.points().AddOrReplacePoint({.record = named(QString::number(++count + 10), x, y, z, code),
            .origin = PointOrigin::measured(PointOrigin::OfGround)}));
    };
    const auto chooseAsOffered = [this] { ASSERT_FALSE(chooseGround(project, coding, groundGroups(project, coding))); };
    for (const double x : {200., 213., 227., 240.})
        for (const double y : {0., 13., 27., 40.})
            measure("GR", x, y, 50);
    chooseAsOffered();
    VolumeQuestion question{.top = ofPoints, .elevation = 50, .boundary = Path()};
    for (const auto &[east, north] : {std::pair(-6, -6), {-6, 6}, {6, 6}, {6, -6}})
        question.boundary->vertices.push_back({named({}, 220 + east, 20 + north, 50)});
    for (const double x : {216., 224.})
        for (const double y : {16., 24.})
            measure("HOUSE", x, y, 51.2);
    chooseAsOffered();
    EXPECT_THAT(report(question), testing::Not(HasSubstr("HOUSE 4."))) << "no ground anywhere";
    chooseAsOffered();
    measure("GR", 220, 20, 48);
    for (const auto &[code, half, height] : {std::tuple("TOP", 5, 50), {"TOE", 3, 48}})
        for (const auto &[east, north] : {std::pair(-1, -1), {-1, 1}, {1, 1}, {1, -1}})
            measure(code, 220 + east * half, 20 + north * half, height);
    chooseAsOffered();
    const auto isTold = HasSubstr("130.7 m³ fill. That is: TOE 4, TOP 4."); // by the formula of a frustum
    EXPECT_THAT(report(question), isTold);
    reopen();
    EXPECT_THAT(report(question), isTold);
    chooseAsOffered();
    EXPECT_THAT(report(question), testing::Not(isTold)) << "he has left them out twice";
}

TEST_F(ProjectSurfacesTest, AVolumeTellsWhatBuildingsTheGroundWasMeasuredAround)
{
    struct Row {
        const char *name, *code, *day; // of the line
        double area = 0; // that is told
        bool hasGroundInside = false, hasInnerEdge = false, hasOuterEdge = false;
        double beside = 0.1; // the inner edge
        double rise = 0; // to the outer edge
        enum { Line, Corners, Drawing } known = Line;
    };
    const Row rows[] = {{"a hall in the yard", "HALL", "02", 392.04}, {"a basement, built in the pit", "WALL", "12"},
        {"a plot, measured all over", "PLOT", "02", 0, true}, {"a plan's house, yet to be built", "PLAN", "02"},
        {"the bottom of a pit", "GR", "02"}, {"the layer below", "SUB", "02", 0, false, true},
        {"a house with a path all round", "HOUSE", "02", 392.04, false, true, true},
        {"a lawn between them", "LAWN", "02", 400, false, true, true, 1},
        {"a foundation on a pit's bottom, which has a line", "BASE", "02", 0, false, true, true, 0.1, 10},
        {"a house's corners", "CORNER", "02", 400, false, true, true, 0.1, 0, Row::Corners},
        {"a house of the plan", "DRAWN", "02", 400, false, true, true, 0.1, 0, Row::Drawing},
        {"a drawn bed, measured", "BED", "02", 0, true, true, true, 0.1, 0, Row::Drawing},
        {"a drawn foundation on a pit's bottom", "SLAB", "02", 0, false, true, true, 0.1, 10, Row::Drawing}};
    std::vector<Path> drawn;
    surfaces->setDrawings([&drawn] { return DrawnDesign(std::make_shared<const DrawnLines>(drawn), 5); });
    double east = 0;
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        east += 100;
        int count = 0;
        const auto put = [&](const QString &code, const QString &day, double x, double y, double z) {
            const Pnt point = named(QString("%1%2.%3").arg(row.code).arg(east).arg(++count), east + x, y, z, code);
            const PointOrigin origin
                = code == "PLAN" ? PointOrigin::typed() : PointOrigin::measured(PointOrigin::OfGround);
            EXPECT_FALSE(project.points().AddOrReplacePoint({.record = point, .origin = origin}));
            EXPECT_FALSE(project.points().EditPoints(
                {point.name}, [&day](CgPointQM &its) { its.setTimeStamp("2001-05-" + day + "T08:30:00"); }));
            return point;
        };
        Path edge, line;
        for (const auto &[x, y] : {std::pair(10, 10), {10, 30}, {30, 30}, {30, 10}})
            edge.vertices.push_back({put("GR", "02", x, y, 2)});
        edge.vertices.push_back(edge.vertices.front());
        if (row.hasInnerEdge)
            coding.figures().InsertFigure(edge.toFigure());
        edge = {};
        for (const auto &[x, y] : {std::pair(0, 0), {0, 20}, {0, 40}, {20, 40}, {40, 40}, {40, 20}, {40, 0}, {20, 0}})
            edge.vertices.push_back({put("GR", "02", x, y, 2 + row.rise)});
        edge.vertices.push_back(edge.vertices.front());
        if (row.hasOuterEdge)
            coding.figures().InsertFigure(edge.toFigure());
        if (row.hasGroundInside)
            put("GR", "02", 20, 20, 2);
        const double low = 10 + row.beside, high = 30 - row.beside;
        for (const auto &[x, y] : {std::pair(low, low), {low, high}, {high, high}, {high, low}})
            line.vertices.push_back(
                {row.known == Row::Drawing ? named({}, east + x, y, 0) : put(row.code, row.day, x, y, 2)});
        line.vertices.push_back(line.vertices.front());
        if (row.known == Row::Drawing)
            drawn.push_back(line);
        for (int twice = 0; row.known == Row::Line && twice < 2; ++twice) // the roof above the walls
            coding.figures().InsertFigure(line.toFigure());
        std::vector<GroundGroup> groups = groundGroups(project, coding);
        for (GroundGroup &group : groups)
            group.isIn = group.code == "GR";
        ASSERT_FALSE(chooseGround(project, coding, groups));
        const QString saved = row.code, file = folder.filePath(saved + ".nvb");
        ASSERT_FALSE(surfaces->write(ofPoints, file, saved));
        ASSERT_FALSE(surfaces->AddSurfaceSet(file));
        surfaces->toggle(saved);
        VolumeQuestion question{.elevation = 1, .boundary = Path()};
        for (const auto &[x, y] : {std::pair(0, 0), {0, 40}, {40, 40}, {40, 0}})
            question.boundary->vertices.push_back({named({}, east + x, y, 0)});
        for (const QString &top : {ofPoints, saved}) {
            question.top = top;
            const std::string told = report(question);
            const auto has = [](const char *text, double value, int decimals) {
                return HasSubstr(QString(text).arg(value, 0, 'f', decimals).toStdString());
            };
            if (row.area == 0) {
                EXPECT_THAT(told, testing::Not(HasSubstr("measured around")));
                continue;
            }
            EXPECT_THAT(told, HasSubstr("Net: 1600.0 m³ cut"));
            EXPECT_THAT(told, has("measured around: %1", row.area, 3));
            EXPECT_THAT(told, has("Without that: %1 m³ cut", 1600 - row.area, 1));
        }
    }
}

TEST_F(ProjectSurfacesTest, ACodeThatIsTickedIsInTheSurfaceAtOnce)
{
    for (const auto &[name, code, z] : {std::tuple("POST", "FENCE", 30.), {"BED", "DITCH", 1.}}) {
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named(name, 10, 5, z, code), .origin = PointOrigin::measured(PointOrigin::OfGround)}));
        EXPECT_EQ(at(10, 5), z == 1 ? 3 : 30) << name;
        std::vector<GroundGroup> groups = groundGroups(project, coding);
        for (GroundGroup &group : groups)
            group.isIn = group.code != "FENCE";
        ASSERT_FALSE(chooseGround(project, coding, groups));
        EXPECT_EQ(at(10, 5), z == 1 ? 1 : 3) << name;
    }
}

TEST_F(ProjectSurfacesTest, LaterPointsOfAListAreGroundWhereTheirCodeIs)
{
    const auto import = [this](const QString &name, double x, double z, const QString &code) {
        ASSERT_FALSE(
            project.points().AddOrReplacePoint({.record = named(name, x, 5, z, code), .origin = PointOrigin::typed()}));
    };
    import("G1", 4, 1, "GR"), import("G2", 8, 1, "GR"), import("ROOF", 6, 30, "GR"), import("MARK", 12, 0, "BM");
    ASSERT_FALSE(project.points().AddOrReplacePoint(
        {.record = named("K1", 3, 9, 0, "KERB"), .origin = PointOrigin::measured(PointOrigin::OfGround)}));
    std::vector<GroundGroup> groups = groundGroups(project, coding);
    for (GroundGroup &group : groups)
        group.isIn = (group.code == "GR" && !group.standsOff) || group.code.isEmpty();
    ASSERT_FALSE(chooseGround(project, coding, groups));
    EXPECT_EQ(countGround(project, coding), std::pair(7, 10));
    import("G3", 10, 1, "gr"), import("MARK2", 14, 0, "BM");
    for (const char *stage : {"live", "reopened"}) {
        SCOPED_TRACE(stage);
        EXPECT_EQ(countGround(project, coding), std::pair(8, 12));
        EXPECT_FALSE(isGroundOpen(project, coding)) << "he has said so";
        EXPECT_THAT(report({ofPoints}), HasSubstr(": point MARK2\n")) << "the kerb was answered";
        reopen();
    }
    import("ROOF2", 9, 40, "GR");
    EXPECT_TRUE(isGroundOpen(project, coding)) << "far off the ground";
}

TEST_F(ProjectSurfacesTest, AChoiceThatIsLeftAsItIsTakesNoInvertIn)
{
    ASSERT_FALSE(project.points().AddOrReplacePoint(
        {.record = named("G1", 5, 5, 3), .origin = PointOrigin::measured(PointOrigin::OfGround)}));
    ASSERT_FALSE(chooseGround(project, coding, groundGroups(project, coding)));
    store(named("MH1", 5, 10, -2));
    EXPECT_THAT(report({ofPoints}), HasSubstr("until chosen as ground under Data, Surfaces: point MH1"));
    const std::vector<GroundGroup> groups = groundGroups(project, coding);
    const auto invert = std::ranges::find(groups, QStringList("MH1"), &GroundGroup::names);
    ASSERT_NE(invert, groups.end()) << "beside the known points that are ground";
    EXPECT_FALSE(invert->whyOut().isEmpty());
    ASSERT_FALSE(chooseGround(project, coding, groups));
    EXPECT_EQ(countGround(project, coding), std::pair(6, 7));
    EXPECT_THAT(report({ofPoints}), testing::Not(HasSubstr("MH1"))) << "he has seen it";
    std::vector<GroundGroup> all = groundGroups(project, coding);
    for (GroundGroup &group : all)
        group.isIn = true;
    ASSERT_FALSE(chooseGround(project, coding, all));
    EXPECT_EQ(countGround(project, coding), std::pair(7, 7)) << "he thinks otherwise";
}

TEST_F(ProjectSurfacesTest, WhatLiesOutsideTheToeOfAHeapDoesNotChangeIt)
{
    const Path toe{{{named("1", 0, 0, 0)}, {named("2", 20, 0, 0)}, {named("3", 20, 20, 0)}, {named("4", 0, 20, 0)}}};
    Path closed = toe; // as a line around it is stored
    closed.vertices.push_back(toe.vertices.front());
    const auto isHeap = HasSubstr("Net: 800.0 m³ cut");
    const auto insideAlone = [this](const Path &boundary) {
        return report({.top = ofPoints, .boundary = boundary, .usesInsideAlone = true});
    };
    EXPECT_THAT(insideAlone(toe), isHeap);
    store(named("6", 10, -4, 12)); // a roof
    EXPECT_THAT(insideAlone(closed), isHeap);
    addFigure("WALL", {{named("7", 12, -2, 9), Straight}, {named("5", 10, 10, 6), Straight}});
    EXPECT_THAT(insideAlone(toe), testing::AllOf(isHeap, HasSubstr("With the points outside: ")));
    const VolumeQuestion withAll{ofPoints, {}, 0, toe};
    EXPECT_THAT(report(withAll),
        testing::AllOf(
            testing::Not(HasSubstr("\nNet: 800.0 m³ cut")), HasSubstr("Without the points outside: 800.0 m³ cut")));
    EXPECT_EQ(surfaces->names(), QStringList{ofPoints}) << "no other surface stays behind";
}

// Their tops may be as high as the floor will be, and are no ground from which its corners would stand off.
TEST_F(ProjectSurfacesTest, CornersBetweenBatterBoardsStandOffTheGround)
{
    const auto put
        = [this](const QString &name, double x, double y, double z, const char *code, const PointOrigin &origin) {
              ASSERT_FALSE(project.points().AddOrReplacePoint(
                  {.record = named(name, x, y, z, code), .origin = origin, .replace = true}));
          };
    for (int i = 0; i < 25; ++i)
        put(QString("G%1").arg(i), 100 + 6 * (i % 5), 6 * (i / 5), 0, "GR",
            PointOrigin::measured(PointOrigin::OfGround));
    for (int i = 0; i < 4; ++i) {
        const double x = i < 2 ? 105 : 119, y = i % 2 == 0 ? 7 : 16, out = 1.5;
        const QString corner = QString("H%1").arg(i);
        put(corner, x, y, 0.6, "HOUSE", PointOrigin::typed());
        for (const PointOrigin &origin : {PointOrigin::measured(PointOrigin::OfGround), PointOrigin::staked(corner)}) {
            put(corner + "a", i < 2 ? x - out : x + out, y, 0.35, "", origin);
            put(corner + "b", x, i % 2 == 0 ? y - out : y + out, 0.35, "", origin);
        }
    }
    const std::vector<GroundGroup> groups = groundGroups(project, coding);
    const auto house = std::ranges::find(groups, QString("HOUSE"), &GroundGroup::code);
    ASSERT_NE(house, groups.end());
    EXPECT_TRUE(house->standsOff);
    EXPECT_FALSE(house->isIn);
}

TEST_F(ProjectSurfacesTest, TheCornersOfAPlanAreGroundOnlyIfTheSurveyorSaysSo)
{
    for (int i = 0; i < 9; ++i)
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named(QString("G%1").arg(i), 100 + 10 * (i % 3), 10 * (i / 3), 0, "GR"),
                .origin = PointOrigin::measured(PointOrigin::OfGround)}));
    Path pit;
    for (const auto &[name, x, y] : {std::tuple("Q1", 105, 5), {"Q2", 115, 5}, {"Q3", 115, 15}, {"Q4", 105, 15}})
        pit.vertices.push_back({store(named(name, x, y, 0.4))});
    addFigure("PIT", {{pit.vertices[0].point, Straight}, {pit.vertices[1].point, Straight}});
    VolumeQuestion &question = surfaces->lastVolume();
    question = {.top = ofPoints, .elevation = -0.5};
    surfaces->setBoundary(question, pit);
    surveyor.yes = false;
    for (int i = 0; i < 2; ++i)
        EXPECT_THAT(report(question),
            testing::AllOf(testing::Not(HasSubstr("Net: 50.0 m³ cut")),
                HasSubstr("Without the heights of its typed or imported corners: 50.0 m³ cut")));
    EXPECT_EQ(surveyor.asked.size(), 1) << "once for each boundary";
    question = VolumeQuestion::fromText(question.text());
    EXPECT_TRUE(question.hasGroundCorners);

    const auto heap = [this](const char *name) { return PathVertex{*project.points().pointRecord(name)}; };
    question = {.top = ofPoints};
    surfaces->setBoundary(question, Path{{heap("1"), heap("2"), heap("5")}});
    EXPECT_THAT(report(question), HasSubstr("Net: "));
    EXPECT_EQ(surveyor.asked.size(), 1) << "typed ground that nobody has measured again";

    surveyor.yes = true;
    question = {.top = ofPoints, .elevation = -0.5, .usesInsideAlone = true};
    surfaces->setBoundary(question, pit);
    for (int i = 0; i < 2; ++i)
        EXPECT_THAT(report(question),
            testing::AllOf(HasSubstr("\nNet: 50.0 m³ cut"), testing::Not(HasSubstr("typed or imported"))));
    EXPECT_EQ(surveyor.asked.size(), 2);
    EXPECT_EQ(project.points().FindPoint("Q3")->getDTMAttribute(), EnumDTMAttributeType::donotinclude);
}

TEST_F(ProjectSurfacesTest, AHeapOnSlopingGroundIsComputedToItsFoot)
{
    const auto measure = [this](const QString &name, double x, double y, double above, const QString &code) {
        const Pnt point = named(name, x, y, 50 + x / 10 - y / 20 + above, code);
        EXPECT_FALSE(project.points().AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::measured(PointOrigin::OfGround), .replace = true}));
        return point;
    };
    const auto footOf = [](const std::vector<Pnt> &corners) {
        VolumeQuestion question{.top = ofPoints, .boundary = Path(), .isToFoot = true};
        for (const Pnt &corner : corners)
            question.boundary->vertices.push_back({corner});
        return question;
    };
    const Pnt a = measure("A", 100, 0, 0, "HEAP"), b = measure("B", 120, 0, 0, "HEAP"),
              c = measure("C", 120, 20, 0, "HEAP"), d = measure("D", 100, 20, 0, "HEAP");
    const VolumeQuestion foot = footOf({a, b, c, d});
    EXPECT_THAT(report(foot), HasSubstr("Nothing was measured on the heap"));
    measure("TOP", 110, 10, 6, "HEAP");
    const auto isHeap = HasSubstr("Net: 800.0 m³ cut"); // 400 m² by a third of 6 m
    EXPECT_THAT(report(foot), isHeap) << "at the edge of what was measured";
    EXPECT_THAT(report(footOf({a, c, b, d})), HasSubstr("crosses"));
    EXPECT_THAT(report(footOf({a, b, c, store(named("2D", 100, 20, undefined))})), HasSubstr("with elevations"));

    measure("G1", 95, 10, 0, "GROUND"), measure("G2", 125, -5, 0, "GROUND");
    measure("H1", 121, 10, 0, "HEAP"), measure("H2", 130, 10, 9, "HEAP"), measure("H3", 140, 10, 0, "HEAP");
    EXPECT_THAT(report(foot), isHeap) << "beside another one";
    surfaces->applySettings({.maximumSide = 15});
    EXPECT_THAT(report(foot), isHeap) << "ground below a heap has long triangles";
    addFigure("FOOT", {{a, Straight}, {b, Straight}, {c, Straight}, {d, Straight}, {a, Straight}});
    VolumeQuestion line = foot;
    line.boundary = lastFigure();
    EXPECT_THAT(report(line), isHeap);
    EXPECT_TRUE(surveyor.asked.isEmpty());

    // Before the heap came. The last one lies where the heap is so low that only its code tells.
    const QStringList before = project.design().surfaces().leftOutPoints();
    addFigure(
        "DITCH", {{measure("G3", 106, 10, 0, "GROUND"), Straight}, {measure("G4", 113, 12, 0.1, "GROUND"), Straight}});
    measure("G5", 119.9, 10, 0.05, "GROUND");
    EXPECT_THAT(report(foot), testing::AllOf(isHeap, HasSubstr("before the heap came: points G3, G4, G5")));
    EXPECT_THAT(report(footOf({measure("W1", 96, -4, 0, "GROUND"), measure("W2", 120.5, -4, 0, "GROUND"),
                    measure("W3", 120.5, 24, 0, "GROUND"), measure("W4", 96, 24, 0, "GROUND")})),
        testing::AllOf(isHeap, HasSubstr("before the heap came: points G3, G4, G5\n")))
        << "around it, and its own foot is no older ground";
    ASSERT_EQ(surveyor.asked.size(), 2);
    surveyor.yes = false;
    EXPECT_THAT(
        report(foot), testing::AllOf(testing::Not(isHeap), HasSubstr("Without points G3, G4, G5: 800.0 m³ cut")))
        << "a heap with a hollow";
    surveyor.yes = true;
    for (const char *name : {"G3", "G4"})
        ASSERT_FALSE(project.points().EditPoints({name}, [](CgPointQM &point) { point.setCode("HEAP"); }));
    ASSERT_TRUE(project.points().DeletePoint("G5", false));
    EXPECT_THAT(report(foot), testing::AllOf(isHeap, HasSubstr("before the heap came: points G3, G4")));

    const auto measuredOn = [this](const QStringList &names, const QString &time) {
        ASSERT_FALSE(project.points().EditPoints(names, [&time](CgPointQM &point) { point.setTimeStamp(time); }));
    };
    measuredOn({"G3", "G4"}, "2999-01-31T08:00:00");
    EXPECT_THAT(report(foot), testing::Not(HasSubstr("before the heap came"))) << "it was carried away there";

    // Last month it was lower. Its old top has the same code, and stands high above the ground.
    for (const char *name : {"G3", "G4"})
        ASSERT_TRUE(project.points().DeletePoint(name, false));
    measure("CROWN", 112, 12, 3, "HEAP");
    measure("EDGE", 110, -0.03, 3, "HEAP"); // just outside the new foot
    measuredOn({"CROWN", "EDGE"}, "2001-05-31T16:00:00");
    EXPECT_THAT(report(foot), testing::AllOf(isHeap, HasSubstr("before the heap came: points CROWN, EDGE")));
    ASSERT_TRUE(project.points().DeletePoint("EDGE", false));
    const auto asked = surveyor.asked.size();
    measuredOn({"A", "B", "C", "D", "TOP"}, "2001-05-31T17:00:00");
    EXPECT_THAT(report(foot), testing::Not(isHeap)) << "that month's heap";
    EXPECT_EQ(surveyor.asked.size(), asked);
    measuredOn({"B", "C", "TOP"}, "2001-06-01T08:00:00");
    report(foot);
    EXPECT_EQ(surveyor.asked.size(), asked) << "it took two days";
    EXPECT_EQ(project.design().surfaces().leftOutPoints(), before) << "they are ground for everything else";
    EXPECT_EQ(surfaces->names(), QStringList{ofPoints});
}

TEST_F(ProjectSurfacesTest, GroundFromBeforeAPitWasDugIsAskedAboutOnceWhateverTheGroundIsUsedFor)
{
    const auto measure = [this](const QString &day, const QString &name, double x, double y, double z) {
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named(name, 200 + x, y, z), .origin = PointOrigin::measured(PointOrigin::OfGround)}));
        ASSERT_FALSE(
            project.points().EditPoints({name}, [&day](CgPointQM &point) { point.setTimeStamp(day + "T08:30:00"); }));
    };
    // A pond of 20 m, 12 m at its floor and 2.5 m deep.
    const auto dig = [&measure](const QString &day, double x) {
        int corner = 0;
        for (const auto &[half, height] : {std::pair(10., 50.), {6., 47.5}})
            for (const auto &[east, north] : {std::pair(-1, -1), {-1, 1}, {1, 1}, {1, -1}})
                measure(
                    day, QString("%1.%2").arg(day.last(2)).arg(++corner), x + east * half, 40 + north * half, height);
    };
    ASSERT_TRUE(project.points().DeletePoint("5", false));
    int name = 0;
    for (const double x : {10, 39, 70, 99, 130})
        for (const double y : {10, 37, 44, 70})
            measure("2001-05-02", QString("G%1").arg(++name), x, y, 50);
    const auto contentOf = [this](double x) {
        VolumeQuestion question{.top = ofPoints, .elevation = 49.5, .boundary = Path()};
        for (const auto &[east, north] : {std::pair(-10, -10), {-10, 10}, {10, 10}, {10, -10}})
            question.boundary->vertices.push_back({named({}, 200 + x + east, 40 + north, 50)});
        return report(question);
    };
    contentOf(40);
    EXPECT_TRUE(surveyor.asked.isEmpty());
    dig("2001-05-04", 40);
    const auto isRight = HasSubstr("Fill (top is below): 468.9 m³"); // by the formula of a frustum
    surveyor.yes = false;
    for (int i = 0; i < 2; ++i)
        EXPECT_THAT(contentOf(40),
            testing::AllOf(
                testing::Not(isRight), HasSubstr("468.9 m³ fill. That"), HasSubstr("later: points G6, G7\n")));
    surveyor.yes = true;
    ASSERT_EQ(surveyor.asked.size(), 1) << "he has kept them";
    EXPECT_TRUE(surveyor.asked.first().contains("points G6, G7.")) << surveyor.asked.first().toStdString();
    reopen();
    surveyor.asked.clear();
    EXPECT_THAT(contentOf(40), testing::Not(isRight));
    EXPECT_TRUE(surveyor.asked.isEmpty());

    ASSERT_FALSE(chooseGround(project, coding, groundGroups(project, coding)));
    EXPECT_THAT(contentOf(40),
        testing::AllOf(
            isRight, testing::Not(HasSubstr("again later")), HasSubstr("318.5 m³ fill. That is: points G6, G7\n")))
        << "what was left out is named with its volume";
    dig("2001-05-08", 100);
    project.design().surfaces().shownContours([](double, const auto &) {});
    ASSERT_EQ(surveyor.asked.size(), 2);
    EXPECT_TRUE(surveyor.asked.last().contains("points G14, G15.")) << surveyor.asked.last().toStdString();
    EXPECT_THAT(contentOf(100), isRight);
    EXPECT_EQ(surveyor.asked.size(), 2);

    dig("2001-05-12", 70);
    EXPECT_THAT(project.design().surfaces().leftOutPoints(), testing::IsSupersetOf({"G10", "G11"})) << "for LandXML";
    EXPECT_EQ(surveyor.asked.size(), 3);
}

TEST_F(ProjectSurfacesTest, APitInPartsLeavesNoPillarsThoughSomeWereLeftOutBetweenThese)
{
    int count = 0;
    const auto measure = [&](const QString &day, double x, double y, double z) {
        const QString name = QString("%1.%2").arg(day).arg(++count);
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named(name, 200 + x, y, z), .origin = PointOrigin::measured(PointOrigin::OfGround)}));
        ASSERT_FALSE(project.points().EditPoints(
            {name}, [&day](CgPointQM &point) { point.setTimeStamp("2001-05-" + day + "T08:30:00"); }));
    };
    QStringList dugOut;
    for (double x = 5; x < 100; x += 10)
        for (double y = 5; y < 60; y += 10) {
            measure("02", x, y, 50);
            if (x > 20 && x < 80 && y > 10 && y < 50)
                dugOut << QString("02.%1").arg(count);
        }
    for (const auto &[day, from] : {std::pair("04", 20), {"08", 56}}) {
        for (int x = from; x <= from + 24; x += 8)
            for (int y = 10; y <= 50; y += 8)
                measure(day, x, y, 47);
        ASSERT_FALSE(surfaces->settleFormerGround());
    }
    EXPECT_EQ(surveyor.asked.size(), 2);
    EXPECT_THAT(surfaces->ofPoints().leftOutAlone(), testing::UnorderedElementsAreArray(dugOut));
}

TEST_F(ProjectSurfacesTest, ALineAcrossAPitStaysOutOfTheGroundUntilThatIsChosenAnewOrItsEndIsAnotherPoint)
{
    const auto measure = [this](const QString &day, const QString &name, double x, double y, double z) {
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named(name, 200 + x, y, z), .origin = PointOrigin::measured(PointOrigin::OfGround)}));
        ASSERT_FALSE(
            project.points().EditPoints({name}, [&day](CgPointQM &point) { point.setTimeStamp(day + "T08:30:00"); }));
    };
    for (const double y : {0., 10., 20.})
        for (const double x : {0., 10., 20., 30.})
            measure("2001-05-02", QString("%1%2").arg(y == 10 ? "T" : "G").arg(x + y / 5), x, y, 50);
    addFigure("AXIS",
        {{named("T2", 200, 10, 50), Straight}, {named("T12", 210, 10, 50), Straight},
            {named("T22", 220, 10, 50), Straight}, {named("T32", 230, 10, 50), Straight}});
    int corner = 0;
    for (const auto &[half, height] : {std::pair(2., 50.), {1.5, 48.}})
        for (const auto &[east, north] : {std::pair(-1, -1), {-1, 1}, {1, 1}, {1, -1}})
            measure("2001-05-04", QString("P%1").arg(++corner), 15 + east * half, 10 + north * half, height);
    const auto isDug = [this] { return at(215, 10) < 48.01; };
    EXPECT_FALSE(isDug());
    for (int i = 0; i < 2; ++i) {
        ASSERT_FALSE(surfaces->settleFormerGround());
        EXPECT_TRUE(isDug());
        reopen();
    }
    ASSERT_EQ(surveyor.asked.size(), 1);
    EXPECT_TRUE(surveyor.asked.first().contains(": the line from T12 to T22.")) << surveyor.asked.first().toStdString();
    EXPECT_THAT(report({ofPoints, {}, 49}), HasSubstr("below them: the line from T12 to T22."));
    const QString file = folder.filePath("office.xml");
    EXPECT_THAT(ExportLandXML(project, coding, file).text().toStdString(), HasSubstr("in this file: AXIS"));
    QFile written(file);
    ASSERT_TRUE(written.open(QIODevice::ReadOnly));
    EXPECT_THAT(written.readAll().toStdString(), testing::ContainsRegex("<Chain name=\"AXIS1\"[^>]*feature"));

    ASSERT_FALSE(project.points().RenamePoint("T12", "A-1"));
    EXPECT_TRUE(isDug()) << "by whatever name";
    ASSERT_FALSE(project.points().RenamePoint("A-1", "T12"));

    ASSERT_FALSE(chooseGround(project, coding, groundGroups(project, coding)));
    ASSERT_FALSE(surfaces->settleFormerGround());
    EXPECT_EQ(surveyor.asked.size(), 2);
    EXPECT_TRUE(isDug());

    ASSERT_FALSE(
        project.points().EditPoints({"T12"}, [](CgPointQM &point) { point.setTimeStamp("2001-05-09T08:30:00"); }));
    EXPECT_FALSE(isDug()) << "measured anew, when the pit may be full again";
}

TEST_F(ProjectSurfacesTest, ABranchDugOutOfATrenchOpensItsEdgeOnlyAtTheMouth)
{
    double north = 0;
    const auto measure = [&](const char *day, const QString &name, double height,
                             const std::vector<std::pair<double, double>> &places, bool closes) {
        std::vector<std::pair<Pnt, int>> line;
        for (const auto &[x, y] : places) {
            const Pnt point = named(name + QString::number(line.size()), 200 + x, north + y, height);
            ASSERT_FALSE(project.points().AddOrReplacePoint(
                {.record = point, .origin = PointOrigin::measured(PointOrigin::OfGround)}));
            ASSERT_FALSE(project.points().EditPoints(
                {point.name}, [&day](CgPointQM &stored) { stored.setTimeStamp(QString(day) + "T08:30:00"); }));
            line.push_back({point, Straight});
        }
        if (closes)
            line.push_back(line.front());
        if (!name.startsWith("G"))
            addFigure(name, line);
    };
    for (const bool hasCornerThere : {false, true}) {
        SCOPED_TRACE(hasCornerThere ? "where a corner stood" : "between two corners");
        const QString site = hasCornerThere ? "C" : "S";
        std::vector<std::pair<double, double>> edge{{0, 0}, {12, 0}, {12, 0.6}, {0, 0.6}};
        if (hasCornerThere)
            edge.insert(edge.end() - 1, {4, 0.6});
        measure("2001-05-02", "G" + site, 50, {{-3, -3}, {6, -3}, {15, -3}, {-3, 3}, {6, 3}, {15, 3}, {-3, 9}, {15, 9}},
            false);
        measure("2001-05-08", "E" + site, 50, edge, true);
        measure("2001-05-08", "B" + site, 49.2, {{0.1, 0.1}, {11.9, 0.1}, {11.9, 0.5}, {0.1, 0.5}}, true);
        measure("2001-05-09", "V" + site, 50, {{3.7, 0.7}, {3.7, 4}, {4.3, 4}, {4.3, 0.59}}, false);
        measure("2001-05-09", "W" + site, 49.2, {{3.8, 0.49}, {3.8, 3.9}, {4.2, 3.9}, {4.2, 0.49}}, false);
        if (hasCornerThere) {
            ASSERT_FALSE(takeOutOfGround(project, {"EC3"}));
        } else {
            FormerLines leftOut;
            leftOut.add("ES2", "ES3");
            project.settings().surfaces.formerLines = leftOut.text(project.points());
        }
        EXPECT_NEAR(at(204, north + 0.6), 49.2, 0.01);
        for (const double x : {1., 2.5, 5.5, 8., 11.})
            EXPECT_NEAR(at(200 + x, north + 0.72), 50, 0.01) << x;
        north += 40;
    }
}

TEST_F(ProjectSurfacesTest, AnArcAcrossAPitIsLeftOutAloneWhileTheRestOfItsLineStaysAsItIs)
{
    const auto measure = [this](const QString &day, const QString &name, double x, double y, double z) {
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named(name, 200 + x, y, z), .origin = PointOrigin::measured(PointOrigin::OfGround)}));
        ASSERT_FALSE(
            project.points().EditPoints({name}, [&day](CgPointQM &point) { point.setTimeStamp(day + "T08:30:00"); }));
    };
    // A quarter circle of radius 40 about 0, 0, by its middle or about its centre, and a straight on.
    constexpr double radius = 40;
    const auto onArc = [](double degrees) {
        return PntXYZ{radius * std::sin(degToRad(degrees)), radius * std::cos(degToRad(degrees)), 50};
    };
    int number = 0;
    for (double x = -15; x <= 60; x += 15)
        for (double y = -15; y <= 60; y += 15)
            measure("2001-05-02", QString("G%1").arg(++number), x + 0.5, y - 0.5, 50);
    const struct {
        const char *name;
        double degrees;
    } corners[] = {{"A", 0}, {"M", 45}, {"E", 90}};
    for (const auto &[name, degrees] : corners)
        measure("2001-05-02", name, onArc(degrees).x, onArc(degrees).y, 50);
    measure("2001-05-02", "F", radius, -12, 50);
    const auto vertex = [this](const QString &name) { return *project.points().pointRecord(name); };
    const PntXYZ pit = onArc(20);
    int corner = 0;
    for (const auto &[half, height] : {std::pair(2., 50.), {1.5, 48.}})
        for (const auto &[east, north] : {std::pair(-1, -1), {-1, 1}, {1, 1}, {1, -1}})
            measure("2001-05-04", QString("P%1").arg(++corner), pit.x + east * half, pit.y + north * half, height);
    for (const bool isAboutCentre : {false, true}) {
        Path kerb{{{vertex("A")}, {vertex("M"), ArcThrough}, {vertex("E")}, {vertex("F")}}};
        if (isAboutCentre)
            kerb.vertices[1] = {named({}, 200, 0, undefined), ShortArc};
        const figure_rec *line = coding.figures().InsertFigure(kerb.toFigure());
        const auto isDug = [&] { return at(200 + pit.x, pit.y) < 48.01; };
        EXPECT_FALSE(isDug());
        surveyor.asked.clear();
        ASSERT_FALSE(surfaces->settleFormerGround());
        ASSERT_EQ(surveyor.asked.size(), 1);
        const std::string piece = isAboutCentre ? "the line from A to E." : "the line from A to M.";
        EXPECT_THAT(surveyor.asked.first().toStdString(), HasSubstr(piece));
        EXPECT_TRUE(isDug());
        ASSERT_TRUE(coding.figures().DeleteFigure(*line));
    }
}

TEST_F(ProjectSurfacesTest, ADitchWhoseBanksWereMeasuredTheNextDayIsWholeAndItsBedIsNamed)
{
    for (const bool isBed : {true, false})
        for (int section = 0; section < 5; ++section)
            for (const double beside : isBed ? std::vector{0., -9., 9.} : std::vector{-2., 2.}) {
                const QString name = QString("%1%2").arg(isBed ? "X" : "L").arg(section) + QString::number(beside);
                ASSERT_FALSE(project.points().AddOrReplacePoint(
                    {.record = named(name, 200 + 20 * section, 100 + beside, beside == 0 ? 49 : 50),
                        .origin = PointOrigin::measured(PointOrigin::OfGround)}));
                ASSERT_FALSE(project.points().EditPoints({name}, [&](CgPointQM &point) {
                    point.setTimeStamp(isBed ? "2001-05-02T08:30:00" : "2001-05-03T08:30:00");
                }));
            }
    VolumeQuestion question{.top = ofPoints, .elevation = 50, .boundary = Path()};
    for (const auto &[east, north] : {std::pair(200, 98), {280, 98}, {280, 102}, {200, 102}})
        question.boundary->vertices.push_back({named({}, east, north, 50)});
    EXPECT_THAT(report(question),
        testing::AllOf(HasSubstr("Fill (top is below): 160.0 m³"), HasSubstr("again later: points X00, X10, X20")));
    EXPECT_TRUE(surveyor.asked.isEmpty());
}

TEST_F(ProjectSurfacesTest, ASavedSurfaceTellsThatFormerGroundMayBeInIt)
{
    QStringList names;
    const auto measure = [&](const char *day, double half, double height) {
        for (const auto &[east, north] : {std::pair(-1, -1), {-1, 1}, {1, 1}, {1, -1}}) {
            names << QString("P%1").arg(names.size());
            const Pnt place = named(names.last(), 250 + east * half, 50 + north * half, height);
            ASSERT_FALSE(project.points().AddOrReplacePoint(
                {.record = place, .origin = PointOrigin::measured(PointOrigin::OfGround)}));
            ASSERT_FALSE(
                project.points().EditPoints({names.last()}, [day](CgPointQM &point) { point.setTimeStamp(day); }));
        }
    };
    measure("2001-05-02T08:00:00", 25, 50), measure("2001-05-02T08:00:00", 4, 50);
    measure("2001-05-09T08:00:00", 10, 50), measure("2001-05-09T08:00:00", 8, 47);
    surveyor.yes = false; // that they are gone
    ASSERT_FALSE(surfaces->write(ofPoints, file("MAY.nvb"), "MAY"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(file("MAY.nvb")));
    surfaces->toggle("MAY");
    ASSERT_FALSE(takeOutOfGround(project, names.mid(4, 4)));
    VolumeQuestion question{.top = ofPoints, .second = "MAY", .boundary = Path()};
    for (const QString &corner : names.first(4))
        question.boundary->vertices.push_back({*project.points().pointRecord(corner)});
    EXPECT_THAT(report(question), HasSubstr("when it was saved, nobody had measured how far"));
}

TEST_F(ProjectSurfacesTest, AHeapThatMayBeGoneIsNamedWhateverTheGroundIsUsedFor)
{
    const auto measure = [this](const char *day, const QString &kind, double half, double height) {
        for (const auto &[east, north] : {std::pair(-1, -1), {-1, 1}, {1, 1}, {1, -1}}) {
            const QString name = QString("%1.%2.%3").arg(kind).arg(east).arg(north);
            ASSERT_FALSE(
                project.points().AddOrReplacePoint({.record = named(name, 250 + east * half, 50 + north * half, height),
                    .origin = PointOrigin::measured(PointOrigin::OfGround)}));
            ASSERT_FALSE(project.points().EditPoints({name}, [day](CgPointQM &point) { point.setTimeStamp(day); }));
        }
    };
    const auto contours = [this] { return project.design().surfaces().shownContours([](double, const auto &) {}); };
    measure("2001-05-02T08:00:00", "FOOT", 10, 50), measure("2001-05-02T08:00:00", "TOP", 4, 54);
    EXPECT_FALSE(contours().contains("TOP"));
    measure("2001-05-09T08:00:00", "YARD", 25, 50);
    const QString named = "more than 1.000m above or below what was measured around them later: points TOP";
    EXPECT_TRUE(contours().contains(named)) << contours().toStdString();
    EXPECT_TRUE(project.design().surfaces().groundInDoubt().contains(named)) << "for LandXML";
    EXPECT_TRUE(surfaces->infoText(ofPoints).contains(named));
    EXPECT_TRUE(surveyor.asked.isEmpty() && surveyor.told.isEmpty()) << "it may still be there";
    for (int i = 0; i < 2; ++i)
        surfaces->selectForStaking(ofPoints);
    surfaces->useForPoints(ofPoints);
    ASSERT_EQ(surveyor.told.size(), 1);
    EXPECT_TRUE(surveyor.told.first().contains(named));
    ASSERT_FALSE(surfaces->write(ofPoints, file("MAY.nvb"), "MAY"));
    EXPECT_TRUE(surveyor.told.last().contains(named) && surveyor.told.size() == 2) << "saved for next month";

    // Whoever cancels gets no report that lacks half of it.
    VolumeQuestion question{.top = ofPoints, .elevation = 49, .boundary = Path()};
    for (const char *corner : {"YARD.-1.-1", "YARD.-1.1", "YARD.1.1", "YARD.1.-1"})
        question.boundary->vertices.push_back({*project.points().pointRecord(corner)});
    const std::string whole = report(question);
    EXPECT_THAT(whole, HasSubstr("Only if the ground was dug"));
    int reports = 0;
    for (int most = 0; reports == 0 && most < 100; ++most) {
        surfaces->setProgress([most] { return [left = most](double) mutable { return left-- > 0; }; });
        const std::string cancelled = report(question);
        reports += !cancelled.empty();
        EXPECT_TRUE(cancelled.empty() || cancelled == whole) << "after " << most << " steps\n" << cancelled;
    }
    EXPECT_EQ(reports, 1);
    surfaces->setProgress({});

    // Another came to its place, and was carved after lunch.
    measure("2001-05-10T08:00:00", "EARLY", 8, 52), measure("2001-05-10T12:00:00", "LATE", 12, 50);
    measure("2001-05-10T12:00:00", "CREST", 4, 52);
    VolumeQuestion foot{.top = ofPoints, .boundary = Path(), .isToFoot = true};
    for (const char *corner : {"LATE.-1.-1", "LATE.-1.1", "LATE.1.1", "LATE.1.-1"})
        foot.boundary->vertices.push_back({*project.points().pointRecord(corner)});
    surveyor.yes = false;
    EXPECT_THAT(report(foot), HasSubstr("554.7 m³ cut")) << "by the formula of a frustum";
}

TEST_F(ProjectSurfacesTest, ASavedPitWithFormerGroundInItsSlopesHasTheRightVolumeBesideItsOwn)
{
    const auto measure = [this](const QString &name, double east, double north, double height, int day) {
        const Pnt point = named(name, east, north, height);
        EXPECT_FALSE(project.points().AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::measured(PointOrigin::OfGround)}));
        EXPECT_FALSE(project.points().EditPoints(
            {name}, [&](CgPointQM &each) { each.setTimeStamp(QString("2001-05-0%1T08:30:00").arg(day)); }));
        return std::pair(point, int(Straight));
    };
    const auto save = [this](const QString &name) {
        ASSERT_FALSE(surfaces->write(ofPoints, file(name + ".nvb"), name));
        ASSERT_FALSE(surfaces->AddSurfaceSet(file(name + ".nvb")));
        surfaces->toggle(name);
    };
    ASSERT_FALSE(project.points().EditPoints(
        {"1", "2", "3", "4", "5"}, [](CgPointQM &point) { point.setTimeStamp("2001-05-01T08:30:00"); }));
    surveyor.yes = false;
    for (const int day : {1, 2}) // completed the next day
        for (double x = day == 1 ? -9 : -6; x <= 9; x += 6)
            for (double y = day == 1 ? -9 : -6; y <= 9; y += 6)
                measure(QString("G%1.%2.%3").arg(day).arg(x).arg(y), 250 + x, 50 + y, 50, day);
    addFigure("CREST", {measure("C1", 240, 62, 52, 1), measure("C2", 260, 62, 52, 1)});
    save("MEADOW");
    const auto measureSquare = [&](double half, double height, int day) {
        std::vector<std::pair<Pnt, int>> ring;
        for (const auto &[x, y] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, 1}})
            ring.push_back(
                measure(QString("P%1.%2.%3").arg(half).arg(x).arg(y), 250 + x * half, 50 + y * half, height, day));
        ring.push_back(ring.front());
        addFigure("PIT", ring);
    };
    measureSquare(5, 50, 6);
    measureSquare(1.5, 49, 6);
    for (const double x : {236, 264}) // on both sides of the crest
        for (const double y : {58, 66})
            measure(QString("N%1.%2").arg(x).arg(y), x, y, 50, 6);
    save("PIT");

    Path aroundPit;
    for (const auto &[x, y] : {std::pair(-5, -5), {5, -5}, {5, 5}, {-5, 5}})
        aroundPit.vertices.push_back({named({}, 250 + x, 50 + y, 50)});
    VolumeQuestion question{.top = "MEADOW", .second = "PIT", .boundary = aroundPit};
    const auto isRight = testing::AllOf(HasSubstr("meanwhile: 46.3 m³"), HasSubstr("G1.-3.-3"));
    EXPECT_THAT(report(question), isRight) << "by the formula of a frustum";
    std::swap(question.top, question.second);
    EXPECT_THAT(report(question), isRight);
    question.second.clear(), question.elevation = 50;
    EXPECT_THAT(report(question), isRight) << "as far as its rim";
    question.top = "MEADOW", question.elevation = 49;
    EXPECT_THAT(report(question), testing::Not(HasSubstr("meanwhile")));
    question = {.top = "PIT", .elevation = 49, .boundary = Path()};
    for (const auto &[x, y] : {std::pair(240, 59), {260, 59}, {260, 65}, {240, 65}})
        question.boundary->vertices.push_back({named({}, x, y, 50)});
    EXPECT_THAT(report(question), testing::Not(HasSubstr("meanwhile"))) << "nobody measures a crest twice";

    measureSquare(5.01, 50, 8); // filled in part, and measured whole
    measureSquare(3, 49.5, 8);
    save("FILLED");
    question = {.top = "MEADOW", .second = "FILLED", .boundary = aroundPit};
    EXPECT_THAT(report(question), testing::AllOf(HasSubstr("meanwhile: 32.7 m³"), HasSubstr("P1.5.-1.-1")))
        << "by the formula of a frustum, without the former floor";
    measureSquare(5.02, 50, 9);
    measureSquare(2.5, 49.7, 9);
    question.top = "PIT", question.second = ofPoints;
    EXPECT_THAT(report(question), HasSubstr("meanwhile: 28.7 m³"))
        << "the ground before it was dug stands in that file";
}

TEST_F(ProjectSurfacesTest, AThinLayerIsNamedWithItsWholeVolume)
{
    for (const int day : {2, 4}) // 10 cm of gravel are no more than a kerb
        for (double x = day == 2 ? 0 : 5; x <= 30; x += 10)
            for (double y = day == 2 ? 0 : 5; y <= 30; y += 10) {
                const QString name = QString("G%1.%2.%3").arg(day).arg(x).arg(y);
                ASSERT_FALSE(
                    project.points().AddOrReplacePoint({.record = named(name, 200 + x, y, day == 2 ? 50 : 50.1),
                        .origin = PointOrigin::measured(PointOrigin::OfGround)}));
                ASSERT_FALSE(project.points().EditPoints(
                    {name}, [&](CgPointQM &point) { point.setTimeStamp(QString("2001-05-0%1T08:30:00").arg(day)); }));
            }
    VolumeQuestion question{.top = ofPoints, .elevation = 50, .boundary = Path()};
    for (const auto &[east, north] : {std::pair(205, 5), {225, 5}, {225, 25}, {205, 25}})
        question.boundary->vertices.push_back({named({}, east, north, 50)});
    EXPECT_THAT(report(question), HasSubstr("meanwhile: 40.0 m³ cut. That"));
    EXPECT_THAT(report(question), HasSubstr("later: points G2.10.10, G2.10.20, G2.20.10, G2.20.20\n"));
}

TEST_F(ProjectSurfacesTest, ABoundaryThatTheHeapHasOutgrownIsToldOf)
{
    const auto measure = [this](const QString &day, const QString &code, double west, double east, double north) {
        std::vector<std::pair<Pnt, int>> foot;
        for (const auto &[x, y] : {std::pair(west, 0.), {west, north}, {east, north}, {east, 0.}}) {
            const Pnt corner = store(named(QString("%1.%2").arg(day).arg(foot.size()), 100 + x, y, 50, code));
            EXPECT_FALSE(project.points().EditPoints(
                {corner.name}, [&](CgPointQM &point) { point.setTimeStamp("2001-05-" + day + "T08:30:00"); }));
            foot.emplace_back(corner, Straight);
        }
        foot.push_back(foot.front());
        addFigure(code, foot);
        return lastFigure();
    };
    const Path boundary = measure("10", "HEAP", 0, 6, 10);
    const struct {
        const char *day, *code;
        double west, east, north;
        bool isTold;
    } lines[] = {{"17", "heap", -0.5, 6.5, 12, true}, {"18", "HEAP", 2, 8, 10, true}, {"19", "HEAP", 0, 6.2, 9, false},
        {"20", "HEAP", 5, 11, 10, false}, {"21", "YARD", -20, 20, 40, false}, {"03", "HEAP", -1, 7, 12, false}};
    for (const auto &[day, code, west, east, north, isTold] : lines) {
        measure(day, code, west, east, north);
        for (const bool isToFoot : {false, true}) {
            const QStringList remarks
                = surfaces->remarksOf({.top = ofPoints, .boundary = boundary, .isToFoot = isToFoot});
            EXPECT_EQ(remarks.join(u'|').contains("around or across this boundary"), isTold) << day;
        }
        ASSERT_TRUE(coding.figures().DeleteFigure(*coding.figures().figures().back()));
    }
}

TEST_F(ProjectSurfacesTest, APeakThatWasMeasuredWithACodeLeftOutIsNamedWithItsHeap)
{
    VolumeQuestion foot{.top = ofPoints, .boundary = Path(), .isToFoot = true};
    const auto measure = [this](const QString &name, double x, double y, double z, const QString &code) {
        const Pnt point = named(name, x, y, z, code);
        EXPECT_FALSE(project.points().AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::measured(PointOrigin::OfGround), .replace = true}));
        return point;
    };
    foot.boundary->vertices = {{measure("A", 100, 0, 50, "HEAP")}, {measure("B", 120, 0, 50, "HEAP")},
        {measure("C", 120, 20, 50, "HEAP")}, {measure("D", 100, 20, 50, "HEAP")}};
    measure("SIDE", 104, 10, 53, "HEAP"), measure("POST", 90, 0, 50, "FENCE"), measure("PIPE", 90, 5, 50, "PIPE");
    std::vector<GroundGroup> groups = groundGroups(project, coding);
    for (GroundGroup &group : groups)
        group.isIn = group.code == "HEAP";
    ASSERT_FALSE(chooseGround(project, coding, groups));
    EXPECT_THAT(report(foot), testing::Not(HasSubstr("by their codes")));
    measure("PEAK", 110, 10, 58, "FENCE"), measure("UNDER", 109, 9, 50, "PIPE");
    EXPECT_THAT(report(foot), testing::EndsWith("left out as ground by their codes: point PEAK"));
    const VolumeQuestion toFloor{.top = ofPoints, .elevation = 50, .boundary = foot.boundary};
    EXPECT_THAT(report(toFloor), testing::Not(HasSubstr("unlike others"))) << "half of the posts are up there";
    measure("POST2", 90, 10, 50, "FENCE");
    EXPECT_THAT(
        report(toFloor), HasSubstr("unlike others with these codes far above or below the ground: point PEAK."));
}

TEST_F(ProjectSurfacesTest, ADitchEndsAtItsLastSectionThoughThatIsNotQuiteStraight)
{
    // Three sections, 5.6 m wide at the edges, 1.6 at the bed, 1.4 deep: 5.04 m² by 80 m.
    for (const double beside : {0.0, 0.001, 0.002, 0.01, -0.01, 0.03}) {
        OpenProject office;
        ProjectSurfaces ditch(office.project, office.coding, office.model, office.surveyor);
        std::vector<Pnt> points;
        for (const double across : {2.8, 0.8, -0.8, -2.8}) {
            std::vector<std::pair<Pnt, int>> line;
            for (int i = 0; i < 3; ++i) {
                const bool isBed = std::abs(across) < 1;
                points.push_back(office.store(named(
                    QString::number(points.size() + 1), 40 * i + (isBed ? beside : 0), across, isBed ? 98.6 : 100)));
                line.emplace_back(points.back(), Straight);
            }
            office.addFigure("DITCH", line);
        }
        ditch.toggle(ofPoints);
        VolumeQuestion question{.top = ofPoints, .boundary = Path(), .isToFoot = true};
        for (const std::size_t corner : {0, 1, 2, 11, 10, 9})
            question.boundary->vertices.push_back({points[corner]});
        const auto result = ditch.volumeReport(question);
        const QString text = result.index() == 0 ? std::get<QString>(result) : std::get<Failure>(result).text;
        const double fill = QRegularExpression("Net: ([0-9.]+) m³ fill").match(text).captured(1).toDouble();
        EXPECT_NEAR(fill, 403.2, 0.3) << beside << text.toStdString();
    }
}

TEST_F(ProjectSurfacesTest, ASavedGroundIsNotLostToAnotherUnasked)
{
    const QString june = folder.filePath("June.nvb");
    EXPECT_TRUE(surfaces->pointsLostFrom(june, ofPoints).isEmpty());
    ASSERT_FALSE(surfaces->write(ofPoints, june, "June"));
    EXPECT_TRUE(surfaces->pointsLostFrom(june, ofPoints).isEmpty()) << "saved again as it is now";
    ASSERT_TRUE(project.points().DeletePoint("5", false));
    EXPECT_TRUE(surfaces->pointsLostFrom(june, ofPoints).isEmpty());
    ASSERT_FALSE(takeOutOfGround(project, {"1", "3"}));
    EXPECT_EQ(surfaces->pointsLostFrom(june, ofPoints), QStringList({"1", "3"}));
}

TEST_F(ProjectSurfacesTest, TheBoundaryOfTheLastVolumeFollowsARenamedCornerAndStays)
{
    surfaces->lastVolume()
        = {.top = ofPoints, .boundary = Path{{{named("1", 0, 0, 0)}, {named("2", 20, 0, 0)}, {named("5", 10, 10, 6)}}}};
    const std::string before = report(surfaces->lastVolume());
    EXPECT_THAT(before, HasSubstr("200.0 m³ cut"));
    surfaces->keepLastVolume();
    ASSERT_FALSE(project.points().RenamePoint("5", "TOP 2:1"));
    EXPECT_EQ(report(surfaces->lastVolume()), before);
    reopen();
    surfaces->applySettings({});
    reopen();
    EXPECT_FALSE(isDefined(surfaces->lastVolume().elevation)) << "it belonged to the heights of that day";
    surfaces->lastVolume().elevation = 0;
    EXPECT_EQ(report(surfaces->lastVolume()), before);
}

TEST_F(ProjectSurfacesTest, ADesignThatReachesBeyondTheGroundIsNotCountedThereAndThatIsSaid)
{
    DesignLayer layer(project, model, surveyor);
    ASSERT_TRUE(layer.bringIn(given("pad.xml", design), false, {}).isDone());
    surfaces->toggle("Pad");
    EXPECT_THAT(report({ofPoints, "Pad"}), Not(HasSubstr("does not reach")));
    ASSERT_TRUE(
        project.points().DeletePoint("3", false)); // half of the ground is left, over one of the pad's three faces
    EXPECT_THAT(report({ofPoints, "Pad"}), HasSubstr("the other surface does not reach there: 200.000"));
}

TEST_F(ProjectSurfacesTest, AHeapThatGrewBeyondWhatWasSavedOfItIsNotCountedThereAndThatIsSaid)
{
    const auto save = [this](const QString &name) {
        ASSERT_FALSE(surfaces->write(ofPoints, folder.filePath(name + ".nvb"), name));
        ASSERT_FALSE(surfaces->AddSurfaceSet(folder.filePath(name + ".nvb")));
        surfaces->toggle(name);
    };
    const auto unreached = HasSubstr("the other surface does not reach there: 180.000");
    save("MAY");
    store(named("6", 21, 0, 0));
    EXPECT_THAT(report({ofPoints, "MAY"}), Not(HasSubstr("does not reach"))) << "as edges are measured";
    store(named("7", 38, 0, 0));
    EXPECT_THAT(report({ofPoints, "MAY"}), unreached);
    EXPECT_THAT(report({"MAY", ofPoints}), unreached);
    QTest::qSleep(1000); // a file knows its second
    save("JUNE");
    EXPECT_THAT(report({"MAY", "JUNE"}), unreached);
    ASSERT_FALSE(takeOutOfGround(project, {"3", "6", "7"}));
    EXPECT_THAT(report({"JUNE", ofPoints}), Not(HasSubstr("does not reach"))) << "a pit in the ground as it was";
}

TEST_F(ProjectSurfacesTest, TheGroundStaysOnTopOfADesignAlsoAfterARestart)
{
    DesignLayer layer(project, model, surveyor);
    ASSERT_TRUE(layer.bringIn(given("pad.xml", design), false, {}).isDone());
    surfaces->toggle("Pad");
    EXPECT_EQ(surfaces->topOfVolume(), ofPoints);
    reopen();
    EXPECT_EQ(surfaces->selected(), "Pad");
    EXPECT_EQ(surfaces->topOfVolume(), ofPoints);
    surfaces->lastVolume() = {.top = "Pad", .second = ofPoints};
    surfaces->keepLastVolume();
    reopen();
    EXPECT_EQ(surfaces->topOfVolume(), "Pad") << "as the surveyor had it";
    EXPECT_EQ(surfaces->lastVolume().second, ofPoints);
}

TEST_F(ProjectSurfacesTest, SurfacesOfOneNameAreNotMistakenForEachOtherTheNextMorning)
{
    const QString may = project.place().folder + "may.nvb", june = project.place().folder + "june.nvb";
    for (const QString &file : {may, june}) {
        ASSERT_FALSE(surfaces->write(ofPoints, file, "Pad"));
        ASSERT_FALSE(surfaces->AddSurfaceSet(file));
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named("5", 10, 10, 9), .origin = PointOrigin::asBefore(), .replace = true}));
    }
    DesignLayer layer(project, model, surveyor);
    ASSERT_TRUE(layer.bringIn(given("pad.xml", design), false, {}).isDone());
    ASSERT_EQ(surfaces->sets()[1].source, SurfaceQM::LandXml);
    const QString planned = surfaces->sets()[1].surfaces.front()->name();
    const auto tops = [&] { return std::array{at(10, 10, "PAD"), at(10, 10, "PAD (june)"), at(10, 10, planned)}; };
    surfaces->useForPoints("PAD");
    EXPECT_EQ(tops(), (std::array{6., 9., 3.}));
    reopen();
    EXPECT_EQ(tops(), (std::array{6., 9., 3.})) << "what is staked to one would be staked to another one";
    surfaces->RemoveSurfaceSet(may);
    reopen();
    EXPECT_EQ(at(10, 10, "PAD (june)"), 9);
    ASSERT_FALSE(surfaces->write(ofPoints, folder.filePath("june.nvb"), "Pad"));
    QFile::remove(june);
    ASSERT_TRUE(QFile::copy(folder.filePath("june.nvb"), june));
    surfaces->toggle(ofPoints);
    EXPECT_EQ(at(10, 10, "PAD (june)"), 9) << "also when the office replaces it";
}

TEST_F(ProjectSurfacesTest, OldGroundNeverTakesTheNameOfADesignThatHasGone)
{
    const QString ground = file("ground.nvb");
    ASSERT_FALSE(surfaces->write(ofPoints, ground, "Pad"));
    DesignLayer layer(project, model, surveyor);
    ASSERT_TRUE(layer.bringIn(given("a.xml", QByteArray(design).replace("Pad", "PAD")), false, {}).isDone());
    ASSERT_EQ(at(10, 10, "PAD"), 3);
    ASSERT_TRUE(layer.replaceBy(given("b.xml", QByteArray(design).replace("Pad", "PAD B"))).isDone());
    reopen();
    ASSERT_FALSE(surfaces->find("PAD"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(ground));
    EXPECT_FALSE(surfaces->find("PAD")) << "what was staked to the design would be marked by the ground";
    EXPECT_EQ(at(10, 10, "PAD (ground)"), 6);
    reopen();
    EXPECT_EQ(at(10, 10, "PAD (ground)"), 6);
}

TEST_F(ProjectSurfacesTest, TheElevationOfTheLastVolumeIsForgottenWithItsHeights)
{
    const auto move = [this](const QStringList &names, const PntXYZ &by) {
        EXPECT_EQ(project.points().TransformSelected(names,
                      [&](const PntXYZ &place) {
                          return PntXYZ{place.x + by.x, place.y + by.y, place.z + by.z};
                      }),
            names.size());
    };
    const auto change = [this](const BasisChange &basis) { EXPECT_FALSE(project.changeBasis(basis)); };
    const struct {
        const char *name;
        std::function<void()> happens;
        bool isKept;
    } rows[] = {
        {"one point was corrected",
            [&] {
                move({"5"}, {0, 0, 1});
            },
            true},
        {"the site moved in plan",
            [&] {
                move({"1", "2"}, {5, 0, 0});
            },
            true},
        {"another site fit in plan", [&] { change({.fit = LocalTransformation{.shiftEast = 1}}); }, true},
        {"another height of the site fit", [&] { change({.fit = LocalTransformation{.heightShift = 0.1}}); }, false},
        {"another geoid",
            [&] {
                change({.system = ProjectSystem{{}, "geoid.gtx", {}}});
            },
            false},
        {"the pole was higher at two points",
            [&] {
                move({"1", "2"}, {0, 0, -0.1});
            },
            true},
        {"the heights were converted",
            [&] {
                move({"1", "2", "3", "4", "5"}, {0, 0, -0.1});
            },
            false},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        surfaces->lastVolume().elevation = 3;
        row.happens();
        EXPECT_EQ(isDefined(surfaces->lastVolume().elevation), row.isKept);
    }
}

TEST_F(ProjectSurfacesTest, FilesAndSettingsGoWithTheirProject)
{
    const QString may = project.place().folder + "may.nvb", june = folder.filePath("june.nvb");
    ASSERT_FALSE(surfaces->write(ofPoints, may, "heap"));
    ASSERT_FALSE(project.points().AddOrReplacePoint(
        {.record = named("5", 10, 10, 9), .origin = PointOrigin::asBefore(), .replace = true}));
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
    surfaces->useForPoints("HEAP");
    reopen();
    EXPECT_EQ(surfaces->forPoints(), "HEAP") << "points and lines are staked to it until somebody says otherwise";
    const double inside = at(7, 8, "HEAP");
    EXPECT_TRUE(isDefined(inside));
    surfaces->toggle("HEAP");
    EXPECT_THAT(surveyor.told.takeLast().toStdString(), HasSubstr("are still staked to it"));
    EXPECT_EQ(surfaces->forPoints(), "HEAP") << "whatever the map shows";
    EXPECT_EQ(at(7, 8, "HEAP"), inside);
    surfaces->toggle("HEAP");
    EXPECT_EQ(surfaces->sets().back().file, may);
    EXPECT_EQ(surfaces->names(), (QStringList{ofPoints, "HEAP"})) << "what was switched on stays so";
    surfaces->select("HEAP");

    surfaces->RemoveSurfaceSet(may);
    EXPECT_THAT(surveyor.told.join(u'\n').toStdString(), HasSubstr("staked to the surface HEAP, which is no longer"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(june));
    EXPECT_EQ(surfaces->selected(), "HEAP") << "the next version is staked as the earlier one was";
}

TEST_F(ProjectSurfacesTest, APegOnTheEdgeHasTheHeightOfTheSurface)
{
    EXPECT_NEAR(at(-0.004, 7), -0.0024, 1e-9) << "the pyramid rises by 6 to 10";
    EXPECT_NEAR(at(-0.02, -0.02), -0.012, 1e-9);
    EXPECT_FALSE(isDefined(at(-0.05, 7)));
}

TEST_F(ProjectSurfacesTest, PointsAtThePlaceOfHigherOnesAreToldToWhoeverStakesOnTheirSurface)
{
    const auto type = [this](const char *name, double x, double y, double z) {
        ASSERT_FALSE(
            project.points().AddOrReplacePoint({.record = named(name, x, y, z), .origin = PointOrigin::typed()}));
    };
    surveyor.told.clear();
    surfaces->selectForStaking(ofPoints);
    EXPECT_EQ(surveyor.told.join(u'\n'), "");
    type("lawn1", 20, 0, -0.2), type("lawn2", 20, 20, 0.005), type("lawn3", 40, 10, -0.2);
    surfaces->selectForStaking(ofPoints);
    EXPECT_THAT(surveyor.told.join(u'\n').toStdString(), HasSubstr("with another height: point lawn1. "));
}

TEST_F(ProjectSurfacesTest, TellsBetweenWhichPointsAPegStands)
{
    const auto around = [this](double x, double y, const QString &name = ofPoints) {
        QStringList names = surfaces->pointsAround(name, east + x, north + y);
        names.sort();
        return names.join(u' ').toStdString();
    };
    EXPECT_EQ(around(10, 2), "1 2 5");
    EXPECT_EQ(around(18, 10), "2 3 5");
    EXPECT_EQ(around(20.02, 10), "2 3 5") << "on the edge";
    EXPECT_EQ(around(21, 10), "");
    EXPECT_EQ(around(10, 2, "Pad"), "");
    addFigure("EDGE",
        {{named("1", 0, 0, 0), Straight}, {named("6", 10, -3, 0), ArcThrough}, {named("2", 20, 0, 0), Straight}});
    EXPECT_EQ(around(9.8, 2), "5 6") << "and a place on the arc, which tells its surface, too";
}

TEST_F(ProjectSurfacesTest, TellsOtherGroundFromThatWhichIsOnlyKnownBetter)
{
    const auto measure
        = [this](const Pnt &point, const PointOrigin &origin = PointOrigin::measured(PointOrigin::OfGround)) {
              ASSERT_FALSE(project.points().AddOrReplacePoint({.record = point, .origin = origin}));
          };
    for (const Pnt &corner : {named("A", 100, 0, 0), named("B", 120, 0, 0), named("C", 110, 20, 0)})
        measure(corner);
    const QString before = QDateTime::currentDateTime().addSecs(-600).toString(Qt::ISODate);
    const auto isNew = [&](const QStringList &corners, double x, double y, const QString &time = {}) {
        surfaces->elevationAt(ofPoints, east, north);
        return surfaces->newGround()({corners, {}, time.isEmpty() ? before : time}, {east + x, north + y, 0});
    };
    EXPECT_FALSE(isNew({"A", "B", "C"}, 110, 4));
    EXPECT_FALSE(isNew({"1", "2", "5"}, 10, 4));
    measure(named("D", 110, 5, 1));
    EXPECT_FALSE(isNew({"A", "B", "C"}, 110, 4)) << "it was measured more closely";
    EXPECT_TRUE(isNew({"A", "B", "C"}, 110, 4, "2001-01-31T08:00:00")) << "a pit may have been dug since";
    measure(named("built", 10, 5, 3.04));
    EXPECT_TRUE(isNew({"1", "2", "5"}, 10, 4)) << "on a design of typed points";
    EXPECT_FALSE(isNew({"1", "2", "5"}, 10, 4, "2999-12-31"));
    ASSERT_FALSE(takeOutOfGround(project, {"A"}));
    EXPECT_TRUE(isNew({"A", "B", "C"}, 111, 5)) << "as it lies behind a layer that was filled";
    measure(named("peg", 115, 5, 2), PointOrigin::staked({}));
    ASSERT_FALSE(project.points().EditPoint(
        "peg", [](CgPointQM &point) { point.setDTMAttribute(EnumDTMAttributeType::ground); }));
    EXPECT_TRUE(isNew({"B", "C", "D"}, 115, 5)) << "the next layer consists of stakes";

    measure(named("yard", 10, 2, 3, "YARD"), PointOrigin::typed());
    EXPECT_FALSE(isNew({"1", "2", "5"}, 10, 1, "2999-12-31"));
    std::vector<GroundGroup> groups = groundGroups(project, coding);
    for (GroundGroup &group : groups)
        group.isIn = group.code == "YARD";
    ASSERT_FALSE(chooseGround(project, coding, groups));
    EXPECT_TRUE(surfaces->earlierGround()({{"1", "2", "5"}, {}, "2999-12-31"}, {east + 10, north + 1, 0}).has_value())
        << "another surface was chosen";
    measure(named("yard2", 5, 0, 3, "YARD"), PointOrigin::typed());
    measure(named("yard3", 15, 0, 3, "YARD"), PointOrigin::typed());
    const auto isNewOnDeleted = [this](const QStringList &kinds, const QString &time) {
        return surfaces->newGround()({{"deleted"}, kinds, time}, {east + 10, north + 1, 0});
    };
    EXPECT_FALSE(isNewOnDeleted({"+plan"}, before)) << "its next version has other names and codes";
    EXPECT_TRUE(isNewOnDeleted({"+plan"}, "2999-12-31")) << "it lay there already";
    EXPECT_FALSE(isNewOnDeleted({"+yard"}, "2999-12-31"));
}

TEST_F(ProjectSurfacesTest, TheSurfaceOfAPlanStaysWhatWasStakedToThoughOthersAreChosenAsGround)
{
    const auto type = [this](const char *name, double x, double y, double z, const char *code) {
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named(name, x, y, z, code), .origin = PointOrigin::typed(), .replace = true}));
    };
    const auto choose = [this](const QString &code) {
        std::vector<GroundGroup> groups = groundGroups(project, coding);
        for (GroundGroup &group : groups)
            group.isIn = group.code == code;
        ASSERT_FALSE(chooseGround(project, coding, groups));
    };
    const auto earlier = [this](const QStringList &corners = {"P8", "P9", "P10"}, double x = 110) {
        return surfaces->earlierGround()({corners, {"+plan"}, "2999-12-31"}, {east + x, north + 105, 0});
    };
    ASSERT_FALSE(project.points().DeletePoints({"1", "2", "3", "4", "5"}, project.rawFile().records()));
    for (const char *code : {"PLAN", ""}) {
        SCOPED_TRACE(code);
        type("P8", 100, 100, 1, code), type("P9", 120, 100, 1, code), type("P10", 120, 120, 1, code);
        type("P11", 100, 120, 1, code), type("yard", 110, 101, 7, "YARD"), type("pole", 110, 106, 9, "POLE");
        choose(code);
        EXPECT_EQ(earlier(), std::nullopt) << "it is the present ground";
        choose("YARD");
        EXPECT_NEAR(*earlier(), 1, 1e-9);
        EXPECT_NEAR(*earlier({"P8", "pole"}), 1, 1e-9) << "the pole was left out before";
        EXPECT_FALSE(isDefined(earlier({"P8"}, 121).value_or(0))) << "it ends beside the place";
        type("P8", 100, 100, 3, code), type("P9", 120, 100, 3, code);
        EXPECT_NEAR(*earlier(), 2.5, 1e-9) << "its corners are corrected";
        ASSERT_FALSE(project.points().RenamePoint("P9", "corner"));
        EXPECT_NEAR(*earlier({"P8", "corner", "P10"}), 2.5, 1e-9);
        const QSignalSpy changed(&*surfaces, &ProjectSurfaces::earlierGroundChanged);
        type("P12", 110, 110, 0, code);
        EXPECT_EQ(changed.count(), *code ? 1 : 0);
        EXPECT_NEAR(*earlier({"P8"}), *code ? 1.5 : 2.5, 1e-9) << "a further level of its code belongs to it";
        choose("POLE");
        reopen();
        EXPECT_NEAR(*earlier({"P8"}), *code ? 1.5 : 2.5, 1e-9) << "other ground is chosen again";
        if (*code)
            EXPECT_NEAR(*earlier({"deleted"}), 1.5, 1e-9) << "its next version has other names";
        choose(code);
        EXPECT_EQ(earlier({*code ? "deleted" : "P8"}), std::nullopt);
        ASSERT_FALSE(project.points().DeletePoints(
            {"P8", "corner", "P10", "P11", "P12", "yard", "pole"}, project.rawFile().records()));
    }
}

TEST_F(ProjectSurfacesTest, MeasuredGroundStaysUnderItsPegsTooButNotItsNextLayer)
{
    const auto measure = [this](const char *name, double x, double y, double z, const char *code) {
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named(name, x, y, z, code), .origin = PointOrigin::measured(PointOrigin::OfGround)}));
    };
    measure("A", 100, 100, 1, "SOIL"), measure("B", 120, 100, 1, "SOIL"), measure("C", 110, 120, 1, "SOIL");
    measure("yard", 110, 101, 7, "YARD");
    // A free triangulation would join 202 and 218.
    const Pnt west = named("W", 200, 220, 5, "SOIL"), south = named("S", 220, 200, 1, "SOIL");
    measure("W", 200, 220, 5, "SOIL"), measure("S", 220, 200, 1, "SOIL");
    measure("202", 202, 202, 1, "SOIL"), measure("218", 218, 218, 1, "SOIL");
    addFigure("SOIL", {{west, Straight}, {south, Straight}});
    const QString now = QDateTime::currentDateTime().toString(Qt::ISODate);
    for (const QString &code : {QStringLiteral("SOIL"), QStringLiteral("YARD")}) {
        std::vector<GroundGroup> groups = groundGroups(project, coding);
        for (GroundGroup &group : groups)
            group.isIn = group.code == code;
        ASSERT_FALSE(chooseGround(project, coding, groups));
    }
    const auto earlier = [this](const QString &time) {
        return surfaces->earlierGround()({{"A", "B", "C"}, {}, time}, {east + 110, north + 105, 0});
    };
    EXPECT_NEAR(*earlier(now), 1, 1e-9);
    measure("D", 110, 110, 3, "SOIL");
    EXPECT_NEAR(*earlier(now), 2, 1e-9) << "measured more closely";
    EXPECT_FALSE(isDefined(earlier("2001-01-31T08:00:00").value_or(0))) << "filled since";
    EXPECT_NEAR(*surfaces->earlierGround()({{"W", "S", "202"}, {}, now}, {east + 210, north + 210, 0}), 3, 1e-9)
        << "its lines are edges still";
}

TEST_F(ProjectSurfacesTest, TellsOnceWhenTheGroundHasChanged)
{
    int told = 0;
    const auto changesBy = [&](const auto &change) {
        told = 0;
        change();
        at(10, 10);
        return told;
    };
    const auto join = [this](const char *from, const char *to) {
        coding.figures().InsertFigure(
            Path{{{*project.points().pointRecord(from)}, {*project.points().pointRecord(to)}}}.toFigure());
    };
    reopen();
    QObject::connect(&*surfaces, &ProjectSurfaces::groundChanged, [&told] { ++told; });
    EXPECT_EQ(changesBy([] {}), 0) << "as it was left";
    EXPECT_EQ(changesBy([&] { join("1", "2"); }), 0) << "the ground has that edge";
    EXPECT_EQ(changesBy([&] { store(named("6", 10, 5, 1)); }), 1);
    EXPECT_EQ(changesBy([&] { join("6", "3"); }), 1);
    EXPECT_EQ(changesBy([&] { store(named("far", 10, 5, undefined)); }), 0);
}

TEST_F(ProjectSurfacesTest, WhatWasStakedIsStakedAgainWhateverAVolumeNeeds)
{
    ASSERT_FALSE(surfaces->write(ofPoints, file("PAD.nvb"), "Pad"));
    ASSERT_FALSE(surfaces->write(ofPoints, file("PADB.nvb"), "Pad B"));
    for (const char *name : {"PAD.nvb", "PADB.nvb"})
        ASSERT_FALSE(surfaces->AddSurfaceSet(file(name)));
    surfaces->toggle("PAD");
    EXPECT_EQ(surfaces->toStakeAgain(), "PAD");
    surfaces->selectForStaking("PAD");
    surfaces->select(ofPoints);
    surfaces->toggle(ofPoints);
    surfaces->toggle(ofPoints);
    EXPECT_EQ(surfaces->toStakeAgain(), "PAD");
    surfaces->RemoveSurfaceSet(file("PAD.nvb"));
    EXPECT_EQ(surfaces->toStakeAgain(), "PAD") << "nothing takes its place unseen";
    surfaces->toggle("PAD B");
    EXPECT_EQ(surfaces->toStakeAgain(), "PAD B");
}

TEST_F(ProjectSurfacesTest, ASavedSurfaceTellsHowFarItsPointsHaveLeftIt)
{
    ASSERT_FALSE(surfaces->write(ofPoints, file("PAD.nvb"), "Pad"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(file("PAD.nvb")));
    surfaces->toggle("PAD");
    const auto riseAt = [this](double x, double y, const QString &name = "PAD") {
        return surfaces->riseSinceSaved()(name, {east + x, north + y, 0});
    };
    surfaces->selectForStaking("PAD");
    EXPECT_TRUE(surveyor.told.isEmpty());
    EXPECT_EQ(riseAt(10, 5), 0);
    project.points().TransformSelected({"1"}, [](const PntXYZ &place) {
        return PntXYZ{place.x, place.y, place.z - 0.4};
    });
    EXPECT_NEAR(riseAt(5, 4), -0.4 * 0.55, 1e-6) << "in the triangle of 1, 2 and 5";
    EXPECT_EQ(riseAt(15, 10), 0) << "its three points have stayed";
    EXPECT_EQ(riseAt(5, 4, ofPoints), 0) << "it follows";
    for (int i = 0; i < 2; ++i)
        surfaces->selectForStaking("PAD");
    ASSERT_EQ(surveyor.told.size(), 1) << "once";
    const auto isNamed
        = HasSubstr("Points of PAD have been changed since it was saved: 1, by up to 0.000m in plan and 0.400m");
    EXPECT_THAT(surveyor.told.first().toStdString(), isNamed);
    const auto contours = [this] { return project.design().surfaces().shownContours([](double, const auto &) {}); };
    EXPECT_THAT(contours().toStdString(), isNamed);
    EXPECT_THAT(surfaces->infoText("PAD").toStdString(), isNamed);
    surfaces->toggle("PAD");
    EXPECT_THAT(contours().toStdString(), testing::Not(isNamed)) << "it has none there";
    surfaces->selectForStaking(ofPoints);
    surfaces->toggle("PAD");
    EXPECT_THAT(surveyor.told.last().toStdString(), isNamed) << "as the map shows it";
    ASSERT_FALSE(surfaces->write("PAD", file("COPY.nvb"), "Copy"));
    EXPECT_THAT(surveyor.told.last().toStdString(), isNamed) << "the heights are as old in the copy";
}

// A thin layer is often measured where the ground below was: the upper point is set above the lower one.
TEST_F(ProjectSurfacesTest, APointMeasuredAboveAnotherHasNotLeftItsSavedSurface)
{
    for (const Pnt &point : {named("W1", 10, 6, 5, "YARD"), named("W2", 10.006, 6, 5.07, "YARD")})
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::imported(EnumSurveyRoleType::userEnteredPoint)}));
    ASSERT_FALSE(surfaces->write(ofPoints, file("PAD.nvb"), "Pad"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(file("PAD.nvb")));
    surfaces->toggle("PAD");
    surfaces->selectForStaking("PAD");
    EXPECT_EQ(surveyor.told, QStringList());
}

TEST_F(ProjectSurfacesTest, ASavedDesignTellsWhatWasAddedToItSince)
{
    const auto import = [this](const Pnt &point, const char *day) {
        EXPECT_FALSE(project.points().AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::imported(EnumSurveyRoleType::userEnteredPoint)}));
        EXPECT_FALSE(project.points().EditPoints({point.name}, [day](CgPointQM &stored) { stored.setTimeStamp(day); }));
    };
    for (const Pnt &corner : {named("Y1", 100, 0, 5, "YARD"), named("Y2", 120, 0, 5, "YARD"),
             named("Y3", 120, 20, 5, "YARD"), named("Y4", 100, 20, 5, "YARD")})
        import(corner, "2001-01-01T08:00:00");
    ASSERT_FALSE(surfaces->write(ofPoints, file("YARD.nvb"), "Yard"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(file("YARD.nvb")));
    surfaces->toggle("YARD");
    const auto riseAt = [this](double x, double y) {
        return surfaces->riseSinceSaved()("YARD", {east + x, north + y, 0});
    };
    import(named("sill", 110, 8, 7, "DOOR"), "2999-01-01T08:00:00");
    EXPECT_EQ(riseAt(110, 5), 0) << "no part of it";
    import(named("gully", 110, 10, 4, "YARD"), "2999-01-01T08:00:00");
    EXPECT_NEAR(riseAt(110, 5), -0.5, 1e-6) << "half-way from the edge to the gully";
}

TEST_F(ProjectSurfacesTest, ASurfaceFileThatTheOfficeReplacesIsReadAgain)
{
    const QString pad = file("PAD.nvb"), next = folder.filePath("PAD.nvb");
    ASSERT_FALSE(surfaces->write(ofPoints, pad, "Pad"));
    ASSERT_FALSE(surfaces->AddSurfaceSet(pad));
    surfaces->toggle("PAD");
    const auto replaceBy = [&](double height) {
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = named("5", 10, 10, height), .origin = PointOrigin::asBefore(), .replace = true}));
        ASSERT_FALSE(surfaces->write(ofPoints, next, "Pad"));
        QFile::remove(pad);
        ASSERT_TRUE(QFile::copy(next, pad));
        surveyor.told.clear();
    };
    const auto isTold = HasSubstr("PAD.nvb has changed since it was read. It was read again.");
    replaceBy(9);
    EXPECT_THAT(report({"PAD"}), HasSubstr("Net: 1200.0 m³ cut"));
    EXPECT_THAT(surveyor.told.join(u'|').toStdString(), isTold);
    EXPECT_THAT(report({"PAD"}), HasSubstr("Net: 1200.0 m³ cut"));
    EXPECT_EQ(surveyor.told.size(), 1) << "once";

    replaceBy(12);
    int highest = 0;
    project.design().surfaces().shownContours([&](double elevation, const auto &) { highest += elevation == 11; });
    EXPECT_EQ(highest, 2) << "of the points, and of the file";

    replaceBy(15);
    const auto elevation = surfaces->elevationFunction("PAD");
    QCoreApplication::processEvents();
    EXPECT_EQ(elevation(east + 10, north + 10), 15);
    EXPECT_THAT(surveyor.told.join(u'|').toStdString(), isTold) << "who begins to stake hears it";

    given("PAD.nvb", "\x05\x0b");
    QFile::remove(pad);
    EXPECT_THAT(report({"PAD"}), HasSubstr("Net: 2000.0 m³ cut")) << "its card was taken out";
    surveyor.told.clear();
    ASSERT_TRUE(QFile::copy(next, pad));
    EXPECT_THAT(report({"PAD"}), HasSubstr("Net: 2000.0 m³ cut"));
    EXPECT_THAT(surveyor.told.join(u'|').toStdString(), HasSubstr("cannot be read now. Its surfaces stay"));
}

TEST_F(ProjectSurfacesTest, OpensWithTheGroundAsItWasLeft)
{
    surfaces->setDisplay(ofPoints, SurfaceQM::Contours);
    reopen();
    EXPECT_EQ(surfaces->find(ofPoints)->display(), SurfaceQM::Contours);
    EXPECT_EQ(surfaces->selected(), ofPoints);
    EXPECT_EQ(at(10, 10), 6);
    surfaces->toggle(ofPoints);
    reopen();
    EXPECT_TRUE(surfaces->names().isEmpty());
}

TEST_F(ProjectSurfacesTest, CancelledWorkLeavesTheSurfaceOff)
{
    surfaces->toggle(ofPoints);
    surfaces->setProgress([] { return [](double) { return false; }; });
    surfaces->toggle(ofPoints);
    EXPECT_TRUE(surfaces->names().isEmpty());
    EXPECT_FALSE(isDefined(at(5, 10)));
}

/// A solid of flat faces, whose volume a formula gives.
struct Solid {
    const char *name;
    std::vector<PntXYZ> points;
    double base; // the elevation that it is computed to
    std::vector<int> boundary; // numbers of points; without one, the whole surface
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

TEST(KnownVolumes, AreRightOrTheReportNamesThem)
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
        VolumeQuestion question{.top = ofPoints, .elevation = solid.base};
        for (const int corner : solid.boundary) {
            question.boundary = question.boundary.value_or(Path());
            question.boundary->vertices.push_back({points[std::size_t(corner - 1)]});
        }
        for (const double longest : {0.0, 12.0}) {
            surfaces.applySettings({.maximumSide = longest});
            for (const bool isInsideAlone : {false, true}) {
                question.usesInsideAlone = isInsideAlone;
                const auto result = surfaces.volumeReport(question);
                const auto *report = std::get_if<QString>(&result);
                if (!report) { // nothing was left
                    EXPECT_GT(longest, 0) << solid.name << std::get<Failure>(result).text.toStdString();
                    continue;
                }
                double nearest = HUGE_VAL;
                bool isNet = false;
                for (const QString &line : report->split('\n')) {
                    const auto found = QRegularExpression("([0-9.]+) m³ (cut|fill)").match(line);
                    const double volume = found.captured(1).toDouble() * (found.captured(2) == "cut" ? 1 : -1);
                    const bool isRight = std::abs(volume - solid.volume) <= 1e-4 * std::abs(solid.volume) + 0.05;
                    isNet |= isRight && line.startsWith("Net: ");
                    nearest = isRight ? volume : nearest;
                }
                EXPECT_TRUE(isNet || longest > 0 || isInsideAlone) << solid.name << '\n' << report->toStdString();
                EXPECT_LT(nearest, HUGE_VAL)
                    << solid.name << ' ' << longest << isInsideAlone << ", expected " << solid.volume << '\n'
                    << report->toStdString();
            }
        }
    }
}

} // namespace
