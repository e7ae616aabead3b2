#include "exchange/backgrounds/backgroundlayers.h"
#include "job/notes/designnote.h"
#include "mapview/ndcview.h"
#include "points/ui/pointdesk.h"
#include "shell/ui/viewcontrolbar.h"
#include "stakeoutfixture.h"
#include "survey/control/rawedit.h"
#include "survey/stakeout/chosenline.h"
#include "survey/stakeout/linestation.h"
#include "survey/stakeout/presentlines.h"
#include "survey/stakeout/ui/stakebar.h"
#include "survey/stakeout/ui/stakesources.h"
#include "survey/stakeout/ui/stklinedlg.h"
#include "survey/stakeout/ui/stkmanager.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_job_ui.h"
#include "treesteps.h"

#include <QLabel>
#include <QLineEdit>
#include <QRegularExpression>

namespace {

/// The rover stands beside a line from point 1 to the east.
struct StakeLines : StakeoutByFake {
    /// It leads on through these points, whose names are 2, 3 and so on.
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
    SurveyorHand &chooseLine(const char *button = "Take")
    {
        return hand.menu("Stake out", "Line or arc").tapMap({1010, 2000}).tap(button);
    }
    /// A kerb from there over 1010 to 1100 east, in plan.dxf or the file that is named. Its designer may have kept the
    /// former one.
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
            bench.points.AddOrReplacePoint({.record = moved, .origin = PointOrigin::asBefore(), .replace = true}));
    }
    void liftTo(const QString &name, double elevation)
    {
        EXPECT_FALSE(bench.points.EditPoint(name, [elevation](CgPointQM &point) { point.setElevation(elevation); }));
    }
};

TEST_F(StakeLines, ALineIsOfferedAgainWhereItsPointsLieNow)
{
    beginLine({{1100, 2000, 102}});
    chooseLine().at("Stake line").see(" 100.000m long").tap("Stake").at({}).then([this] {
        correct("2", {1200, 2000});
    });
    hand.tap("Stop")
        .at("Stake line")
        .see(" 200.000m long")
        .see("without elevation: 2")
        .tap("Cancel")
        .at("Menu")
        .tap("Map");
    ASSERT_TRUE(run());
}

TEST_F(StakeLines, EachPointWithoutElevationIsNamedOnce)
{
    begin(InstrumentKind::GnssRover);
    program.addPoint("2", {1100, 2000, 102});
    program.addPoint("3", {1100, 2100, 102});
    program.addFigure({{"1", Straight}, {"2", Straight}, {"3", Straight}, {"1", Straight}});
    correct("1", {1000, 2000});
    hand.at({}).then([this] { bench.map.FitWorld(); });
    chooseLine().at("Stake line").see("without elevation: 1.").tap("Cancel").at("Menu").tap("Map");
    ASSERT_TRUE(run());
}

TEST_F(StakeLines, AnOffsetBelongsToItsLine)
{
    beginLine({{1100, 2000, 102}});
    const auto choose = [this](const char *button) -> SurveyorHand & {
        chooseLine(button);
        return (*button == 'R' ? hand.tap("Take") : hand).at("Stake line");
    };
    const auto expectOffset = [this](double offset) {
        hand.tap("Stake").at({}).then([this, offset] {
            const StakeTarget &target = ToolBar::of<CStakeBar>(bench).course().target();
            EXPECT_EQ(target.offset, offset);
            EXPECT_EQ(target.design.code, offset ? "1-2" : "2-1");
        });
        hand.tap("Stop").at("Stake line").tap("Cancel").at("Menu").tap("Map").at({});
    };
    choose("Take").enter("Offset, right +", "5");
    expectOffset(5);
    choose("Take");
    expectOffset(5);
    choose("Take").enter("Offset, right +", "25..26");
    expectOffset(10);
    hand.then([this] { correct("26", {1064, 1986, undefined}); });
    choose("Take");
    expectOffset(12);
    choose("Reverse"); // the other way round right is left
    expectOffset(0);
    ASSERT_TRUE(run());
}

TEST_F(StakeLines, NailsBehindTheEndsOfLinesAreAskedAboutOnce)
{
    beginLine({{1025, 2000, 102}});
    chooseLine().at("Stake line").enter("Station", "27").tap("Stake").see("lies beyond the line").tap("Stake");
    hand.at({}).tap("Stop").at("Stake line").enter("Station", "-2").tap("Stake").at({}).tap("Stop").at("Stake line");
    hand.enter("Station", "72").tap("Stake").see("lies beyond the line").tap("Change it").at("Stake line");
    hand.tap("Cancel").at("Menu").tap("Map");
    ASSERT_TRUE(run());
}

