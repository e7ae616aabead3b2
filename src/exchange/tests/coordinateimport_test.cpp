#include "exchange/points/coordinateimport.h"
#include "job/points/pointstore.h"

#include "exchange/points/exportxyz.h"
#include "job/notes/computednote.h"
#include "job/replay/rawreplay.h"
#include "job/tests/pointproject.h"

#include <QSignalSpy>
#include <QtMath>

namespace {

struct CoordinateExchange : testing::Test {
    PointProject project;
    CSvPnts &points = project.points;
    CoordinateImport import{points, project.job};

    void open(const QByteArray &lines)
    {
        const auto failure = import.open(project.write("in.csv", lines));
        ASSERT_FALSE(failure) << qPrintable(failure->text);
    }
    int run(const ImportOptions &options = {})
    {
        CoordinateImport::Result result;
        const auto failure = import.run(options, result);
        EXPECT_FALSE(failure) << qPrintable(failure->text);
        return result.stored;
    }
    QByteArray exported(PointLine line, const QString &list = "all", const QString &separator = ",", int decimals = 3,
        bool hasHeadings = false)
    {
        int count = 0;
        const auto failure
            = CExportXYZ(points, project.job.units)
                  .Export(project.folder.filePath("out.txt"), {list, line, hasHeadings, separator, decimals}, count);
        EXPECT_FALSE(failure) << qPrintable(failure->text);
        return project.read("out.txt");
    }
};

} // namespace

TEST_F(CoordinateExchange, LeavesOutWhatTheTableHasNoRoomFor)
{
    for (const auto &[line, reason] :
        {std::pair(QString(20, u'č') + ",5,6,7,A", "is too long: only 16 characters fit."),
            {"2,5,6,7," + QString(53, u'č'), "is too long: only 52 characters fit."}}) {
        open(line.toUtf8() + "\n3,5,6,7,A\n");
        const ImportPlan plan = import.plan({});
        EXPECT_EQ(plan.refused, 1);
        EXPECT_THAT(plan.problem->text.toStdString(), testing::EndsWith(reason));
        EXPECT_EQ(run(), 1);
        ASSERT_TRUE(points.DeletePoint("3", false));
    }
}

TEST_F(CoordinateExchange, OnlyAChosenRoleChangesTheStakingList)
{
    using Role = EnumSurveyRoleType;
    for (const auto &[name, role] :
        {std::pair("1", Role::stakedOut), std::pair("2", Role::toStakeOut), std::pair("3", Role::userEnteredPoint)}) {
        project.add(name, 6, 5, 7);
        EXPECT_FALSE(points.EditPoint(name, [role](CgPointQM &point) {
            point.setRole(role);
            point.SetStakeOrder(role == Role::userEnteredPoint ? 0 : point.getName().toInt());
        }));
    }
    project.add("stake", 6, 5, 7);
    EXPECT_FALSE(points.EditPoint("stake", [](CgPointQM &point) { point.setRole(Role::storedDuringStakeOut); }));
    const auto roles = [this] {
        QList<int> all;
        for (const char *name : {"1", "2", "3", "stake"})
            all << points.FindPoint(name)->getRole();
        return all;
    };
    open("1,5,6.5,7\n2,5,6.5,7\n3,5,6.5,7\nstake,5,6.5,7\n");
    import.plan({.replaces = true});
    // The import window moves the points first, before it stores the list.
    EXPECT_FALSE(points.EditPoints({"2", "stake"}, [](CgPointQM &point) { point.setEasting(6.5); }));
    EXPECT_EQ(run({.replaces = true}), 4);
    EXPECT_EQ(roles(), (QList<int>{Role::stakedOut, Role::toStakeOut, Role::userEnteredPoint, Role::userEnteredPoint}));
    for (const int chosen : {Role::toStakeOut, Role::controlPoint}) {
        EXPECT_EQ(run({.role = chosen, .replaces = true}), 4);
        EXPECT_EQ(roles(), QList<int>(4, chosen));
    }
}

