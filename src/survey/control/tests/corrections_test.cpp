// A day with a wrong value, corrected afterwards, gives the same points as one with the right value from the start.
#include "job/notes/replaynote.h"
#include "job/raw/recordline.h"
#include "job/replay/rawreplay.h"
#include "survey/control/heightcorrection.h"
#include "survey/control/rawedit.h"
#include "survey/control/traverseadjustment.h"

#include <QRegularExpression>

namespace {

struct NoPoints : PointSource {
    std::optional<Pnt> pointRecord(const QString &) const override { return std::nullopt; }
};

std::map<QString, PntXYZ> placesBy(const QStringList &lines)
{
    const NoPoints none;
    JobState start;
    start.scale.dcalc_applyScaleFactor(true);
    RawReplay replay(none, start, ReplayMode::RecomputeAll);
    do {
        replay.beginPass();
        for (const QString &line : lines)
            replay.read(line.toUtf8());
    } while (replay.needsAnotherPass());
    std::map<QString, PntXYZ> places;
    for (const ReplayedPoint &point : replay.finish().points)
        places.emplace(point.record.name, point.record);
    return places;
}

void expectSame(const QStringList &corrected, const QStringList &right)
{
    const auto places = placesBy(corrected);
    for (const auto &[name, place] : placesBy(right)) {
        ASSERT_TRUE(places.contains(name)) << qPrintable(name);
        const PntXYZ &found = places.at(name);
        EXPECT_TRUE(isAtPlace(found, place)) << qPrintable(name
            + QString::asprintf(
                " at %.4f %.4f %.4f, not %.4f %.4f %.4f", found.x, found.y, found.z, place.x, place.y, place.z));
    }
}

const QStringList day{"SP,PNA,N 1000.0000,E 2000.0000,EL100.0000,--", "SP,PNB,N 1100.0000,E 2000.0000,EL101.0000,--",
    "SP,PNBM,N 1030.0000,E 2000.0000,EL99.7000,--", "LS,HI1.500,HR1.800",
    "OC,OPA,N 1000.0000,E 2000.0000,EL100.0000,--", "BK,OPA,BPB,BS0.00000,BC0.00000",
    "BR,OPA,BPB,AR0.00000,ZE90.00000,SD100.0000", "SS,OPA,FP1,AR45.00000,ZE90.00000,SD50.0000,--",
    "SS,OPA,FP2,AR50.00000,ZE89.00000,SD60.0000,--", "LS,HI1.500,HR2.100",
    "SS,OPA,FP3,AR60.00000,ZE90.00000,SD70.0000,--", "LS,HI1.500,HR1.800",
    "SS,OPA,FP4,AR70.00000,ZE90.00000,SD80.0000,--", "LS,HI1.600,HR1.800",
    "OC,OP4,N 1027.3616,E 2075.1754,EL99.7000,--", "BK,OP4,BPA,BS0.00000,BC0.00000",
    "BR,OP4,BPA,AR0.00000,ZE90.00000,SD80.0000", "SS,OP4,FP5,AR100.00000,ZE91.00000,SD40.0000,--"};

qsizetype lineOf(const QStringList &lines, const char *beginning)
{
    return std::ranges::find_if(lines, [&](const QString &line) { return line.startsWith(QLatin1String(beginning)); })
        - lines.begin();
}

QStringList with(QStringList lines, const char *beginning, const char *before, const char *after)
{
    QString &line = lines[lineOf(lines, beginning)];
    EXPECT_TRUE(line.contains(before)) << beginning;
    line.replace(before, after);
    return lines;
}

} // namespace

TEST(Corrections, ATargetHeightHoldsForTheChosenPoints)
{
    const HeightGroup one = measuredIn(day, lineOf(day, "SS,OPA,FP1"));
    EXPECT_EQ(one.of, MeasuredHeight::Target);
    EXPECT_EQ(one.height, 1.8);
    HeightGroup two = one;
    two.lines.push_back(lineOf(day, "SS,OPA,FP4"));
    const auto expected = placesBy(day);
    for (const HeightGroup &each : {one, two}) {
        const auto places = placesBy(withHeight(day, each, 1.3).appliedTo(day));
        for (const auto &[name, place] : expected) {
            const bool isCorrected = name == "1" || (each.lines.size() > 1 && (name == "4" || name == "5"));
            EXPECT_NEAR(places.at(name).z, place.z + (isCorrected ? 0.5 : 0), 1e-6) << qPrintable(name);
        }
    }
}

