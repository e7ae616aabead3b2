#include "mapview/ndcview.h"
#include "points/ui/pointcontext.h"
#include "shell/ui/viewcontrolbar.h"
#include "stakeoutfixture.h"
#include "survey/stakeout/ui/stakebar.h"
#include "survey/stakeout/ui/stklinedlg.h"
#include "survey/stakeout/ui/stkmanager.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_job_ui.h"
#include "treesteps.h"
#include "uikit/ui/controls/tapguard.h"

#include <QScopeGuard>

namespace {

/// A rover beside a line that runs east from point 1.
struct StakeLines : StakeoutByFake {
    /// Continues the line through these points, which are named 2, 3 and so on.
    void beginLine(const std::vector<PntXYZ> &points)
    {
        begin(InstrumentKind::GnssRover);
        std::vector<std::pair<QString, int>> line{{"1", Straight}};
        for (const PntXYZ &point : points) {
            line.push_back({QString::number(line.size() + 1), Straight});
            program.addPoint(line.back().first, point);
        }
        program.addFigure(line);
        hand.at({}).then([this] { bench.map.FitWorld(); });
    }
    SurveyorHand &chooseLine(const char *button = "Use")
    {
        return hand.menu("Stake out", "Line or arc").tapMap({1010, 2000}).tap(button);
    }
    /// Adds a drawing with a kerb that runs from the easting `begin` over 1010 to 1100. `place` is a folder for
    /// plan.dxf, or the name of the file. With `formerNorth`, the drawing also has the kerb of an earlier design.
    void addDrawing(const QString &place, const QByteArray &begin, const QByteArray &north, const QByteArray &height,
        const QByteArray &formerNorth = {})
    {
        const QString path = program.projectFolder("Yard") + place + (place.endsWith(".dxf") ? "" : "/plan.dxf");
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        const auto kerb = [&](const QByteArray &layer, const QByteArray &aside) {
            QByteArray vertices;
            for (const QByteArray &east : {begin, QByteArray("1010"), QByteArray("1100")})
                vertices
                    += "\n0\nVERTEX\n8\n" + layer + "\n10\n" + east + "\n20\n" + aside + "\n30\n" + height + "\n70\n32";
            return "0\nPOLYLINE\n8\n" + layer + "\n66\n1\n70\n8" + vertices + "\n0\nSEQEND\n";
        };
        file.write("0\nSECTION\n2\nENTITIES\n" + (formerNorth.isEmpty() ? "" : kerb("KERB_OLD", formerNorth))
            + kerb("KERB", north) + "0\nENDSEC\n0\nEOF\n");
        file.close();
        hand.at({}).then([this] { bench.viewBar.button(CViewControlDlg::BackgroundLayers)->click(); });
        hand.at("Map layers").tap("Add").at("Add layer").then([=, this] { program.chooseFile(path); }).tap("Open");
        hand.at("Map layers");
    }
    void correct(const QString &name, const PntXYZ &place)
    {
        Pnt moved(place);
        moved.name = name;
        EXPECT_FALSE(
            bench.points.AddOrReplacePoint({.record = moved, .origin = PointOrigin::correction(), .replace = true}));
    }
};

TEST_F(StakeLines, ALineIsOfferedAgainWhereItsPointsLieNow)
{
    beginLine({{1100, 2000, 102}});
    chooseLine().at("Stake line").see(" 100.000m long").tap("Stake").at({}).then([this] {
        correct("2", {1200, 2000});
    });
    hand.tap("Stop").at("Stake line").see(" 200.000m long").tap("Cancel").at("Menu").tap("Map");
    ASSERT_TRUE(run());
}

TEST_F(StakeLines, AnOffsetStaysForTheNextLine)
{
    beginLine({{1100, 2000, 102}});
    const auto choose = [this]() -> SurveyorHand & { return chooseLine().at("Stake line"); };
    const auto expectOffset = [this](double offset) {
        hand.tap("Stake").at({}).then([this, offset] {
            const StakeTarget &target = ToolBar::of<CStakeBar>(bench).controller().target();
            EXPECT_EQ(target.offset, offset);
            EXPECT_EQ(target.design.code, "1-2");
        });
        hand.tap("Stop").at("Stake line").tap("Cancel").at("Menu").tap("Map").at({});
    };
    choose().enter("Offset, right +", "5");
    expectOffset(5);
    choose();
    expectOffset(5);
    choose().enter("Offset, right +", "25..26");
    expectOffset(10);
    ASSERT_TRUE(run());
}

TEST_F(StakeLines, TheStationStaysForTheOtherSideOfTheLine)
{
    tapguard::setDelay(tapguard::defaultDelayMs);
    const auto usual = qScopeGuard([] { tapguard::setDelay(20); });
    beginLine({{1025, 2000, 102}});
    chooseLine().at("Stake line").enter("Station", "10");
    for (const auto &[offset, north] : {std::pair("-3", 2003), std::pair("3", 1997)}) {
        hand.enter("Offset, right +", offset).tap("Stake");
        walk({1010, double(north), 100}).until("the bar", [this] { return tools.instruments().canMeasure(); });
        hand.tap("Measure").at("Staked station").tap("Store").at("Stake line");
    }
    hand.tap("Station +").tap("Stake");
    walk({1020, 1997, 100}).until("the bar", [this] { return tools.instruments().canMeasure(); });
    hand.tap("Measure").at("Staked station").tap("Store").at("Stake line").tap("Cancel").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    EXPECT_EQ(report(StakeReportType::Stations).toStdString(),
        "10.000,Left,3.000,0.800,100.000,100.800,1-2\n10.000,Right,3.000,0.800,100.000,100.800,1-2\n"
        "20.000,Right,3.000,1.600,100.000,101.600,1-2\n");
}

TEST_F(StakeLines, ALineIsStakedAsItsPointsLieNow)
{
    beginLine({{1100, 2000, 102}, {1200, 2000, 104}});
    chooseLine().at("Stake line").enter("Station", "50").tap("Stake");
    walk({1049, 1999, 102});
    reads("North 1.000! | East 1.000! | Cut 1.000!").then([this] { correct("2", {1000, 2100, 104}); });
    reads("North 51.000! | West 49.000! | On grade 0.000=");
    hand.then([this] { bench.points.DeletePoint("2", false); });
    hand.until("the line to be gone", [this] { return !isOn("Measure"); }).tap("Stop");
    ASSERT_TRUE(run());
}

TEST_F(StakeLines, ALineOfADrawingIsStakedLikeAnyOther)
{
    begin(InstrumentKind::GnssRover);
    addDrawing("/first", "1000", "2010", "100");
    hand.tap("Done").menu("Stake out", "Line or arc").tapMap({1030, 2010}).tap("Use").at("Stake line");
    hand.enter("Station", "50").tap("Stake");
    walk({1049, 2009, 102});
    reads("North 1.000! | East 1.000! | Cut 2.000!").then([this] {
        EXPECT_TRUE(bench.viewBar.button(CViewControlDlg::BackgroundLayers)->isEnabled());
    });
    hand.tap("Stop").at("Stake line").tap("Cancel").at("Menu").tap("Map");
    ASSERT_TRUE(run());
}

TEST_F(StakeLines, LinesSurfacesAndElevations)
{
    beginLine({{1100, 2000, 102}});
    program.addPoint("3", {1050, 1900, 101});
    chooseLine().at("Stake line").enter("Start station", "-100").enter("Offset, right +", "2").tap("Station +");
    hand.picture("stake-line").tap("Stake").at({}).select("Show", "Station to go");
    reads("Back 40.000! | Left 8.000! | Fill 0.400!").picture("stake-line-point");
    walk({1010, 1998, 100.25}).tap("Measure");
    shows("Staked station", "Cut 0.050m").tap("Results only");
    hand.at("Stake line").tap("To the line").tap("Stake line");
    walk({1050, 1990, 99.8}).select("Show", "North, east");
    reads("Station -0+050.000= | North 10.000! | Fill 1.200!").picture("stake-to-line").tap("Measure");
    hand.at("Staked line").tap("Results only").at({}).tap("Stop").at("Stake line").tap("Cancel").at("Menu").tap("Map");

    hand.menu("Stake out", "Elevation").at("Stake elevation").type("100").tap("Stake");
    reads("Design 100.000 | Elevation 99.800! | Fill 0.200!").picture("stake-elevation").tap("Stop");
    hand.at("Stake elevation").tap("Cancel");
    hand.at({}).then([this] { surfacesOf(bench)->toggle(surfacesOf(bench)->sets().front().surfaces.front()->name()); });
    hand.at("Surfaces").tap("Continue");
    hand.menu("Stake out", "Surface").at("Choose a surface").tap("Use");
    walk({1050, 2000, 101.5});
    reads("Design 101.000 | Elevation 101.500! | Cut 0.500!").tap("Stop");
    hand.then([this] { bench.pointContext.run(text::DatabaseStake, {"26"}); }).at("Stake points").tap("Stake");
    reads("South 14.000! | East 12.000! | No design height").tap("Settings").at("Settings");
    selectInTree(program, "Stake to surface", "Points").at("Settings").tap("Save");
    reads("South 14.000! | East 12.000! | Cut to surface 0.500!").tap("Stop").at({});
    chooseLine().at("Stake line").tap("To the line").tap("Stake line");
    walk({1050, 2000, 101.5}).tap("Measure").at("Staked line").tap("Results only").at({});
    ASSERT_TRUE(run());
    EXPECT_EQ(report(StakeReportType::Stations).toStdString(),
        "-90.000,Right,2.000,-0.050,100.250,100.200,1-2\n-50.000,Right,10.000,1.200,99.800,101.000,1-2\n"
        "-50.000,Centre,0.000,-0.500,101.500,101.000,1-2; height of surface Points\n");
}

TEST_F(StakeoutByFake, ASlopeStakeLeadsOnToItsHub)
{
    begin(InstrumentKind::TotalStation);
    settings.referenceModeTotalStation = 6;
    settings.cutSlope = 2;
    const StakeLine road = *StakeLine::ofPath({{{{1010, 2000}}, {{1110, 2000}}}}, 0, 1);
    StakeTarget target
        = StakeTarget::ofSlope(road, 40, {.hinge = {1050, 1995, 100}, .hubOffset = 2, .centreElevation = 100.1});
    target.section = {{-5, 100}, {0, 100.1}, {5, 100}};
    std::optional<StakeEnd> end;
    walk({1049, 1990, 102}).then([&] { stakeoutOf(bench).stake(target, [&](StakeEnd how) { end = how; }); });
    reads("Forward 1.000! | Left 1.000! | Fill 0.500!").tap("Info");
    shows("Info", "Right 10.000m Forward 1.000m Towards the line 1.000m")
        .tap("Done")
        .at({})
        .tap("Section")
        .picture("stake-section");
    walk({1050, 1991, 102}).tap("Store").at("Slope stake").picture("stake-slope").tap("Results only");
    hand.at("Hub").tap("Stake hub").at("Turn to HUB").tap("Continue");
    reads("South 2.000! | East 0.000= | On grade 0.000=");
    walk({1050, 1989, 102.2}).tap("Store").at("Slope stake").tap("Results only");
    hand.at({}).until("the end", [&] { return end == StakeEnd::Stored; });
    ASSERT_TRUE(run());
    EXPECT_EQ(report(StakeReportType::Slopes),
        "40.000,Right,Cut,2.00:1,2.000,,102.000,102.000,0.000,4.000,2.000,9.000,1.900,2.00:1,\n"
        "40.000,Right,Cut,2.00:1,2.000,,102.200,102.000,0.000,6.000,2.200,11.000,2.100,2.00:1,\n");
}

} // namespace
