#include "coding/path.h"
#include "coding/stakinglist.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/reduction.h"
#include "job/tests/pointproject.h"
#include "support/fakeinstrument.h"
#include "survey/stakeout/aiming.h"
#include "survey/stakeout/designpoints.h"
#include "survey/stakeout/recordedstake.h"
#include "survey/stakeout/stakereadout.h"
#include "survey/stakeout/stakereport.h"
#include "survey/stakeout/stakeresult.h"

namespace {

/// A total station at E 1000, N 2000, Z 100 with an instrument height of 1.5. Circle reading 0 is azimuth 45.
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
    /// Stakes a design point and stores the stake as a point.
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
    std::string rowsOf(StakeReportType type)
    {
        EXPECT_FALSE(WriteStakeReport(points, type, job.units, folder.filePath("report.csv")));
        const QByteArray report = read("report.csv");
        const QByteArrayList lines = report.trimmed().split('\n');
        EXPECT_EQ(lines.first().count(','), lines.last().count(','));
        std::map<StakeReportType, int> counts;
        EXPECT_FALSE(countStakes(points.raw(), counts));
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
        ",Elevation 7.000m,,-0.250,,,7.000,,,7.2500\n"); // its position is unknown, because the file has no set-up
    EXPECT_TRUE(rowsOf(StakeReportType::Points)
                    .starts_with("25,1025,-0.300,1986.000,1052.000,99.500,-0.300,-0.400,KERB,\"2\"\" PEG\"\n26,,,"));
    EXPECT_EQ(rowsOf(StakeReportType::Stations),
        "-45.000,Left,5.000,5.000,5.000,10.000,\n-20.000,Right,3.010,-0.050,10.050,10.000,\n");
    EXPECT_EQ(rowsOf(StakeReportType::Slopes),
        "-10.000,Left,Cut,2.00:1,N/A,,102.000,102.000,0.000,4.000,2.000,9.000,1.500,2.00:1,Mill Lane\n");
    EXPECT_EQ(std::ranges::count(rowsOf(StakeReportType::PointsAndStations), '\n'), 7);
    EXPECT_TRUE(WriteStakeReport(points, StakeReportType::Points, job.units, folder.filePath("no/report.csv")));

    struct : SurveyContext {
        std::optional<Pnt> FindPoint(const QString &) const override { return std::nullopt; }
        void ShowNotice(const SurveyNotice &) override { }
        bool AxesPointSouth() const override { return true; }
    } southern;
    job.units.SetContext(&southern);
    EXPECT_TRUE(rowsOf(StakeReportType::Points).starts_with("25,1025,-0.300,1986.000,1052.000,99.500,0.300,0.400,"))
        << "to the north and east of the compass";

    job.units.SetDistanceUnits(unit::FootInches);
    job.units.SetDistanceDecimals(0); // as the units page leaves them
    EXPECT_TRUE(rowsOf(StakeReportType::Stations).ends_with("\n-20.0000,Right,3.0100,-0.0500,10.0500,10.0000,\n"));
}

TEST(LineStakePosition, ANameWithCommasIsNoFurtherField)
{
    const QByteArray record = "--" + LineStakePosition{{1, 2}, 90, 0, 0.9996, "Mill Lane,SC2"}.comment().toUtf8(),
                     older = "--LP,N 2.0000,E 1.0000,AZ90.0,CV0.0,SC0.9996,HN0.0,HE0.0,RE0.0,GL1,--Mill Lane,SC2";
    for (const QByteArray &written : {record, older}) {
        const auto place = LineStakePosition::read(RawFields(written));
        ASSERT_TRUE(place) << written.constData();
        EXPECT_EQ(place->line, "Mill Lane,SC2");
        EXPECT_EQ(place->scale, 0.9996);
    }
}