TEST_F(StakeLines, AStoredStakeLeadsToTheNextStationAndAtLastToTheEnd)
{
    beginLine({{1025, 2000, 102}});
    chooseLine().at("Stake line").enter("Station", "10");
    const auto beginStation
        = [&] { hand.tap("Stake").at({}).until("the bar", [this] { return tools.instruments().canMeasure(); }); };
    const auto stakeThen = [&](const char *next) {
        beginStation();
        walk({1010, 2000, 100}).tap("Measure").at("Staked station").tap("Store").at("Stake line").then([this, next] {
            const auto fields = bench.frame.pages().top()->findChildren<QLineEdit *>();
            const auto station = std::ranges::find(fields, QString("Station"), &QLineEdit::accessibleName);
            EXPECT_EQ((*station)->text(), next);
        });
    };
    for (const char *next : {"0+020.000", "0+025.000", "0+025.000"})
        stakeThen(next);
    beginStation();
    hand.then([this] { correct("2", {1030.011, 2000, 102}); });
    hand.at("Stakes").see("wrong on these stakes: stake 3 by 0.134 m, stake 4 by 0.267 m").tap("Continue").at({});
    hand.tap("Stop").at("Stake line").enter("Station", "20");
    for (const char *next : {"0+030.000", "0+030.000"}) // no second peg 11 millimetres behind the last
        stakeThen(next);
    hand.tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(run());
}

