#include "coding/path.h"
#include "coding/stakinglist.h"
#include "document/roads/coordgeomqm.h"
#include "foundation/geometry/cogocalc.h"
#include "job/notes/sitemove.h"
#include "job/points/pointstore.h"
#include "job/reduction.h"
#include "job/replay/rawreplay.h"
#include "job/tests/pointproject.h"
#include "support/fakeinstrument.h"
#include "survey/stakeout/aiming.h"
#include "survey/stakeout/designpoints.h"
#include "survey/stakeout/stakereadout.h"
#include "survey/stakeout/stakereport.h"
#include "survey/stakeout/stakeresult.h"
#include "survey/stakeout/stakewatch.h"

#include <deque>
#include <random>

namespace {

/// A total station on E 1000, N 2000, Z 100, 1.5 high, with azimuth 45 at circle 0.
struct Staking : testing::Test, PointProject {
    Staking()
    {
        job.orientation.setPoints(&points);
        add("1", 1000, 2000, 100);
        COrientate &setup = job.orientation;
        setup.SetOccupiedPoint("1");
        setup.backsightAzimuth = 45;
        setup.backsightShot = {0, 90, 0, 2};
        setup.instrumentHeight = 1.5;
        setup.azimuthSet = setup.observationSet = setup.heightSet = true;
    }
    void stake(const StakeTarget &target, const PntXYZ &place, const QString &name = {})
    {
        Pnt staked(place);
        staked.name = name;
        staked.code = name.isEmpty() ? "" : "2\" PEG";
        Guide guide(target);
        guide.setSlopes(2, 2);
        writeStake(points.raw(), job, RecordStakeResult(staked, guide, {}, job.units),
            {.place = place, .shot = sightTo(place, 2, job)});
    }
    /// The stake of a point, stored as a point of its own.
    void store(const QString &name, const PntXYZ &place, const QString &design) { store(name, place, point(design)); }
    void store(const QString &name, const PntXYZ &place, const StakeTarget &target)
    {
        Pnt staked(place);
        staked.name = name;
        RawRecords records = points.raw().records();
        writeStake(records, job, RecordStakeResult(staked, Guide(target), {}, job.units),
            {.place = place, .shot = sightTo(place, 2, job)});
        ASSERT_FALSE(points.AddOrReplacePoint({.record = staked, .origin = PointOrigin::staked({})}, records));
    }
    std::string rowsOf(StakeReportType type, const StakeSources &project = {})
    {
        EXPECT_FALSE(WriteStakeReport(points, type, job.units, folder.filePath("report.csv"), project));
        const QByteArray report = read("report.csv");
        const QByteArrayList lines = report.trimmed().split('\n');
        EXPECT_EQ(lines.first().count(','), lines.last().count(','));
        std::map<StakeReportType, int> counts;
        EXPECT_FALSE(countStakes(points, job.units, project, counts));
        EXPECT_EQ(counts[type], lines.size() - 1);
        return report.mid(report.indexOf('\n') + 1).toStdString();
    }
    StakeTarget point(const QString &name) { return StakeTarget::ofPoint(*points.pointRecord(name)); }
};

TEST_F(Staking, ANameThatLooksLikeAFormulaStaysText)
{
    add("=1+1", 1052, 1986, 99.5, "@SUM(A1)");
    stake(point("=1+1"), {1052, 1986, 99.5});
    EXPECT_TRUE(rowsOf(StakeReportType::Deltas).starts_with("'=1+1,'@SUM(A1),0.000,0.000,"));
    add("-5", 1052, 1986, 99.5, "+cmd|'/C calc'!A0");
    stake(point("-5"), {1052, 1986, 99.5});
    EXPECT_NE(rowsOf(StakeReportType::Deltas).find("\n-5,'+cmd|"), std::string::npos);
}

TEST_F(Staking, AllReportsRoundADesignElevationAlike)
{
    const StakeLine line = *StakeLine::ofPath({{{{0, 0, 64.21249}}, {{100, 0, 64.21249}}}}, 0, 1);
    stake(*StakeTarget::onLine(line, 20, 3.5), {20, -3.5, 64});
    for (const StakeReportType type : {StakeReportType::Stations, StakeReportType::PointsAndStations})
        EXPECT_NE(rowsOf(type).find(",64.213,"), std::string::npos) << rowsOf(type);
}

TEST_F(Staking, EachReportHoldsJustItsRows)
{
    add("25", 1052, 1986, 99.5, "KERB");
    add("26", 1060, 1980);
    add("27", 1070, 1980, 0);
    add("28", 1052, 1986, 99.5, "KERB");
    const StakeLine line = *StakeLine::ofPath({{{{0, 0, 10}}, {{100, 0, 10}}}}, -50, 1);
    stake(point("25"), {1052.4, 1986.3, 99.8}, "1025");
    stake(point("26"), {1060, 1980, 99.8});
    stake(point("27"), {1070, 1980, 0});
    stake(point("28"), {1052, 1986});
    stake(StakeTarget::ofLine(line), {5, 5, 5});
    stake(*StakeTarget::onLine(line, -20, 3), {30, -3.01, 10.05});
    StakeTarget slope = StakeTarget::ofSlope(line, -10, {.hinge = {40, 5, 100}, .centreElevation = 100.5});
    slope.design.code = "Mill Lane";
    stake(slope, {40, 9, 102});
    stake(StakeTarget::ofElevation(7), {1, 1, 7.25});

    EXPECT_EQ(rowsOf(StakeReportType::Deltas),
        "25,KERB,0.500,-0.300,1052.000,1986.000,99.500,1052.4000,1986.3000,99.8000\n"
        "26,,0.000,,1060.000,1980.000,,1060.0000,1980.0000,99.8000\n"
        "27,,0.000,0.000,1070.000,1980.000,0.000,1070.0000,1980.0000,0.0000\n"
        "28,KERB,0.000,,1052.000,1986.000,99.500,1052.0000,1986.0000,\n"
        ",Elevation 7.000m,,-0.250,,,7.000,,,7.2500\n"); // no record tells where its station stood
    EXPECT_TRUE(rowsOf(StakeReportType::Points)
                    .starts_with("25,1025,-0.300,1986.000,1052.000,99.500,-0.300,-0.400,KERB,\"2\"\" PEG\"\n26,,,"));
    EXPECT_EQ(rowsOf(StakeReportType::Stations),
        "-45.000,Left,5.000,5.000,5.000,10.000,\n-20.000,Right,3.010,-0.050,10.050,10.000,\n");
    EXPECT_EQ(rowsOf(StakeReportType::Slopes),
        "-10.000,Left,Cut,2.00:1,N/A,,102.000,102.000,0.000,4.000,2.000,9.000,1.500,2.00:1,Mill Lane\n");
    EXPECT_EQ(std::ranges::count(rowsOf(StakeReportType::PointsAndStations), '\n'), 7);
    EXPECT_TRUE(WriteStakeReport(points, StakeReportType::Points, job.units, folder.filePath("no/report.csv")));
    job.units.SetDistanceUnits(unit::FootInches);
    job.units.SetDistanceDecimals(0); // as the page of units leaves them
    EXPECT_TRUE(rowsOf(StakeReportType::Stations).ends_with("\n-20.0000,Right,3.0100,-0.0500,10.0500,10.0000,\n"));
}

// Set again at nearly the same place, a stake takes the place of the one before.
TEST_F(Staking, FootTopAndOppositeSideOfAWallAreAllCompared)
{
    const StakeTarget wall = StakeTarget::ofLine(*StakeLine::ofPath({{{{0, 0, 10}}, {{100, 0, 10}}}}, 0, 1));
    stake(wall, {20, 0.021, 5}, "foot");
    stake(wall, {20, 0.03, 8}, "top");
    stake(wall, {20.004, 0.004, 8.02}, "top again");
    stake(wall, {20.002, 12.5, 8.02}, "opposite");
    const std::string rows = rowsOf(StakeReportType::Stations);
    EXPECT_EQ(std::ranges::count(rows, '\n'), 3) << rows;
    for (const char *const offset : {",0.021,", ",0.004,", ",12.500,"})
        EXPECT_NE(rows.find(offset), std::string::npos) << offset << rows;
    EXPECT_EQ(rows.find(",0.030,"), std::string::npos) << rows;
}

TEST(StakedPlace, ANameWithCommasIsNoFurtherField)
{
    StakedPlace written;
    written.place = {1, 2};
    written.forward = 90;
    written.line = "Mill Lane,OS2,GL1";
    const QByteArray record = "--" + written.comment().toUtf8();
    const auto place = StakedPlace::read(RawFields(record));
    ASSERT_TRUE(place);
    EXPECT_EQ(place->line, written.line);
    EXPECT_FALSE(isDefined(place->otherSlope) || place->isOnGround);
}

TEST_F(Staking, ACorrectedStakeAndItsHubTellTheSlopeThatIsThereNow)
{
    const StakeLine line = *StakeLine::ofPath({{{{0, 0, 10}}, {{100, 0, 10}}}}, -50, 1);
    StakeTarget slope
        = StakeTarget::ofSlope(line, -10, {.hinge = {40, 5, 100}, .hubOffset = 2, .centreElevation = 100.5});
    slope.design.code = "A7";
    const auto store = [&](const char *name, const StakeTarget &target, const PntXYZ &place) {
        Pnt staked(place);
        staked.name = name;
        Guide guide(target);
        guide.setSlopes(2, 1.5);
        RawRecords records = points.raw().records();
        const StakeResult result = RecordStakeResult(staked, guide, {}, job.units);
        writeStake(records, job, result, {.place = staked});
        EXPECT_FALSE(points.AddOrReplacePoint({.record = staked, .origin = PointOrigin::typed()}, records));
        return result;
    };
    add("25", 1052, 1986, 99.5);
    store("peg", point("25"), {1052, 1986}); // from a station without an elevation
    store("hub", *hubOf(store("slope", slope, {40, 9, 102}), slope), {40, 11, 104});
    EXPECT_EQ(rowsOf(StakeReportType::Slopes),
        "-10.000,Left,Cut,2.00:1,2.000,slope,102.000,102.000,0.000,4.000,2.000,9.000,1.500,2.00:1,A7\n"
        "-10.000,Left,Cut,2.00:1,2.000,hub,104.000,102.000,0.000,6.000,4.000,11.000,3.500,2.00:1,A7\n");
    ReplayResult corrected;
    for (const auto &[name, place] : {std::pair("peg", PntXYZ{1052, 1986, 99.7}), {"slope", {40, 9, 98}}})
        corrected.points.push_back({.record = Pnt(place)}), corrected.points.back().record.name = name;
    ASSERT_FALSE(points.takeOver(corrected));
    const std::string slopes = rowsOf(StakeReportType::Slopes);
    // The slope falls by 1 to 1.5 on the 4 from the hinge, whatever height the ground has.
    EXPECT_NE(slopes.find("Fill,1.50:1,2.000,slope,98.000,97.333,"), std::string::npos) << slopes;
    EXPECT_NE(slopes.find("1.50:1,2.000,hub,104.000,97.333,"), std::string::npos) << slopes;
    EXPECT_EQ(rowsOf(StakeReportType::Points), "25,peg,-0.200,1986.000,1052.000,99.500,0.000,0.000,,\n");
}

TEST_F(Staking, AStakeCountsUntilItsPointIsGoneOrAnotherIsSetForTheSame)
{
    add("25", 1052, 1986, 99.5);
    add("26", 1060, 1986, 99.5);
    const auto set = [&](const QString &name, const StakeTarget &target, double east, double north = 1986) {
        Pnt staked(east, north, 99.5);
        staked.name = name;
        Guide guide(target);
        guide.setSlopes(2, 2);
        RawRecords records = points.raw().records();
        const StakeResult result = RecordStakeResult(staked, guide, {}, job.units);
        writeStake(records, job, result, {.place = staked});
        EXPECT_FALSE(name.isEmpty()
                ? points.raw().Append(records)
                : points.AddOrReplacePoint(
                    {.record = staked, .origin = PointOrigin::staked({}), .replace = true}, records));
        return result;
    };
    // As the road is by now, which has become wider by 0.25.
    const StakeLine line = *StakeLine::ofPath({{{{0, 0, 10}}, {{100, 0, 10}}}}, 0, 1);
    const auto edge = [&](const QString &recipe) {
        StakeTarget target = *StakeTarget::onLine(line, 40, recipe.startsWith("old") ? 3.5 : 3.75);
        target.isRoad = true;
        target.recipe = recipe;
        target.design.code = "Main";
        return target;
    };
    const auto slope = [&](const QString &recipe) {
        StakeTarget target = StakeTarget::ofSlope(line, 40,
            {.hinge = {40, recipe.startsWith("old") ? 3.5 : 3.75, 98}, .hubOffset = 1, .centreElevation = 98});
        target.recipe = recipe;
        return target;
    };
    const StakeSources widened{.designOf = [&](const QString &recipe, const PntXYZ &) {
        return PresentDesign{std::make_shared<StakeTarget>(recipe.contains("slope") ? slope("new") : edge("new"))};
    }};
    const auto beside = [&](double direction, double up) {
        return StakeTarget::besidePoint(*points.pointRecord("26"), {direction, 1, 99.5 + up}, job.units, 1);
    };
    const struct {
        const char *name;
        std::function<void()> step;
        const char *counting;
    } rows[] = {{"a stake", [&] { set("1025", point("25"), 1052.1); }, "1025 -0.100"},
        {"set anew", [&] { set("1025", point("25"), 1052.2); }, "1025 -0.200"},
        {"under another name", [&] { set("B", point("25"), 1052.3); }, "B -0.300"},
        {"taken back", [&] { points.UndoLastPoint(); }, "1025 -0.200"},
        {"taken back, too", [&] { points.UndoLastPoint(); }, "1025 -0.100"},
        {"only recorded", [&] { set("", point("25"), 1052.4); }, " -0.400"},
        {"on one side of its point", [&] { set("W", beside(270, 0), 1059); }, " -0.400|W 0.000"},
        {"on the other side", [&] { set("E", beside(90, 0), 1061); }, " -0.400|W 0.000|E 0.000"},
        {"at another height", [&] { set("H", beside(90, 1), 1061); }, " -0.400|W 0.000|E 0.000|H 0.000"},
        {"deleted", [&] { points.DeletePoint("W", false); }, " -0.400|E 0.000|H 0.000"},
        {"replaced by no stake",
            [&] {
                Pnt tree(5, 5, 5);
                tree.name = "E";
                EXPECT_FALSE(
                    points.AddOrReplacePoint({.record = tree, .origin = PointOrigin::typed(), .replace = true}));
            },
            " -0.400|E 0.000|H 0.000"},
        {"its place for another stake", [&] { set("H", point("25"), 1052.5); }, "E 0.000|H -0.500"},
        {"at an elevation", [&] { set("A", StakeTarget::ofElevation(99), 1070); }, "E 0.000|H -0.500|A "},
        {"just there again", [&] { set("A", StakeTarget::ofElevation(99), 1070); }, "E 0.000|H -0.500|A "},
        {"that taken back", [&] { points.UndoLastPoint(); }, "E 0.000|H -0.500|A "},
        {"both", [&] { points.UndoLastPoint(); }, "E 0.000|H -0.500"}};
    const auto namesOf = [&](StakeReportType type, int name, int value) {
        QStringList names;
        for (const QString &row : QString::fromStdString(rowsOf(type, widened)).split('\n', Qt::SkipEmptyParts))
            names << (row.section(',', name, name) + ' ' + row.section(',', value, value));
        return names.join('|').toStdString();
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        row.step();
        EXPECT_EQ(namesOf(StakeReportType::Points, 1, 7), row.counting);
    }

    set("R", edge("old"), 40);
    set("L", *StakeTarget::onLine(line, 40, 3.75), 40); // of another road
    set("N", edge("new"), 40);
    const auto stations = [&] { return namesOf(StakeReportType::PointsAndStations, 4, 0); };
    EXPECT_EQ(stations(), "E |H |L 40.000|N 40.000");
    ASSERT_TRUE(points.DeletePoint("N", false));
    EXPECT_EQ(stations(), "E |H |R 40.000|L 40.000") << "the older one was not in vain";
    const StakeResult first = set("S1", slope("old slope"), 40, 6.5);
    set("hub", *hubOf(first, slope("old slope")), 40, 7.5);
    EXPECT_EQ(namesOf(StakeReportType::Slopes, 5, 0), "S1 40.000|hub 40.000");
    set("S2", slope("slope"), 40, 6.75);
    EXPECT_EQ(namesOf(StakeReportType::Slopes, 5, 0), "S2 40.000") << "its hub told of the former";
    ASSERT_TRUE(points.DeletePoint("S2", false) && points.DeletePoint("S1", false) && points.DeletePoint("hub", false));
    for (const int station : {10, 20}) { // no slope is seen where the ground is as high as the hinge
        const StakeTarget level = StakeTarget::ofSlope(
            line, station, {.hinge = {double(station), 3.5, 99.5}, .hubOffset = 1, .centreElevation = 99.5});
        const StakeResult caught = set(QString::number(station), level, station, 3.5);
        set(QString::number(station + 1), *hubOf(caught, level), station, 4.5);
    }
    EXPECT_EQ(namesOf(StakeReportType::Slopes, 5, 0), "10 10.000|11 10.000|20 20.000|21 20.000");
}

constexpr double gridScale = 0.9;

/// Clockwise from the northernmost point of a circle around E 500, N 500, of radius 50 on the ground; offsets lead
/// inwards.
PntXYZ besideCircle(double station, double offset, double elevation = undefined)
{
    const double angle = station / 50, radius = (50 - offset) * gridScale;
    return {500 + radius * std::sin(angle), 500 + radius * std::cos(angle), elevation};
}

TEST_F(Staking, AStakeBesideALineIsReportedWhereItsPointLiesNow)
{
    const StakeLine curve = *StakeLine::ofPath(
        {{{Pnt(besideCircle(0, 0))}, {Pnt(besideCircle(30, 0)), ArcThrough}, {Pnt(besideCircle(70, 0))}}}, 0,
        gridScale);
    const PntXYZ hinge = besideCircle(40, -5, 100);
    const std::pair<const char *, StakeTarget> targets[]
        = {{"slope", StakeTarget::ofSlope(curve, 40, {.hinge = hinge})},
            {"hub", StakeTarget::ofSlope(curve, 40, {.hinge = hinge, .hubOffset = 2})},
            {"peg", *StakeTarget::onLine(curve, 40, -5)}};
    const auto store = [&](const char *name, StakeTarget target) {
        Pnt staked(besideCircle(40.1, -9, 102));
        staked.name = name;
        target.design.code = name; // each of a road of its own
        Guide guide(target);
        guide.setSlopes(2, 2);
        RawRecords records = points.raw().records();
        const StakeResult result = RecordStakeResult(staked, guide, {}, job.units);
        writeStake(records, job, result, {.place = staked});
        EXPECT_FALSE(points.AddOrReplacePoint({.record = staked, .origin = PointOrigin::typed()}, records));
        return result;
    };
    for (const auto &[name, target] : targets)
        store(name, target);
    StakeResult high = store("high", targets[1].second);
    high.stake.observedSlope = 1.5; // so the hub's can be told from it
    store("nail", *hubOf(high, targets[1].second));
    const auto correct = [&](const PntXYZ &place) {
        ReplayResult corrected;
        for (const char *name : {"slope", "hub", "peg", "nail"}) {
            corrected.points.push_back({.record = Pnt(place)});
            corrected.points.back().record.name = name;
        }
        ASSERT_FALSE(points.takeOver(corrected));
    };
    const auto cellsOf = [&](StakeReportType type, const char *name) {
        for (const QString &row : QString::fromStdString(rowsOf(type)).split('\n')) {
            if (row.contains(QLatin1String(name)))
                return row.split(',');
        }
        return QStringList();
    };
    const struct {
        double station, offset;
    } places[] = {{40.1, -9}, {40.102, -8.999}, {43, -6.5}, {39, 1.5}};
    for (const auto &now : places) {
        SCOPED_TRACE(now.station);
        const PntXYZ place = besideCircle(now.station, now.offset, 103);
        const double fromHinge = std::abs(now.offset + 5); // square to the line, whatever the station
        correct(place);
        for (const char *name : {"slope", "hub"}) {
            const QStringList cells = cellsOf(StakeReportType::Slopes, name);
            ASSERT_EQ(cells.size(), 15);
            EXPECT_EQ(cells[1], now.offset < 0 ? "Left" : "Right");
            EXPECT_NEAR(cells[8].toDouble(), now.station - 40, 0.0011);
            EXPECT_NEAR(cells[9].toDouble(), fromHinge, 0.0011);
            EXPECT_NEAR(cells[11].toDouble(), std::abs(now.offset), 0.0011);
            EXPECT_NEAR(cells[13].chopped(2).toDouble(), fromHinge / 3, 0.0051);
        }
        EXPECT_EQ(cellsOf(StakeReportType::Slopes, "nail").value(13), "1.50:1") << "a hub tells the slope of its stake";
        const QStringList cells = cellsOf(StakeReportType::PointsAndStations, "peg");
        ASSERT_EQ(cells.size(), 14);
        EXPECT_EQ(cells[1], now.offset < 0 ? "Left" : "Right");
        EXPECT_NEAR(cells[2].toDouble(), std::abs(now.offset), 0.0011);
        EXPECT_NEAR(cells[11].toDouble(), besideCircle(40, -5).x - place.x, 0.0011);
    }

    correct(besideCircle(40, -9, 103));
    const double offset = cellsOf(StakeReportType::PointsAndStations, "peg")[2].toDouble();
    const QByteArray records = read("site.raw");
    for (const double factor : {gridScale, gridScale / 2}) { // corrected in its own record
        QStringList corrected{QStringLiteral("MO,AD0,UN1,SF%1,EC0,EO0.0,AU0").arg(factor)};
        for (const QByteArray &line : records.trimmed().split('\n'))
            corrected << QString::fromUtf8(line);
        ASSERT_FALSE(points.raw().BackupFile(corrected));
        EXPECT_NEAR(
            cellsOf(StakeReportType::PointsAndStations, "peg")[2].toDouble(), offset * gridScale / factor, 0.002);
    }

    // Records of older days do not say how the line ran.
    QStringList lines;
    for (const QByteArray &line : read("site.raw").split('\n')) {
        if (!line.isEmpty() && !line.startsWith("--LP,"))
            lines << QString::fromUtf8(line);
    }
    ASSERT_FALSE(points.raw().BackupFile(lines));
    EXPECT_EQ(cellsOf(StakeReportType::PointsAndStations, "peg").mid(0, 3), (QStringList{"40.000", "", ""}));
    EXPECT_EQ(cellsOf(StakeReportType::Slopes, "hub").mid(8, 4), (QStringList{"", "", "3.000", ""}));
    correct(besideCircle(40.102, -8.999, 102));
    EXPECT_EQ(cellsOf(StakeReportType::PointsAndStations, "peg").mid(0, 3), (QStringList{"40.000", "Left", "9.000"}));
}

// Staked at 1, where the project has another scale factor. A road takes none, whatever is corrected.
TEST_F(Staking, AStakeBesideALineFollowsACorrectedScaleFactor)
{
    CoordGeomQM road;
    const segment_pnt ends[] = {{.point = Pnt(500, 500)}, {.point = Pnt(500, 600)}};
    road.BuildFromFigure(ends);
    points.raw().WriteUnits(0, unit::Metre, unit::Dms, 1, false);
    for (const StakeLine &line : {*StakeLine::ofPath({{{{500, 500, 10}}, {{500, 600, 20}}}}, 0, 1),
             StakeLine::ofAlignment(AlignmentGeometry(road))})
        stake(*StakeTarget::onLine(line, 40, -10), {490, 540, 10});
    QStringList lines = QString::fromUtf8(read("site.raw")).split('\n', Qt::SkipEmptyParts);
    lines.replaceInStrings("SF1.", "SF0.5");
    ASSERT_FALSE(points.raw().BackupFile(lines));
    const QStringList rows = QString::fromStdString(rowsOf(StakeReportType::Stations)).split('\n');
    EXPECT_TRUE(rows[0].startsWith("40.000,Left,20.000,")) << qPrintable(rows[0]);
    EXPECT_TRUE(rows[1].startsWith("40.000,Left,10.000,")) << qPrintable(rows[1]);
    const QStringList designs = QString::fromStdString(rowsOf(StakeReportType::PointsAndStations)).split('\n');
    EXPECT_TRUE(designs[0].contains(",520.000,495.000,12.000,")) << qPrintable(designs[0]);
    EXPECT_TRUE(designs[1].contains(",540.000,490.000,")) << qPrintable(designs[1]);
}

// It stands 5 before a corner.
TEST_F(Staking, NobodyKnowsTheOffsetOfAStakeThatMovedPastACorner)
{
    const StakeLine line = *StakeLine::ofPath({{{{500, 500}}, {{500, 520}}, {{540, 520}}}}, 0, 1);
    Pnt staked(499, 515, 10);
    staked.name = "peg";
    RawRecords records = points.raw().records();
    writeStake(records, job, RecordStakeResult(staked, Guide(*StakeTarget::onLine(line, 15, -1)), {}, job.units),
        {.place = staked});
    ASSERT_FALSE(points.AddOrReplacePoint({.record = staked, .origin = PointOrigin::typed()}, records));
    for (const auto &[north, told] : {std::pair(518.0, "15.000,Left,1.500,"), {523.0, "15.000,,,"}}) {
        ReplayResult corrected;
        corrected.points.push_back({.record = Pnt(498.5, north, 10)});
        corrected.points.back().record.name = "peg";
        ASSERT_FALSE(points.takeOver(corrected));
        EXPECT_TRUE(rowsOf(StakeReportType::PointsAndStations).starts_with(told)) << north;
    }
}

TEST_F(Staking, AStakeOnASurfaceIsReportedWithTheElevationBelowItsPoint)
{
    const auto ramp = [](double x, double) { return x < 105 ? x / 10 : undefined; };
    const auto surfaceOf = [&](double raised) {
        return StakeSources{.elevationAt = [=](const QString &name, double x, double y) {
            return name == "Pad, north" ? ramp(x, y) + raised : undefined;
        }};
    };
    StakeTarget beside = *StakeTarget::onLine(*StakeLine::ofPath({{{{0, 0, 50}}, {{500, 0, 50}}}}, 0, 1), 100, 0);
    beside.surface = ramp;
    beside.surfaceName = "Pad, north";
    for (const auto &[name, target] :
        {std::pair("pad", StakeTarget::ofSurface("Pad, north", ramp)), {"line", beside}}) {
        Pnt staked(100, 0, 10.2);
        staked.name = name;
        RawRecords records = points.raw().records();
        writeStake(records, job, RecordStakeResult(staked, Guide(target), {}, job.units), {.place = staked});
        ASSERT_FALSE(points.AddOrReplacePoint({.record = staked, .origin = PointOrigin::typed()}, records));
    }
    const struct {
        const char *name;
        double east;
        StakeSources project;
        const char *pad, *line; // cut or fill, and the design elevation
    } rows[] = {{"not moved", 100, {}, "-0.200,0.000,100.000,10.000", "-0.200,10.200,10.000"},
        {"moved by millimetres", 100.009, {}, "-0.200,0.000,100.009,10.000", "-0.200,10.200,10.000"},
        {"moved up the ramp", 104, surfaceOf(0), "0.200,0.000,104.000,10.400", "0.200,10.200,10.400"},
        {"off the surface", 106, surfaceOf(0), ",0.000,106.000,,", ",10.200,,"},
        {"without the surface", 104, {}, ",0.000,104.000,,", ",10.200,,"},
        {"the surface was changed", 104, surfaceOf(0.5), "0.700,0.000,104.000,10.900", "0.700,10.200,10.900"}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        ReplayResult corrected;
        for (const char *name : {"pad", "line"}) {
            corrected.points.push_back({.record = Pnt(row.east, 0, 10.2)});
            corrected.points.back().record.name = name;
        }
        ASSERT_FALSE(points.takeOver(corrected));
        const std::string pads = rowsOf(StakeReportType::Points, row.project),
                          lines = rowsOf(StakeReportType::Stations, row.project);
        EXPECT_NE(pads.find(std::string(",pad,") + row.pad), std::string::npos) << pads;
        EXPECT_NE(lines.find(std::string("0.000,") + row.line), std::string::npos) << lines;
    }
    EXPECT_TRUE(rowsOf(StakeReportType::Deltas).starts_with("pad,Surface")) << "it has no other name";
}

TEST_F(Staking, ACutBetweenHeightsOfBothKindsIsTold)
{
    add("25", 1052, 1986, 99.5);
    stake(point("25"), {1052, 1986, 112}, "1025");
    add("1025", 1052, 1986, 112);
    const auto measureAt = [&](const QString &name, double height) {
        return points.EditPoint(name, [=](CgPointQM &point) { point.SetGeodetic(48, 11, height, 0.01, 0.01, 0.02); });
    };
    const auto areMixed = [&](StakeReportType type) { return mixedHeights(points, job.units, {}, type).areMixed(); };
    EXPECT_FALSE(areMixed(StakeReportType::Points));
    ASSERT_FALSE(measureAt("1025", 112));
    EXPECT_TRUE(areMixed(StakeReportType::Points));
    EXPECT_FALSE(areMixed(StakeReportType::Stations)) << "it has no row there";
    ASSERT_FALSE(measureAt("25", 99.5));
    EXPECT_FALSE(areMixed(StakeReportType::Points));

    add("26", 1062, 1986, 99.5);
    StakeTarget onLine = *StakeTarget::onLine(*StakeLine::ofPath({{{{1052, 1986}}, {{1062, 1986}}}}, 0, 1), 5, 0);
    onLine.design.z = 99.5;
    onLine.linePoints = [](double) { return QStringList{"25", "26"}; };
    stake(onLine, {1057, 1986, 112}, "1026");
    add("1026", 1057, 1986, 112);
    ASSERT_FALSE(measureAt("1026", 112));
    EXPECT_TRUE(areMixed(StakeReportType::Stations)) << "one end of the line is an elevation";
    ASSERT_FALSE(measureAt("26", 99.5));
    EXPECT_FALSE(areMixed(StakeReportType::Stations));
}

TEST_F(Staking, AStakeThatIsCorrectedByHandIsReportedWhereItsPointLies)
{
    add("25", 1052, 1986, 99.5);
    store("1025", {1052, 1986, 99.5114}, "25");
    ASSERT_FALSE(points.EditPoints({"1025"}, [](CgPointQM &point) {
        point.setElevation(99.7116); // the recorded -0.011 less 0.2002 would be -0.211
        point.setCode("NAIL");
    }));
    const char *row = "25,,0.000,-0.212,1052.000,1986.000,99.500,1052.0000,1986.0000,99.7116\n";
    EXPECT_EQ(rowsOf(StakeReportType::Deltas), row);
    ASSERT_FALSE(points.RenamePoint("1025", "S"));
    ASSERT_FALSE(points.RenamePoint("25", "A"));
    add("25", 1000, 2000, 0);
    add("1025", 1000, 2000, 0);
    const std::string named = rowsOf(StakeReportType::Points);
    EXPECT_TRUE(named.starts_with("A,S,-0.212,") && named.ends_with(",NAIL\n")) << named; // others have the old names
    ASSERT_TRUE(points.DeletePoint("25", false) && points.DeletePoint("1025", false));
    ASSERT_FALSE(points.RenamePoint("S", "1025"));
    ASSERT_FALSE(points.RenamePoint("A", "25"));
    Pnt other(1054, 1986, 50); // another mark
    other.name = "1025";
    ASSERT_FALSE(points.AddOrReplacePoint({.record = other, .origin = PointOrigin::typed(), .replace = true}));
    EXPECT_EQ(rowsOf(StakeReportType::Deltas), row);
}

/// Beside a project, the rows that its cut sheet should have.
struct StakingDay {
    struct Row {
        QString name;
        PntXYZ place;
        bool isGone = false;
    };
    struct Standing {
        Row *row = nullptr; // of the stake that the point is; none for another point
        PntXYZ place;
    };
    struct Step {
        QString name;
        std::optional<Standing> before;
        Row *stake = nullptr; // that it brought
    };