TEST_F(Staking, ACorrectedRecordMovesTheStakeAndNotItsDesign)
{
    RawRecords setup = points.raw().records();
    setup.WriteSetupCheck();
    setup.WriteHeights(1.5, 2);
    ASSERT_FALSE(points.raw().Append(setup));
    add("25", 1052, 1986, 99.5);
    store("1025", {1052.02, 1986, 99.8}, "25");
    const StakeLine line = *StakeLine::ofPath({{{{1000, 1986, 99}}, {{1100, 1986, 99}}}}, 0, 1);
    stake(*StakeTarget::onLine(line, 60, 3), {1060, 1983, 99.4}); // written to the records, without a point
    EXPECT_EQ(rowsOf(StakeReportType::Points), "25,1025,-0.300,1986.000,1052.000,99.500,0.000,-0.020,,\n");

    // Corrects the target height by 0.1, and then moves the design point.
    QStringList lines = QString::fromUtf8(read("site.raw")).split('\n', Qt::SkipEmptyParts);
    lines.replaceInStrings("HR2.000", "HR2.100");
    ASSERT_FALSE(points.raw().BackupFile(lines));
    ASSERT_FALSE(points.EditPoint("25", [](CgPointQM &design) { design.setEasting(1062); }));
    EXPECT_EQ(rowsOf(StakeReportType::Points), "25,1025,-0.200,1986.000,1052.000,99.500,0.000,-0.020,,\n");
    EXPECT_EQ(rowsOf(StakeReportType::Stations), "60.000,Right,3.000,-0.300,99.300,99.000,\n");
}

TEST(RecordedStake, KeepsItsFiguresTogetherWhenItMoves)
{
    RecordedStake slope;
    slope.kind = RecordedStake::SlopeStake;
    slope.side = 2;
    slope.staked = Pnt(40, 9, 102);
    slope.positionOnLine = LineStakePosition{{40, 9, 102}, 90};
    std::tie(slope.hingeDistance, slope.hingeHeight, slope.stakedOffset, slope.gradeDifference, slope.stationDifference)
        = std::tuple(4, 2, 9, 1.5, 0);
    slope.follow({40.5, 10, 102.5});
    EXPECT_NEAR(slope.hingeDistance, 5, 1e-9);
    EXPECT_NEAR(slope.stakedOffset, 10, 1e-9);
    EXPECT_NEAR(slope.stationDifference, 0.5, 1e-9);
    EXPECT_EQ(std::pair(slope.hingeHeight, slope.gradeDifference), std::pair(2.5, 2.0));
    EXPECT_NEAR(slope.observedSlope, 2, 1e-9);
    EXPECT_EQ(slope.staked.z, 102.5);

    RecordedStake centre;
    centre.kind = RecordedStake::StationStake;
    std::tie(centre.side, centre.offset) = std::pair(1, 0.02);
    centre.staked = Pnt(40, 9, 102);
    centre.positionOnLine = LineStakePosition{{40, 9, 102}, 90};
    centre.follow({40, 9.05, 102});
    EXPECT_EQ(centre.side, 2) << "it has crossed the line";
    EXPECT_NEAR(centre.offset, 0.03, 1e-9);

    RecordedStake kerb; // marks a whole line, so that its design is the foot of the perpendicular
    kerb.kind = RecordedStake::StationStake;
    kerb.isToLine = true;
    std::tie(kerb.station, kerb.side, kerb.offset) = std::tuple(40, 1, 1);
    std::tie(kerb.design, kerb.staked) = std::pair(Pnt(40, 10, 102), Pnt(40, 9, 102));
    std::tie(kerb.northDifference, kerb.eastDifference) = std::pair(1, 0);
    kerb.positionOnLine = LineStakePosition{{40, 9, 102}, 90};
    kerb.follow({40.5, 8.8, 102});
    EXPECT_NEAR(kerb.station, 40.5, 1e-9);
    EXPECT_TRUE(kerb.design.IsNear({40.5, 10, 102}, 1e-9));
    EXPECT_NEAR(kerb.northDifference, 1.2, 1e-9);
    EXPECT_NEAR(kerb.eastDifference, 0, 1e-9);
}