TEST(Corrections, AnInstrumentHeightIsThatOfItsSetup)
{
    const HeightGroup instrument = instrumentOf(day, lineOf(day, "SS,OPA,FP3"));
    EXPECT_EQ(instrument.height, 1.5);
    QStringList right = day;
    right.replaceInStrings("HI1.500", "HI1.620");
    expectSame(withHeight(day, instrument, 1.62).appliedTo(day), right);
    expectSame(editsOf(day, {.line = lineOf(day, "LS"), .text = "LS,HI1.620,HR1.800"}).appliedTo(day), right);
}

TEST(Corrections, AHeightThatIsClearedStaysReadable)
{
    const QStringList cleared = editsOf(day, {.line = lineOf(day, "LS"), .text = "LS,HI,HR1.800"}).appliedTo(day);
    EXPECT_EQ(cleared.filter(QRegularExpression("^LS,HI,HR")).size(), 3) << qPrintable(cleared.join('\n'));

    const QStringList rover{"AH,DC2,MA2.000,ME1,RA2.100",
        "EP,TM10:00:00,LA51.08900000,LN-115.35900000,HT700.0000,RH0.000,--", "GS,PNG,N 1.0000,E 2.0000,EL700.0000,--"};
    for (const char *typed : {"AH,DC2,MA2.000,ME1,RA", "AH,DC2,MA,ME1,RA2.100"}) {
        const QStringList positions = editsOf(rover, {.line = 0, .text = typed}).appliedTo(rover);
        EXPECT_EQ(positions.last(2), rover.last(2)) << typed;
    }
}

TEST(Corrections, ADamagedRecordOfHeightsStaysAsItIs)
{
    const QStringList lines = with(day, "LS", "LS,HI1.500,HR1.800", "LS,HI1.500");
    const HeightGroup run{MeasuredHeight::Target, 1.8, {lineOf(lines, "SS,OPA,FP1")}};
    EXPECT_EQ(withHeight(lines, run, 1.7).appliedTo(lines), lines);
}

TEST(Corrections, APrismConstantLengthensItsShots)
{
    HeightGroup run = measuredIn(day, lineOf(day, "SS,OPA,FP1"));
    run.lines.push_back(lineOf(day, "SS,OPA,FP2"));
    const QStringList right
        = with(with(day, "SS,OPA,FP1", "SD50.0000", "SD50.0300"), "SS,OPA,FP2", "SD60.0000", "SD60.0300");
    expectSame(withPrismConstant(day, run, 0.03).appliedTo(day), right);
}

TEST(Corrections, WhatWasMeasuredFollowsStationAndBacksight)
{
    const struct {
        const char *record, *wrong, *right;
    } rows[] = {{"SP,PNA", "E 2000.0000", "E 2001.0000"}, {"SP,PNA", "EL100.0000", "EL110.0000"},
        {"SP,PNB", "E 2000.0000", "E 2010.0000"}};
    for (const auto &[record, wrong, right] : rows) {
        const QStringList corrected = with(day, record, wrong, right);
        const auto before = placesBy(day), after = placesBy(corrected);
        for (const char *name : {"1", "4", "5"})
            EXPECT_FALSE(isAtPlace(before.at(name), after.at(name))) << name << " after " << record;
        // The set-ups repeat the coordinates of their stations, which must not count.
        QStringList told = corrected;
        if (QLatin1String(record) == "SP,PNA")
            told = with(corrected, "OC,OPA", wrong, right);
        expectSame(corrected, told);
    }
}

TEST(Corrections, ASetupOnAnotherPointTakesItsShotsThere)
{
    const qsizetype station = lineOf(day, "OC,OPA");
    QStringList right = day;
    right.replaceInStrings("OPA", "OPBM");
    expectSame(
        editsOf(day, {.line = station, .text = QString(day[station]).replace("OPA", "OPBM")}).appliedTo(day), right);
}

