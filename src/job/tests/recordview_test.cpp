#include "job/raw/recordview.h"

#include "coordsys/gpsposition.h"
#include "foundation/text.h"
#include "job/raw/gnssrecords.h"
#include "job/raw/measuredheight.h"
#include "job/replay/projectpositionconverter.h"
#include "job/tests/jobfixture.h"
#include "kit/geodesy/dictionary.h"
#include "text_coordsys.h"

namespace {

TEST(RecordView, FindsThePointsOfARecord)
{
    KnownPoints points;
    points.add("1", 10, 20);
    points.add("2", 30, 40);
    const CSurveyUtility units;
    const QString setup = "BK,OP1,BP2,BS45.30000,BC0.00000";
    const RecordView shot = ViewRecord("SS,OP1,FP2,AR1.00000,ZE90.00000,SD1.0000,--", setup, points, units);
    EXPECT_TRUE(shot.isComplete);
    EXPECT_DOUBLE_EQ(shot.occupied->x, 10);
    EXPECT_DOUBLE_EQ(shot.foresight->x, 30);
    EXPECT_DOUBLE_EQ(shot.backsight->x, 30);
    EXPECT_NEAR(shot.backsightAzimuth, 45.5, 1e-9);
    EXPECT_FALSE(ViewRecord("SP,PN9,N 1.0000,E 1.0000,EL1.0000,--", {}, points, units).isComplete);
    const RecordView azimuthOnly = ViewRecord("BK,OP1,BP0,BS45.30000,BC0.00000", {}, points, units);
    EXPECT_TRUE(azimuthOnly.isComplete);
    EXPECT_FALSE(azimuthOnly.backsight);
    EXPECT_TRUE(isReadableRecord("DP,PN7"));
    EXPECT_FALSE(isReadableRecord("SS,OP1,FP2"));
}

TEST(RecordView, TellsHowWellGnssPointsWereMeasured)
{
    Job job;
    GnssPointRecord record;
    record.realTime
        = GnssPointRecord::RealTime{.epochs = 5, .solution = "RTK Fixed", .pdopMax = 1.82, .minSatellites = 14};
    job.raw.WriteGnssStatistics(makePoint("G1", 0, 0, 0), 2, record);
    record.realTime.reset();
    job.raw.WriteGnssStatistics(makePoint("G2", 0, 0, 0), 2, record);
    QHash<QString, GnssStatistics> qualities;
    ASSERT_FALSE(readGnssStatistics(job.raw, qualities));
    EXPECT_EQ(qualities["G1"].solution, "RTK Fixed");
    EXPECT_EQ(qualities["G1"].satellites, 14);
    EXPECT_DOUBLE_EQ(qualities["G1"].pdop, 1.82);
    EXPECT_EQ(qualities["G2"].solution, "");
}

TEST(MeasuredHeights, AreThoseOfTheRecordThatGivesThePoint)
{
    const QByteArray shot = ",AR1.00000,ZE90.00000,SD1.0000,--", place = ",N 1.0000,E 1.0000,EL1.0000,--";
    const QByteArray start = "LS,HI1.500,HR5.000\nSS,OP1,FP7" + shot + "\nLS,HI1.500,HR6.500\n";
    const QByteArray received = "AH,DC2,MA2.000,ME2,RA2.080\nEP,TM1,LA48,LN11,HT500,RH0,RV0\nGS,PN7" + place + '\n';
    const QByteArray found = "LS,HI1.6,HR5\nRS,PN8,CR1.0,ZE90.0,SD9.0\n--Precision\nSP,PN7" + place + '\n',
                     raised = "RE,OP7,FE2.0,ZE90.0,SD9.0,--\n--QM:Benchmark,PN7\nAP,PN7" + place + '\n',
                     setUp = "LS,HI1.4,HR5\nBK,OP7,BP8,BS1.0,BC1.0\n";
    const struct {
        const char *what;
        QByteArray records;
        double height;
    } rows[] = {
        {"a shot", start, 5},
        {"measured again", start + "SS,OP1,FP7" + shot, 6.5},
        {"another code", start + "--QM:Keep,PN7\nSP,PN7" + place, 5},
        {"adjusted", start + "AP,PN7" + place, 5},
        {"moved by hand", start + "--QM:Move,PN7\nAP,PN7" + place, undefined},
        {"replaced by a typed one", start + "--QM:Replace,PN7\nSP,PN7" + place, undefined},
        {"deleted", start + "DP,PN7", undefined},
        {"taken back and measured again", start + "--QM:TakeBack,PN7\nDP,PN7\nSS,OP1,FP7" + shot, 6.5},
        {"measured again and taken back by an earlier version",
            start + "--QM:Step,PN7\n--QM:Replace,PN7\nSS,OP1,FP7" + shot + "\n--QM:TakeBack,PN7\nSP,PN7" + place, 5},
        {"the name of another before",
            "LS,HI1,HR5\nSS,OP1,FP8" + shot + "\nDP,PN7\n--QM:Rename,PN8,--7\nDP,PN8\nSP,PN7" + place, 5},
        {"a stake that is no point", start + "SK,OP1,FP7" + shot, 5},
        {"a corner from several sights", start + "--SI,PN7,AR1.0,ZE90.0,SD1.0\nSP,PN7" + place, 6.5},
        {"a receiver's", received, 2},
        {"a receiver's, moved by hand", received + "--QM:Move,PN7\nSP,PN7" + place, 2},
        {"a receiver's, renamed",
            QByteArray(received).replace("PN7", "PN9") + "--QM:Rename,PN9,--7\nDP,PN9\nSP,PN7" + place, 2},
        {"a free station", found + setUp, 1.4},
        {"a free station that was typed over", found + setUp + "--QM:Replace,PN7\nSP,PN7" + place, 1.4},
        {"a shot behind a benchmark", "LS,HI1.6,HR5\nRE,OP1,FE2.0,ZE90.0,SD9.0,--\nSS,OP1,FP7" + shot, 5},
        {"a leg that was observed again from its end",
            "LS,HI1.6,HR5\nTR,OP1,FP7" + shot
                + "\n--Traverse point by reciprocal observation\nLS,HI1.6,HR4\n--QM:Replace,PN7\nTR,OP1,FP7" + shot,
            5},
        {"a leg with the same elevation from its end",
            "LS,HI1.6,HR5\nTR,OP1,FP7" + shot
                + "\n--Traverse point by reciprocal observation\nLS,HI1.6,HR4\n--QM:Keep,PN7\nTR,OP1,FP7" + shot,
            5},
        {"typed behind a benchmark", "LS,HI1.6,HR5\nRE,OP1,FE2.0,ZE90.0,SD9.0,--\nSP,PN7" + place, undefined},
        {"a station raised by a benchmark", "LS,HI1.6,HR5\n" + raised + setUp, 1.4},
        {"a free station raised later", found + setUp + raised + "LS,HI1.5,HR5\nBK,OP7,BP8,BS1.0,BC1.0", 1.5},
        {"a station", "LS,HI1.5,HR5\nBK,OP7,BP8,BS1.0,BC1.0\nBR,OP7,BP8,AR1.0,ZE90.0,SD9.0", 1.5},
        {"a station, repeated for the mean of a leg",
            setUp + "--Traverse point by reciprocal observation\nLS,HI1.6,HR5\nBK,OP7,BP8,BS1.0,BC1.0\nTR,OP7,FP9"
                + shot,
            1.4},
        {"a renamed station", "LS,HI1.5,HR5\nBK,OP9,BP8,BS1.0,BC1.0\n--QM:Rename,PN9,--7\nDP,PN9\nSP,PN7" + place, 1.5},
        {"the name that a station had",
            "LS,HI1.5,HR5\nBK,OP7,BP8,BS1.0,BC1.0\n--QM:Rename,PN7,--9\nDP,PN7\nSP,PN9" + place + "\nSP,PN7" + place,
            undefined},
        {"a backsight", "LS,HI1.5,HR5\nBK,OP8,BP7,BS1.0,BC1.0\nBR,OP8,BP7,AR1.0,ZE90.0,SD9.0", undefined},
        {"a base", "AH,DC2,MA2.000,ME2,RA2.080\nBP,PN7,LA48,LN11,HT500,SG0\nGS,PN7" + place, undefined},
    };
    for (const auto &row : rows) {
        Job job;
        const QString path = job.folder.filePath("other.raw");
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(row.records + '\n');
        file.close();
        ASSERT_FALSE(job.raw.OpenFile(path));
        const auto heights = findMeasuredHeights(job.raw, {"7"});
        EXPECT_EQ(heights.size(), isDefined(row.height)) << row.what;
        if (isDefined(row.height)) {
            EXPECT_EQ(heights["7"].height, row.height) << row.what;
        }
    }
}

// echo "48 11 600" | cs2cs -f %.4f EPSG:4326 EPSG:32632
TEST(RawReplay, ReprocessesWithTheProjectsCoordinateSystem)
{
    QTemporaryDir mapping;
    geodesy::Dictionary dictionary;
    CGPSPosition position(dictionary);
    ASSERT_FALSE(position.SetMappingFolder(mapping.path()));
    ASSERT_FALSE(position.SetCoordinateSystem({"UTM84-32N", CLoadStr(text::EllipsoidHeights), {}}));
    Job job;
    GnssPointRecord record;
    record.latitude = 48;
    record.longitude = 11;
    record.height = 600;
    job.raw.WriteGnssStatistics(makePoint("G1", 0, 0, 0), 2, record);
    ProjectPositionConverter converter(ProjectPositions(position.Converter(), {}, unit::Metre));
    job.raw.WriteComment("Reprocessed,GS,All");
    const ReplayResult result = job.replay(ReplayMode::RecomputeAll, &converter);
    ASSERT_EQ(result.points.size(), 1u);
    EXPECT_NEAR(result.points[0].record.x, 649187.8750, 1e-4);
    EXPECT_NEAR(result.points[0].record.y, 5318235.6139, 1e-4);
    EXPECT_NEAR(result.points[0].record.z, 600, 1e-4);
}

// An offset of 30 m to the east is 30.03 m in the grid. For the last point, the local transformation is turned, so that
// the project's east is the grid's north.
// echo "649217.90496 5318235.61388 598.5" | cs2cs -f %.11f EPSG:32632 EPSG:4326, then 649187.87496 5318265.64388.
TEST(RawReplay, GivesOffsetPointsTheirOwnPositions)
{
    QTemporaryDir mapping;
    geodesy::Dictionary dictionary;
    ASSERT_TRUE(dictionary.openFolder(mapping.path()));
    Job job;
    job.state.scale.dcalc_applyScaleFactor(true);
    GnssPointRecord record;
    record.latitude = 48;
    record.longitude = 11;
    record.height = 600;
    record.northDeviation = record.eastDeviation = 0.012;
    job.raw.WriteUnits(0, unit::Metre, unit::Dms, 1.001, false);
    job.raw.WriteCoordSys("UTM", "UTM84-32N");
    job.raw.WriteVerticalAdjust({}, CLoadStr(text::EllipsoidHeights));
    job.raw.WriteGnssStatistics(makePoint("G1", 0, 0, 0), 2, record);
    record.offset = GnssPointRecord::Offset{90, 90 + cogo_radToDeg(std::atan2(1.5, 30)), std::hypot(30, 1.5), 0, 0};
    job.raw.WriteGnssStatistics(makePoint("G2", 0, 0, 0), 2, record);
    LocalTransformation turned;
    turned.rotation = 90;
    job.raw.WriteTransform2D(turned);
    job.raw.WriteGnssStatistics(makePoint("G3", 0, 0, 0), 2, record);

    RecordedSystemConverter converter(dictionary, {});
    const ReplayResult result = job.replay(ReplayMode::RecomputeAll, &converter);
    ASSERT_EQ(result.points.size(), 3u);
    const struct {
        double latitude, longitude, height;
    } expected[] = {{48, 11, 600}, {47.99999299191, 11.00040232552, 598.5}, {48.00027002070, 11.00001044091, 598.5}};
    for (std::size_t i = 0; i < 3; ++i) {
        SCOPED_TRACE(i);
        const auto &position = result.points[i].position;
        ASSERT_TRUE(position);
        EXPECT_NEAR(position->latitude, expected[i].latitude, 1e-9); // 0.1 mm
        EXPECT_NEAR(position->longitude, expected[i].longitude, 1e-9);
        EXPECT_NEAR(position->height, expected[i].height, 1e-4);
        EXPECT_EQ(position->northDeviation, 0.012);
    }

    // Without a coordinate system, a point beside the pole has no position, rather than that of the pole.
    const ReplayResult alone = job.replay(ReplayMode::RecomputeAll);
    EXPECT_TRUE(alone.points[0].position);
    EXPECT_FALSE(alone.points[1].position);
    EXPECT_EQ(alone.positions["G1"].latitude, 48);
    EXPECT_FALSE(alone.positions.contains("G2"));
    QHash<QString, GnssStatistics> statistics;
    ASSERT_FALSE(readGnssStatistics(job.raw, statistics));
    EXPECT_EQ(statistics["G2"].northDeviation, 0.012);
}

} // namespace
