#include "job/tests/jobfixture.h"

#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "job/resection.h"
#include "text_datamodel.h"
#include "text_job.h"

#include <QScopeGuard>

namespace {

// The lines that office programs expect, letter by letter.
TEST(RawWriter, WordsEveryRecordAsOfficeProgramsReadIt)
{
    Job job;
    const Pnt station = makePoint("1", 100, 200, 10.5, "STN");
    const Pnt point = makePoint("105", 1234.56789, -20, undefined, "TREE");
    const Shot shot{123.7514722222, 91.5, 45.1234, 1.8};
    LocalTransformation grid{.originEast = 1,
        .originNorth = 2,
        .shiftEast = 3,
        .shiftNorth = 4,
        .rotation = 0.5,
        .scale = 0.9996,
        .heightShift = 5,
        .eastSlope = 6,
        .northSlope = 7};
    TscStat stake;
    stake.method = TscStat::StakedOffset;
    stake.stake.design = makePoint("D1", 10, 20, 5, "DES");
    stake.stake.staked = makePoint("S1", 10.1, 19.8, 4.5);
    stake.stake.station = 12.5;
    stake.stake.side = 1;
    stake.stake.offset = 2;
    GnssPointRecord::Offset offset{45, 90, 2.5, 1.5, 2};

    using Write = std::function<void(CTDSRaw &)>;
    const struct {
        const char *name;
        Write write;
        const char *lines;
    } rows[] = {
        {"job", [](auto &r) { r.WriteJob(true); },
            "--Quillmark v 6.0.94 (2026-01-02)\nJB,NMSite,DT03-04-2026,TM05:06:07\n"},
        {"units", [](auto &r) { r.WriteUnits(2, unit::UsFootInches, unit::Gon, 0.9996, true); },
            "MO,AD2,UN2,SF0.999600,EC1,EO0.0,AU1\n"},
        {"set-up", [&](auto &r) { r.WriteSetup(station, point, 45.5, shot); },
            "OC,OP1,N 200.0000,E "
            "100.0000,EL10.5000,--STN\nBK,OP1,BP105,BS45.30000,BC123.45053\nBR,OP1,BP105,AR123.45053,ZE91.30000,SD45."
            "1234\n"},
        {"set-up by azimuth", [&](auto &r) { r.WriteSetup(station, std::nullopt, 45.5, shot, true); },
            "BK,OP1,BP0,BS45.30000,BC123.45053\n"},
        {"stored point", [&](auto &r) { r.WriteStorePoint(point); },
            "SP,PN105,N -20.0000,E 1234.5679,EL-99999999.0000,--TREE\n"},
        {"deleted point", [](auto &r) { r.WriteDeletePoint("7"); }, "DP,PN7\n"},
        {"azimuth shot", [&](auto &r) { r.WriteAzimuthShot(station, point, shot); },
            "OB,OP1,FP105,AZ123.45053,ZE91.30000,SD45.1234,--TREE\n"},
        {"resection angle",
            [](auto &r) {
                r.WriteResectionObs("9", Shot{359.999999999, 90});
            },
            "RS,PN9,CR0.00000\n"},
        {"round without point",
            [&](auto &r) {
                r.WriteRoundBacksight(station, std::nullopt, Shot{1, 90, undefined, 1.5});
            },
            "RB,OP1,BP0,AR1.00000,ZE90.00000,SD,HR1.500,--\n"},
        {"stake on a line", [&](auto &r) { r.WriteStakeRecords(stake); },
            "CF,ST12.500,OD1,OL2.000,EL4.5000,GD5.0000\nOE,ST12.500,OE4.500\nDE,PND1,N 20.000,E "
            "10.000,EL5.000,--DES\nSD,ND0.200,ED-0.100,LD0.500\n"},
        {"localization",
            [&](auto &r) {
                r.WriteTransform2D(grid);
                r.WriteVerticalAdjust(grid, "EGM96");
            },
            "HA,N 2.0000,E 1.0000,TH4.0000,TE3.0000,RT0.500000000,SC0.9996000000\nVA,PV3,N 2.0000,E "
            "1.0000,LZ5.0000,SO7.00000,SA6.00000,GNEGM96\n"},
        {"localization with all its digits",
            [](auto &r) {
                LocalTransformation fitted;
                fitted.shiftEast = 12.345678901234567;
                fitted.rotation = -0.00012345678901;
                fitted.eastSlope = 0.0000123456;
                r.WriteTransform2D(fitted);
                r.WriteVerticalAdjust(fitted, {});
            },
            "HA,N 0.0000,E 0.0000,TH0.0000,TE12.345678901234567,RT-0.00012345678901,SC1.0000000000\n"
            "VA,PV3,N 0.0000,E 0.0000,LZ0.0000,SO0.00000,SA0.0000123456,GN\n"},
        {"coordinate system", [](auto &r) { r.WriteCoordSys("UTM, north", "UTM83-11"); },
            "CS,CO3,ZGUTM north,ZNUTM83-11,DN\n"},
        {"base", [&](auto &r) { r.WriteBasePosition(std::nullopt, 48.5, 11.25, 600); },
            "BP,PN0,LA48.50000000000,LN11.25000000000,HT600.0000,SG0\n"},
        {"offset shot", [&](auto &r) { r.WriteGnssOffset("8", offset); },
            "GO,PN8,AZ45.00000,ZE90.00000,SD2.5000,HI1.500,HR2.000,--\n"},
        {"default description",
            [](auto &r) { r.WriteAddPoint(makePoint("3", 1, 2, 3, CLoadStr(text::NoDescriptionCode))); },
            "AP,PN3,N 2.0000,E 1.0000,EL3.0000,--\n"},
        {"comma and line break", [](auto &r) { r.WriteStorePoint(makePoint("3", 1, 2, 3, "a,b\nSP,PN9")); },
            "SP,PN3,N 2.0000,E 1.0000,EL3.0000,--a;b SP;PN9\n"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const qsizetype before = job.written().size();
        row.write(job.raw);
        EXPECT_EQ(job.written().mid(before).toStdString(), row.lines);
    }
}

TEST(RawWriter, WritesHeightsOnlyWhenTheyChange)
{
    Job job;
    job.state.timeStamp = true;
    job.state.orientation.instrumentHeight = 1.6;
    const Pnt station = makePoint("1", 0, 0), point = makePoint("2", 1, 1);
    for (const double height : {2.0, 2.00005, 2.1})
        job.raw.WriteSideshot(station, point, Shot{0, 90, 10, height});
    const QByteArray stamp = "JB,NMSite,DT03-04-2026,TM05:06:07\n",
                     shot = "SS,OP1,FP2,AR0.00000,ZE90.00000,SD10.0000,--\n";
    EXPECT_EQ(
        job.written(), "LS,HI1.600,HR2.000\n" + stamp + shot + stamp + shot + "LS,HI1.600,HR2.100\n" + stamp + shot);
}

TEST(RawWriter, WritesAGnssPointWithItsStatistics)
{
    Job job;
    GnssPointRecord record;
    record.realTime
        = GnssPointRecord::RealTime{.epochs = 5, .solution = "RTK Fixed", .pdopMax = 1.82, .minSatellites = 14};
    record.antenna = AntennaNote{.description = "Rover", .ngsName = "ABC", .referenceVertical = 100};
    record.time = 93005.25;
    record.latitude = 48.5;
    record.longitude = 11.25;
    record.height = 601.5;
    record.northDeviation = 0.03;
    record.eastDeviation = 0.04;
    record.verticalDeviation = 0.02;
    record.quality = 4;
    job.raw.WriteGnssStatistics(makePoint("G1", 10, 20, 30, "MH"), 2.1, record);
    const QByteArray expected
        = "--GNSS Statistics RT: Obs=5,Solution=RTK Fixed,PDOPMax=1.82,SVMin=14,StdDevH=0.050m,StdDevV=0.020m\n"
          "--GNSS Statistics PP: Not Active\n"
          "--Antenna: "
          "Desc=Rover,True=2.100m,Meas=0.000m,ARP_V=100.0mm,ARP_H=0.0mm,NGS_ID=\"ABC\",NGS_L1=0.0mm,NGS_L2=0.0mm\n"
          "AH,DC2,MA0.000,ME2,RA2.100\n"
          "EP,TM09:30:05.2500,LA48.50000000000,LN11.25000000000,HT601.5000,RN0.0300,RE0.0400,RV0.0200,DH0.0,DV0.0,GM4,"
          "CL1\n"
          "GS,PNG1,N 20.0000,E 10.0000,EL30.0000,--MH\n";
    EXPECT_EQ(job.written().toStdString(), expected.toStdString());
    job.state.separatePrecisions = false;
    job.raw.WriteEpoch(record);
    EXPECT_TRUE(job.written().endsWith("HT601.5000,RH0.0400,RV0.0200,DH0.0,DV0.0,GM4,CL1\n"));
}

// A replay reads these words and letters, also with another language.
TEST(RawWriter, WhatAReplayReadsIsNotTranslated)
{
    Job job;
    const QString library = job.folder.filePath("xx.lang");
    QByteArray texts = "Quillmark texts 1\n";
    for (const int number : {24155, 24156, 24157, 24158, 25057, 25058, 25059, 25060})
        texts += QByteArray::number(number) + "\tO\n";
    ASSERT_FALSE(writeWholeFile(library, texts));
    ASSERT_TRUE(loadLanguage(library));
    const auto english = qScopeGuard([] { loadLanguage({}); });

    CResection resection;
    resection.AddObservation(makePoint("A", 0, 100), {0, 90, 100});
    resection.observations[0].useForElevation = false;
    resection.writeRecords(job.raw, job.state.units);
    EXPECT_TRUE(job.written().contains("\n--Used for the position, not used for the elevation\n"));

    GnssPointRecord record;
    record.realTime = GnssPointRecord::RealTime();
    record.reference = GnssPointRecord::Reference{.station = "7", .latitude = -33.5, .longitude = 18.25, .height = 9};
    job.raw.WriteGnssStatistics(makePoint("G1", 10, 20, 30), 2, record);
    const QString statistics = QString::fromUtf8(job.written());
    EXPECT_TRUE(statistics.contains("RefID=7,RefLat=S33°30'00.00000\",RefLon=E18°15'00.00000\",RefHgt=9.000m"));
}

} // namespace