TEST(RecordedStake, FollowsALongCorrectionAroundABend)
{
    constexpr double radius = 50; // around 0, 0
    for (const int bend : {1, -1}) { // to the right, to the left
        const auto placeAt = [bend](double angle, double inwards) {
            return Pnt(bend * (radius - inwards) * std::sin(angle), (radius - inwards) * std::cos(angle), 100);
        };
        RecordedStake stake;
        stake.staked = placeAt(0.02, 3);
        stake.positionOnLine = LineStakePosition{stake.staked, bend * 90.0, bend / radius};
        std::tie(stake.station, stake.stationDifference) = std::pair(200, 1);
        std::tie(stake.northDifference, stake.eastDifference) = std::pair(0, 0);
        const double right = bend * 3;

        RecordedStake ofStation = stake;
        ofStation.kind = RecordedStake::StationStake;
        ofStation.design = placeAt(0, 4);
        setOffset(ofStation, right);
        ofStation.follow(placeAt(-0.05, -2));
        EXPECT_EQ(ofStation.side, bend > 0 ? TscStat::Stake::Left : TscStat::Stake::Right);
        EXPECT_NEAR(ofStation.offset, 2, 1e-9);
        EXPECT_NEAR(ofStation.stationDifference, 1 - 0.07 * radius, 1e-9);

        RecordedStake slope = stake;
        slope.kind = RecordedStake::SlopeStake;
        slope.side = bend > 0 ? TscStat::Stake::Right : TscStat::Stake::Left;
        std::tie(slope.stakedOffset, slope.hingeDistance) = std::pair(3, 1);
        slope.follow(placeAt(-0.05, 5));
        EXPECT_NEAR(slope.stakedOffset, 5, 1e-9);
        EXPECT_NEAR(slope.hingeDistance, 3, 1e-9);
        EXPECT_NEAR(slope.stationDifference, 1 - 0.07 * radius, 1e-9);

        RecordedStake toLine = stake;
        toLine.kind = RecordedStake::StationStake;
        toLine.isToLine = true;
        toLine.design = placeAt(0.02, 0);
        toLine.positionOnLine->forward += bend * 0.02 * 180 / std::numbers::pi;
        setOffset(toLine, right);
        toLine.follow(placeAt(-0.05, 5));
        EXPECT_TRUE(toLine.design.IsNear(placeAt(-0.05, 0), 1e-9));
        EXPECT_NEAR(toLine.offset, 5, 1e-9);
        EXPECT_NEAR(toLine.station, 200 - 0.07 * radius, 1e-9);
    }
}

TEST_F(Staking, AStakeThatWasTakenBackIsNotReported)
{
    add("25", 1052, 1986, 99.5);
    const auto write = [&](RawRecords &records, const Pnt &staked) {
        writeStake(records, job, RecordStakeResult(staked, Guide(point("25")), {}, job.units), {.place = staked});
    };
    Pnt staked(1052, 1986, 99.5);
    const auto store = [&](const QString &name) {
        staked.name = name;
        RawRecords records = points.raw().records();
        write(records, staked);
        ASSERT_FALSE(
            points.AddOrReplacePoint({.record = staked, .origin = PointOrigin::staked({}), .replace = true}, records));
    };
    store("1025");
    ASSERT_TRUE(points.DeletePoint("1025", false)); // the stake is still reported
    store("1025");
    store("1026");
    store("1026");
    points.UndoLastPoint();
    EXPECT_EQ(std::ranges::count(rowsOf(StakeReportType::Deltas), '\n'), 3);
    points.UndoLastPoint();
    EXPECT_EQ(std::ranges::count(rowsOf(StakeReportType::Deltas), '\n'), 2);
    // Earlier versions wrote the same notes when a move or a second stake was undone. The first stake still stands
    // then.
    staked.name = "1025";
    for (const bool isStake : {false, true}) {
        RawRecords undone = points.raw().records();
        undone.putLine("--QM:Step,PN1025");
        if (isStake)
            write(undone, staked);
        else
            undone.putLine("AP,PN1025,N 1986.0000,E 1052.0000,EL99.5000,--");
        undone.putLine("--QM:TakeBack,PN1025");
        ASSERT_FALSE(points.raw().Append(undone));
        EXPECT_EQ(std::ranges::count(rowsOf(StakeReportType::Deltas), '\n'), 2) << isStake;
    }
    ASSERT_TRUE(points.DeletePoint("1025", false));
    EXPECT_EQ(std::ranges::count(rowsOf(StakeReportType::Deltas), '\n'), 2);
}

