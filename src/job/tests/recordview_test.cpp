#include "recordview.h"

#include "gpsposition.h"
#include "jobfixture.h"
#include "projectpositionconverter.h"
#include "text.h"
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
    const auto qualities = readGnssQualities(job.raw);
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

} // namespace
