#include "foundation/text.h"
#include "gnss/measure/autorecordgate.h"
#include "gnss/measure/occupation.h"
#include "text_gnss.h"
#include "text_gnss_corrections.h"
#include <cmath>
#include <gtest/gtest.h>
#include <random>

namespace {

// A flat grid around 48° N, 11° E, for which expected values are easy to compute.
constexpr double metresOfLatitude = 111194.9;
GridPosition flatGrid(double latitude, double longitude, double height)
{
    GridPosition position;
    position.result = PositionConverted;
    position.north = (latitude - 48) * metresOfLatitude;
    position.east = (longitude - 11) * metresOfLatitude;
    position.elevation = height;
    return position;
}

G2Data epoch(double latitude = 48.1, double height = 500, int solution = SOLUTION_FIXED)
{
    G2Data data;
    data.Position.SolutionType = solution;
    data.Position.Geodetic = {latitude, 11.5, height, 0.01, 0.02, 0.03};
    data.Satellites.SatellitesUsed = 9;
    data.Satellites.PDOP = 2;
    return data;
}

structToleranceG2 fixedTolerance(int observations = 3)
{
    structToleranceG2 tolerance;
    tolerance.Solution = SOLUTION_FIXED;
    tolerance.Observations = observations;
    tolerance.StdDevHorz = tolerance.StdDevVert = 0.05;
    return tolerance;
}

} // namespace

TEST(Occupation, LocalFramesGoBothWays)
{
    G2DataPosGeod point;
    point.Latitude = 48.1001;
    point.Longitude = 11.5002;
    point.Height = 512;
    const LocalOffset offset = GeodeticToLocal(48.1, 11.5, point);
    EXPECT_NEAR(offset.north, 11.120, 0.01); // 0.0001 degrees along the meridian
    EXPECT_NEAR(offset.up, 512, 0.01);
    const G2DataPosGeod back = LocalToGeodetic(48.1, 11.5, offset);
    EXPECT_NEAR(back.Latitude, point.Latitude, 1e-12);
    EXPECT_NEAR(back.Longitude, point.Longitude, 1e-12);
    EXPECT_NEAR(back.Height, point.Height, 1e-6);
}

TEST(Occupation, IsCompleteWithEnoughGoodEpochs)
{
    GnssOccupation occupation;
    occupation.SetAveragingParameters(fixedTolerance());
    EXPECT_FALSE(occupation.UpdateOccupation(epoch(), {}, flatGrid));
    const G2DataStatistics &s = occupation.Statistics();
    EXPECT_NEAR(s.Geodetic.SigmaLatitude, 0.01, 1e-12);
    EXPECT_EQ(s.Message, CLoadStr(text::EpochsNeeded).arg(2));
    EXPECT_FALSE(occupation.UpdateOccupation(epoch(), {}, flatGrid));
    EXPECT_NEAR(s.Geodetic.SigmaLatitude, 0.01 / std::sqrt(2), 1e-12);
    EXPECT_TRUE(occupation.UpdateOccupation(epoch(), {}, flatGrid));
    EXPECT_EQ(s.Obs, 3);
    EXPECT_EQ(s.RealTimeActive, 1);
    EXPECT_NEAR(s.Grid.Y, 0.1 * metresOfLatitude, 1e-5);
    EXPECT_NEAR(s.Grid.Z, 500, 1e-6);
}

TEST(Occupation, RefusesPoorEpochs)
{
    EpochConditions station;
    station.referenceId = 12;
    const struct {
        const char *name;
        std::function<void(G2Data &)> spoil;
        int message;
    } rows[] = {
        {"satellites", [](G2Data &d) { d.Satellites.SatellitesUsed = 4; }, text::TooFewSatellites},
        {"old corrections", [](G2Data &d) { d.Correction.CorrectionAge = 5.1; }, text::CorrectionsTooOld},
        {"another station", [](G2Data &d) { d.Correction.ReferenceId = "0013"; }, text::ReferenceStationWrong},
        {"a station without a number", [](G2Data &d) { d.Correction.ReferenceId = "ABCD"; },
            text::ReferenceStationWrong},
        {"solution", [](G2Data &d) { d.Position.SolutionType = SOLUTION_FLOAT; }, text::SolutionTooPoor},
        {"dilution", [](G2Data &d) { d.Satellites.PDOP = 4.1; }, text::PdopTooHigh},
        {"precision", [](G2Data &d) { d.Position.Geodetic.SigmaHeight = 0.06; }, text::PrecisionTooPoor},
        {"no precision", [](G2Data &d) { d.Position.Geodetic.SigmaHeight = 0; }, text::EpochNotAveraged},
    };
    for (const auto &row : rows) {
        GnssOccupation occupation;
        occupation.SetAveragingParameters(fixedTolerance(1));
        G2Data poor = epoch();
        poor.Correction.ReferenceId = "0012";
        row.spoil(poor);
        EXPECT_FALSE(occupation.UpdateOccupation(poor, station, flatGrid)) << row.name;
        EXPECT_EQ(occupation.Statistics().Message, CLoadStr(row.message)) << row.name;
        EXPECT_EQ(occupation.Statistics().Obs, 0) << row.name;
    }
    // An epoch that cannot be converted to the project does not count, and must not affect the next mean.
    GnssOccupation occupation;
    occupation.SetAveragingParameters(fixedTolerance(1));
    EXPECT_FALSE(occupation.UpdateOccupation(epoch(50), {}, [](double, double, double) { return GridPosition(); }));
    EXPECT_EQ(occupation.Statistics().Obs, 0);
    EXPECT_TRUE(occupation.UpdateOccupation(epoch(48.1), {}, flatGrid));
    EXPECT_NEAR(occupation.Statistics().Geodetic.Latitude, 48.1, 1e-12);
}