    int pick(int count) { return int(random() % unsigned(count)); }
    QString anyName() { return QString(QChar('a' + pick(5))); }
    PntXYZ anyPlace() { return {1010 + pick(500) / 10.0, 2010 + pick(500) / 10.0, 100 + pick(50) / 10.0}; }
    void store(const Pnt &point, Row *row, Row *stake)
    {
        const auto before = present.find(point.name);
        steps.push_front({point.name, before == present.end() ? std::nullopt : std::optional(before->second), stake});
        steps.resize(std::min<std::size_t>(steps.size(), CSvPnts::mostRecent));
        if (stake && steps.front().before && steps.front().before->row)
            steps.front().before->row->isGone = true;
        present[point.name] = {row, point};
    }
    void takeBack()
    {
        if (steps.empty())
            return;
        const Step last = steps.front();
        steps.pop_front();
        if (last.stake)
            last.stake->isGone = true;
        if (!last.before) {
            present.erase(last.name);
            return;
        }
        present[last.name] = *last.before;
        if (Row *row = last.before->row) {
            row->place = last.before->place;
            row->name = last.name;
            row->isGone = false;
        }
    }
    void rename(const QString &name, const QString &now)
    {
        present[now] = present[name];
        present.erase(name);
        if (Row *row = present[now].row)
            row->name = now;
        for (Step &step : steps)
            step.name = step.name == name ? now : step.name;
    }
    void remove(const QString &name)
    {
        if (Row *row = present[name].row)
            row->isGone = true;
        present.erase(name);
        std::erase_if(steps, [&name](const Step &step) { return step.name == name; });
    }