TEST(Corrections, ASetupThatIsToldAgainIsOne)
{
    QStringList again = day;
    const qsizetype next = lineOf(day, "LS,HI1.500,HR2.100");
    for (const char *record : {"BR,OPA,BPB,AR0.00000,ZE90.00000,SD100.0000", "BK,OPA,BPB,BS0.00000,BC0.00000",
             "OC,OPA,N 1000.0000,E 2000.0000,EL100.0000,--", "LS,HI1.500,HR1.800", "--QM:SameSetup"})
        again.insert(next, record);
    const qsizetype told = lineOf(again, "--QM:SameSetup") + 2;
    for (const qsizetype station : {lineOf(again, "OC,OPA"), told}) {
        const auto edited = [&](qsizetype line, const char *before, const char *after) {
            return editsOf(again, {.line = line, .text = QString(again[line]).replace(before, after)}).appliedTo(again);
        };
        QStringList right = again;
        right.replaceInStrings("OPA", "OPBM");
        expectSame(edited(station, "OPA", "OPBM"), right);
        right = again;
        right.replaceInStrings("OPA,BPB", "OPA,BPBM");
        expectSame(edited(station + 1, "BPB", "BPBM"), right);
        right = again;
        right.replaceInStrings("BPB,BS0.00000,BC0", "BPB,BS0.00000,BC9").replaceInStrings("BPB,AR0", "BPB,AR9");
        expectSame(edited(station + 1, "BC0", "BC9"), right);
        expectSame(edited(station + 2, "AR0", "AR9"), right);
    }
    again.replaceInStrings("OPA,BPB,", "OPA,BP0,");
    QStringList right = again;
    right.replaceInStrings("OPA,BP0,BS0", "OPA,BP0,BS9");
    const qsizetype azimuth = lineOf(again, "BK,OPA");
    expectSame(editsOf(again, {.line = azimuth, .text = right[azimuth]}).appliedTo(again), right);
}

TEST(Corrections, TheMeanOfALegFollowsTheSetupThatItRepeats)
{
    QStringList lines = day;
    const qsizetype next = lineOf(day, "LS,HI1.600");
    for (const char *record : {"--QM:EndSetup", "TR,OPA,FP4,AR70.00000,ZE90.00000,SD80.0000,--", "--QM:Replace,PN4",
             "BR,OPA,BPB,AR0.00000,ZE90.00000,SD100.0000", "BK,OPA,BPB,BS0.00000,BC0.00000",
             "OC,OPA,N 1000.0000,E 2000.0000,EL100.0000,--", "LS,HI1.500,HR1.800",
             "--Traverse point by reciprocal observation"})
        lines.insert(next, record);
    QStringList right = lines;
    right.replaceInStrings("OPA,BPB,BS0.00000,BC0", "OPA,BPB,BS0.00000,BC9")
        .replaceInStrings("OPA,BPB,AR0", "OPA,BPB,AR9");
    const qsizetype setup = lineOf(lines, "BK,OPA");
    expectSame(editsOf(lines, {.line = setup, .text = right[setup]}).appliedTo(lines), right);
}

TEST(Corrections, AnAdjustmentIsTakenBackWithoutWhatWasTypedSince)
{
    const QString one = "AP,PN1,N 1.0000,E 2.0000,EL3.0000,--", typed = "AP,PN1,N 1.0000,E 2.0000,EL4.0000,--";
    QStringList lines{"--Adjusted,PN1,OPA,SN,BP,AZ,CK0,AK0", "--Angles adjusted evenly", one, typed, "--QM:Typed,PN1"};
    lines = withoutAdjustments(lines, {"1"}).appliedTo(lines);
    EXPECT_FALSE(lines.contains(one));
    EXPECT_TRUE(lines.contains(typed));
    lines.removeLast();
    EXPECT_TRUE(withoutAdjustments(lines, {"1"}).isEmpty()) << "it was taken back already";
}

TEST(Corrections, AnAntennaHeightLowersPairsAndRenamedPoints)
{
    const QString position = "EP,TM10:00:00,LA51.08900000,LN-115.35900000,HT700.0000,RH0.000,--",
                  pair = "RP,PNC,N 10.0000,E 20.0000,EL700.0000,--";
    const QStringList rover{"AH,DC2,MA2.000,ME1,RA2.100", position, "GS,PNG,N 1.0000,E 2.0000,EL700.0000,--", position,
        "CT,PNC,DM3,RH0.000,RV0.000", pair, ReplayNote{ReplayNote::Rename, "G", "H"}.line(), "DP,PNG",
        "SP,PNH,N 1.0000,E 2.0000,EL700.0000,--", "CT,PNC,DM3,RH0.000,RV0.000", pair,
        "AP,PNH,N 3.0000,E 4.0000,EL700.0000,--", "RP,PNC,N 30.0000,E 40.0000,EL700.0000,--",
        ReplayNote{ReplayNote::Rename, "C", "D"}.line(), "RP,PND,N 50.0000,E 60.0000,EL700.0000,--",
        "CT,PNC,DM3,RH0.000,RV0.000", "RP,PNC,N 30.0000,E 40.0000,EL600.0000,--",
        "SP,PNG,N 1.0000,E 2.0000,EL600.0000,--"};
    const QStringList lowered = editsOf(rover, {.line = 0, .text = "AH,DC2,MA2.500,ME1,RA2.100"})
                                    .appliedTo(rover)
                                    .filter(QRegularExpression("^(EP|GS|SP|AP|RP)"));
    EXPECT_EQ(lowered.filter("699.5000").size(), 9) << qPrintable(lowered.join('\n'));
    EXPECT_EQ(lowered.filter("600.0000").size(), 2) << qPrintable(lowered.join('\n'));
}