TEST_F(StakeLines, ALineKeepsTheFirstStationThatItsStakesHave)
{
    beginLine({{1100, 2000, 102}});
    const auto seeStart = [this](const char *start, bool isSaid = false) {
        hand.at("Stake line").then([this, start, isSaid] {
            const auto notes = bench.frame.pages().top()->findChildren<QLabel *>();
            const QString said = QString("from earlier stakes: this line begins at %1.").arg(start);
            EXPECT_EQ(std::ranges::any_of(notes, [&](QLabel *note) { return note->text().contains(said); }), isSaid);
            const auto fields = bench.frame.pages().top()->findChildren<QLineEdit *>();
            const auto field = std::ranges::find(fields, QString("Start station"), &QLineEdit::accessibleName);
            EXPECT_EQ((*field)->text(), start);
        });
    };
    chooseLine();
    seeStart("0+000.000");
    hand.enter("Start station", "100").enter("Station", "110").tap("Stake").at({});
    hand.until("the bar", [this] { return tools.instruments().canMeasure(); });
    walk({1010, 2000, 100}).tap("Measure").at("Staked station").tap("Store");
    seeStart("0+100.000"); // which he has typed
    hand.tap("Cancel").at("Menu").tap("Map").at({});
    chooseLine("Reverse").tap("Take"); // another one
    seeStart("0+000.000");
    hand.tap("Cancel").at("Menu").tap("Map").at({});
    chooseLine();
    seeStart("0+100.000", true);
    hand.tap("Cancel").at("Menu").tap("Map").at({});
    ASSERT_TRUE(run());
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

TEST_F(StakeLines, AStationFollowsTheWholeLineThatLeadsToIt)
{
    begin(InstrumentKind::GnssRover); // point 1 lies at 1000, 2000
    CFigures &figures = bench.coding.figures();
    const auto add = [this](const char *name, double east, double north) {
        program.addPoint(name, {east, north, 100});
    };
    add("2", 1040, 2000), add("3", 1080, 2000), add("4", 1080, 2040), add("5", 1020, 2015);
    const QStringList open{"1", "2", "3"}, closed{"1", "2", "3", "4", "1"};
    const auto lineThrough = [&](const QStringList &names) {
        std::vector<std::pair<QString, int>> line;
        for (const QString &name : names)
            line.push_back({name, Straight});
        program.addFigure(line);
        return figures.figures().back().get();
    };
    using Line = const figure_rec &;
    const struct {
        const char *name;
        const QStringList &points;
        bool isReversed;
        double station;
        std::function<void(Line)> change;
        PntXYZ now;
    } rows[] = {
        {"a point between", open, false, 60, [&](Line line) { figures.InsertPoint(line, "5"); }, {1050, 2000}},
        {"beside the stake, too", open, false, 10, [&](Line line) { figures.InsertPoint(line, "5"); }, {1008, 2006}},
        {"one less", open, true, 60, [&](Line line) { figures.TakePointOut(line, "2"); }, {1020, 2000}},
        {"turned round", open, false, 10, [&](Line line) { figures.ReverseFigure(line); }, {1010, 2000}},
        {"longer", open, false, 10,
            [&](Line line) { figures.AddPointToFigure(*bench.points.pointRecord("4"), 0, nullptr, &line); },
            {1010, 2000}},
        {"closed", open, false, 60, [&](Line line) { figures.CloseFigure(line); }, {1060, 2000}},
        {"turned round and closed", open, true, 60,
            [&](Line line) {
                figures.ReverseFigure(line);
                figures.CloseFigure(line);
            },
            {1020, 2000}},
        {"drawn anew", open, false, 60,
            [&](Line line) {
                figures.DeleteFigure(line);
                lineThrough({"1", "5", "2", "3"});
            },
            {1050, 2000}},
        {"deleted", open, false, 60, [&](Line line) { figures.DeleteFigure(line); }, {0, 0}},
        {"made smooth", open, false, 60, [&](Line line) { figures.MakeFigureSpline(line); }, {0, 0}},
        {"without its begin", open, false, 10, [&](Line line) { figures.TakePointOut(line, "1"); }, {0, 0}},
        {"without its end", open, false, 10, [&](Line line) { figures.TakePointOut(line, "3"); }, {1010, 2000}},
        {"a closed one, opened at its end", closed, false, 60, [&](Line line) { figures.RemoveSegment(line.at(3)); },
            {1060, 2000}},
        {"a closed one without the corner before the stake", closed, false, 90,
            [&](Line line) { figures.TakePointOut(line, "3"); }, {1040 + 50 / std::sqrt(2), 2000 + 50 / std::sqrt(2)}},
        {"a closed one, the other way", closed, true, 150, [&](Line line) { figures.InsertPoint(line, "5"); },
            {1060, 2000}},
        {"a closed one from another corner, with a point before the stake", closed, false, 60,
            [&](Line line) {
                figures.DeleteFigure(line);
                lineThrough({"3", "2", "5", "1", "4", "3"});
            },
            {1050, 2000}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const figure_rec *line = lineThrough(row.points);
        const Path path = row.isReversed ? Path::of(*line).reversed() : Path::of(*line);
        const StakeTarget target = *targetOnLine(path, {.station = row.station}, 1);
        row.change(*line);
        const auto now = PresentLines(figures).designOf(
            *LineStation::read(target.recipe), target.linePoints(row.station), target.lineEnds, 1);
        EXPECT_EQ(now.isGone, row.now.x == 0);
        ASSERT_EQ(bool(now.target), row.now.x > 0);
        if (now.target)
            EXPECT_LT(dist(now.target->design, row.now), 1e-6);
        while (!figures.figures().empty())
            figures.DeleteFigure(*figures.figures().back());
    }
}

TEST_F(StakeLines, StationsGoOnWhereALineIsClosedOrBeginsElsewhere)
{
    begin(InstrumentKind::GnssRover); // point 1 lies at 1000, 2000
    CFigures &figures = bench.coding.figures();
    program.addPoint("2", {1040, 2000}), program.addPoint("3", {1080, 2000});
    program.addPoint("4", {1080, 2040}), program.addPoint("5", {1000, 1990});
    const auto lineThrough = [&](const QStringList &names) {
        std::vector<std::pair<QString, int>> line;
        for (const QString &name : names)
            line.push_back({name, Straight});
        program.addFigure(line);
        return Path::of(*figures.figures().back());
    };
    const struct {
        const char *name;
        QStringList now;
        std::optional<double> begin;
        bool isFormerThere = false;
    } rows[] = {
        {"longer", {"1", "2", "3", "4"}, 100},
        {"closed", {"1", "2", "3", "1"}, 100},
        {"closed from another corner", {"3", "1", "2", "3"}, 20},
        {"it begins before", {"5", "1", "2", "3"}, 90},
        {"behind", {"2", "3", "4"}, 140},
        {"turned round", {"3", "2", "1"}, std::nullopt},
        {"the next plot", {"2", "3", "4"}, std::nullopt, true},
    };
    for (const auto &[name, now, begin, isFormerThere] : rows) {
        SCOPED_TRACE(name);
        const StakeTarget target = *targetOnLine(lineThrough({"1", "2", "3"}), {.start = 100, .station = 160}, 1);
        if (!isFormerThere)
            figures.DeleteFigure(*figures.figures().back());
        const Path line = lineThrough(now);
        RecordedStake stake;
        stake.recipe = target.recipe, stake.linePoints = target.linePoints(160), stake.lineEnds = target.lineEnds;
        stake.presentLine = PresentLines(figures)
                                .designOf(*LineStation::read(stake.recipe), stake.linePoints, stake.lineEnds, 1)
                                .linePoints;
        const auto found = firstStationOf(line, {stake});
        ASSERT_EQ(found.has_value(), begin.has_value());
        EXPECT_NEAR(found.value_or(0), begin.value_or(0), 1e-6);
        while (!figures.figures().empty())
            figures.DeleteFigure(*figures.figures().back());
    }
}

TEST_F(StakeLines, AStationOnAnArcStaysThereHoweverItsLineIsClosed)
{
    begin(InstrumentKind::GnssRover);
    CFigures &figures = bench.coding.figures();
    program.addPoint("A", {1010, 2010, 100}), program.addPoint("B", {1020, 2020, 100});
    program.addPoint("C", {1010, 2030, 100}), program.addPoint("D", {1000, 2020, 100});
    using Vertices = std::vector<std::pair<QString, int>>;
    const Vertices arc{{"A", Straight}, {"B", ArcThrough}, {"C", Straight}},
        bed{{"A", Straight}, {"B", ArcThrough}, {"C", Straight}, {"A", Straight}},
        bedFromC{{"C", Straight}, {"A", Straight}, {"B", ArcThrough}, {"C", Straight}},
        bedTurned{{"A", Straight}, {"C", Straight}, {"B", ArcThrough}, {"A", Straight}},
        pond{{"A", Straight}, {"B", ArcThrough}, {"C", Straight}, {"D", ArcThrough}, {"A", Straight}},
        pondTurned{{"A", Straight}, {"D", ArcThrough}, {"C", Straight}, {"B", ArcThrough}, {"A", Straight}};
    const struct {
        const char *name;
        const Vertices &then, &now;
        double station;
    } rows[] = {
        {"by its chord", arc, bed, 5},
        {"from its end", arc, bedFromC, 5},
        {"the other way", arc, bedTurned, 5},
        {"by another arc", arc, pond, 20},
        {"by another arc, the other way", arc, pondTurned, 20},
        {"before it was staked", bed, bed, 5},
        {"and its chord is staked", bed, bed, 40},
        {"both halves of a pond", pond, pond, 5},
        {"the second half", pond, pond, 40},
        {"the second half, turned round", pond, pondTurned, 40},
    };
    for (const auto &[name, then, now, station] : rows) {
        SCOPED_TRACE(name);
        program.addFigure(then);
        const StakeTarget target = *targetOnLine(Path::of(*figures.figures().back()), {.station = station}, 1);
        figures.DeleteFigure(*figures.figures().back());
        program.addFigure(now);
        const auto present = PresentLines(figures).designOf(
            *LineStation::read(target.recipe), target.linePoints(station), target.lineEnds, 1);
        ASSERT_TRUE(present.target);
        EXPECT_LT(dist(present.target->design, target.design), 1e-6);
        figures.DeleteFigure(*figures.figures().back());
    }
}

TEST_F(StakeLines, AStakeKeepsToItsSideWhenTheClosedLineIsOpenedAtAnother)
{
    beginLine({{1040, 2000}, {1040, 2040}, {1000, 2040}});
    CFigures &figures = bench.coding.figures();
    const figure_rec &line = *figures.figures().back();
    const StakeTarget target = *targetOnLine(Path::of(line), {.station = 60}, 1); // between 2 and 3
    figures.CloseFigure(line);
    figures.RemoveSegment(line.at(0)); // 4 and 1 are joined now
    const auto now
        = PresentLines(figures).designOf(*LineStation::read(target.recipe), target.linePoints(60), target.lineEnds, 1);
    EXPECT_FALSE(now.target) << "its side alone counts";
    EXPECT_FALSE(now.isGone);
}

TEST_F(StakeLines, AStationOnAnArcIsGoneWhereACornerHasTakenItsPlace)
{
    begin(InstrumentKind::GnssRover);
    CFigures &figures = bench.coding.figures();
    program.addPoint("A", {1000, 2010, 100}), program.addPoint("B", {1010, 2010, 100});
    program.addPoint("C", {1020, 2020, 100}), program.addPoint("D", {1010, 2030, 100});
    program.addFigure({{"A", Straight}, {"B", Straight}, {"C", ArcThrough}, {"D", Straight}});
    const StakeTarget target = *targetOnLine(Path::of(*figures.figures().back()), {.station = 15}, 1);
    figures.DeleteFigure(*figures.figures().back());
    for (const ConnectionKind kind : {Straight, ArcThrough}) {
        program.addFigure({{"B", Straight}, {"C", kind}, {"D", Straight}});
        const auto present = PresentLines(figures).designOf(
            *LineStation::read(target.recipe), target.linePoints(15), target.lineEnds, 1);
        EXPECT_EQ(present.isGone, kind == Straight);
        figures.DeleteFigure(*figures.figures().back());
    }
}

TEST_F(StakeLines, AManholeBetweenOthersTellsWhichStakesStandBesideThePipe)
{
    beginLine({{1025, 2000, 102}, {1050, 2000, 102}});
    program.addPoint("9", {1012, 2005, 100});
    chooseLine().at("Stake line").enter("Station", "10").tap("Stake");
    hand.at({}).until("the bar", [this] { return tools.instruments().canMeasure(); });
    walk({1010, 2000, 100}).tap("Measure").at("Staked station").tap("Store").at("Stake line").tap("Cancel");
    hand.at("Menu").tap("Map").at({}).then([this] {
        CFigures &figures = bench.coding.figures();
        figures.InsertPoint(*figures.figures().back(), "9");
    });
    hand.at("Stakes").see("These stakes stand off their design: stake 4 by 3.9").tap("Continue").at({});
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
    hand.then([this] { bench.pointDesk.run(text::DatabaseStake, {"26"}); }).at("Stake points").tap("Stake");
    reads("South 14.000! | East 12.000! | No design height").tap("Settings").at("Settings");
    selectInTree(program, "Stake to surface", "Point Database").at("Settings").tap("Save");
    reads("South 14.000! | East 12.000! | Cut to surface 0.500!").tap("Stop").at({});
    chooseLine().at("Stake line").tap("To the line").tap("Stake line");
    walk({1050, 2000, 101.5}).tap("Measure").at("Staked line").tap("Results only").at({});
    ASSERT_TRUE(run());
    EXPECT_EQ(report(StakeReportType::Stations),
        "-90.000,Right,2.000,-0.050,100.250,100.200,1-2\n-50.000,Right,10.000,1.200,99.800,101.000,1-2\n"
        "-50.000,Centre,0.000,-0.500,101.500,101.000,1-2\n");
}

TEST_F(StakeLines, AnElevationTakenFromAPointFollowsIt)
{
    beginLine({{1100, 2000, 102}});
    hand.menu("Stake out", "Elevation").at("Stake elevation").tap("From a point").at("Points").row("2");
    hand.tap("Use").at("Stake elevation").tap("Stake");
    walk({1050, 1990, 101});
    reads("Design 102.000 | Elevation 101.000! | Fill 1.000!").then([this] { correct("2", {1100, 2000, 102.2}); });
    reads("Design 102.200 | Elevation 101.000! | Fill 1.200!").tap("Stop").at("Stake elevation").tap("Cancel");
    hand.at({}).then([this] { correct("2", {1100, 2000, 102.3}); });
    hand.menu("Stake out", "Elevation").at("Stake elevation").tap("Stake");
    reads("Design 102.300 | Elevation 101.000! | Fill 1.300!")
        .tap("Stop")
        .at("Stake elevation")
        .type("100.8") // a drain
        .tap("Stake");
    reads("Design 100.800 | Elevation 101.000! | Cut 0.200!").then([this] { correct("2", {1100, 2000, 102}); });
    reads("Design 100.800 | Elevation 101.000! | Cut 0.200!").tap("Stop").at("Stake elevation").tap("From a point");
    hand.at("Points").row("2").tap("Use").at("Stake elevation").enter("Elevation", "103").tap("Stake"); // a mark
    reads("Design 103.000 | Elevation 101.000! | Fill 2.000!").then([this] { correct("2", {1100, 2000, 101.9}); });
    reads("Design 102.900 | Elevation 101.000! | Fill 1.900!").tap("Stop").at("Stake elevation").tap("Stake");
    reads("Design 102.900 | Elevation 101.000! | Fill 1.900!").tap("Stop").at("Stake elevation").tap("From a point");
    hand.at("Points").row("2").tap("Use").at("Stake elevation").tap("Stake");
    reads("Design 101.900 | Elevation 101.000! | Fill 0.900!").tap("Stop").at("Stake elevation").type("102.9");
    hand.tap("Stake"); // the metre mark over it
    reads("Design 102.900 | Elevation 101.000! | Fill 1.900!").then([this] { correct("2", {1100, 2000, 102}); });
    reads("Design 103.000 | Elevation 101.000! | Fill 2.000!").tap("Stop").at("Stake elevation").type("100.8");
    hand.tap("Stake"); // the drain, and then the floor at the next column
    reads("Design 100.800 | Elevation 101.000! | Cut 0.200!").tap("Stop").at("Stake elevation").type("102");
    hand.tap("Stake");
    reads("Design 102.000 | Elevation 101.000! | Fill 1.000!").then([this] { correct("2", {1100, 2000, 102.1}); });
    reads("Design 102.100 | Elevation 101.000! | Fill 1.100!").tap("Stop").at("Stake elevation").tap("Cancel");
    ASSERT_TRUE(run());
}

TEST_F(StakeLines, StakesOnASurfaceFileFollowItOnceItIsSavedAgain)
{
    beginLine({{1100, 2000, 100}, {1050, 1900, 100}});
    const QString ground = surfacesOf(bench)->ofPoints().name(), file = program.projectFolder("Yard") + "/Paving.nvb";
    const auto save = [=, this] { EXPECT_FALSE(surfacesOf(bench)->write(ground, file, "PAVING")); };
    hand.then([=, this] { surfacesOf(bench)->toggle(ground); }).at("Surfaces").tap("Continue").at({}).then([=, this] {
        save();
        EXPECT_FALSE(surfacesOf(bench)->AddSurfaceSet(file));
        surfacesOf(bench)->toggle("PAVING");
    });
    hand.menu("Stake out", "Surface").at("Choose a surface").select("Surface", "PAVING").tap("Use");
    walk({1050, 1950, 100.3}).tap("Measure").at("Staked point").tap("Store").at({}).tap("Stop").at({}).then([=, this] {
        correct("3", {1050, 1900, 100.2});
        save();
    });
    hand.at("Stakes").see("marked wrong on these stakes: stake 4 by 0.084 m").tap("Continue");
    hand.at("Moved points").see("Paving.nvb").tap("Continue").at({});
    ASSERT_TRUE(run());
}

TEST_F(StakeoutByFake, TheCutSheetTakesTheElevationBelowAStakeThatWasCorrected)
{
    begin(InstrumentKind::GnssRover);
    program.addPoint("2", {1100, 2000, 102});
    settings.showPointLayout = false;
    // Between the points 1, 2 and 25 the surface rises by 0.02 to the east and falls by 0.11 to the south.
    hand.at({}).then([this] { surfacesOf(bench)->toggle("Point Database"); });
    hand.at("Surfaces").tap("Continue").at({});
    hand.menu("Stake out", "Surface").at("Choose a surface").tap("Use");
    walk({1050, 1999, 101}).tap("Measure").at("Staked point").tap("Results only").at({}).tap("Stop");
    ASSERT_TRUE(run());
    QStringList lines;
    ASSERT_FALSE(readRawLines(bench.points.raw(), lines));
    const RawEdit edit{RawEdit::Replace, lines.lastIndexOf(QRegularExpression("^GK,.*")),
        "GK,PN,N 1999.0000,E 1060.0000,EL101.0000,--"};
    ASSERT_FALSE(applyRawEdit(bench.points.raw(), edit, lines, true));
    hand.menu("Stake out", "Cut sheet").at("Cut sheet").row("Points").tap("Save").at("Save cut sheet");
    hand.enter("File name", "1.csv").press(Qt::Key_Tab).tap("Save").at("File 1.csv").row("0.090").row("101.090");
    hand.picture("cutsheet-surface").tap("Done").at("Cut sheet").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(run());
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
    hand.at("Hub").tap("Stake hub").at("Turn to HUB").tap("Go on");
    reads("South 2.000! | East 0.000= | On grade 0.000=");
    walk({1050, 1989, 102.2}).tap("Store").at("Slope stake").tap("Results only");
    hand.at({}).until("the end", [&] { return end == StakeEnd::Stored; });
    ASSERT_TRUE(run());
    EXPECT_EQ(report(StakeReportType::Slopes),
        "40.000,Right,Cut,2.00:1,2.000,,102.000,102.000,0.000,4.000,2.000,9.000,1.900,2.00:1,\n"
        "40.000,Right,Cut,2.00:1,2.000,,102.200,102.000,0.000,6.000,2.200,11.000,2.100,2.00:1,\n");
}

} // namespace