    std::mt19937 random;
    std::deque<Row> rows;
    std::map<QString, Standing> present;
    std::deque<Step> steps; // newest first
};

TEST_F(Staking, WhatIsTurnedWithItsDesignStandsToItAsBefore)
{
    const auto beside = [this](const char *name, const PointPlace &place) {
        return StakeTarget::besidePoint(*points.pointRecord(name), place, job.units, 1);
    };
    add("25", 1052, 1986, 99.5);
    add("26", 1060, 1980, 99, "KERB"); // the pivot
    add("27", 1070, 1990, 99);
    add("28", 1080, 1990, 99);
    store("1025", {1052.02, 1986, 99.6}, "25");
    store("1026", {1061, 1980.01, 99.2}, beside("26", {90, 1, 98.2}));
    store("1027", {1070, 1988, 99}, beside("27", {180, 2}));
    points.raw().WriteSetupCheck();
    stake(beside("28", {180, 2}), {1080.04, 1988, 98.9}); // only recorded: it is turned with its station
    ASSERT_FALSE(points.EditPoint("1027", [](CgPointQM &point) { point.setEasting(1070.3); })); // corrected since
    const auto differences = [this] {
        QStringList all;
        for (const QString &row :
            QString::fromStdString(rowsOf(StakeReportType::Deltas)).split('\n', Qt::SkipEmptyParts))
            all << row.section(',', 2, 3);
        return all.join(' ').toStdString();
    };
    const std::string before = differences();
    EXPECT_EQ(before, "0.020,-0.100 0.010,-1.000 0.300,0.000 0.040,0.100");
    struct {
        SiteMove move;
        std::string differences;
    } rows[] = {
        {{10, 1, -45}, before},
        {{-90, 2, 1}, "0.040,-0.100 0.020,-1.000 0.600,0.000 0.080,0.100"},
    };
    std::vector<Pnt> former;
    for (const char *name : {"25", "26", "27", "1025", "1026", "1027", "1", "28"})
        former.push_back(*points.pointRecord(name));
    for (auto &[move, expected] : rows) {
        move.from = move.to = {former[1].x, former[1].y};
        std::vector<Pnt> places = former;
        for (Pnt &place : places) {
            const PntXYZ pivot = former[1];
            const double z = place.z + move.rise;
            static_cast<PntXYZ &>(place)
                = traversed(pivot, azm(pivot, place) + move.turn, dist(pivot, place), move.scale);
            place.z = z;
        }
        for (const bool isUndone : {false, true}) {
            RawRecords records = points.raw().records();
            for (const Pnt &place : isUndone ? former : places) {
                if (!isUndone)
                    records.WriteNote({ReplayNote::Remember, place.name, move.text()});
                records.WriteAddPoint(place);
                if (isUndone)
                    records.WriteNote({ReplayNote::Restore, place.name});
            }
            ASSERT_FALSE(points.MovePoints(isUndone ? former : places, records, false));
            EXPECT_EQ(differences(), isUndone ? before : expected) << isUndone << read("site.raw").constData();
        }
    }
}

TEST_F(Staking, ADesignThatWasMovedAndRenamedIsComparedWhereItLiesNow)
{
    add("25", 1052, 1986, 99.5);
    store("1025", {1052, 1986, 99.5}, "25");
    Pnt moved(1054, 1986, 99.5);
    moved.name = "25";
    ASSERT_FALSE(points.AddOrReplacePoint({.record = moved, .origin = PointOrigin::asBefore(), .replace = true}));
    ASSERT_FALSE(points.RenamePoint("25", "101"));
    EXPECT_EQ(rowsOf(StakeReportType::Points), "101,1025,0.000,1986.000,1054.000,99.500,0.000,2.000,,\n");
    ASSERT_TRUE(points.DeletePoint("101", false));
    EXPECT_NE(rowsOf(StakeReportType::Points).find("design no longer in the project"), std::string::npos);
    add("101", 1053, 1986, 99.5);
    EXPECT_EQ(rowsOf(StakeReportType::Points), "101,1025,0.000,1986.000,1053.000,99.500,0.000,1.000,,\n");
}

TEST_F(Staking, AStakedPointThatIsComputedAnewWithItsStakeKeepsCutAndFill)
{
    add("G1", 1052, 1986, 145);
    store("G2", {1052.01, 1986, 145.2}, "G1");
    ASSERT_FALSE(points.EditPoints({"G1", "G2"}, [](CgPointQM &point) { // a local transformation with a geoid
        point.setEasting(point.getEasting() + 3);
        point.setElevation(point.getElevation() - 45);
    }));
    EXPECT_EQ(rowsOf(StakeReportType::Points), "G1,G2,-0.200,1986.000,1055.000,100.000,0.000,-0.010,,\n");
}

// Names are taken, freed and taken again. Each row tells of its own stake.
TEST_F(Staking, EachRowIsOfItsOwnStakeWhateverItsNameStandsForLater)
{
    for (int design = 0; design < 200; ++design)
        add(QString::number(design + 100), 1052, 1986, 99.5);
    StakingDay day;
    for (int step = 0; step < 200 && !HasFailure(); ++step) {
        const StakeTarget design = point(QString::number(step + 100));
        const QString name = day.anyName(), other = day.anyName();
        const auto present = day.present.find(name);
        const bool exists = present != day.present.end();
        Pnt staked(day.anyPlace());
        staked.name = name;
        const int way = day.pick(10);
        if (way < 4) {
            RawRecords records = points.raw().records();
            Reading reading{.place = staked};
            if (way < 2)
                reading.shot = sightTo(staked, 2, job);
            writeStake(records, job, RecordStakeResult(staked, Guide(design), {}, job.units), reading);
            ASSERT_FALSE(points.AddOrReplacePoint(
                {.record = staked, .origin = PointOrigin::staked({}), .replace = true}, records));
            StakingDay::Row *row = &day.rows.emplace_back(name, staked);
            day.store(staked, row, row);
        } else if (way == 4) {
            ASSERT_FALSE(points.AddOrReplacePoint({.record = staked, .origin = PointOrigin::typed(), .replace = true}));
            day.store(staked, nullptr, nullptr);
        } else if (way == 5 && exists) { // on its page
            const auto same = PointAttributes::of(*points.FindPoint(name));
            ASSERT_FALSE(points.AddOrReplacePoint(
                {.record = staked, .origin = PointOrigin::asBefore(), .replace = true, .chosen = same}));
            StakingDay::Row *row = present->second.row;
            day.store(staked, row, nullptr);
            if (row)
                row->place = staked;
        } else if (way == 6 && exists) {
            ASSERT_TRUE(points.DeletePoint(name, false));
            day.remove(name);
        } else if (way == 7 && exists && !day.present.contains(other)) {
            ASSERT_FALSE(points.RenamePoint(name, other));
            day.rename(name, other);
        } else if (way > 7 && !day.steps.empty()) {
            points.UndoLastPoint();
            day.takeBack();
        }
        QStringList expected;
        for (const StakingDay::Row &row : day.rows) {
            if (!row.isGone)
                expected
                    << QStringLiteral("%1 %2 %3").arg(row.name).arg(row.place.x, 0, 'f', 2).arg(row.place.z, 0, 'f', 2);
        }
        QStringList told;
        for (const QString &row :
            QString::fromStdString(rowsOf(StakeReportType::Points)).split('\n', Qt::SkipEmptyParts)) {
            const QStringList cells = row.split(',');
            told << QStringLiteral("%1 %2 %3")
                        .arg(cells[1])
                        .arg(1052 - cells[7].toDouble(), 0, 'f', 2)
                        .arg(99.5 - cells[2].toDouble(), 0, 'f', 2);
        }
        EXPECT_EQ(told.join('\n').toStdString(), expected.join('\n').toStdString())
            << "step " << step << ", way " << way << '\n'
            << read("site.raw").constData();
    }
}

TEST_F(Staking, AnOffsetAndASurfaceAreToldInRecordsAndReports)
{
    add("26", 1060, 1980, 99, "KERB");
    const StakeTarget beside = StakeTarget::besidePoint(*points.pointRecord("26"), {90, 1, 99}, job.units, 1);
    EXPECT_TRUE(beside.design.IsNear({1061, 1980, 99}, 1e-9));
    EXPECT_EQ(stakeTitle(beside, job.units), "Stake 26 KERB, 1.000m at 90°");
    stake(beside, {1061, 1980, 99});
    EXPECT_EQ(rowsOf(StakeReportType::Deltas),
        "26,KERB; 1.000m at 90°,0.000,0.000,1061.000,1980.000,99.000,1061.0000,1980.0000,99.0000\n");

    const auto titleAt = [&](const char *name, double elevation, const PointOffset &offset = {}) {
        const PointPlace place{offset.direction, offset.distance, elevation};
        return stakeTitle(StakeTarget::besidePoint(*points.pointRecord(name), place, job.units, 1), job.units)
            .toStdString();
    };
    add("27", 1070, 1980, undefined, "KERB");
    EXPECT_EQ(titleAt("26", 99.0004), "Stake 26 KERB");
    EXPECT_EQ(titleAt("26", 100.5, {90, 1}), "Stake 26 KERB, 1.000m at 90°, 1.500m up");
    EXPECT_EQ(titleAt("26", 98.9), "Stake 26 KERB, 0.100m down");
    EXPECT_EQ(titleAt("27", 98.9), "Stake 27 KERB, typed elevation") << "the design has none";
    EXPECT_EQ(titleAt("26", undefined), "Stake 26 KERB");

    // The point's own elevation stays in its record, and cut or fill is to the surface.
    StakeTarget onPad = point("26");
    onPad.surface = [](double, double) { return 98.2; };
    stake(onPad, {1060, 1980, 98.5});
    const QByteArray records = read("site.raw");
    EXPECT_TRUE(records.contains("CF,EL98.5000,GD98.2000")) << records.constData();
    EXPECT_TRUE(records.contains("DE,PN26,N 1980.000,E 1060.000,EL99.000,--KERB")) << records.constData();
    EXPECT_TRUE(rowsOf(StakeReportType::Points).ends_with("\n26,,-0.300,1980.000,1060.000,98.200,0.000,0.000,KERB,\n"));
}

TEST_F(Staking, AStakeBesideItsPointIsComparedWithThatAsItLiesNow)
{
    add("26", 1060, 1980, 99, "KERB");
    const StakeTarget beside = StakeTarget::besidePoint(*points.pointRecord("26"), {90, 5.5, 98.2}, job.units, 1);
    stake(beside, {1065.502, 1980, 99});
    const auto found = [this] {
        QHash<QString, LastStake> last;
        EXPECT_FALSE(readStakedPoints(points, job.units, last));
        return last.value("26", {.offBy = -1});
    };
    const auto offBy = [&found] { return found().offBy; };
    EXPECT_NEAR(offBy(), 0.002, 0.0006);
    EXPECT_NEAR(found().fill, -0.8, 1e-9) << "to be cut";
    EXPECT_FALSE(points.EditPoint("26", [](CgPointQM &moved) { moved.setEasting(1060.1); }));
    EXPECT_NEAR(offBy(), 0.098, 1e-6);
}

TEST_F(Staking, AStakeThatItsPointHasLeftStandsOffUntilAnotherIsSet)
{
    add("26", 1060, 1980, 99);
    const auto left = [this] {
        std::vector<LastStake> last;
        EXPECT_FALSE(readLastStakes(points, job.units, {}, last));
        std::erase_if(last, [](const LastStake &stake) { return !stake.isOff(0.03); });
        return adviceOn(last, 0.03, job.units);
    };
    stake(point("26"), {1060.002, 1980, 99});
    EXPECT_EQ(left(), "");
    EXPECT_FALSE(points.EditPoint("26", [](CgPointQM &moved) { moved.setEasting(1060.077); }));
    EXPECT_EQ(left(), "These stakes stand off their design: 26 by 0.075m. Stake again.");
    stake(point("26"), {1060.08, 1980, 99});
    EXPECT_EQ(left(), "");
}

TEST_F(Staking, AStakeBesideItsPointIsKnownByItsOffsetInAllUnits)
{
    const struct {
        const char *name;
        int unit;
        int decimals;
        double away;
    } rows[] = {{"27", unit::Metre, 3, 5.5}, {"28", unit::Metre, 2, 1.004}, {"29", unit::UsFoot, 2, 1.004},
        {"30", unit::UsFootInches, 2, 1.03}};
    for (const auto &[name, unit, decimals, away] : rows) {
        job.units.SetDistanceUnits(unit);
        job.units.SetDistanceDecimals(decimals);
        add(name, 1060, 1980, 99, "KERB");
        const StakeTarget beside = StakeTarget::besidePoint(*points.pointRecord(name), {90, away, 98.2}, job.units, 1);
        stake(beside, {1060 + away, 1980, 99});
        QHash<QString, LastStake> last;
        EXPECT_FALSE(readStakedPoints(points, job.units, last));
        EXPECT_TRUE(last.contains(name)) << qPrintable(beside.design.code);
    }
}

TEST_F(Staking, NamesAStakeAfterItsDesignPoint)
{
    for (const char *name : {"25", "1025", "A7"})
        add(name, 0, 0);
    const auto nameFor = [this](const char *design) { return MakeStakedPointName(point(design).design, "1000"); };
    EXPECT_EQ(nameFor("25"), "1025") << "1026 would read as the stake of 26";
    EXPECT_EQ(nameFor("A7"), "1000");
    EXPECT_EQ(MakeStakedPointName({1, 2}, "1000"), "");
    EXPECT_EQ(MakeStakedPointName(point("25").design, "-st"), "") << "25 would replace its design point";
}

TEST_F(Staking, TheCutSheetRoundsADistanceOnce)
{
    add("504", 1052, 1986, 99.5);
    store("S504", {1052.0016, 1986.0043, 99.5}, "504");
    EXPECT_TRUE(rowsOf(StakeReportType::Deltas).starts_with("504,,0.005,")) << "each way less than half a millimetre";
}

TEST_F(Staking, TheSightToAPointReducesToThatPoint)
{
    const PntXYZ design{1052, 1986, 99.5};
    EXPECT_EQ(job.units.FormatAngle(sightTo(design, 2, job)->horizontal), "60°04'07\"");
    job.orientation.SetDirectionType(job.units, SouthAzimuth);
    job.orientation.backsightShot = {190, 270, 0, 2};
    job.scale.dcalc_applyScaleFactor(true);
    job.scale.cogoCalc_setScaleFactor(0.9996);
    const Shot sight = *sightTo(design, 2, job);
    EXPECT_EQ(job.units.FormatAngle(sight.horizontal), "70°04'07\"");
    EXPECT_TRUE(Pnt(design).IsNear(*reduceObservation(sight, job.orientation, {job.units, 0.9996}), 1e-6));
}

TEST_F(Staking, TheSetUpFollowsTheCircleOnlyWhenThatWasSet)
{
    struct Station : FakeInstrument {
        using FakeInstrument::FakeInstrument;
        void setCircle(double horizontal, WhenEnded ended) override
        {
            afterwards(horizontal);
            FakeInstrument::setCircle(horizontal, std::move(ended));
        }
        std::function<void(double)> afterwards = [](double) {};
    } station(InstrumentKind::TotalStation);
    const auto succeeds = [&](double reading) {
        station.moveTo({.shot = Shot{100, 90}});
        bool isGood = false;
        setCircleToZeroAt(
            reading, station, job, points.raw(), [&] { job.orientation.Clear(); },
            [&](const auto &failure) { isGood = !failure; });
        return isGood;
    };
    EXPECT_TRUE(succeeds(60));
    EXPECT_EQ(station.circle, 40);
    EXPECT_EQ(job.orientation.backsightShot.horizontal, 300);
    EXPECT_TRUE(read("site.raw").contains("BC300")) << read("site.raw").constData();

    station.telescopeFailure = Failure{"No answer."};
    EXPECT_FALSE(succeeds(10));
    EXPECT_EQ(job.orientation.backsightShot.horizontal, 300);
    station.afterwards = [&](double circle) { station.moveTo({.shot = Shot{circle, 90}}); };
    EXPECT_TRUE(succeeds(10));
    EXPECT_EQ(job.orientation.backsightShot.horizontal, 290);
    station.afterwards = [&](double) { station.moveTo(std::nullopt); };
    EXPECT_FALSE(succeeds(10));
    EXPECT_FALSE(job.orientation.GetOccupiedPoint());
}

TEST_F(Staking, GoesFromPointToPoint)
{
    for (const int number : {10, 2, 9, 3})
        add(QString::number(number), 1000 + number, 2000);
    job.orientation.SetBacksightPoint("3");
    StakingListQM list(points, job, *this);
    const DesignPoints design(points, list, job, InstrumentKind::TotalStation);
    const auto nameOf = [](const std::optional<Pnt> &point) { return point.value_or(Pnt()).name.toStdString(); };
    EXPECT_EQ(nameOf(design.FindNextPoint("2", false)), "9");
    EXPECT_EQ(nameOf(design.FindNextPoint("10", false)), "2");
    EXPECT_EQ(nameOf(design.FindPreviousPoint("2", false)), "10");
    EXPECT_EQ(nameOf(design.PickPointToStake({}, {}, false, false)), "2");
    EXPECT_EQ(nameOf(design.PickPointToStake({1009, 2000}, "9", true, false)), "10");
    const DesignPoints rest(points, list, job, InstrumentKind::TotalStation, {"9", "10"});
    EXPECT_EQ(nameOf(rest.FindNextPoint("2", false)), "2");
    EXPECT_EQ(nameOf(rest.PickPointToStake({1009, 2000}, "9", true, false)), "3");

    list.AddPoints({"10", "2", "9"});
    list.MarkStaked("9");
    EXPECT_EQ(nameOf(design.PickPointToStake({}, "2", false, true)), "10");
    EXPECT_EQ(nameOf(design.PickPointToStake({1006, 2000}, {}, true, true)), "10") << "a tie goes by the list";
    job.orientation.Clear();
    EXPECT_FALSE(design.PickPointToStake({}, "2", false, true));
}

TEST_F(Staking, WhatWaitsInTheListIsProposedFirstAndNoTreeBehindIt)
{
    using Role = EnumSurveyRoleType;
    const std::tuple<const char *, PointOrigin, double> stored[]
        = {{"A1", PointOrigin::typed(), 1004}, {"CP", PointOrigin::imported(Role::controlPoint), 1002},
            {"G1", PointOrigin::measured(PointOrigin::OfGround), 1001},
            {"P-13", PointOrigin::imported(Role::toStakeOut), 1010},
            {"P-2", PointOrigin::imported(Role::toStakeOut), 1008}};
    StakingListQM list(points, job, *this);
    const auto pointOf = [](const char *name, double east) {
        Pnt point(east, 2000, 100);
        point.name = name;
        return point;
    };
    for (const auto &[name, origin, east] : stored)
        ASSERT_FALSE(points.AddOrReplacePoint({.record = pointOf(name, east), .origin = origin}));
    ASSERT_TRUE(points.DeletePoint("1", false));
    const DesignPoints design(points, list, job, InstrumentKind::GnssRover);
    const auto next = [&](const char *last, bool nearest = false) {
        return design.propose({1000, 2000}, last, nearest, false).value_or(Pnt()).name.toStdString();
    };
    EXPECT_EQ(next(""), "P-13");
    EXPECT_EQ(next("P-13"), "P-2");
    EXPECT_EQ(next("", true), "P-2");
    list.MarkStaked({"P-13", "P-2"});
    EXPECT_EQ(next("P-13"), "");
    EXPECT_EQ(next("", true), "");
    list.ClearList();
    EXPECT_EQ(next("", true), "A1") << "without a list, what was typed";
    EXPECT_EQ(next("CP", true), "A1");
    EXPECT_EQ(next("G1"), "A1");
}

TEST_F(Staking, APointIsDoneWithWhileItsStakeIsThere)
{
    add("S2", 1002, 2000);
    add("2", 1002, 2000);
    add("3", 1003, 2000);
    StakedPoints staked;
    staked.add(*points.pointRecord("2"), "S2");
    staked.add(*points.pointRecord("3"), {}); // only recorded
    staked.last = "2";
    staked.pointRenamed("2", "Corner");
    staked.pointRenamed("S2", "Peg");
    EXPECT_EQ(staked.last, "Corner");
    EXPECT_FALSE(points.RenamePoint("S2", "Peg"));
    EXPECT_FALSE(points.RenamePoint("2", "Corner"));
    EXPECT_EQ(staked.done(points), (QSet<QString>{"Corner", "3"}));
    const auto moveTo = [this](double east) {
        EXPECT_FALSE(points.EditPoint("Corner", [=](CgPointQM &corner) { corner.setEasting(east); }));
    };
    moveTo(1002.25);
    EXPECT_EQ(staked.done(points), QSet<QString>{"3"});
    moveTo(1002);
    EXPECT_EQ(staked.done(points), (QSet<QString>{"Corner", "3"})) << "where its stake stands";
    EXPECT_EQ(staked.takeMoved(points), "");
    staked.stakeAgain("Corner");
    EXPECT_EQ(staked.done(points), QSet<QString>{"3"});
    staked.standsAgain(*points.pointRecord("Corner"));
    EXPECT_EQ(staked.done(points), (QSet<QString>{"Corner", "3"}));
    EXPECT_TRUE(points.DeletePoint("Peg", false));
    EXPECT_EQ(staked.done(points), QSet<QString>{"3"});
    moveTo(1002.25);
    EXPECT_EQ(staked.takeMoved(points), "Corner");
    EXPECT_EQ(staked.takeMoved(points), "") << "it is proposed once";
}

} // namespace