TEST_F(Staking, AnOffsetAndASurfaceAreToldInRecordsAndReports)
{
    add("26", 1060, 1980, 99, "KERB");
    const StakeTarget beside = StakeTarget::besidePoint(*points.pointRecord("26"), {90, 1}, 99, job.units, 1);
    EXPECT_TRUE(beside.design.IsNear({1061, 1980, 99}, 1e-9));
    EXPECT_EQ(stakeTitle(beside, job.units), "Stake 26 KERB, 1.000m at 90°");
    stake(beside, {1061, 1980, 99});
    EXPECT_EQ(rowsOf(StakeReportType::Deltas),
        "26,KERB; 1.000m at 90°,0.000,0.000,1061.000,1980.000,99.000,1061.0000,1980.0000,99.0000\n");

    const auto titleAt = [&](const char *name, double elevation, const PointOffset &offset = {}) {
        return stakeTitle(
            StakeTarget::besidePoint(*points.pointRecord(name), offset, elevation, job.units, 1), job.units)
            .toStdString();
    };
    add("27", 1070, 1980, undefined, "KERB");
    EXPECT_EQ(titleAt("26", 99.0004), "Stake 26 KERB");
    EXPECT_EQ(titleAt("26", 100.5, {90, 1}), "Stake 26 KERB, 1.000m at 90°, 1.500m up");
    EXPECT_EQ(titleAt("26", 98.9), "Stake 26 KERB, 0.100m down");
    EXPECT_EQ(titleAt("27", 98.9), "Stake 27 KERB, typed elevation") << "the design has none";
    EXPECT_EQ(titleAt("26", undefined), "Stake 26 KERB");

    // The design point's record keeps the point's own elevation; cut or fill refers to the surface.
    StakeTarget onPad = point("26");
    onPad.surface = [](double, double) { return 98.2; };
    onPad.surfaceName = "PAD";
    stake(onPad, {1060, 1980, 98.5});
    const QByteArray records = read("site.raw");
    EXPECT_TRUE(records.contains("CF,EL98.5000,GD98.2000")) << records.constData();
    EXPECT_TRUE(records.contains("DE,PN26,N 1980.000,E 1060.000,EL99.000,--KERB; height of surface PAD"))
        << records.constData();
    EXPECT_TRUE(rowsOf(StakeReportType::Points)
                    .ends_with("\n26,,-0.300,1980.000,1060.000,98.200,0.000,0.000,KERB; height of surface PAD,\n"));
    onPad.surface = [](double, double) { return undefined; };
    stake(onPad, {1060, 1980, 98.5});
    EXPECT_TRUE(rowsOf(StakeReportType::Points)
                    .ends_with("\n26,,,1980.000,1060.000,,0.000,0.000,KERB; height of surface PAD,\n"))
        << "there is no cut or fill beside the surface";
}