TEST(Occupation, ALongOneKeepsTheWeightOfEveryEpoch)
{
    std::mt19937 random(3);
    std::normal_distribution<double> noise;
    GnssOccupation occupation;
    occupation.SetAveragingParameters(fixedTolerance(500));
    double weights = 0, heights = 0, latitudes = 0, latitudeWeights = 0;
    for (int i = 0; i < 500; ++i) {
        G2Data data = epoch();
        G2DataPosGeod &position = data.Position.Geodetic;
        position.SigmaHeight = 0.01 + 0.03 * (i % 7) / 7;
        position.SigmaLatitude = 0.01 + 0.02 * (i % 5) / 5;
        position.Height += noise(random) * position.SigmaHeight / 2;
        position.Latitude += noise(random) * position.SigmaLatitude / 2 / metresOfLatitude;
        weights += 1 / std::pow(position.SigmaHeight, 2);
        heights += position.Height / std::pow(position.SigmaHeight, 2);
        latitudeWeights += 1 / std::pow(position.SigmaLatitude, 2);
        latitudes += (position.Latitude - 48) / std::pow(position.SigmaLatitude, 2);
        EXPECT_EQ(occupation.UpdateOccupation(data, {}, flatGrid), i == 499);
    }
    const G2DataStatistics &s = occupation.Statistics();
    EXPECT_EQ(s.Obs, 500);
    EXPECT_NEAR(s.Geodetic.Height, heights / weights, 1e-6);
    EXPECT_NEAR(s.Geodetic.Latitude, 48 + latitudes / latitudeWeights, 1e-11);
    EXPECT_NEAR(s.Geodetic.SigmaHeight, std::sqrt(1 / weights), 1e-9);
}

TEST(Occupation, TimesTheReceiversRawData)
{
    structToleranceG2 tolerance;
    tolerance.RealTime = false;
    tolerance.PostProcess = true;
    GnssOccupation occupation;
    occupation.SetAveragingParameters(tolerance);
    EpochConditions conditions;
    conditions.nowMs = 1000;
    G2Data data = epoch();
    data.Satellites.SatellitesUsed = 6;
    data.Position.Vector = {300, -40, 5};
    const G2DataStatistics &s = occupation.Statistics();
    for (const bool isLogging : {false, true, false}) { // only the time after the last gap counts
        conditions.isLogging = isLogging;
        EXPECT_FALSE(occupation.UpdateOccupation(data, conditions, flatGrid));
        conditions.nowMs += 1300000;
        EXPECT_EQ(s.AverageState, isLogging);
    }
    EXPECT_EQ(s.Message2, CLoadStr(text::ReceiverNotLogging));
    conditions.isLogging = true;
    EXPECT_FALSE(occupation.UpdateOccupation(data, conditions, flatGrid));
    EXPECT_EQ(s.Message2, "20 min Remain");
    conditions.nowMs += 1200000 - 30000;
    EXPECT_FALSE(occupation.UpdateOccupation(data, conditions, flatGrid));
    EXPECT_EQ(s.Message2, "30 sec Remain");
    conditions.nowMs += 30001;
    EXPECT_TRUE(occupation.UpdateOccupation(data, conditions, flatGrid));
    EXPECT_EQ(s.Vector, data.Position.Vector) << "the point follows its base";

    occupation.SetAveragingParameters(tolerance);
    data.Satellites.SatellitesUsed = 3; // too few satellites restart the timing
    occupation.UpdateOccupation(data, conditions, flatGrid);
    EXPECT_EQ(s.Message2, CLoadStr(text::TooFewSatellites));

    tolerance.PPUsage = LogStartedByHand;
    occupation.SetAveragingParameters(tolerance);
    occupation.UpdateOccupation(data, conditions, flatGrid);
    EXPECT_EQ(s.Message2, "Waiting to start");
    EXPECT_EQ(s.AverageState, 0);
}