TEST_F(CoordinateExchange, CountsTheMeasuredPointsWhosePlacesGiveWay)
{
    for (const char *name : {"1", "2", "3", "4", "MEAN"})
        project.add(name, 6, 5, 7);
    for (const auto &[name, role] :
        {std::pair("1", EnumSurveyRoleType::measured), std::pair("2", EnumSurveyRoleType::storedDuringStakeOut),
            std::pair("3", EnumSurveyRoleType::measured), std::pair("MEAN", EnumSurveyRoleType::calculated)})
        EXPECT_FALSE(points.EditPoints({name}, [role](CgPointQM &point) { point.setRole(role); }));
    RawRecords records = points.raw().records();
    records.putLine("DE,PN4,N 5.000,E 6.000,EL7.000,--");
    ASSERT_FALSE(points.raw().Append(records));
    open("1,15,6,7\n2,15,6,7\n3,5,6,7\n4,15,6,7\nMEAN,15,6,7\n");
    const ImportPlan plan = import.plan({.replaces = true});
    EXPECT_EQ(plan.measured, 3);
    EXPECT_TRUE(plan.moved["4"].isStaked && !plan.moved["1"].isStaked);
    EXPECT_EQ(run({.replaces = true}), 5);
    EXPECT_EQ(points.FindPoint("2")->getNorthing(), 15);
}

TEST_F(CoordinateExchange, OfARepeatedNameOnlyTheLastLineIsCorrectedAndStored)
{
    for (const char *name : {"1", "2"})
        project.add(name, 6, 5, 7);
    EXPECT_FALSE(points.EditPoints({"1"}, [](CgPointQM &point) { point.setRole(EnumSurveyRoleType::measured); }));
    open("1,15,6,7\n2,15,6,7\n3,1,1,1\n1,25,6,7\n2,5,6,7\n3,2,2,2\n");
    const ImportPlan plan = import.plan({.replaces = true});
    EXPECT_EQ(plan.moved.keys(), QStringList("1")) << "what is measured from there follows; 2 stays";
    EXPECT_EQ(plan.moved["1"].point.y, 25);
    EXPECT_EQ(plan.moved["1"].by, 20);
    EXPECT_EQ(plan.measured, 1);
    EXPECT_EQ(plan.points, 3);
    EXPECT_EQ(run({.replaces = true}), 3);
    EXPECT_EQ(points.pointRecord("3")->y, 2);
    EXPECT_FALSE(project.read("site.raw").contains("N 15.0000"));
    open("1,35,6,7\n4,x,6,7\n1,45,6,7\n5,1,1,none\n");
    const ImportPlan ended = import.plan({.replaces = true, .upToLine = 2});
    EXPECT_EQ(ended.moved["1"].point.y, 35) << "the last one before the end";
    EXPECT_TRUE(ended.withoutElevation.isEmpty());
    EXPECT_EQ(run({.replaces = true, .upToLine = 2}), 1);
    EXPECT_EQ(points.pointRecord("1")->y, 35);
}

TEST_F(CoordinateExchange, AListThatComesBackLeavesMeasuredPointsAndStakesWhatTheyAre)
{
    for (const auto &[name, role] :
        {std::pair("1", EnumSurveyRoleType::measured), std::pair("2", EnumSurveyRoleType::storedDuringStakeOut)}) {
        project.add(name, 6, 5, 7);
        EXPECT_FALSE(points.EditPoints({name}, [role](CgPointQM &point) {
            point.setRole(role);
            point.setDTMAttribute(EnumDTMAttributeType::donotinclude);
        }));
    }
    project.add("3", 6, 5, 7);
    EXPECT_FALSE(points.EditPoints({"3"}, [](CgPointQM &point) {
        point.setRole(EnumSurveyRoleType::calculated);
        point.setDTMAttribute(EnumDTMAttributeType::donotinclude);
    }));
    open("1,5,6,7\n2,5,6,7\n3,5,6,7\n");
    EXPECT_EQ(run({.replaces = true}), 3);
    for (const char *name : {"2", "3"})
        EXPECT_EQ(points.FindPoint(name)->getDTMAttribute(), EnumDTMAttributeType::donotinclude) << name;
    EXPECT_EQ(points.FindPoint("3")->getRole(), EnumSurveyRoleType::calculated);
}

TEST_F(CoordinateExchange, AListThatComesBackRoundedMovesNothing)
{
    project.add("STN", 6.0004, 5, 7);
    open("STN,5,6,7\n");
    EXPECT_EQ(run({.replaces = true}), 1);
    EXPECT_EQ(points.pointRecord("STN")->x, 6.0004);
    EXPECT_TRUE(project.read("site.raw").contains("--QM:Keep,PNSTN"));
    open("STN,5,6.001,7\n");
    EXPECT_EQ(run({.replaces = true}), 1);
    EXPECT_EQ(points.pointRecord("STN")->x, 6.001);
    project.add("FEET", 6.0019, 5, 7);
    open("FEET,1.524,1.829,2.134\n"); // in metres
    EXPECT_EQ(run({.layout = {.lengthFactor = 1 / 0.3048}, .replaces = true}), 1);
    EXPECT_EQ(points.pointRecord("FEET")->x, 6.0019);
}

