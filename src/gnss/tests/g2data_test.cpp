#include "gnss/data/g2data.h"
#include "gnss/data/g2lists.h"
#include <gtest/gtest.h>

TEST(G2Data, IsNewWithoutASolution)
{
    const G2Data data;
    EXPECT_EQ(data.Position.Time, QDateTime(QDate(1980, 1, 6), QTime(0, 0), Qt::UTC));
    EXPECT_EQ(data.Position.Speed, -99.0);
    EXPECT_EQ(data.Position.Course, -99.0);
    EXPECT_EQ(data.Position.SolutionType, SOLUTION_NONE);
    EXPECT_EQ(data.Position.ReceiverSolutionCode, -1);
    EXPECT_EQ(data.Correction.CorrectionAge, -1.0);
    EXPECT_EQ(data.Position.AntennaHeightType, HeightToPhaseCentre);
}

TEST(G2Data, OldCorrectionsDegradeWhatNeedsThem)
{
    const struct {
        const char *name;
        double age;
        int required, solution;
        bool exempt;
        int after;
        int answer;
    } rows[] = {
        {"as old as allowed", 5.0, SOLUTION_FIXED, SOLUTION_FIXED, false, SOLUTION_FIXED, 0},
        {"older", 5.1, SOLUTION_FIXED, SOLUTION_FIXED, false, SOLUTION_AGED, 16},
        {"no corrections", -1, SOLUTION_FIXED, SOLUTION_AUTONOMOUS, false, SOLUTION_AUTONOMOUS, 0},
        {"not needed", 60, SOLUTION_AUTONOMOUS, SOLUTION_FIXED, false, SOLUTION_FIXED, 1},
        {"no solution", 60, SOLUTION_FIXED, SOLUTION_NONE, false, SOLUTION_NONE, 1},
        {"exempt service", 60, SOLUTION_FIXED, SOLUTION_SERVICE2, true, SOLUTION_SERVICE2, 1},
        {"exempt precise service", 60, SOLUTION_FIXED, SOLUTION_PRECISE2, true, SOLUTION_PRECISE2, 1},
        {"float is never exempt", 60, SOLUTION_FIXED, SOLUTION_FLOAT, true, SOLUTION_AGED, 16},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        G2Data data;
        data.Correction.CorrectionAge = row.age;
        data.Position.SolutionType = row.solution;
        EXPECT_EQ(data.ApplyCorrectionAgeLimit(row.required, 5.0, row.exempt, row.exempt), row.answer);
        EXPECT_EQ(data.Position.SolutionType, row.after);
    }
}

TEST(G2Data, SatellitesGetTheirSystemsFromNmeaNumbers)
{
    const struct {
        int nmea, number, system;
    } rows[] = {
        {32, 32, SYSTEM_GPS},
        {33, 120, SYSTEM_SBAS},
        {64, 151, SYSTEM_SBAS},
        {65, 1, SYSTEM_GLONASS},
        {96, 32, SYSTEM_GLONASS},
        {97, 97, SYSTEM_UNKNOWN},
        {0, 0, SYSTEM_UNKNOWN},
    };
    G2DataSatelliteList list;
    for (const auto &row : rows)
        list.AddSatellite({.Number = row.nmea});
    list.AssignSystemsByNumber();
    for (int i = 0; i < list.GetCount(); ++i) {
        EXPECT_EQ(list.GetSatelliteAt(i)->Number, rows[i].number);
        EXPECT_EQ(list.GetSatelliteAt(i)->System, rows[i].system);
    }
    EXPECT_EQ(list.GetSatelliteAt(list.GetCount()), nullptr);

    list.SortBySystemAndPrn();
    EXPECT_EQ(list.GetSatelliteAt(0)->Number, 0);
    EXPECT_EQ(list.GetSatelliteAt(2)->Number, 32);
    EXPECT_EQ(list.GetSatelliteAt(6)->Number, 151);

    G2DataSatelliteList target;
    target.PDOP = 2;
    list.PDOP = 9;
    target.Copy(list, true);
    EXPECT_EQ(target.PDOP, 2);
    EXPECT_EQ(target.List, list.List);
    target.Copy(list, false);
    EXPECT_EQ(target.PDOP, 9);
}

TEST(G2Lists, TheCurrentFileIsKnownWhereverItIs)
{
    G2DataFileList files;
    files.AddFile({.Name = "Point1.ubx"});
    files.AddFile({.Name = "Point2.ubx"});
    files.SetCurrentFile("POINT2.UBX");
    EXPECT_EQ(files.GetCurrentFileName(), "Point2.ubx");
    EXPECT_TRUE(files.CurrentName.isEmpty());
    files.SetCurrentFile("new");
    EXPECT_EQ(files.GetCurrentFileName(), "new");
    EXPECT_FALSE(files.MemoryFree);
}

TEST(G2Lists, MountpointsTellTheirFormat)
{
    const struct {
        const char *format;
        int code;
    } rows[] = {
        {"CMR+", 4},
        {"RTCM 2.3", 1},
        {"rtcm3.1", 2},
        {"RTCM 3.1, CMR", 2},
        {"LEICA", 16},
        {"Leica 4G", 512},
        {"RAW", 0},
    };
    const auto mountpoint = [](const char *format) {
        G2DataNTRIPMountpoint point;
        point.Mountpoint = "M";
        point.Format = format;
        return point;
    };
    G2DataNTRIPSourcetable table;
    for (const auto &row : rows) {
        table.AddMountpoint(mountpoint(row.format));
        EXPECT_EQ(table.List.back().FormatCode, row.code) << row.format;
    }
    table.UpdateMountpoint(mountpoint("CMR"));
    EXPECT_EQ(table.GetMountpointAt(0)->FormatCode, 4);
    EXPECT_EQ(table.GetMountpointAt(6)->FormatCode, 4);
}

TEST(G2Lists, TheRadiosChoices)
{
    G2DataRadioConfig radio;
    EXPECT_EQ(radio.GetCurrentChannel(), -1);
    EXPECT_EQ(radio.GetCurrentPower(), 0);
    radio.AddPower(500, "0.5 W", 0);
    radio.AddPower(2000, "2 W", 1);
    EXPECT_EQ(radio.GetCurrentPower(), 2000);
    EXPECT_TRUE(radio.SelectPower(500));
    EXPECT_EQ(radio.GetCurrentPower(), 500);
    EXPECT_FALSE(radio.SelectPower(1));
    EXPECT_EQ(radio.GetCurrentPower(), 0);
    EXPECT_EQ(radio.GetPowerCount(), 2);
    EXPECT_EQ(radio.GetPowerAt(2), nullptr);
}

// A receiver that has lost its corrections keeps the last vector from its base.
TEST(Data, OnlyARealTimeKinematicPointHasAVectorFromItsBase)
{
    G2Data data;
    data.Position.Vector = {300, -40, 5};
    data.Position.VectorCovariance = {1, 0, 0, 0, 1, 0, 0, 0, 1};
    for (const auto &[solution, hasVector] : {std::pair(SOLUTION_AUTONOMOUS, false), {SOLUTION_DGPS, false},
             {SOLUTION_FLOAT, true}, {SOLUTION_FIXED, true}}) {
        data.Position.SolutionType = solution;
        const G2DataStatistics statistics = data.ToStatistics();
        EXPECT_EQ(statistics.VectorValid, hasVector) << solution;
        EXPECT_EQ(statistics.Vector[0] != 0, hasVector) << solution;
        EXPECT_EQ(statistics.VectorCovariance[0] != 0, hasVector) << solution;
    }
}