TEST_F(Staking, AStakeBesideALineKeepsItsOffsetWithoutElevations)
{
    const StakeLine line = *StakeLine::ofPath({{{{1000, 1986}}, {{1100, 1986}}}}, 0, 1);
    stake(*StakeTarget::onLine(line, 60, 3), {1060, 1983.01});
    stake(StakeTarget::ofLine(line), {1070, 1988});
    EXPECT_EQ(rowsOf(StakeReportType::Stations), "60.000,Right,2.990,,,,\n70.000,Left,2.000,,,,\n");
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

TEST_F(Staking, TheSightToAPointReducesToThatPoint)
{
    const PntXYZ design{1052, 1986, 99.5};
    EXPECT_EQ(job.units.FormatAngle(sightTo(design, 2, job)->horizontal), "60°04'07\"");
    job.units.SetDirectionType(SouthAzimuth);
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
        void setCircle(double horizontal, CompletionHandler ended) override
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
    EXPECT_EQ(nameOf(design.FindNextPoint("2", false)), "3");
    EXPECT_EQ(nameOf(design.FindNextPoint("10", false)), "2");
    EXPECT_EQ(nameOf(design.FindPreviousPoint("2", false)), "10");
    EXPECT_EQ(nameOf(design.PickPointToStake({}, {}, false, false)), "2");
    EXPECT_EQ(nameOf(design.PickPointToStake({1009, 2000}, "9", true, false)), "10");
    const DesignPoints rest(points, list, job, InstrumentKind::TotalStation, {"9", "10"});
    EXPECT_EQ(nameOf(rest.FindNextPoint("3", false)), "9") << "every point can be chosen";
    EXPECT_EQ(nameOf(rest.PickPointToStake({1009, 2000}, "2", false, false)), "2");
    EXPECT_EQ(nameOf(rest.PickPointToStake({1009, 2000}, "9", true, false)), "2");

    list.AddPoints({"10", "2", "9"});
    list.MarkStaked("9");
    EXPECT_EQ(nameOf(design.PickPointToStake({}, "2", false, true)), "10");
    EXPECT_EQ(nameOf(design.PickPointToStake({1006, 2000}, {}, true, true)), "10") << "a tie goes by the list";
    job.orientation.Clear();
    EXPECT_EQ(nameOf(design.PickPointToStake({}, "2", false, true)), "10") << "the order needs no position";
    EXPECT_FALSE(design.PickPointToStake({}, {}, false, false));
}

TEST_F(Staking, WithoutTheListRolesAndRecordsTellWhatIsToBeStaked)
{
    using Role = EnumSurveyRoleType;
    const std::tuple<const char *, PointOrigin, double> stored[]
        = {{"A1", PointOrigin::typed(), 1004}, {"CP", PointOrigin::imported(Role::controlPoint), 1002},
            {"G1", PointOrigin::measured(PointOrigin::OnGround), 1001},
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
    const auto next = [&](const char *last, bool nearest = false) {
        const DesignPoints design(points, list, job, InstrumentKind::GnssRover, markedPointNames(points));
        return design.PickPointToStake({1000, 2000}, last, nearest, false).value_or(Pnt()).name.toStdString();
    };
    EXPECT_EQ(next(""), "A1");
    EXPECT_EQ(next("A1"), "P-2");
    EXPECT_EQ(next("A1", true), "P-2");
    list.MarkStaked("P-2");
    EXPECT_EQ(next("A1"), "P-13");
    const DesignPoints staked(points, list, job, InstrumentKind::GnssRover, {"P-13"});
    EXPECT_EQ(staked.PickPointToStake({1000, 2000}, "A1", false, false)->name, "P-13") << "to be staked again";
    EXPECT_EQ(next("P-13"), "A1");

    const auto add = [&](const char *name) {
        ASSERT_FALSE(points.AddOrReplacePoint({.record = pointOf(name, 1020), .origin = PointOrigin::typed()}));
    };
    add("A2");
    add("A3");
    points.raw().WriteSetup(*points.pointRecord("A1"), points.pointRecord("A2"), 0, {});
    points.raw().WriteResectionObs("A3", {0, 90, 20, 2});
    EXPECT_EQ(next("P-13"), "P-13") << "a set-up rests on marks";

    ASSERT_FALSE(points.RenamePoint("A1", "B1"));
    ASSERT_FALSE(points.RenamePoint("A3", "B3"));
    EXPECT_EQ(next("P-13"), "P-13") << "marks under their new names, too";
}

} // namespace