TEST_F(CoordinateExchange, CoordinatesAloneMoveAPointAndKeepItsCode)
{
    project.add("1", 1, 1, 9, "TREE", "oak");
    project.add("2", 1, 1, 9, "TREE", "elm");
    open("1,5,6,7\n2,5,6,7,POLE\n3,5,6,7,POST\n");
    EXPECT_EQ(run({.replaces = true}), 3);
    const Pnt moved = points.pointRecord("1").value();
    EXPECT_EQ(moved.code + moved.note, "TREEoak");
    EXPECT_EQ(moved.y, 5);
    EXPECT_TRUE(project.read("site.raw").contains("PN1,N 5.0000,E 6.0000,EL7.0000,--TREE"));
    EXPECT_EQ(points.FindPoint("2")->getCode(), "POLE");
}

TEST_F(CoordinateExchange, WhatAListLeavesOutStaysWithThePoint)
{
    project.add("HW1", 1, 1, 9, "HW", "Photo 810");
    open("HW1,5,6,,MARK\nHW2,5,6,,MARK\n");
    EXPECT_EQ(run({.replaces = true}), 2);
    const Pnt known = points.pointRecord("HW1").value();
    EXPECT_EQ(known.code + ' ' + known.note, "MARK Photo 810");
    EXPECT_EQ(known.z, 9);
    EXPECT_FALSE(isDefined(points.pointRecord("HW2")->z));
    open("HW1,,,7,MARK,,,,,,,\n");
    EXPECT_EQ(run({.layout = {.line = PointLine::Long}, .replaces = true}), 1);
    EXPECT_TRUE(points.pointRecord("HW1")->IsNearXYZ(6, 5, 7, 1e-9));
}

TEST_F(CoordinateExchange, ALineThatIsLeftOutMovesNoPoint)
{
    for (const char *name : {"1", "2"})
        project.add(name, 6, 5, 7);
    open("1,15,6,7,A:" + QByteArray(97, 'n') + "\n2,15,6,7,A\n");
    const ImportPlan plan = import.plan({.replaces = true});
    EXPECT_EQ(plan.refused, 1);
    EXPECT_EQ(plan.moved.keys(), QStringList("2"));
    EXPECT_EQ(run({.replaces = true}), 1);
    EXPECT_EQ(points.pointRecord("1")->y, 5);
}

TEST_F(CoordinateExchange, KeepsMissingElevationsMissing)
{
    open("1,5,6,TREE\n2,5,6,,A\n3,5,6,0,A\n");
    EXPECT_EQ(run(), 3);
    EXPECT_FALSE(isDefined(points.FindPoint("1")->getElevation()));
    EXPECT_FALSE(isDefined(points.FindPoint("2")->getElevation()));
    EXPECT_EQ(points.FindPoint("3")->getElevation(), 0);
}

TEST_F(CoordinateExchange, AFirstLineWithAPositionAloneIsNoHeading)
{
    for (const bool hasHeading : {false, true}) {
        open(QByteArray(hasHeading ? "Name,N,E,Z,Code,Note,Latitude,Longitude,Height,sN,sE,sZ\n" : "")
            + "A,,,,,,52.1,5.2,60,0.01,0.01,0.02\nB,,,,,,52.2,5.2,60,0.01,0.01,0.02\n");
        EXPECT_EQ(import.likelyLayout().hasHeadings, hasHeading);
    }
}

TEST_F(CoordinateExchange, CodesWithZerosAndCommasGoInAndOut)
{
    open("1,5000,2000,100,010\n2,5,6,7,\"WALL, OLD\"\n");
    EXPECT_EQ(run(), 2);
    project.add("3", 6, 5, 7, "NODESC"); // measured without a code
    EXPECT_EQ(exported(PointLine::Short, "all", ",", 0), "1,5000,2000,100,010\n2,5,6,7,\"WALL, OLD\"\n3,5,6,7,\n");
}

