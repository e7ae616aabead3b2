#include "job/raw/recordview.h"

#include "coordsys/gpsposition.h"
#include "foundation/text.h"
#include "job/raw/gnssrecords.h"
#include "job/raw/projectpositionconverter.h"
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
    const ReplayResult result = job.replay(ReplayMode::ReprocessPositions, &converter);
    ASSERT_EQ(result.reprocessed.size(), 1u);
    EXPECT_NEAR(result.reprocessed[0].x, 649187.8750, 1e-4);
    EXPECT_NEAR(result.reprocessed[0].y, 5318235.6139, 1e-4);
    EXPECT_NEAR(result.reprocessed[0].z, 600, 1e-4);
}

// An offset of 30 m east, which are 30.03 m in the grid. For the second point east of the project is north of the grid.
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

    // Without a coordinate system: no position instead of that of the occupied place.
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