TEST(Corrections, APairFollowsWhicheverPointItWasTakenFrom)
{
    const QStringList rover{"AH,DC2,MA2.000,ME1,RA2.100",
        "EP,TM10:00:00,LA51.08900000,LN-115.35900000,HT700.0000,RH0.000,--", "GS,PNG,N 1.0000,E 2.0000,EL700.0000,--",
        "EP,TM10:05:00,LA51.08910000,LN-115.35900000,HT710.0000,RH0.000,--", "GS,PNH,N 12.0000,E 2.0000,EL710.0000,--",
        "CT,PNC,DM3,RH0.000,RV0.000", "RP,PNC,N 1.0000,E 2.0000,EL700.0000,--"};
    const QStringList corrected = withHeight(rover, measuredIn(rover, 2), 2.5).appliedTo(rover);
    EXPECT_TRUE(corrected.contains("RP,PNC,N 1.0000,E 2.0000,EL699.5000,--")) << qPrintable(corrected.join('\n'));
    EXPECT_TRUE(corrected.contains(rover[4]));
}

TEST(Corrections, APositionAndItsPointAreCorrectedAlike)
{
    const QStringList fitted{"EP,TM10:00:00,LA51.08900000,LN-115.35900000,HT1300.0000,RH0.000,--",
        "GS,PNG,N 5660000.0000,E 614000.0000,EL1290.0000,--", "AP,PNG,N 1.0000,E 2.0000,EL20.0000,--"};
    QStringList right = fitted;
    right.replaceInStrings("0.0000,--", "0.2000,--").replaceInStrings("HT1300.0000", "HT1300.2000");
    for (const qsizetype line : {0, 1}) {
        const QStringList corrected = editsOf(fitted, {.line = line, .text = right[line]}).appliedTo(fitted);
        EXPECT_EQ(corrected.filter(QRegularExpression("^[A-Z]")), right) << qPrintable(right[line]);
    }
}

TEST(Corrections, AnAntennaHeightLowersPositionAndPoint)
{
    const QStringList rover{"AH,DC2,MA2.000,ME1,RA2.100",
        "EP,TM10:00:00,LA51.08900000,LN-115.35900000,HT1300.0000,RH0.000,--", "--GS,PNG,--",
        "GS,PNG,N 5660000.0000,E 614000.0000,EL1300.0000,--", "SP,PNX,N 1.0000,E 2.0000,EL3.0000,--"};
    const HeightGroup run = measuredIn(rover, 3);
    EXPECT_EQ(run.of, MeasuredHeight::Antenna);
    EXPECT_EQ(pointMeasuredIn(rover, run.last()), "G");
    const QStringList corrected = withHeight(rover, run, 1.8).appliedTo(rover);
    EXPECT_NEAR(placesBy(corrected).at("G").z, 1300.2, 1e-6);
    EXPECT_TRUE(corrected.contains("AH,DC2,MA1.800,ME1,RA1.900")) << qPrintable(corrected.join('\n'));
    const RawEdit edit{.line = 0, .text = "AH,DC2,MA1.800,ME1,RA2.100"};
    EXPECT_EQ(editsOf(rover, edit).appliedTo(rover), corrected) << "typed in its record";
    const QStringList coded = rover
        + QStringList{ReplayNote{ReplayNote::Keep, "G"}.line(),
            "SP,PNG,N 5660000.0000,E 614000.0000,EL1300.0000,--TREE", "AP,PNG,N 1.0000,E 2.0000,EL1300.0000,--TREE"};
    EXPECT_EQ(withHeight(coded, run, 1.8).appliedTo(coded).filter("EL1300.2000").size(), 3)
        << "with another code since";
    const QString byList = "AP,PNG,N 1.0000,E 2.0000,EL9.0000,--";
    const QStringList listed = rover + QStringList{byList, ReplayNote{ReplayNote::Typed, "G"}.line()};
    EXPECT_TRUE(withHeight(listed, run, 1.8).appliedTo(listed).contains(byList)) << "where the office has it";
}