// The record of a point has the quality of the poorest epoch averaged, whether the real-time average or the logging is
// complete first.
TEST(Occupation, ItsQualityIsThePoorestOfWhatWasAveraged)
{
    G2Data poor = epoch(48.1, 500, SOLUTION_FLOAT);
    poor.Satellites.SatellitesUsed = 6;
    poor.Satellites.PDOP = 3.5;
    structToleranceG2 tolerance = fixedTolerance();
    tolerance.Solution = SOLUTION_FLOAT;
    tolerance.PostProcess = true;
    const struct {
        const char *name;
        int loggingMinutes, epochsNeeded;
    } rows[] = {{"real time first", 10, 3}, {"raw data first", 0, 100}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        tolerance.Observations = row.epochsNeeded;
        tolerance.PPTime6SV = row.loggingMinutes;
        GnssOccupation occupation;
        occupation.SetAveragingParameters(tolerance);
        EpochConditions conditions{.isLogging = true, .nowMs = 1000};
        EXPECT_FALSE(occupation.UpdateOccupation(poor, conditions, flatGrid));
        occupation.UpdateOccupation(epoch(), conditions, flatGrid);
        conditions.nowMs += 1000;
        EXPECT_TRUE(occupation.UpdateOccupation(epoch(), conditions, flatGrid));
        const G2DataStatistics &s = occupation.Statistics();
        EXPECT_EQ(s.SolutionType, SOLUTION_FLOAT);
        EXPECT_EQ(s.SatellitesUsed, 6);
        EXPECT_NEAR(s.PDOP, 3.5, 1e-9);
    }
}

TEST(AutoRecord, RecordsByDistanceOrTime)
{
    const auto north = [](double metres) { return epoch(48 + metres / metresOfLatitude); };
    const auto at = [](qint64 nowMs) { return EpochConditions{.nowMs = nowMs}; };
    AutoRecordGate gate;
    gate.SetAutoRecordParameters({}, {.AutoRecordDistance = 5});
    EXPECT_TRUE(gate.CheckAutoRecord(north(100), at(0), flatGrid).records);
    const auto near = gate.CheckAutoRecord(north(104.99), at(0), flatGrid);
    EXPECT_FALSE(near.records || near.isHeld);
    EXPECT_EQ(near.message, CLoadStr(text::DistanceToGo).arg("0.01"));
    EXPECT_TRUE(gate.CheckAutoRecord(north(105.001), at(0), flatGrid).records);
    gate.SetAutoRecordParameters({}, {.AutoRecordDistance = 2}); // the distance changes during recording
    EXPECT_FALSE(gate.CheckAutoRecord(north(106.9), at(0), flatGrid).records);
    EXPECT_TRUE(gate.CheckAutoRecord(north(107.1), at(0), flatGrid).records);

    gate.ForgetLastPoint();
    gate.SetAutoRecordParameters({}, {.AutoRecordMode = false, .AutoRecordTime = 5});
    EXPECT_TRUE(gate.CheckAutoRecord(north(0), at(0), flatGrid).records);
    EXPECT_EQ(gate.CheckAutoRecord(north(0), at(2000), flatGrid).message, CLoadStr(text::SecondsToGo).arg("3.0"));
    EXPECT_TRUE(gate.CheckAutoRecord(north(0), at(5000), flatGrid).records);
}

// Nobody checks the points of automatic recording one by one, so they need the same quality as an occupied point.
TEST(AutoRecord, TakesNoEpochThatAnOccupationRefuses)
{
    const struct {
        int reason;
        std::function<void(G2Data &)> spoil;
    } rows[] = {
        {text::CorrectionsTooOld, [](G2Data &data) { data.Correction.CorrectionAge = 90; }},
        {text::PrecisionTooPoor, [](G2Data &data) { data.Position.Geodetic.SigmaHeight = 0.9; }},
        {text::SolutionTooPoor, [](G2Data &data) { data.Position.SolutionType = SOLUTION_FLOAT; }},
        {text::DilutionUnknown, [](G2Data &data) { data.Satellites.PDOP = data.Satellites.HDOP = 0; }},
        {text::ReferenceStationWrong, [](G2Data &data) { data.Correction.ReferenceId = "13"; }},
    };
    AutoRecordGate gate;
    gate.SetAutoRecordParameters(fixedTolerance(), {});
    for (const auto &row : rows) {
        G2Data data = epoch();
        row.spoil(data);
        const auto decision = gate.CheckAutoRecord(data, {.referenceId = 12}, flatGrid);
        EXPECT_TRUE(decision.isHeld && !decision.records) << row.reason;
        EXPECT_EQ(decision.message, CLoadStr(row.reason));
    }
    EXPECT_TRUE(gate.CheckAutoRecord(epoch(), {.referenceId = 12}, flatGrid).records);

    structToleranceG2 logging = fixedTolerance();
    logging.RealTime = false; // without averaging, the limits for precision do not apply
    gate.ForgetLastPoint();
    gate.SetAutoRecordParameters(logging, {});
    G2Data coarse = epoch();
    coarse.Position.Geodetic.SigmaHeight = 0.9;
    EXPECT_TRUE(gate.CheckAutoRecord(coarse, {}, flatGrid).records);
}