TEST_F(CoordinateExchange, TellsTheRawDataFile)
{
    project.add("2", 1, 1);
    const QByteArray before = project.read("site.raw");
    open("1,5,6,7,A\n2,5,6,7,B\n");
    project.job.timeStamp = true;
    run({.replaces = true});
    EXPECT_TRUE(project.job.timeStamp);
    const QList<QByteArray> records = project.read("site.raw").mid(before.size()).split('\n');
    ASSERT_EQ(records.size(), 6);
    EXPECT_TRUE(records[0].startsWith("--Import Coordinate File: "));
    EXPECT_TRUE(records[1].startsWith("JB,"));
    EXPECT_EQ(records[2], "SP,PN1,N 5.0000,E 6.0000,EL7.0000,--A");
    EXPECT_EQ(records[3], "--QM:Replace,PN2");
    EXPECT_EQ(records[4], "SP,PN2,N 5.0000,E 6.0000,EL7.0000,--B");

    // Without a record, a recomputation would take the coordinates from the point's older records.
    const QByteArray written = project.read("site.raw");
    open("2,15,6,7,B\n3,5,6,7,A\n");
    run({.replaces = true, .writesRecords = false});
    const QByteArray added = project.read("site.raw").mid(written.size());
    EXPECT_TRUE(added.contains("SP,PN2,N 15.0000"));
    EXPECT_FALSE(added.contains("PN3"));
}

TEST_F(CoordinateExchange, EndsWhereTheSurveyorWantsIt)
{
    QByteArray lines;
    for (int i = 1; i <= 30000; ++i)
        lines += QByteArray::number(i) + ",5,6,7\n";
    open(lines);
    EXPECT_EQ(run({.upToLine = 11}), 10);
    CoordinateImport::Result result;
    ASSERT_FALSE(import.run({.replaces = true}, result, [](int percent) { return percent < 50; }));
    EXPECT_TRUE(result.isCancelled);
    EXPECT_EQ(points.GetCount(), result.stored); // the points stored before the cancellation stay
    EXPECT_GT(result.stored, 10);
    EXPECT_LT(result.stored, 30000);
}

TEST_F(CoordinateExchange, RefusesOtherChangesMeanwhile)
{
    QByteArray lines;
    for (int i = 1; i <= 10001; ++i)
        lines += QByteArray::number(i) + ",5,6,7\n";
    open(lines);
    std::optional<Failure> refusal;
    CoordinateImport::Result result;
    ASSERT_FALSE(import.run({}, result, [&](int) {
        refusal = points.AddOrReplacePoint({.record = Pnt(1, 2), .origin = PointOrigin::typed()});
        return true;
    }));
    EXPECT_TRUE(refusal);
    EXPECT_EQ(points.GetCount(), 10001);
    project.add("later", 1, 2);
}

TEST_F(CoordinateExchange, WritesEveryLayout)
{
    project.add("10", 6, 5, 7, "TREE", "oak");
    project.add("9", 16, 15, undefined, "A");
    EXPECT_EQ(exported(PointLine::Short), "9,15.000,16.000,,A\n10,5.000,6.000,7.000,TREE:oak\n");
    EXPECT_EQ(exported(PointLine::Short, "9", " "), "9 15.000 16.000 . A\n");
    EXPECT_EQ(exported(PointLine::Long, "10", " ", 0), "10 5 6 7 TREE oak . . . . . .\n");
    EXPECT_EQ(exported(PointLine::Angles, "9-10"), "9,15.000,16.000,,,,A\n10,5.000,6.000,7.000,,,TREE\n");
    EXPECT_TRUE(exported(PointLine::Long, "all", ",", 3, true).startsWith("Name,Northing,Easting,"));
    project.job.units.coordinateOrder = 2;
    EXPECT_TRUE(exported(PointLine::Short, "10", ",", 3, true).endsWith("\n10,6.000,5.000,7.000,TREE:oak\n"));
    project.job.units.coordinateOrder = 1;

    ASSERT_FALSE(points.EditPoint(
        "10", [](CgPointQM &point) { point.SetGeodetic(-45.504200944444, 11.5, 520, 0.01, 0.02, 0.03); }));
    EXPECT_EQ(exported(PointLine::Long, "10"),
        "10,5.000,6.000,7.000,TREE,oak,-45.50420094444,11.50000000000,520.000,0.010,0.020,0.030\n");
    EXPECT_EQ(exported(PointLine::Angles, "10", ",", 4), "10,5.0000,6.0000,7.0000,-45.30151234,11.30000000,TREE\n");
}

TEST_F(CoordinateExchange, ReportsTheQualityThatTheRecordsTell)
{
    GnssPointRecord record;
    record.realTime = GnssPointRecord::RealTime{.epochs = 5, .solution = "Fixed", .pdopMax = 1.84, .minSatellites = 11};
    record.latitude = 48;
    record.longitude = 11;
    record.height = 520;
    record.northDeviation = 0.011;
    record.eastDeviation = 0.012;
    record.verticalDeviation = 0.021;
    Pnt point(6, 5, 7);
    point.name = "G1";
    point.code = "A";
    RawRecords records = points.raw().records();
    records.WriteGnssStatistics(point, 2, record);
    ASSERT_FALSE(points.AddOrReplacePoint({.record = point, .origin = PointOrigin::typed()}, records));
    project.add("1", 1, 1);
    // The table does not store positions. After the project is opened again, they come from the records.
    ReplayResult replayed;
    ASSERT_FALSE(points.raw().Replay(ReplayMode::RestoreState, replayed));
    points.takePositions(replayed);
    EXPECT_EQ(exported(PointLine::Quality), "G1,A,5.000,0.011,6.000,0.012,7.000,0.021,Fixed,1.8,11\n");
    // Point 1 comes first in the order of names and has no quality values.
    const QByteArray withHeadings = exported(PointLine::Quality, "all", ",", 3, true);
    EXPECT_TRUE(withHeadings.startsWith("Point ID,Description,Northing Coordinates,"));
    EXPECT_EQ(withHeadings.count('\n'), 2);
    EXPECT_TRUE(exported(PointLine::Long, "G1").contains("48.00000000000,11.00000000000,520.000,0.011,0.012,0.021"));

    project.add("G1b", 1, 1);
    ASSERT_TRUE(points.DeletePoint("G1", false));
    project.add("G1", 6, 5, 7); // another point with this name, typed by the surveyor
    ReplayResult later;
    ASSERT_FALSE(points.raw().Replay(ReplayMode::RestoreState, later));
    EXPECT_TRUE(later.positions.isEmpty());
}

TEST_F(CoordinateExchange, BringsBackWhatItWrote)
{
    project.add("MON 12", 6, 5, undefined, "101", "a, \"b\"");
    project.add("7", 1234567.891, -5, 0.125, "");
    project.add("8", 1, 2, 3, "KERB", "two\nlines");
    for (const int format : {0, 1, 2, 3}) {
        for (const char separator : {',', ' '}) {
            const CoordinateLayout layout{format < 2 ? PointLine::Long : PointLine::Short, format % 2 == 0, separator};
            SCOPED_TRACE(format);
            SCOPED_TRACE(separator);
            exported(layout.line, "all", QString(QChar(separator)), 3, layout.hasHeadings);
            PointProject other;
            CoordinateImport back(other.points, other.job);
            ASSERT_FALSE(back.open(project.folder.filePath("out.txt")));
            CoordinateImport::Result result;
            ASSERT_FALSE(back.run({.layout = layout}, result));
            ASSERT_EQ(result.stored, 3);
            for (const char *name : {"MON 12", "7", "8"}) {
                const Pnt before = points.FindPoint(name)->NewPnt();
                const auto after = other.points.pointRecord(name);
                ASSERT_TRUE(after);
                EXPECT_TRUE(after->IsNear(before, 1e-6));
                EXPECT_EQ(after->code, before.code);
                EXPECT_EQ(after->note, QString(before.note).replace('\n', ' '));
            }
        }
    }
}

TEST_F(CoordinateExchange, TellsWhenNothingWasWritten)
{
    project.add("1", 1, 1);
    int count = 5;
    CExportXYZ exporter(points, project.job.units);
    EXPECT_TRUE(exporter.Export(project.folder.filePath("no/such/folder.txt"), {"all"}, count));
    EXPECT_EQ(count, 0);
    EXPECT_TRUE(exporter.Export(project.folder.path(), {"all"}, count));
    const QString path = project.write("kept.txt", "before");
    EXPECT_TRUE(exporter.Export(path, {"5-9"}, count));
    EXPECT_EQ(project.read("kept.txt"), "before");

    QByteArray lines;
    for (int i = 100; i <= 3000; ++i)
        lines += QByteArray::number(i) + ",5,6,7\n";
    open(lines);
    run();
    EXPECT_FALSE(exporter.Export(path, {"all"}, count, [](int percent) { return percent < 50; }));
    EXPECT_EQ(count, 0);
    EXPECT_EQ(project.read("kept.txt"), "before") << "a cancelled export writes no part of the points";
}

TEST_F(CoordinateExchange, TheLastLineOfANameDecidesWhetherItLacksAnElevation)
{
    open("1,5,6,,A\n2,5,6,7,A\n1,5,6,7,A\n2,5,6,,A\n");
    EXPECT_EQ(import.plan({.replaces = true}).withoutElevation, QStringList("2"));
}
