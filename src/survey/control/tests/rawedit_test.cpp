#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "job/notes/recordwords.h"
#include "job/replay/rawreplay.h"
#include "job/tests/jobfixture.h"
#include "project/tests/openproject.h"
#include "survey/control/heightcorrection.h"
#include "survey/control/rawedit.h"
#include "survey/control/recordlist.h"
#include "text_control.h"

namespace {

RecordChange changeBy(const QStringList &lines, const RawEdit &edit)
{
    Job job;
    job.state.scale.dcalc_applyScaleFactor(true);
    return correctedBy(job.raw, lines, edit).change();
}

/// With the numbers that a record needs to be read: its own, but each point has one place.
QString whole(const QString &line, int at, int by = 0)
{
    static const std::map<QString, QString> numbers{{"SP", ",N 2%1.000,E 1%1.000,EL100.%1,--"},
        {"LS", ",HI1.%1,HR2.000"}, {"BK", ",BS10.%100,BC20.0000"}, {"BR", ",AR20.0000,ZE88.%100,SD50.%1"},
        {"SS", ",AR30.%100,ZE88.%100,SD40.%1,--"}, {"OB", ",AZ30.%100,ZE88.%100,SD40.%1,--"},
        {"RS", ",CR30.%100,ZE88.%100,SD40.%1"}, {"RE", ",FE100.%1,ZE88.%100,SD40.%1,--"}};
    const QString code = line.left(2);
    const bool isPlace = code == u"SP" || code == u"AP" || code == u"OC";
    const QString like = isPlace ? "SP" : code == u"TR" || code == u"SK" ? "SS" : code;
    const int fields = code == u"LS" ? 1 : code == u"RE" || isPlace || code == u"RS" ? 2 : 3;
    if (!numbers.contains(like) || line.count(u',') >= fields)
        return line;
    const int number = 10 + by + (isPlace ? line.section(u',', 1).back().unicode() % 40 : at);
    return line + QString(numbers.at(like)).replace("%1", QString::number(number));
}

RecordChange changeWith(const QStringList &lines, const HeightCorrection &correction)
{
    Job job;
    job.state.scale.dcalc_applyScaleFactor(true);
    return correct(job.raw, lines, RecordedHeights(lines).correctionOf(correction), nullptr).change();
}

/// One without a text changes all numbers of its record.
Consequences consequencesIn(const QStringList &lines, RawEdit edit)
{
    constexpr int another = 40;
    Job job;
    job.state.scale.dcalc_applyScaleFactor(true);
    job.points.add("1", 1000, 2000, 100);
    job.points.add("2", 1000, 2100, 100);
    QStringList records;
    for (int line = 0; line < lines.size(); ++line)
        records << whole(lines[line], line);
    if (edit.kind == RawEdit::Replace && edit.text.isEmpty())
        edit.text = whole(lines[edit.line], int(edit.line), another).replace("LS,HI", "LS,HI7");
    return findConsequences(job.raw, correctedBy(job.raw, records, edit).change(), nullptr);
}

std::string alikeAfter(const QStringList &lines, const RawEdit &edit)
{
    return consequencesIn(lines, edit).alike.join(' ').toStdString();
}

/// What an edit leaves behind: the points with records of their own, and after a bar what was measured from those.
std::string leftBehind(const QStringList &lines, const RawEdit &edit)
{
    const Consequences found = consequencesIn(lines, edit);
    QStringList held = found.held, behind = found.behind;
    held.sort();
    behind.sort();
    return (held + (behind.isEmpty() ? behind : QStringList("|") + behind)).join(' ').toStdString();
}

} // namespace

// The office corrects station 1 once more. It had given the same place before, from which 4 and 5 were measured since.
TEST(RawEdit, AsksWhetherAPlaceThatWasGivenTwiceWasWrongBothTimes)
{
    const QStringList lines{"SP,PN1,N 2000,E 1000,EL100.0400,--", "SP,PN2", "LS", "OC,OP1,N 2000,E 1000,EL100.0400,--",
        "BK,OP1,BP2", "SS,OP1,FP3", "--QM:Replace,PN1", "SP,PN1,N 2000,E 1000,EL100.04,--",
        "OC,OP1,N 2000,E 1000,EL100.0400,--", "BK,OP1,BP2", "SS,OP1,FP4", "SS,OP1,FP5", "--QM:Replace,PN1",
        "SP,PN1,N 2000,E 1000,EL100.0900,--"};
    RawEdit edit{RawEdit::Replace, 0, lines.last()};
    EXPECT_EQ(alikeAfter(lines, edit), "4 5");
    edit.takesAlike = true;
    EXPECT_EQ(alikeAfter(lines, edit), "");
    EXPECT_EQ(consequencesIn(lines, edit).firstMoved, QStringList({"1", "3", "4", "5"}));
}

TEST(RawEdit, NamesThePointsThatCannotFollow)
{
    const QStringList lines{"SP,PN1", "SP,PN2", "LS", "OC,OP1", "BK,OP1,BP2", "TR,OP1,FP3", "LS", "SS,OP1,FP4", "LS",
        "OC,OP3", "BK,OP3,BP1", "TR,OP3,FP5", "LS", "SK,OP3,FPstake", "SP,PNstake", "AP,PN5", "--QM:Keep,PN4", "SP,PN4",
        "LS", "RS,PN4", "SP,PNfree", "SP,PNtyped", "OB,OPtyped,FPdrawn", "--Computed,PNbeside,FP4,FPdrawn",
        "SP,PNbeside", "--Computed,PNon,FPbeside", "SP,PNon", "SP,PNbeside"};
    const struct {
        const char *what;
        RawEdit edit;
        const char *held;
    } rows[] = {
        {"a leg's heights reach on through the next station", {RawEdit::Replace, 2}, "5 stake"},
        {"a side shot that a resection uses", {RawEdit::Replace, 7}, "beside free | on"},
        {"an adjusted leg", {RawEdit::InsertHeights, 11, "LS,HI1,HR2"}, "5"},
        {"a stake's heights", {RawEdit::Replace, 12}, "stake"},
        {"a resection's heights", {RawEdit::Replace, 18}, "free"},
        {"a station that its set-up repeats", {RawEdit::Replace, 0}, "5 beside free stake | on"},
        {"the adjustment itself", {RawEdit::Replace, 15}, ""},
        {"a point from which others were drawn and computed", {RawEdit::Replace, 21}, "beside | on"},
        {"a comment", {RawEdit::InsertComment, 2}, ""},
    };
    for (const auto &row : rows)
        EXPECT_EQ(leftBehind(lines, row.edit), row.held) << row.what;

    const QStringList former{"SP,PN1", "SP,PN2", "LS", "RS,PN1", "SP,PNfree", "BK,OPfree,BP2", "SS,OPfree,FP3",
        "DP,PNfree", "SP,PNfree", "SS,OP2,FP4"};
    EXPECT_EQ(leftBehind(former, {RawEdit::Replace, 0}), "| 3") << "its station is gone, and another has the name";
    const QStringList renamed{"LS", "BK,OP1,BP2", "TR,OP1,FP3", "--QM:Rename,PN3,--T3", "DP,PN3", "SP,PNT3", "LS",
        "BK,OPT3,BP1", "SK,OPT3,FPstake", "SP,PNstake"};
    EXPECT_EQ(leftBehind(renamed, {RawEdit::Replace, 0}), "stake");
    const QStringList staked{"LS", "BK,OP1,BP2", "--QM:Replace,PN3", "SK,OP1,FP3", "--QM:Keep,PN3", "SP,PN3"};
    for (const RawEdit &edit : {RawEdit{RawEdit::Replace, 0}, {RawEdit::InsertHeights, 3, "LS,HI1,HR2"}})
        EXPECT_EQ(leftBehind(staked, edit), "") << "its shot gives the stake";
    for (const qsizetype line : {3, 4, 5})
        EXPECT_EQ(RecordedHeights(staked).editAt(line).line, 3);
}

// From K1, and then with a receiver. A is a point of the same day, so that its check goes along with the station.
TEST(RawEdit, NamesThePointsThatWereCheckedWithACorrectedValue)
{
    const QStringList lines{"SP,PNK1,N 1000.0000,E 2000.0000,EL100.0000,--",
        "SP,PNS,N 1000.0000,E 2050.0000,EL100.0000,--", "SP,PNT,N 1000.0000,E 2050.0000,EL100.5000,--",
        "LS,HI1.500,HR1.500", "OC,OPK1,N 1000.0000,E 2000.0000,EL100.0000,--", "BK,OPK1,BP0,BS0.00000,BC0.00000",
        "SS,OPK1,FPA,AR90.00000,ZE90.00000,SD10.0000,--",
        "--Checked,PNA,N 1000.0000,E 2010.0000,EL100.0000,AR90.00000,ZE90.00000,SD10.0000",
        "--Checked,PNS,N 1000.0000,E 2050.0000,EL100.0000,AR90.00000,ZE90.00000,SD50.0000", "LS,HI1.500,HR2.000",
        "--Checked,PNT,N 1000.0000,E 2050.0000,EL99.5000,AR90.00000,ZE90.00000,SD50.0000", "AH,DC2,MA2.000,ME2,RA2.000",
        "EP,TM1,LA51,LN-115,HT100.0000,RH0,RV0", "--Checked,PNG,N 1000.0000,E 2090.0000,EL100.0000",
        "SP,PNG,N 1000.0000,E 2090.0000,EL100.0000,--"};
    const auto checks = [](const QStringList &records, qsizetype line, const QString &text) {
        Job job;
        const RecordChange change = correctedBy(job.raw, records, {RawEdit::Replace, line, text}).change();
        return findConsequences(job.raw, change, nullptr).checked.join(' ').toStdString();
    };
    const char *const raised = "SP,PNK1,N 1000.0000,E 2000.0000,EL100.1000,--";
    EXPECT_EQ(checks(lines, 3, "LS,HI1.600,HR1.500"), "S T");
    EXPECT_EQ(checks(lines, 0, raised), "S T");
    EXPECT_EQ(checks(lines, 9, "LS,HI1.500,HR2.100"), "T");
    EXPECT_EQ(checks(lines, 6, "SS,OPK1,FPA,AR90.00000,ZE90.00000,SD11.0000,--"), "A");
    EXPECT_EQ(checks(lines, 11, "AH,DC2,MA1.800,ME2,RA1.800"), "G");
    EXPECT_EQ(checks(lines, 8, lines[8].chopped(6) + "0.0300"), "S") << "to another prism";
    const QStringList again = lines + QStringList("--Checked,PNS,N 1000.0000,E 2050.0000,EL100.0000");
    EXPECT_EQ(checks(again, 0, raised), "T") << "the last check counts";
    QStringList back = lines;
    back[3] = "LS,HI1.600,HR1.500";
    back[8].replace("EL100.0000", "EL100.1000");
    back.insert(8, "--Edited, was: " + lines[8]);
    EXPECT_EQ(checks(back, 3, "LS,HI1.500,HR1.500"), "") << "the report is right again";
    back.removeAt(8);
    EXPECT_EQ(checks(back, 3, "LS,HI1.500,HR1.500"), "S");
    const QStringList older = lines.first(6)
        + QStringList{"--Check shot", "--Known point: S", "--Observed circle 90", "--Check shot", "--Known point: G",
            "--Horizontal distance: 0.1"};
    EXPECT_EQ(checks(older, 0, raised), "S") << "by a report alone; G was measured with a receiver";

    Job job; // the point is moved by hand, also after a new file has begun
    RawRecords records = job.raw.records();
    records.putLine(lines.join(u'\n').toUtf8());
    ASSERT_FALSE(job.raw.Append(records));
    for (const char *name : {"K1", "A", "S", "T", "G"})
        job.points.add(name, 1, 2);
    for (const char *day : {"site", "tuesday"}) {
        Consequences found, ofKnown;
        ASSERT_FALSE(findConsequences(job.raw, {"K1"}, found));
        EXPECT_EQ(found.checked.join(' ').toStdString(), "S T") << day;
        ASSERT_FALSE(findConsequences(job.raw, {"K1", "T"}, ofKnown));
        EXPECT_EQ(ofKnown.checked.join(' ').toStdString(), "S") << "the report tells that T has changed";
        const QString path = job.folder.filePath("tuesday.raw");
        ASSERT_FALSE(writeWholeFile(path, "--Former,site.raw\nSP,PNK1,N 1000.0000,E 2000.0000,EL100.0000,--\n"));
        ASSERT_FALSE(job.raw.OpenFile(path));
    }
}

TEST(RawEdit, NamesThePairsOfAFitThatKeepACorrectedPlace)
{
    const QStringList lines{"AH,DC2,MA2.000,ME2,RA2.000", "EP,TM1,LA51,LN-115,HT1308.0093,RH0,RV0",
        "GS,PN1,N 5661002.8722,E 614924.5787,EL1308.0093,--", "EP,TM2,LA51,LN-115,HT1307.9897,RH0,RV0",
        "GS,PN2,N 5661114.0642,E 614922.0966,EL1307.9897,--",
        "RP,PNK1,N 5661002.872176,E 614924.578702,EL1308.00926,--",
        "RP,PNK2,N 5661114.064244,E 614922.09656,EL1307.98972,--", "RP,PNK3,N 5661000,E 614000,EL1300,--"};
    const auto pairs = [](const QStringList &records, qsizetype line, const char *text) {
        return pairsOutOfReach(changeBy(records, {RawEdit::Replace, line, text})).join(' ').toStdString();
    };
    EXPECT_EQ(pairs(lines, 0, "AH,DC2,MA1.800,ME2,RA1.800"), "K1 K2");
    EXPECT_EQ(pairs(lines, 2, "GS,PN1,N 5661002.8722,E 614924.5787,EL1309.0093,--"), "K1");
    EXPECT_EQ(pairs(lines, 2, "GS,PN1,N 5661002.8722,E 614924.5787,EL1308.0093,--NAIL"), "");
    const QStringList again = lines + QStringList("RP,PNK1,N 5661002.8722,E 614924.5787,EL1308.2093,--");
    EXPECT_EQ(pairs(again, 0, "AH,DC2,MA1.800,ME2,RA1.800"), "K2");
    const QStringList converted = lines
        + QStringList{"CS,CO3,ZGUTM,ZNUTM83-12,DN", "VA,PV3,N 0,E 0,LZ0,SO0,SA0,GNEllipsoidal",
            "RP,PNK1,N 5672000,E 195000,EL1308.0093,--", "RP,PNK2,N 5672111,E 194998,EL1307.9897,--"};
    EXPECT_EQ(pairs(converted, 2, "GS,PN1,N 5661002.8722,E 614924.5787,EL1309.0093,--"), "K1");
    const QStringList atControl{"AH,DC2,MA2.000,ME2,RA2.000", "EP,TM1,LA51,LN-115,HT1308.8000,RH0,RV0",
        "CT,PNK4,DM2,RH0.000,RV-0.613", "RP,PNK4,N 5661030,E 614920,EL1308.8000,--",
        "--Point pairs of the local transformation", "RP,PNK4,N 5661030,E 614920,EL1308.8000,--",
        "RP,PNK5,N 5661130,E 614920,EL1308.8000,--"};
    EXPECT_EQ(pairs(atControl, 0, "AH,DC2,MA1.800,ME2,RA1.800"), "K4") << "measured there, and no point of the project";
    const qsizetype system = lines.size();
    EXPECT_EQ(pairs(converted, system, "CS,CO3,ZGUTM,ZNUTM83-13,DN"), "K1 K2");
    EXPECT_EQ(pairs(converted, system, "CS,CO3,ZGUTM again,ZNUTM83-12,DN"), "");
    EXPECT_EQ(pairs(converted, system + 1, "VA,PV3,N 0,E 0,LZ0,SO0,SA0,GNegm96.gtx"), "K1 K2");
    const QStringList renamed
        = lines + QStringList{"--QM:Rename,PNK1,--N", "DP,PNK1", "SP,PNN,N 5672000,E 195000,EL1308.0093,--"};
    EXPECT_EQ(pairs(renamed, 0, "AH,DC2,MA1.800,ME2,RA1.800"), "K2 N");
    EXPECT_EQ(pairs(renamed + QStringList("CT,PNN,DM0,RH0.000,RV0.000"), 0, "AH,DC2,MA1.800,ME2,RA1.800"), "K2");
    const QStringList without = lines + QStringList("CT,PNK1,DM0,RH0.000,RV0.000");
    EXPECT_EQ(pairs(without, 0, "AH,DC2,MA1.800,ME2,RA1.800"), "K2") << "K1 was taken out of the fit";
}

// An adjustment spreads what all its legs and closing points gave, and a mean or a benchmark counts two sights.
TEST(RawEdit, NamesThePointsWhoseRecordsJoinSeveralSights)
{
    const QStringList lines{"SP,PNE1", "SP,PNE2", "LS,HI1,HR2", "BK,OP1,BP2", "TR,OP1,FP3",
        "--Traverse point by reciprocal observation", "LS,HI1,HR2", "BK,OP1,BP2", "TR,OP1,FP3", "--Set-up",
        "LS,HI3,HR2", "BK,OP3,BP0", "BR,OP3,BP0", "TR,OP3,FP4", "--Traverse closure", "--Closing station: E1",
        "--Coordinates adjusted by the compass rule", "AP,PN3", "AP,PN4", "--Traverse closure", "SS,OP3,FP8",
        "LS,HI5,HR2", "RE,OP7", "AP,PN7"};
    const struct {
        const char *what;
        qsizetype line;
        const char *held;
    } rows[] = {
        {"the closing station", 0, "3 4 | 8"},
        {"another known point", 1, ""},
        {"the last leg", 13, "3 4 | 8"},
        {"the azimuth of a set-up, which its second record does not repeat", 11, "3 4 | 8"},
        {"a side shot", 20, ""},
        {"a benchmark's heights", 21, "7"},
    };
    for (const auto &row : rows)
        EXPECT_EQ(leftBehind(lines, {RawEdit::Replace, row.line}), row.held) << row.what;
    const QStringList resected{
        "LS,HI1,HR2", "RS,PN1", "RS,PN2", "SP,PNfree", "LS,HI1,HR2", "BK,OPfree,BP1", "LS,HI1,HR3"};
    const struct {
        RawEdit edit;
        const char *held;
    } heights[] = {
        {{RawEdit::Replace, 0, "LS,HI3,HR2"}, "free"},
        {{RawEdit::Replace, 4, "LS,HI3,HR2"}, "free"}, // it raised the station too
        {{RawEdit::Replace, 4, "LS,HI1,HR3"}, "free"}, // its backsight is one of its sights
        {{RawEdit::Replace, 6, "LS,HI3,HR3"}, "free"},
    };
    const QStringList local{
        "SP,PN5", "--HI1,HR2,AR0,ZE90,SD5,--Pnt for Origin", "LS,HI1,HR2", "BK,OP5,BP2", "SS,OP5,FP6"};
    EXPECT_EQ(leftBehind(local, {RawEdit::Replace, 2, "LS,HI1,HR3"}), "5 | 6") << "a station in a room";
    const QStringList raised{"MO,AD0,UN1,SF1,EC0,EO0.0,AU0", "SP,PN5", "LS", "BK,OP5,BP2", "SS,OP5,FP6", "LS", "RE,OP5",
        "AP,PN5", "--Computed,PN7,FP6", "SP,PN7", "GS,PN8,N 5,E 5,EL5,--", "GO,PN9,AZ0,ZE90,SD50,HI0,HR0,--",
        "GS,PN9,N 55,E 5,EL5,--", "--Computed,PN10,FP2,GL1", "SP,PN10", "--Computed,PN11,FP2", "SP,PN11"};
    EXPECT_EQ(leftBehind(raised, {RawEdit::Replace, 0, "MO,AD0,UN1,SF0.9,EC0,EO0.0,AU0"}), "10 7 9")
        << "beside the receiver, and by a distance, too";
    EXPECT_EQ(leftBehind(raised, {RawEdit::Replace, 0, "MO,AD0,UN1,SF1,EC1,EO0.0,AU0"}), "5 | 6 7")
        << "a benchmark knows no scale factor";
    for (const auto &[edit, held] : heights)
        EXPECT_EQ(leftBehind(resected, edit), held) << edit.line << qPrintable(edit.text);
    const QStringList unadjusted = lines.first(14);
    for (const qsizetype line : {2, 4, 10}) // the leg's heights, the leg itself, and the heights of the sight back
        EXPECT_EQ(leftBehind(unadjusted, {RawEdit::Replace, line}), "3 | 4") << line;
    EXPECT_EQ(changeBy(unadjusted, {RawEdit::Replace, 2, "LS,HI1.1,HR2"}).after.mid(3), unadjusted.mid(3));
}

// Heights that are inserted above a record hold up to the next ones.
TEST(RawEdit, TellsWhichPointsMove)
{
    const QStringList lines{"LS,HI1.500,HR2.000", "BK,OP1,BP2", "SS,OP1,FP3", "SS,OP1,FP4", "SS,OP1,FP5",
        "LS,HI1.500,HR1.000", "SS,OP1,FP6"};
    const Consequences found = consequencesIn(lines, {RawEdit::InsertHeights, 3, "LS,HI1.500,HR1.900"});
    EXPECT_EQ(found.movedPoints, 2);
    EXPECT_EQ(found.firstMoved, QStringList({"4", "5"}));
    EXPECT_EQ(consequencesIn(lines, {RawEdit::Replace, 2, whole("SS,OP1,FP3", 2) + "KERB"}).movedPoints, 0);
}

// Such as one that was corrected before, and is told again by the next set-up.
TEST(RawEdit, AHeightIsTheSameWithMoreDecimals)
{
    const QStringList setup{"BK,OP1,BP2,BS0.00000,BC0.00000", "BR,OP1,BP2,AR0.00000,ZE90.00000,SD100.0000"};
    const QStringList lines = QStringList("LS,HI1.500,HR1.5500") + setup + QStringList("LS,HI1.500,HR1.550") + setup;
    EXPECT_EQ(changeBy(lines, {RawEdit::Replace, 3, "LS,HI1.500,HR1.600"}).after[0], "LS,HI1.500,HR1.600");
}

// Their points got another code later. Only what moves is computed.
TEST(RawEdit, WhatTellsAPointAgainFollowsItsShot)
{
    const QString lifted = "SP,PN3,N 2000.0000,E 1050.0000,EL%1,--KERB";
    const QStringList lines{"SP,PN1,N 2000.0000,E 1000.0000,EL100.0000,--", "LS,HI1.500,HR2.000",
        "BK,OP1,BP0,BS0.00000,BC0.00000", "SS,OP1,FP3,AR90.00000,ZE90.00000,SD50.0000,--", "LS,HI1.500,HR1.000",
        "SS,OP1,FP4,AR90.00000,ZE90.00000,SD60.0000,--", "SS,OP1,FP5,AR90.00000,ZE90.00000,SD70.0000,--",
        "--QM:Step,PN3", "--QM:Step,PN4", "--QM:Keep,PN3", lifted.arg("99.5000"), "--QM:Keep,PN4",
        "SP,PN4,N 2000.0000,E 1060.0000,EL100.5000,--KERB"};
    const RawEdit edit{RawEdit::Replace, 1, "LS,HI1.500,HR1.900"};
    QStringList right = lines;
    right[1] = edit.text;
    right[10] = lifted.arg("99.6000");
    EXPECT_EQ(changeBy(lines, edit).after.join('\n').toStdString(), right.join('\n').toStdString());
    const Consequences found = consequencesIn(lines, edit);
    EXPECT_EQ(found.movedPoints, 1);
    EXPECT_EQ(found.firstMoved, QStringList("3"));
    EXPECT_EQ(leftBehind(lines, edit), "");
}

// Such as a backsight, or the end of a wall, of a day in another file.
// Another crew had the office's first list, and the point stays where our corrected one has it.
TEST(RawEdit, TheRightPlaceOfAPointThatStandsThereAlreadyMovesNothing)
{
    const QStringList lines{"SP,PN3,N 1000.0000,E 2100.0000,EL101.0000,--", "--QM:Keep,PN3",
        "SP,PN3,N 1000.2000,E 2100.0000,EL101.1000,--"};
    const RecordChange right = changeBy(lines, {RawEdit::Replace, 2, lines[0]});
    EXPECT_EQ(right.after, QStringList({lines[0], lines[1], lines[0]}));
    const QString moved = "SP,PN3,N 1000.0000,E 2100.5000,EL101.0000,--";
    EXPECT_EQ(changeBy(lines, {RawEdit::Replace, 2, moved}).after, QStringList({moved, lines[1], moved}));
}

TEST(RawEdit, APointThatIsOnlyLiftedTurnsNothing)
{
    const QStringList lines{"SP,PN5,N 5,E 5,EL5,--", "--Computed,PN7,BP5", "SP,PN7,N 9,E 9,EL9,--"};
    EXPECT_EQ(leftBehind(lines, {RawEdit::Replace, 0, "SP,PN5,N 5,E 5,EL6,--"}), "");
    EXPECT_EQ(leftBehind(lines, {RawEdit::Replace, 0, "SP,PN5,N 6,E 5,EL5,--"}), "7");
}

// The first was drawn in the direction from 5 to 6, the second is the foot on a line that was sighted.
TEST(RawEdit, NamesWhatItsRecordDoesNotCompute)
{
    const QStringList drawn{"SP,PN4,N 0,E 0,EL1,--", "SP,PN5,N 5,E 5,EL5,--", "SP,PN6,N 9,E 9,EL5,--",
        "--Computed,PN7,DP5,DP6", "OB,OP4,FP7,AZ45.00000,ZE90.00000,SD5.0000,--"};
    EXPECT_EQ(leftBehind(drawn, {RawEdit::Replace, 1, "SP,PN5,N 6,E 5,EL5,--"}), "7");
    EXPECT_EQ(leftBehind(drawn, {RawEdit::Replace, 0, "SP,PN4,N 1,E 0,EL1,--"}), "") << "it follows its start";

    for (const char *ofLine : {"Pnt 1 of Line", "Pnt 1 of Line 2"}) {
        const QString sight = QStringLiteral("--HI1.500,HR1.600,AR10.00000,ZE90.00000,SD50.0000,--") + ofLine;
        const QStringList found{"LS,HI1.500,HR1.600", "OC,OP1,N 0,E 0,EL1,--", "BK,OP1,BP2,BS0.00000,BC0.00000", sight,
            "SP,PN8,N 9,E 9,EL5,--"};
        EXPECT_EQ(leftBehind(found, {RawEdit::Replace, 0, "LS,HI1.700,HR1.600"}), "8") << ofLine;
        EXPECT_EQ(leftBehind(found, {RawEdit::Replace, 0, "LS,HI1.500,HR1.700"}), "8") << ofLine;
    }

    // The station was set up by the azimuth from 1 to 5.
    const QStringList shots{"SP,PN1,N 0,E 0,EL1,--", "SP,PN5,N 50,E 50,EL5,--", "LS,HI1.500,HR1.600",
        "OC,OP1,N 0,E 0,EL1,--", "BK,OP1,BP0,BS45.00000,BC0.00000", "--Control,PN5,N 50.0000,E 50.0000,EL,--Azimuth",
        "SS,OP1,FP7,AR10.00000,ZE90.00000,SD50.0000,--", "OC,OP1,N 0,E 0,EL1,--", "BK,OP1,BP0,BS45.00000,BC0.00000",
        "SS,OP1,FP8,AR10.00000,ZE90.00000,SD50.0000,--"};
    EXPECT_EQ(leftBehind(shots, {RawEdit::Replace, 1, "SP,PN5,N 50.3,E 50,EL5,--"}), "| 7");
    EXPECT_EQ(leftBehind(shots, {RawEdit::Replace, 1, "SP,PN5,N 50,E 50,EL5.2,--"}), "") << "it was only lifted";
    EXPECT_EQ(leftBehind(shots, {RawEdit::Replace, 0, "SP,PN1,N 1,E 0,EL1,--"}),
        leftBehind(shots.first(5) + shots.last(4), {RawEdit::Replace, 0, "SP,PN1,N 1,E 0,EL1,--"}));
}

TEST(RawEdit, NamesThePointThatIsLeftWithoutARecord)
{
    const QStringList lines{"SS,OP1,FP7", "TR,OP1,FP8", "OC,OP8", "SP,PN9", "AP,PN9"};
    const struct {
        qsizetype line;
        const char *now;
        const char *left;
    } rows[] = {
        {0, "SS,OP1,FP70", "7"},
        {0, "--SS,OP1,FP7", "7"},
        {0, "SS,OP2,FP7", ""},
        {1, "TR,OP1,FP80", "8"}, // a set-up only repeats it
        {3, "SP,PN90", ""},
        {2, "OC,OP7", ""},
    };
    for (const auto &row : rows)
        EXPECT_EQ(pointWithoutRecord(lines, {RawEdit::Replace, row.line, row.now}), row.left) << row.now;
}

TEST(RawEdit, NamesThePointThatGetsAnotherCode)
{
    OpenProject office;
    for (const auto &[name, code] : {std::pair("7", "KERB"), {"8", "WALL"}, {"9", ""}}) {
        Pnt point(1, 2, 3);
        std::tie(point.name, point.code) = std::pair(name, code);
        office.store(point);
    }
    const QStringList lines{"SS,OP1,FP7,--KERB", "TR,OP1,FP8,--KERB", "SP,PN9,--", "LS,HI1.500,HR1.600"};
    const struct {
        qsizetype line;
        const char *now, *recoded;
    } rows[] = {
        {0, "SS,OP1,FP7,--TREE:oak", "7 TREE"},
        {0, "SS,OP1,FP7,--", "7 "},
        {0, "SS,OP1,FP7,--KERB:high", ""},
        {0, "SS,OP1,FP70,--TREE", ""},
        {0, "--SS,OP1,FP7,--TREE", ""},
        {1, "TR,OP1,FP8,--TREE", ""}, // it got its present code later
        {2, "SP,PN9,--TREE", "9 TREE"},
        {3, "LS,HI1.600,HR1.600", ""},
    };
    for (const auto &row : rows) {
        const auto found = recodedPoint(lines, {RawEdit::Replace, row.line, row.now}, office.project.points());
        EXPECT_EQ(found ? found->first + u' ' + found->second : QString(), row.recoded) << row.now;
    }
}

TEST(RawEdit, NamesStationsAndBacksightsThatNoRecordGives)
{
    const QStringList lines{"SP,PN1", "BK,OP1,BP2", "TR,OP1,FP3", "--QM:Rename,PN3,--T3"};
    const struct {
        const char *now;
        const char *unknown;
    } rows[] = {
        {"BK,OP1,BP2,BS9", ""},
        {"BK,OP3,BP1", ""}, // as it was called then
        {"BK,OP3,BP0", ""},
        {"BK,OP7,BP8", "7 8"},

        {"--BK,OP7,BP8", ""},
    };
    for (const auto &row : rows)
        EXPECT_EQ(newSetupPoints(lines, {RawEdit::Replace, 1, row.now}).join(' '), row.unknown) << row.now;
}

using Changes = std::map<int, QString>;

static Changes changesWith(const QStringList &lines, const RawEdit &edit)
{
    const QStringList changed = changeBy(lines, edit).after;
    Changes found;
    for (int line = 0; line < lines.size(); ++line)
        if (changed[line] != lines[line] && line != edit.line)
            found[line] = changed[line];
    return found;
}

TEST(RawEdit, TakesAlongWhatRepeatsTheRecord)
{
    const QStringList lines{"LS,HI1.500,HR2.000", "OC,OP1,N 2000.0000,E 1000.0000,EL100.0000,--",
        "BK,OP1,BP2,BS45.00000,BC0.00000", "BR,OP1,BP2,AR180.00000,ZE270.30000,SD50.0000",
        "SS,OP1,FP10,AR1.00000,ZE90.00000,SD9.0000,--", "LS,HI1.500,HR3.600",
        "SS,OP1,FP11,AR1.00000,ZE90.00000,SD9.0000,--", "--Set-up", "LS,HI1.500,HR2.000",
        "BK,OP1,BP2,BS45.00000,BC0.00000", "BR,OP1,BP2,AR180.00000,ZE271.00000,SD50.0000",
        "SS,OP1,FP12,AR1.00000,ZE90.00000,SD9.0000,--", "OC,OP1,N 2000.0001,E 1000.0000,EL99.9999,--CAP",
        "OC,OP1,N 2000.0000,E 1000.0000,EL101.0000,--CAP"};
    const struct {
        RawEdit edit;
        Changes changes;
    } rows[] = {
        {{RawEdit::Replace, 0, "LS,HI1.7,HR2.000"}, {{5, "LS,HI1.700,HR3.600"}}},
        {{RawEdit::InsertHeights, 4, "LS,HI1.7,HR2.000"}, {{5, "LS,HI1.700,HR3.600"}}},
        {{RawEdit::Replace, 0, "LS,HI1.500,HR1.8"}, {}},
        {{RawEdit::Replace, 5, "LS,HI1.7,HR3.600"}, {{0, "LS,HI1.7,HR2.000"}}}, // where it was set up
        {{RawEdit::Replace, 2, "BK,OP1,BP9,BS45.00000,BC10.20300"},
            {{3, "BR,OP1,BP9,AR190.20300,ZE270.30000,SD50.0000"}}},
        {{RawEdit::Replace, 3, "BR,OP1,BP2,AR170.00000,ZE270.30000,SD50.0000"},
            {{2, "BK,OP1,BP2,BS45.00000,BC350.00000"}}},
        {{RawEdit::Replace, 2, "BK,OP3,BP2,BS45.00000,BC0.00000"},
            {{1, ""}, {3, "BR,OP3,BP2,AR180.00000,ZE270.30000,SD50.0000"},
                {4, "SS,OP3,FP10,AR1.00000,ZE90.00000,SD9.0000,--"},
                {6, "SS,OP3,FP11,AR1.00000,ZE90.00000,SD9.0000,--"}}},
        {{RawEdit::Replace, 1, "OC,OP3,N 2000.0000,E 1000.0000,EL100.0000,--"},
            {{2, "BK,OP3,BP2,BS45.00000,BC0.00000"}, {3, "BR,OP3,BP2,AR180.00000,ZE270.30000,SD50.0000"},
                {4, "SS,OP3,FP10,AR1.00000,ZE90.00000,SD9.0000,--"},
                {6, "SS,OP3,FP11,AR1.00000,ZE90.00000,SD9.0000,--"}}},
        {{RawEdit::Replace, 3, "BR,OP3,BP2,AR180.00000,ZE270.30000,SD50.0000"},
            {{1, ""}, {2, "BK,OP3,BP2,BS45.00000,BC0.00000"}, {4, "SS,OP3,FP10,AR1.00000,ZE90.00000,SD9.0000,--"},
                {6, "SS,OP3,FP11,AR1.00000,ZE90.00000,SD9.0000,--"}}},
        {{RawEdit::Replace, 1, "OC,OP1,N 2000.5,E 1000.0000,EL99,--"},
            {{12, "OC,OP1,N 2000.5001,E 1000.0000,EL98.9999,--CAP"},
                {13, "OC,OP1,N 2000.5000,E 1000.0000,EL101.0000,--CAP"}}},
        {{RawEdit::Replace, 4, "SS,OP3,FP10,AR1.00000,ZE90.00000,SD9.0000,--"}, // all was measured from there
            {{1, ""}, {2, "BK,OP3,BP2,BS45.00000,BC0.00000"}, {3, "BR,OP3,BP2,AR180.00000,ZE270.30000,SD50.0000"},
                {6, "SS,OP3,FP11,AR1.00000,ZE90.00000,SD9.0000,--"}}},
        {{RawEdit::Replace, 0, "--LS,HI1.7,HR2.000"}, {}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(qPrintable(row.edit.text));
        EXPECT_EQ(changesWith(lines, row.edit), row.changes);
    }
}

TEST(RawEdit, AnotherStationIsWhereItsRecordsPutItAndTheNextDayIsLeftAlone)
{
    const QStringList lines{"SP,PN3,N 1.0000,E 2.0000,EL3.0000,--NAIL", "SS,OP9,FP4,AR1.00000,ZE90.00000,SD9.0000,--",
        "LS,HI1.500,HR0.000", "OC,OP1,N 2000.0000,E 1000.0000,EL100.0000,--", "BK,OP1,BP0,BS45.00000,BC0.00000",
        "BR,OP1,BP0,AR0.00000,ZE90.00000,SD0.0000", "LS,HI1.620,HR0.000",
        "OC,OP1,N 2000.0000,E 1000.0000,EL100.0000,--", "BK,OP1,BP0,BS45.00000,BC0.00000",
        "BR,OP1,BP0,AR0.00000,ZE90.00000,SD0.0000", "OC,OP3,N 1.0000,E 2.0000,EL3.0000,--NAIL"};
    const Changes toKnownPoint{
        {3, "OC,OP3,N 1.0000,E 2.0000,EL3.0000,--"}, {5, "BR,OP3,BP0,AR0.00000,ZE90.00000,SD0.0000"}},
        toObservedPoint{{3, ""}, {5, "BR,OP4,BP0,AR0.00000,ZE90.00000,SD0.0000"}};
    const RawEdit edit{RawEdit::Replace, 4, "BK,OP3,BP0,BS45.00000,BC0.00000"};
    EXPECT_EQ(changesWith(lines, edit), toKnownPoint);
    EXPECT_EQ(leftBehind(lines, edit), "") << "the station itself does not move";
    EXPECT_EQ(changesWith(lines, {RawEdit::Replace, 4, "BK,OP4,BP0,BS45.00000,BC0.00000"}), toObservedPoint);
}

// A leg was stored over the known point 3. Who set up on that stood at its end, until 3 was measured again.
TEST(RawEdit, ASetupFollowsTheNameOfTheShotThatItStandsOn)
{
    const QStringList lines{"SP,PN1,N 0.0000,E 0.0000,EL0.0000,--", "SP,PN2,N 100.0000,E 0.0000,EL0.0000,--",
        "SP,PN3,N 500.0000,E 0.0000,EL0.0000,--", "LS,HI0.000,HR0.000", "BK,OP1,BP2,BS0.00000,BC0.00000",
        "BR,OP1,BP2,AR0.00000,ZE90.00000,SD100.0000", "TR,OP1,FP3,AR90.00000,ZE90.00000,SD50.0000,--",
        "LS,HI0.100,HR0.000", "OC,OP3,N 0.0000,E 50.0000,EL0.0000,--", "BK,OP3,BP1,BS270.00000,BC0.00000",
        "BR,OP3,BP1,AR0.00000,ZE90.00000,SD50.0000", "SS,OP3,FP5,AR1.00000,ZE90.00000,SD9.0000,--",
        "SS,OP3,FP3,AR1.00000,ZE90.00000,SD9.0000,--", "LS,HI0.200,HR0.000", "BK,OP1,BP3,BS90.00000,BC0.00000"};
    QStringList right = lines;
    for (qsizetype line = 8; line < 13; ++line)
        right[line].replace("OP3", "OPT");
    const QString leg = QString(lines[6]).replace("FP3", "FPT");
    right[6] = leg;
    const QStringList after = changeBy(lines, {RawEdit::Replace, 6, leg}).after;
    EXPECT_EQ(after.first(14).join('\n').toStdString(), right.first(14).join('\n').toStdString());
    EXPECT_EQ(after.last().section(u',', 2, 2).toStdString(), "BP3");
}

// No real sight repeats itself to the last digit, and not every file says that the instrument has stayed.
TEST(RawEdit, ReachesThroughANewOrientationButNotToAnotherDay)
{
    const auto file = [](const QStringList &between, const char *secondSight, const char *height = "2.000",
                          const char *firstSight = "BR,OP1,BP2,AR0.00000,ZE89.59580,SD50.0000") {
        return QStringList{"MO,AD0,UN1,SF1.0,EC0,EO0.0,AU0", "JB,NMSite,DT03-04-2026,TM08:00:00", "LS,HI1.500,HR2.000",
                   "BK,OP1,BP2,BS45.00000,BC0.00000", firstSight, "SS,OP1,FP10,AR1.00000,ZE90.00000,SD9.0000,--"}
        + between
            + QStringList{QStringLiteral("LS,HI1.500,HR") + height, "BK,OP1,BP2,BS45.00000,BC0.00010", secondSight,
                "SS,OP1,FP11,AR1.00000,ZE90.00000,SD9.0000,--"};
    };
    const QString same = ReplayNote{ReplayNote::SameSetup}.line();
    const char *const alike = "BR,OP1,BP2,AR0.00010,ZE90.00010,SD50.0010",
                      *const sevenMillimetres = "BR,OP1,BP2,AR0.00010,ZE90.00270,SD50.0010",
                      *const lower = "BR,OP1,BP2,AR0.00010,ZE89.53000,SD50.0010",
                      *const lowerPrism = "BR,OP1,BP2,AR0.00010,ZE90.48010,SD50.0060",
                      *const noDistance = "BR,OP1,BP2,AR90.00000,ZE90.00000,SD0.0000",
                      *const tomorrow = "JB,NMSite,DT03-05-2026,TM08:00:00";
    const struct {
        const char *what;
        QStringList lines;
        const char *heights; // of instrument and target, after the re-orientation
        const char *left;
    } rows[] = {
        {"an older file", file({}, alike), "LS,HI1.700,HR1.800", ""},
        {"set up anew at noon", file({}, sevenMillimetres), "LS,HI1.500,HR2.000", "11"},
        {"another day", file({}, lower), "LS,HI1.500,HR2.000", "11"},
        {"an older one, without a distance", file({}, noDistance), "LS,HI1.500,HR2.000", "11"},
        {"our own file", file({same}, alike), "LS,HI1.700,HR1.800", ""},
        {"without a distance, on the same day", file({}, noDistance, "2.000", noDistance), "LS,HI1.700,HR1.800", ""},
        {"and on the next", file({tomorrow}, noDistance, "2.000", noDistance), "LS,HI1.500,HR2.000", "11"},
        {"the prism on a lower pole", file({}, lowerPrism, "1.300"), "LS,HI1.700,HR1.300", ""},
        {"our own file, without a distance", file({same}, noDistance), "LS,HI1.700,HR1.800", ""},
        {"another target in between", file({"LS,HI1.500,HR1.300", "SS,OP1,FP9"}, alike), "LS,HI1.700,HR2.000", "11"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.what);
        const RawEdit edit{RawEdit::Replace, 2, "LS,HI1.7,HR1.8"};
        EXPECT_EQ(changeBy(row.lines, edit).after[row.lines.size() - 4].toStdString(), row.heights);
        EXPECT_EQ(alikeAfter(row.lines, edit), row.left);
    }
}

// The program itself writes a height again after one that was for a single shot. Whoever sets it again himself may be
// right.
TEST(RawEdit, APoleHeightReachesThroughHeightsForOneShot)
{
    const QStringList start{
        "LS,HI1.500,HR1.800", "SS,OP1,FP1", "LS,HI1.500,HR0.000", "SS,OP1,FP2", "LS,HI1.500,HR1.800", "SS,OP1,FP3"};
    const QStringList walls{"--VS,PA1,PB3", "LS,HI1.500,HR0.000", "SS,OP1,FP7", "--VS,PA1,PB3", "SS,OP1,FP8",
        "OF,ZE80.00000,--Vert Angle Offset", "SS,OP1,FP9", "LS,HI1.500,HR1.300", "SS,OP1,FP10", "LS,HI1.500,HR1.800",
        "SS,OP1,FP11"};
    const QStringList later{"LS,HI1.500,HR3.600", "SS,OP1,FP4", "SS,OP1,FP5", "LS,HI1.500,HR1.800", "SS,OP1,FP6"};
    const QStringList lines = QStringList{"BK,OP1,BP2,BS45.00000,BC0.00000"} + start + walls + later;
    const RawEdit edit{RawEdit::Replace, 1, "LS,HI1.500,HR2.000"};
    EXPECT_EQ(changesWith(lines, edit), (Changes{{5, "LS,HI1.500,HR2.000"}, {16, "LS,HI1.500,HR2.000"}}));
    EXPECT_EQ(alikeAfter(lines, edit), "6");
    const RecordedHeights heights(lines);
    EXPECT_EQ(heights.editAt(1).kind, RawEdit::Replace) << "the record with the heights itself";
    for (const char *aloft : {"SS,OP1,FP7", "SS,OP1,FP8", "SS,OP1,FP9"})
        EXPECT_TRUE(heights.at(lines.indexOf(aloft), MeasuredHeight::Target).lines.empty()) << aloft;
    EXPECT_EQ(heights.at(lines.indexOf("SS,OP1,FP10"), MeasuredHeight::Target).height, 1.3);
}

/// The heights that each shot has after the correction, and those that the next one would have.
std::string heightsAfter(const QStringList &lines, const HeightCorrection &correction)
{
    const RecordChange change = changeWith(lines, correction);
    QStringList found;
    QString heights;
    auto inserted = change.inserted.begin();
    for (qsizetype line = 0; line <= lines.size(); ++line) {
        for (; inserted != change.inserted.end() && inserted->first == line; ++inserted)
            heights = inserted->second;
        const QString record = change.after.value(line);
        if (record.startsWith("LS"))
            heights = record;
        else if (record.startsWith("SS") || line == lines.size())
            found << record.section(u',', 2, 2).mid(2) + heights.mid(3).replace(",HR", "/").mid(2);
    }
    return found.join(' ').toStdString();
}

TEST(HeightCorrection, ReachesTheChosenShotsAndLeavesTheOthers)
{
    const QStringList lines{"LS,HI1.500,HR5.000", "OC,OP1", "BK,OP1,BP2,BS45.00000,BC0.00000",
        "SS,OP1,FP1:", "--QM:Replace,PN2:", "JB,NMSite", "SS,OP1,FP2:", "SS,OP1,FP3:", "LS,HI1.500,HR5.200",
        "SS,OP1,FP4:", "LS,HI1.500,HR5.000", "SS,OP1,FP5:"};
    using enum MeasuredHeight::Of;
    const auto following = [&](qsizetype line) { return RecordedHeights(lines).sharing(line, Target); };
    const struct {
        const char *what;
        HeightCorrection correction;
        const char *heights;
    } rows[] = {
        {"one in the middle", {Target, 6.5, {6}},
            "1:1.500/5.000 2:1.500/6.500 3:1.500/5.000 4:1.500/5.200 5:1.500/5.000 1.500/5.000"},
        {"one that had a record for itself", {Target, 6.1234, {9}},
            "1:1.500/5.000 2:1.500/5.000 3:1.500/5.000 4:1.500/6.1234 5:1.500/5.000 1.500/5.000"},
        {"the last one", {Target, 6.5, {11}},
            "1:1.500/5.000 2:1.500/5.000 3:1.500/5.000 4:1.500/5.200 5:1.500/6.500 1.500/5.000"},
        {"several", {Target, 6.5, {3, 7, 9}},
            "1:1.500/6.500 2:1.500/5.000 3:1.500/6.500 4:1.500/6.500 5:1.500/5.000 1.500/5.000"},
        {"with those after it", {Target, 6.5, following(6)},
            "1:1.500/5.000 2:1.500/6.500 3:1.500/6.500 4:1.500/5.200 5:1.500/5.000 1.500/5.000"},
        {"the instrument, which still stands there", {Instrument, 1.6, RecordedHeights(lines).at(9, Instrument).lines},
            "1:1.600/5.000 2:1.600/5.000 3:1.600/5.000 4:1.600/5.200 5:1.600/5.000 1.600/5.000"},
    };
    for (const auto &row : rows)
        EXPECT_EQ(heightsAfter(lines, row.correction), row.heights) << row.what;
    EXPECT_EQ(RecordedHeights(lines).sharingAgain(rows[4].correction), std::vector<qsizetype>{11})
        << "whoever put the pole back may have set it rightly";
    EXPECT_EQ(heightsAfter(lines + QStringList("LS,HI1.500,HR5.100"), rows[5].correction),
        "1:1.600/5.000 2:1.600/5.000 3:1.600/5.000 4:1.600/5.200 5:1.600/5.000 1.600/5.100")
        << "the next shot has the pole that was set for it";
    EXPECT_EQ(RecordedHeights(lines).ofRecord(7)->lines, (std::vector<qsizetype>{7}));
    EXPECT_EQ(RecordedHeights(lines).ofRecord(4)->lines, (std::vector<qsizetype>{6}))
        << "a note is about the shot after it";
    const QStringList ended = lines + QStringList{"--QM:Traits,PN5,--8,2,", "--Next,PN6"};
    EXPECT_EQ(RecordedHeights(ended).ofRecord(13)->lines, (std::vector<qsizetype>{11}))
        << "nothing comes after the note";
    EXPECT_EQ(RecordedHeights(ended).editAt(13).line, 11);
    const QStringList base = QStringList("AH,DC1,MA1.800,ME2,RA1.914") + lines;
    EXPECT_FALSE(RecordedHeights(base).ofRecord(0)) << "the base's antenna is none of the set-up below";
    EXPECT_EQ(RecordedHeights(base).editAt(0).kind, RawEdit::Replace);
    const auto change = changeWith(lines, {Target, 6.5, {6}});
    EXPECT_EQ(change.inserted.front().first, 4) << "a note stays with its record";
}

// The backsights keep the height, so the shots get records of their own.
TEST(HeightCorrection, AsksOfSetUpsThatWereToldTheSameWrongHeight)
{
    const auto day = [](const char *circle, const char *name) {
        return QStringList{"--QM:EndSetup", "LS,HI1.400,HR1.900", "BK,OP1,BP2,BS0.00000,BC0.00000",
            QStringLiteral("BR,OP1,BP2,AR%1.00000,ZE90.00000,SD100.0000").arg(circle),
            QStringLiteral("SS,OP1,FP%1A,AR90.00000,ZE90.00000,SD50.0000,--").arg(name),
            QStringLiteral("SS,OP1,FP%1B,AR90.00000,ZE90.00000,SD60.0000,--").arg(name)};
    };
    const QStringList onAWall{"LS,HI1.400,HR0.000", "SS,OP1,FPW,AR90.00000,ZE90.00000,SD60.0000,--"},
        lines
        = QStringList{"SP,PN1,N 2000.0000,E 1000.0000,EL100.0000,--", "SP,PN2,N 2100.0000,E 1000.0000,EL100.0000,--"}
        + day("0", "1") + day("10", "2") + day("20", "3") + onAWall;
    const qsizetype first = 12; // of the second day
    const struct {
        const char *what;
        std::vector<qsizetype> lines;
        const char *alike;
    } rows[] = {{"the day's pole", {first, first + 1}, "1A 1B 3A 3B"}, {"another one since then", {first + 1}, "3A 3B"},
        {"a slip at one point", {first}, ""}, {"two days' pole", {first, first + 1, first + 6, first + 7}, "1A 1B"}};
    for (const auto &[what, corrected, alike] : rows) {
        SCOPED_TRACE(what);
        const HeightCorrection pole{MeasuredHeight::Target, 1.6, corrected};
        Job job;
        EXPECT_EQ(findConsequences(job.raw, changeWith(lines, pole), nullptr).alike.join(' ').toStdString(), alike);
        EXPECT_EQ(RecordedHeights(lines).includesLatest(pole), corrected.back() == first + 7) << "the next shot";
    }
}

TEST(HeightCorrection, DoesNotAskOfWhatWasMeasuredWithAnotherHeightFromSuchAPoint)
{
    const QStringList lines{"SP,PN1,N 2000.0000,E 1000.0000,EL100.0000,--",
        "SP,PN2,N 2100.0000,E 1000.0000,EL100.0000,--", "LS,HI1.400,HR1.900", "BK,OP1,BP2,BS0.00000,BC0.00000",
        "BR,OP1,BP2,AR0.00000,ZE90.00000,SD100.0000", "SS,OP1,FPA,AR90.00000,ZE90.00000,SD50.0000,--", "--QM:EndSetup",
        "LS,HI1.400,HR1.900", "BK,OP1,BP2,BS0.00000,BC0.00000", "BR,OP1,BP2,AR10.00000,ZE90.00000,SD100.0000",
        "SS,OP1,FPT,AR100.00000,ZE90.00000,SD60.0000,--", "--QM:EndSetup", "LS,HI1.400,HR1.200",
        "BK,OPT,BP1,BS270.00000,BC0.00000", "BR,OPT,BP1,AR0.00000,ZE90.00000,SD60.0000",
        "SS,OPT,FPX,AR90.00000,ZE90.00000,SD30.0000,--", "LS,HI1.400,HR1.900",
        "SS,OPT,FPY,AR90.00000,ZE90.00000,SD40.0000,--"};
    const Consequences found
        = findConsequences(Job().raw, changeWith(lines, {MeasuredHeight::Target, 1.6, {5}}), nullptr);
    EXPECT_EQ(found.alike.join(' ').toStdString(), "T Y");
}

TEST(HeightCorrection, AHeightThatWasCorrectedToTheNextOneStaysItsOwn)
{
    const QStringList lines{"LS,HI1.500,HR1.500", "OC,OP1", "BK,OP1,BP2,BS45.00000,BC0.00000",
        "BR,OP1,BP2,AR0.00000,ZE90.00000,SD100.0000", "--Edited, was: LS,HI1.500,HR1.300", "LS,HI1.500,HR1.500",
        "SS,OP1,FP1:", "SS,OP1,FP2:", "LS,HI1.500,HR1.500", "SS,OP1,FP3:"};
    EXPECT_EQ(RecordedHeights(lines).sharing(6, MeasuredHeight::Target), (std::vector<qsizetype>{6, 7}));
}

// The pole for the points was another one, although the records say the height only once.
TEST(HeightCorrection, ABacksightHasItsPrismForItself)
{
    const QStringList lines{"LS,HI1.500,HR5.000", "OC,OP1", "BK,OP1,BP2,BS45.00000,BC0.00000",
        "BR,OP1,BP2,AR0.00000,ZE90.00000,SD50.0000", "--Observed Hz: 0°00'00\" SD: 50.000m HT: 5.000m",
        "--Measured elevation: 101.000m", "--Elevation error: 1.000m", "SS,OP1,FP1:"};
    HeightCorrection backsight = RecordedHeights(lines).ofRecord(6).value();
    EXPECT_EQ(backsight.of, MeasuredHeight::Backsight);
    EXPECT_EQ(backsight.lines, (std::vector<qsizetype>{2, 3}));
    EXPECT_EQ(backsight.height, 5);
    backsight.height = 6;
    EXPECT_EQ(heightsAfter(lines, backsight), "1:1.500/5.000 1.500/5.000");
    QStringList between = lines;
    between.insert(3, "LS,HI1.500,HR5.500"); // by hand
    EXPECT_EQ(RecordedHeights(between).at(3, MeasuredHeight::Backsight).height, 5.5);
    const RecordChange change = changeWith(lines, backsight);
    EXPECT_EQ(change.inserted.back().first, 7) << "the report stays with its sight";
}

// What was measured from it is right, since its elevation was wrong by as much.
// The same prism on the same backsight is one height, but each day's record leads to that day's instrument.
TEST(HeightCorrection, ABacksightLeadsToItsOwnSetup)
{
    const QString day = "OC,OP1,N 1000.0000,E 2000.0000,EL100.0000,--\nBK,OP1,BP2,BS0.00000,BC0.00000\n"
                        "BR,OP1,BP2,AR0.00000,ZE90.00000,SD30.0000\n";
    const QStringList lines = ("LS,HI1.500,HR1.600\n" + day + "LS,HI1.540,HR1.600\n" + day).trimmed().split('\n');
    const RecordedHeights heights(lines);
    for (const qsizetype sight : {3, 7}) {
        const HeightCorrection backsight = heights.ofRecord(sight).value();
        EXPECT_EQ(backsight.lines.size(), 4U) << "both days";
        EXPECT_EQ(heights.at(heights.setupOf(backsight), MeasuredHeight::Instrument).height, sight == 3 ? 1.5 : 1.54);
    }
}

TEST(HeightCorrection, AFreeStationLiesLowerUnderAHigherInstrument)
{
    const QString used = "--Used for the position, used for the elevation";
    const QStringList lines{"SP,PN1,N 2000.0000,E 1100.0000,EL100.0000,--",
        "SP,PN2,N 2100.0000,E 1000.0000,EL100.0000,--", "LS,HI1.500,HR2.000", used,
        "RS,PN2,CR0.00000,ZE90.00000,SD100.0000", "RS,PN1,CR90.00000,ZE90.00000,SD100.0000",
        "SP,PNF,N 2000.0000,E 1000.0000,EL100.5000,--", "--QM:Measured,PNF", "LS,HI1.500,HR2.000",
        "OC,OPF,N 2000.0000,E 1000.0000,EL100.5000,--", "BK,OPF,BP2,BS0.00000,BC0.00000",
        "BR,OPF,BP2,AR0.00000,ZE90.00000,SD100.0000", "SS,OPF,FP3,AR90.00000,ZE90.00000,SD50.0000,--"};
    HeightCorrection instrument = RecordedHeights(lines).at(10, MeasuredHeight::Instrument);
    instrument.height = 1.6;
    const RecordChange change = changeWith(lines, instrument);
    QStringList expected = lines;
    for (QString &line : expected)
        line.replace("HI1.500", "HI1.600").replace("EL100.5000", "EL100.4000");
    EXPECT_EQ(change.after, expected);
    EXPECT_TRUE(change.inserted.empty());
    Job job;
    const Consequences found = findConsequences(job.raw, change, nullptr);
    EXPECT_EQ(found.firstMoved, QStringList("F"));
    EXPECT_EQ(found.held + found.behind, QStringList());
}

// A new raw data file tells the set-up in force again, but not what was measured from it.
TEST(HeightCorrection, OfASetupInAnotherFileReachesOnlyWhatIsMeasuredHere)
{
    const QStringList again{"--Former,L1.raw", "--QM:SameSetup", "LS,HI1.500,HR2.000", "OC,OPA1", "BK,OPA1,BPCP1,BS0",
        "BR,OPA1,BPCP1,AR0.00000,ZE90.00000,SD50.0000"},
        next{"LS,HI1.600,HR2.000", "OC,OPA2", "BK,OPA2,BPA1,BS0", "BR,OPA2,BPA1,AR0.00000,ZE90.00000,SD50.0000"},
        shot{"SS,OPA1,FP3,AR90.00000,ZE90.00000,SD50.0000,--"};
    const struct {
        const char *name;
        QStringList lines;
        bool isOver;
    } rows[] = {{"the instrument stands there", again, false}, {"it has gone on", again + next, true},
        {"its set-up was dropped", again + QStringList("--QM:EndSetup"), true},
        {"with a shot in this file", again + shot + next, false}};
    for (const auto &[name, lines, isOver] : rows) {
        SCOPED_TRACE(name);
        const auto former
            = RecordedHeights(lines).formerSetupOf(RecordedHeights(lines).at(4, MeasuredHeight::Instrument));
        ASSERT_TRUE(former);
        EXPECT_EQ(former->file, "L1.raw");
        EXPECT_EQ(former->isOver, isOver);
    }
    EXPECT_TRUE(
        RecordedHeights(again + next).formerSetupOf(RecordedHeights(again + next).at(4, MeasuredHeight::Backsight)));
    EXPECT_FALSE(
        RecordedHeights(again + next).formerSetupOf(RecordedHeights(again + next).at(8, MeasuredHeight::Instrument)));
    EXPECT_FALSE(RecordedHeights(again.sliced(2))
                     .formerSetupOf(RecordedHeights(again.sliced(2)).at(2, MeasuredHeight::Instrument)));
}

// The pole was drawn out behind the backsight. A new raw data file tells the set-up again behind its points.
TEST(HeightCorrection, OfTheLastPointsIsNotThatOfTheirBacksight)
{
    const QStringList setup{"LS,HI1.500,HR1.600", "OC,OP1,N 2000.0000,E 1000.0000,EL100.0000,--",
        "BK,OP1,BP2,BS0.00000,BC0.00000", "BR,OP1,BP2,AR0.00000,ZE90.00000,SD100.0000"},
        shots{"SS,OP1,FP3,AR90.00000,ZE90.00000,SD50.0000,--", "SS,OP1,FP4,AR90.00000,ZE90.00000,SD60.0000,--"},
        lines = setup + shots + QStringList{"--Former,L1.raw", "--QM:SameSetup"} + setup
        + QStringList("SS,OP1,FP5,AR90.00000,ZE90.00000,SD70.0000,--");
    const std::vector<qsizetype> shared = RecordedHeights(lines).sharing(5, MeasuredHeight::Target);
    EXPECT_EQ(shared, (std::vector<qsizetype>{5, 12}));
    const RecordChange change = changeWith(lines, {MeasuredHeight::Target, 2, shared});
    EXPECT_EQ(change.after, lines);
    const std::vector<std::pair<qsizetype, QString>> inserted{
        {5, "LS,HI1.500,HR2.000"}, {12, "LS,HI1.500,HR2.000"}, {13, "LS,HI1.500,HR1.600"}};
    EXPECT_EQ(change.inserted, inserted);
    Job job;
    const Correction byRecord{.inserted = {{5, "LS,HI1.500,HR2.000"}}};
    EXPECT_EQ(correct(job.raw, lines, byRecord, nullptr).change().after, lines);
}

// Whoever corrects the prism on the backsight is asked about the next shot, unless points were measured since.
TEST(HeightCorrection, OfTheBacksightMayBeThatOfTheNextPoint)
{
    const QStringList setup{"LS,HI1.500,HR1.600", "OC,OP1,N 2000.0000,E 1000.0000,EL100.0000,--",
        "BK,OP1,BP2,BS0.00000,BC0.00000", "BR,OP1,BP2,AR0.00000,ZE90.00000,SD100.0000"},
        shot{"SS,OP1,FP3,AR90.00000,ZE90.00000,SD50.0000,--"};
    const struct {
        const char *name;
        QStringList lines;
        bool isOfNext;
    } rows[] = {{"just set up", setup, true}, {"with a point", setup + shot, false},
        {"told again behind it", setup + shot + QStringList("--QM:SameSetup") + setup, false}};
    for (const auto &[name, lines, isOfNext] : rows) {
        const RecordedHeights heights(lines);
        EXPECT_EQ(heights.includesLatest(heights.at(2, MeasuredHeight::Backsight)), isOfNext) << name;
    }
}

// A new raw data file tells the positions of the one before again.
TEST(HeightCorrection, OfYesterdaysPoleIsThatOfTheNextPoint)
{
    const QStringList position{"EP,TM0,LA51.0,LN-115.0,HT1300.0,RN0,RE0,RV0", "GS,PNG,N 1.0000,E 2.0000,EL3.0000,--"},
        again{"--QM:Rename,PNG,--H", "DP,PNG", "SP,PNH,N 1.0000,E 2.0000,EL3.0000,--", "--Former,L1.raw", position[0],
            "GS,PNH,N 1.0000,E 2.0000,EL3.0000,--"},
        lines = QStringList("AH,DC2,MA1.800,ME2,RA1.913") + position + again;
    const HeightCorrection pole{MeasuredHeight::Antenna, 2, {1}};
    EXPECT_TRUE(RecordedHeights(lines).includesLatest(pole));
    EXPECT_EQ(RecordedHeights(lines).sharing(1, MeasuredHeight::Antenna), std::vector<qsizetype>({1}));
    const QStringList anew = lines + QStringList("--QM:Replace,PNH") + again.last(2);
    EXPECT_FALSE(RecordedHeights(anew).includesLatest(pole)) << "it was measured once more";
}

// The second set-up stands on the same point, and its record tells an elevation that the point table has rounded.
TEST(HeightCorrection, FollowsRenamedPointsAndLeavesAnotherInstrumentAlone)
{
    const QStringList found{"SP,PN1,N 2000.0000,E 1100.0000,EL100.0000,--",
        "SP,PN2,N 2100.0000,E 1000.0000,EL100.0000,--", "LS,HI1.500,HR2.000", "RS,PN1,CR90.00000,ZE90.00000,SD100.0000",
        "RS,PN2,CR0.00000,ZE90.00000,SD100.0000", "SP,PNF,N 2000.0000,E 1000.0000,EL100.4999,--"};
    const QStringList renamed{"--QM:Rename,PNF,--Z", "DP,PNF", "SP,PNZ,N 2000.0000,E 1000.0000,EL100.5000,--",
        "--QM:Rename,PN2,--F", "DP,PN2", "SP,PNF,N 2100.0000,E 1000.0000,EL100.0000,--"};
    const auto setUp = [](const char *heights, const char *station, const char *backsight) {
        const QString points = QStringLiteral(",OP%1,BP%2,").arg(station, backsight);
        return QStringList{heights, QStringLiteral("OC,OP%1,N 2000.0000,E 1000.0000,EL100.5000,--").arg(station),
            "BK" + points + "BS0.00000,BC0.00000", "BR" + points + "AR0.00000,ZE90.00000,SD100.0000",
            QStringLiteral("SS,OP%1,FP3,AR90.00000,ZE90.00000,SD50.0000,--").arg(station)};
    };
    const auto corrected = [](const QStringList &lines, qsizetype shot) {
        HeightCorrection instrument = RecordedHeights(lines).at(shot, MeasuredHeight::Instrument);
        instrument.height = 1.6;
        return changeWith(lines, instrument).after;
    };
    const QStringList before = found + setUp("LS,HI1.500,HR2.000", "F", "2") + renamed;
    QStringList lines = before + setUp("LS,HI1.500,HR2.000", "Z", "F"), expected = lines;
    for (QString &line : expected) {
        line.replace("HI1.500", "HI1.600").replace("EL100.5000", "EL100.4000").replace("EL100.4999", "EL100.3999");
    }
    for (const qsizetype shot : {10, 21})
        EXPECT_EQ(corrected(lines, shot).join('\n').toStdString(), expected.join('\n').toStdString());

    lines = before + QStringList("--QM:EndSetup") + setUp("LS,HI1.700,HR2.000", "Z", "F");
    expected = lines;
    expected[18].replace("HI1.700", "HI1.600");
    EXPECT_EQ(corrected(lines, 21).join('\n').toStdString(), expected.join('\n').toStdString());
}

TEST(HeightCorrection, EndsNoOtherOneOnceItIsTakenBack)
{
    Job job;
    QFile file(job.path());
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("LS,HI1.500,HR5.000\nBK,OP1,BP2,BS45.00000,BC0.00000\nSS,OP1,FP1:\nSS,OP1,FP2:\nSS,OP1,FP3:\n");
    file.close();
    ASSERT_FALSE(job.raw.OpenFile(job.path()));
    QStringList lines;
    for (const double height : {1.8, 5.0}) {
        ASSERT_FALSE(readRawLines(job.raw, lines));
        const HeightCorrection one{MeasuredHeight::Target, height, {lines.indexOf("SS,OP1,FP2:")}};
        ASSERT_FALSE(applyHeightCorrection(job.raw, one, nullptr));
    }
    ASSERT_FALSE(readRawLines(job.raw, lines));
    const auto shared = RecordedHeights(lines).sharing(lines.indexOf("SS,OP1,FP1:"), MeasuredHeight::Target);
    EXPECT_EQ(countMeasured(lines, shared), 3);
}

// Of most of them only the results were kept, and the gone point may come back.
TEST(HeightCorrection, KnowsWhatNobodyCanChooseBesideTheChosenPoints)
{
    OpenProject project;
    for (const char *name : {"A1", "A2", "other"}) {
        Pnt point(0, 0, 0);
        point.name = name;
        project.store(point);
    }
    const auto stake = [](const char *name) { return QString("DE,PN%1,N 1020.000,E 2020.000,EL100.256,--").arg(name); };
    const QString shot = "SK,OP1,FP,AR39,ZE88,SD31";
    const QStringList lines{"LS,HI1.500,HR1.600", "BK,OP1,BP2,BS0.00000,BC0.00000", stake("first"), shot, "SS,OP1,FPA1",
        "SS,OP1,FPother", "CF,ST4.000,OD0,OL0.000", "DE,PN,N 1024.000,E 2020.000,EL100.256,--H1-H2", shot, stake("H1"),
        shot, "SS,OP1,FPgone", "LS,HI1.500,HR2.000", stake("otherwise"), shot, "LS,HI1.500,HR1.600", "SS,OP1,FPA2",
        stake("last"), shot, "SS,OP1,FPother", stake("far"), shot};
    const RecordedHeights heights(lines);
    const auto beside = [&](const std::vector<qsizetype> &chosen) {
        QStringList names;
        for (const qsizetype line :
            heights.unlistedBeside({MeasuredHeight::Target, 1.8, chosen}, project.project.points()))
            names << heights.pointOf(line);
        return names.join(u'|').toStdString();
    };
    EXPECT_EQ(beside({4, 16}), "stake of first|stake of 4.000|stake of H1|gone|stake of last");
    EXPECT_EQ(beside({4}), "") << "this one alone";
}

TEST(HeightCorrection, NamesOnlyPointsThatThePoleWasOn)
{
    const QStringList lines{"LS,HI1.500,HR1.600", "BK,OP1,BP0,BS0.00000,BC0.00000",
        "BR,OP1,BP0,AR0.00000,ZE90.00000,SD40.0000", "SS,OP1,FP3,AR90.00000,ZE90.00000,SD50.0000,--",
        "--SI,PNwall,AR90.00000,ZE90.00000,SD60.0000", "SP,PNwall,N 1.0000,E 2.0000,EL3.0000,--",
        "JB,NMSite,DT03-05-2027,TM08:00:00", "--note", "SS,OP1,FP4,AR90.00000,ZE90.00000,SD50.0000,--"};
    const RecordedHeights heights(lines);
    QStringList names;
    for (const qsizetype line : heights.sharing(3, MeasuredHeight::Target))
        names << heights.pointOf(line);
    EXPECT_EQ(names.join(' ').toStdString(), "3 wall 4");
    const QStringList staked{"AH,DC2,MA1.800,ME2,RA1.800", "DE,PNoak,N 1.0000,E 2.0000,EL3.0000,--", "SD,ND0,ED0,LD0",
        "EP,TM0,LA51.0,LN-115.0,HT1300.0,RN0,RE0,RV0", "GK,PN,N 1.0000,E 2.0000,EL3.0000,--"};
    EXPECT_EQ(RecordedHeights(staked).pointOf(3).toStdString(), "stake of oak");
}

TEST(HeightCorrection, CountsThePointsThatAreStillThere)
{
    const QStringList lines{"LS,HI1.500,HR2.000", "BK,OP1,BP2,BS45.00000,BC0.00000", "SS,OP1,FP1", "SS,OP1,FP2",
        "DP,PN2", "SS,OP1,FP3", "SK,OP1,FP", "--QM:Rename,PN3,--4", "DP,PN3", "SP,PN4", "--QM:Replace,PN1",
        "SS,OP1,FP1"};
    EXPECT_EQ(countMeasured(lines, {1, 2, 3, 5, 6}), 2) << "the renamed one and the stake";
    const QStringList stones{"LS,HI1.500,HR2.000", "BK,OP1,BP2,BS45.00000,BC0.00000", "SS,OP1,FP1", "SS,OP1,FP2",
        "--KeptElevation,PN1", "--QM:Replace,PN1", "SP,PN1", "--QM:Replace,PN2", "SP,PN2"};
    EXPECT_EQ(countMeasured(stones, {1, 2, 3}), 1) << "a registry's list has only moved it in plan";
}

// For readers that do not compute, such as an office that imports the SP records.
TEST(HeightCorrection, RecordsThatTellAPlaceAgainFollow)
{
    Job job;
    job.state.scale.dcalc_applyScaleFactor(true);
    const QStringList written{"SP,PN1,N 2000.0000,E 1000.0000,EL100.0000,--",
        "SP,PN2,N 2100.0000,E 1000.0000,EL100.0000,--", "LS,HI1.650,HR1.600",
        "OC,OP1,N 2000.0000,E 1000.0000,EL100.0000,--", "BK,OP1,BP2,BS0.00000,BC0.00000", "CF,EL100.0500,GD100.5000",
        "DE,PNH1,N 2000.000,E 1020.000,EL100.500,--HOUSE", "SD,ND0.000,ED0.000,LD0.450", "--QM:Replace,PNH5",
        "SK,OP1,FPH5,AR90.00000,ZE90.00000,SD20.0000,--", "--QM:Keep,PNH5",
        "SP,PNH5,N 2000.0000,E 1020.0000,EL100.0500,--", "TR,OP1,FP3,AR90.00000,ZE90.00000,SD50.0000,--",
        "SS,OP1,FP4,AR180.00000,ZE90.00000,SD50.0000,--", "--QM:Keep,PN3",
        "SP,PN3,N 2000.0000,E 1050.0000,EL100.0500,--NAIL", "--QM:Keep,PN4",
        "SP,PN4,N 1950.0000,E 1000.0000,EL100.0500,--", "--QM:Keep,PN2", "SP,PN2,N 2100.0000,E 1000.0000,EL100.0000,--",
        "LS,HI1.500,HR1.600", "RS,PN4,CR0.00000,ZE90.00000,SD50.0000", "RS,PN2,CR90.00000,ZE90.00000,SD50.0000",
        "SP,PNfree,N 1970.0000,E 1020.0000,EL100.1500,--", "LS,HI1.500,HR1.600",
        "OC,OP3,N 2000.0000,E 1050.0000,EL100.0500,--", "BK,OP3,BP1,BS270.00000,BC0.00000",
        "--SI,PN5,AR90.00000,ZE90.00000,SD10.0000", "SP,PN5,N 2010.0000,E 1050.0000,EL99.9500,--CORNER"};
    ASSERT_FALSE(job.raw.BackupFile(written));
    const auto correct = [&job](double height) {
        QStringList lines;
        EXPECT_FALSE(readRawLines(job.raw, lines));
        HeightCorrection correction
            = RecordedHeights(lines).at(lines.indexOf(QRegularExpression("^SK.*")), MeasuredHeight::Instrument);
        correction.height = height;
        const Consequences found = findConsequences(job.raw, changeWith(lines, correction), nullptr);
        EXPECT_FALSE(applyHeightCorrection(job.raw, correction, nullptr));
        EXPECT_FALSE(readRawLines(job.raw, lines));
        lines.removeIf([](const QString &line) { return line.startsWith("--Edited") || line.startsWith("--Heights"); });
        return std::pair(lines, (found.held + found.behind).join(' ').toStdString());
    };
    QStringList expected = written;
    for (const auto &[before, now] : std::initializer_list<std::pair<const char *, const char *>>{
             {"HI1.650", "HI1.550"}, {"EL100.0500,--", "EL99.9500,--"}, {"EL99.9500,--CORNER", "EL99.8500,--CORNER"}})
        expected.replaceInStrings(before, now);
    EXPECT_EQ(correct(1.55), std::pair(expected, std::string("free")));
    EXPECT_EQ(correct(1.65), std::pair(written, std::string())) << "taken back, and all is right again";
    QStringList lines = written;
    ASSERT_FALSE(job.raw.BackupFile(lines));
    ASSERT_FALSE(
        applyRawEdit(job.raw, {RawEdit::Replace, lines.indexOf("LS,HI1.650,HR1.600"), "LS,HI1.550,HR1.600"}, lines));
    lines.removeIf([](const QString &line) { return line.startsWith("--Edited"); });
    EXPECT_EQ(lines, expected) << "the same by the record itself";
}

// An adjusted point stays where it is. Whether that is right depends on the heights that it was adjusted with.
TEST(HeightCorrection, NamesAdjustedPointsOnlyWhileTheirHeightsAreOthers)
{
    Job job;
    QFile file(job.path());
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("SP,PN1,N 2000.0000,E 1000.0000,EL100.0000,--\nSP,PN2,N 2100.0000,E 1000.0000,EL100.0000,--\n"
               "LS,HI1.500,HR2.000\nOC,OP1,N 2000.0000,E 1000.0000,EL100.0000,--\n"
               "BK,OP1,BP2,BS0.00000,BC0.00000\nTR,OP1,FP3,AR90.00000,ZE90.00000,SD50.0000,--\n");
    file.close();
    ASSERT_FALSE(job.raw.OpenFile(job.path()));
    const auto adjust = [&job](double elevation) { job.raw.WriteAddPoint(makePoint("3", 1050, 2000, elevation)); };
    const auto namedAfter = [&job](double instrumentHeight) {
        QStringList lines;
        EXPECT_FALSE(readRawLines(job.raw, lines));
        HeightCorrection correction
            = RecordedHeights(lines).at(lines.indexOf(QRegularExpression("^TR.*")), MeasuredHeight::Instrument);
        correction.height = instrumentHeight;
        const Consequences found = findConsequences(job.raw, changeWith(lines, correction), nullptr);
        EXPECT_FALSE(applyHeightCorrection(job.raw, correction, nullptr));
        return (found.held + found.behind).join(' ').toStdString();
    };
    adjust(99.49);
    EXPECT_EQ(namedAfter(1.6), "3");
    EXPECT_EQ(namedAfter(1.5), "") << "as it was adjusted";
    EXPECT_EQ(namedAfter(1.6), "3") << "once more";
    adjust(99.59);
    EXPECT_EQ(namedAfter(1.5), "3") << "adjusted anew with the other height";
    EXPECT_EQ(namedAfter(1.6), "");
    QFile::remove(job.folder.filePath("site_bak1.raw"));
    EXPECT_EQ(namedAfter(1.5), "3");
}

// Another antenna, the base's and one that tells its true height already stay.
TEST(HeightCorrection, RaisesThePhaseCentreOfOneAntenna)
{
    const QStringList lines{"AH,DC2,MA2.000,ME2,RA2.000", "AH,DC2,MA1.800,ME2,RA1.800", "AH,DC2,MA2.000,ME2,RA2.085",
        "AH,DC1,MA1.500,ME2,RA1.500", "AH,DC2,MA2.000,ME2,RA2.060"};
    const Correction correction = correctionOfTrueHeights(lines, 0.06, [](double measured) { return measured + 0.06; });
    const std::map<qsizetype, QString> right{{0, "AH,DC2,MA2.000,ME2,RA2.060"}, {1, "AH,DC2,MA1.800,ME2,RA1.860"}};
    EXPECT_EQ(correction.given, right);
}

TEST(HeightCorrection, RaisesTheChosenGnssPointsAlone)
{
    const QStringList lines{"AH,DC2,MA2.000,ME2,RA2.080", "EP,TM1,LA48,LN11,HT500.0000,RH0,RV0",
        "GS,PN1,N 1.0000,E 2.0000,EL450.0000,--", "EP,TM1,LA48,LN11,HT600.0000,RH0,RV0",
        "GS,PN2,N 1.0000,E 2.0000,EL550.0000,--", "AP,PN1,N 1.0000,E 2.0000,EL453.0000,--"};
    const RecordChange change = changeWith(lines, {MeasuredHeight::Antenna, 1.8, {1}});
    const std::vector<std::pair<qsizetype, QString>> inserted{{1, "AH,DC2,MA1.800,ME2,RA1.880"}, {3, lines[0]}};
    EXPECT_EQ(change.inserted, inserted);
    QStringList raised = lines;
    raised[1].replace("500.0", "500.2");
    raised[2].replace("450.0", "450.2");
    raised[5].replace("453.0", "453.2");
    EXPECT_EQ(change.after, raised);
    EXPECT_EQ(RecordedHeights(lines).sharing(1, MeasuredHeight::Antenna), (std::vector<qsizetype>{1, 3}));
    const QStringList toldAgain{"AH,DC2,MA2.100,ME2,RA2.180", lines[1], "--QM:TakeBack,PN1", lines[2], lines[0]};
    const QStringList again = lines.first(3) + toldAgain + lines.sliced(3);
    EXPECT_EQ(RecordedHeights(again).sharing(1, MeasuredHeight::Antenna), (std::vector<qsizetype>{1, 8}))
        << "nothing was measured with the other one";
    Job job;
    const Consequences found = findConsequences(job.raw, change, nullptr);
    EXPECT_EQ(found.firstMoved, QStringList("1"));
    EXPECT_EQ(found.held, QStringList());
}

// It tells the positions again that were measured in the one before, without an antenna of its own.
TEST(HeightCorrection, ANewFileLeadsToThePositionThatWasMeasured)
{
    const QStringList position{"EP,TM1,LA48,LN11,HT500.0000,RH0,RV0", "GS,PN1,N 1.0000,E 2.0000,EL450.0000,--"};
    QStringList lines = QStringList("AH,DC2,MA2.000,ME2,RA2.080") + position;
    lines += {"--QM:Rename,PN1,--A", "DP,PN1", "SP,PNA,N 1.0000,E 2.0000,EL450.0000,--", "--Former,Site.raw"};
    lines += position;
    lines.last().replace("PN1", "PNA");
    lines += position; // another point 1
    for (const auto &[record, measured] : {std::pair<qsizetype, qsizetype>{8, 1}, {7, 1}, {10, 9}})
        EXPECT_EQ(RecordedHeights(lines).ofRecord(record)->lines, std::vector{measured}) << record;
    EXPECT_EQ(RecordedHeights(lines).sharing(1, MeasuredHeight::Antenna), (std::vector<qsizetype>{1, 9}));
}

TEST(RawEdit, KnowsWhereElseItsPointWasTyped)
{
    const QString place = "SP,PN2,N 1100.0000,E 2000.%1,EL100.0000,--";
    const QStringList lines{place.arg("8000"), "--QM:Replace,PN2", place.arg("2000"),
        "SP,PN1,N 1.0000,E 2.0000,EL3.0000,--", "--QM:Replace,PN2", place.arg("5000"), "--QM:TakeBack,PN2",
        place.arg("2000"), "DP,PN2", place.arg("9000")};
    using Others = std::map<qsizetype, qsizetype>;
    EXPECT_EQ(otherPlacesOf(lines, {2}), (Others{{0, 2}}));
    EXPECT_EQ(otherPlacesOf(lines, {0}), (Others{{2, 0}, {7, 0}}));
    EXPECT_TRUE(otherPlacesOf(lines, {3}).empty());
    EXPECT_TRUE(otherPlacesOf(lines, {9}).empty()) << "another point";
}

// The office has corrected point 2 since, on which nothing rested until then.
TEST(RawEdit, KnowsThePlacesOfTheSetupThatItNamesAnew)
{
    const QStringList lines{"SP,PN1,N 1.0000,E 2.0000,EL3.0000,--", "SP,PN2,N 1100.0000,E 2000.8000,EL100.0000,--",
        "SP,PN4,N 9.0000,E 8.0000,EL7.0000,--", "BK,OP1,BP4,BS0.00000,BC0.00000",
        "SP,PN2,N 1100.0000,E 2000.0000,EL100.0000,--"};
    const auto placesWith = [&lines](const char *now) { return placesOfSetup(lines, {RawEdit::Replace, 3, now}); };
    EXPECT_EQ(placesWith("BK,OP1,BP2,BS0.00000,BC0.00000"), std::vector<qsizetype>{1});
    EXPECT_EQ(placesWith("BK,OP2,BP1,BS0.00000,BC0.00000"), (std::vector<qsizetype>{1, 0}));
    EXPECT_TRUE(placesWith("BK,OP1,BP4,BS1.00000,BC0.00000").empty());
    EXPECT_EQ(otherPlacesOf(lines, {1}), (std::map<qsizetype, qsizetype>{{4, 1}}));
}

// A new raw data file tells the mark of a base like a point of the rover.
TEST(HeightCorrection, OfTheRoversPoleLeavesTheBaseAlone)
{
    const QString epoch = "EP,TM1,LA48,LN11,HT500.0000,RH0,RV0", point = "GS,PN%1,N 1.0000,E 2.0000,EL450.0000,--";
    const QStringList lines{"AH,DC1,MA1.600,ME2,RA1.600", "BP,PNNAIL,LA48,LN11,HT500.0000,SG0", point.arg("NAIL"),
        "AH,DC2,MA2.000,ME2,RA2.000", epoch, point.arg("G"), "--Former,L1.raw", "--Heard,NR0,--Mark", epoch,
        point.arg("NAIL"), "--Heard,NR0", epoch, point.arg("G")};
    EXPECT_EQ(RecordedHeights(lines).sharing(4, MeasuredHeight::Antenna), std::vector<qsizetype>{4});
    const auto heights = findMeasuredHeights(
        [&lines](const CTDSRaw::Reader &reader) {
            for (qsizetype line = 0; line < lines.size(); ++line)
                reader(line + 1, lines[line].toUtf8(), false);
            return std::optional<Failure>();
        },
        {"NAIL", "G"});
    EXPECT_EQ(heights["G"].of, MeasuredHeight::Antenna);
    EXPECT_EQ(heights["NAIL"].of, MeasuredHeight::Base);
    EXPECT_EQ(heights["NAIL"].height, 1.6);
}

// Its sight stands in a note, which holds for the next record alone.
TEST(RawEdit, InsertedHeightsReachACornerThatWasFoundFromSeveralSights)
{
    const QStringList lines{"SP,PN1,N 2000.0000,E 1000.0000,EL100.0000,--", "LS,HI1.500,HR0.000",
        "BK,OP1,BP0,BS0.00000,BC0.00000", "--SI,PN7,AR90.00000,ZE90.00000,SD50.0000",
        "SP,PN7,N 2000.0000,E 1050.0000,EL101.5000,--"};
    const RawEdit edit{RawEdit::InsertHeights, 4, "LS,HI1.500,HR0.200"};
    Job job;
    EXPECT_EQ(
        findConsequences(job.raw, correctedBy(job.raw, lines, edit).change(), nullptr).firstMoved, QStringList("7"));
    QFile file(job.path());
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(lines.join('\n').toUtf8() + '\n');
    file.close();
    ASSERT_FALSE(job.raw.OpenFile(job.path()));
    QStringList changed;
    ASSERT_FALSE(applyRawEdit(job.raw, edit, changed));
    EXPECT_NEAR(job.replay(ReplayMode::RecomputeAll).points.back().record.z, 101.3, 1e-9);
}

// It hangs below its rim until its own coordinates are corrected.
TEST(RawEdit, AnInvertFollowsItsRimUntilItIsCorrectedItself)
{
    const auto place = [](const char *name, double elevation) {
        return QStringLiteral("SP,PN%1,N 2000.0000,E 1000.0000,EL%2,--").arg(name).arg(elevation, 0, 'f', 4);
    };
    Job job;
    QFile file(job.path());
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write((place("rim", 100) + "\n--Computed,PNinvert,FPrim\n--OS,OPrim,FPinvert,ND0.000,ED0.000,LD2.500\n"
        + place("invert", 97.5) + '\n')
                   .toUtf8());
    file.close();
    ASSERT_FALSE(job.raw.OpenFile(job.path()));
    const struct {
        const char *name;
        double corrected;
        const char *moved, *held;
        double invert;
    } rows[]
        = {{"rim", 101, "rim invert", "", 98.5}, {"invert", 98, "invert", "", 98}, {"rim", 102, "rim", "invert", 98}};
    for (const auto &[name, corrected, moved, held, invert] : rows) {
        SCOPED_TRACE(corrected);
        QStringList lines;
        ASSERT_FALSE(readRawLines(job.raw, lines));
        const QString record = QStringLiteral("SP,PN%1,").arg(name);
        const auto line = std::ranges::find_if(lines, [&](const QString &each) { return each.startsWith(record); });
        const RawEdit edit{RawEdit::Replace, line - lines.begin(), place(name, corrected)};
        const Consequences found = findConsequences(job.raw, correctedBy(job.raw, lines, edit).change(), nullptr);
        EXPECT_EQ(found.firstMoved.join(' ').toStdString(), moved);
        EXPECT_EQ(found.held.join(' ').toStdString(), held);
        ASSERT_FALSE(applyRawEdit(job.raw, edit, lines));
        EXPECT_EQ(job.replay(ReplayMode::RecomputeAll).points.back().record.z, invert);
        EXPECT_TRUE(lines.contains(place("invert", invert)));
    }
}

// He put the height back first, and then the other one above it.
TEST(RawEdit, APoleHeightEndsWhereTheSameOneWasPutAgain)
{
    const QString note = "--" + QString(recordWords::heightsInserted);
    const QStringList lines{"LS,HI1.500,HR5.000", "BK,OP1,BP2,BS45.00000,BC0.00000", "SS,OP1,FP1", note,
        "LS,HI1.500,HR5.000", "SS,OP1,FP2"};
    EXPECT_EQ(changesWith(lines, {RawEdit::InsertHeights, 2, "LS,HI1.500,HR6.500"}), Changes());
    EXPECT_EQ(
        changesWith(lines, {RawEdit::InsertHeights, 2, "LS,HI1.600,HR5.000"}), (Changes{{4, "LS,HI1.600,HR5.000"}}));
    QStringList unused = lines; // the pole was taken again before anything was measured
    unused.insert(5, "LS,HI1.500,HR5.000");
    EXPECT_EQ(changesWith(unused, {RawEdit::InsertHeights, 2, "LS,HI1.500,HR6.500"}),
        (Changes{{4, "LS,HI1.500,HR6.500"}, {5, "LS,HI1.500,HR6.500"}}));
}

// An earlier correction has put the pole's height there, and then the instrument was moved.
TEST(RawEdit, HeightsThatNothingWasMeasuredWithAreOfTheInstrumentBefore)
{
    QStringList lines{"LS,HI1.500,HR5.000", "BK,OP1,BP2,BS45.00000,BC0.00000", "SS,OP1,FP1", "LS,HI1.500,HR5.200",
        "--QM:EndSetup", "LS,HI1.600,HR5.000", "OC,OP2", "BK,OP2,BP1,BS45.00000,BC0.00000"};
    EXPECT_EQ(changesWith(lines, {RawEdit::Replace, 0, "LS,HI1.700,HR5.000"}), (Changes{{3, "LS,HI1.700,HR5.200"}}));
    lines[4] = ReplayNote{ReplayNote::SameSetup}.line();
    EXPECT_EQ(changesWith(lines, {RawEdit::Replace, 0, "LS,HI1.500,HR6.000"}), (Changes{{5, "LS,HI1.600,HR6.000"}}));
}

TEST(RawEdit, AScaleFactorReachesThroughEachOpeningUntilAnotherOne)
{
    const QStringList lines{"MO,AD0,UN1,SF1.000000,EC0,EO0.0,AU0", "SP,PN1", "MO,AD0,UN1,SF1.0,EC0,EO0.0,AU0",
        "MO,AD0,UN1,SF0.999500,EC0,EO0.0,AU0", "MO,AD0,UN1,SF1.000000,EC0,EO0.0,AU0"};
    EXPECT_EQ(changesWith(lines, {RawEdit::Replace, 0, "MO,AD0,UN1,SF0.9996,EC1,EO0.0,AU0"}),
        (Changes{{2, "MO,AD0,UN1,SF0.9996,EC1,EO0.0,AU0"}, {3, "MO,AD0,UN1,SF0.999500,EC1,EO0.0,AU0"},
            {4, "MO,AD0,UN1,SF1.000000,EC1,EO0.0,AU0"}}));
}

TEST(RawEdit, TheHeightOfAGnssPointIsOneInAllItsRecords)
{
    const QStringList lines{"AH,DC2,MA2.000,ME2,RA2.080", "EP,TM1,LA48,LN11,HT500.0000,RH0,RV0",
        "GS,PN1,N 1.0000,E 2.0000,EL450.0000,--", "OC,OP1,N 1.0000,E 2.0000,EL450.0000,--",
        "AP,PN1,N 1.0000,E 2.0000,EL453.0000,--", "--QM:Rename,PN1,--A", "OC,OPA,N 1.0000,E 2.0000,EL453.0000,--",
        "EP,TM1,LA48,LN11,HT600.0000,RH0,RV0", "GS,PN2,N 1.0000,E 2.0000,EL550.0000,--", "--QM:Replace,PNA",
        "SP,PNA,N 1.0000,E 2.0000,EL450.0000,--", "AH,DC2,MA2.000,ME2,RA2.000", "EP,TM1,LA48,LN11,HT700.0000,RH0,RV0",
        "GS,PN3,N 1.0000,E 2.0000,EL650.0000,--"};
    const auto heights = [](const QStringList &records) {
        QStringList found;
        for (const QString &record : records)
            found << record.section(u',', 4, 4).mid(2);
        return found;
    };
    const auto with = [&](std::map<int, const char *> changes) {
        QStringList expected = heights(lines);
        for (const auto &[line, height] : changes)
            expected[line] = height;
        return expected.join(' ').toStdString();
    };
    const struct {
        RawEdit edit;
        std::map<int, const char *> follow;
    } rows[] = {
        {{RawEdit::Replace, 1, "EP,TM1,LA48,LN11,HT500.5,RH0,RV0"},
            {{2, "450.5000"}, {3, "450.5000"}, {4, "453.5000"}, {6, "453.5000"}}},
        {{RawEdit::Replace, 2, "GS,PN1,N 1.0000,E 2.0000,EL449,--"},
            {{1, "499.0000"}, {3, "449.0000"}, {4, "452.0000"}, {6, "452.0000"}}},
        {{RawEdit::Replace, 4, "AP,PN1,N 1.0000,E 2.0000,EL454,--"},
            {{1, "501.0000"}, {2, "451.0000"}, {3, "451.0000"}, {6, "454.0000"}}},
        {{RawEdit::Replace, 10, "SP,PNA,N 1.0000,E 2.0000,EL449,--"}, {}},
        {{RawEdit::Replace, 2, "GS,PN7,N 1.0000,E 2.0000,EL449,--"}, {{3, "449.0000"}}}, // it stood on 7
        {{RawEdit::Replace, 0, "AH,DC2,MA2.000,ME2,RA2.180"},
            {{1, "499.9000"}, {2, "449.9000"}, {3, "449.9000"}, {4, "452.9000"}, {6, "452.9000"}, {7, "599.9000"},
                {8, "549.9000"}}},
        {{RawEdit::InsertHeights, 7, "AH,DC2,MA1.8,ME2,RA1.880"}, {{7, "600.2000"}, {8, "550.2000"}}},
    };
    for (const auto &row : rows) {
        QStringList after = changeBy(lines, row.edit).after;
        if (row.edit.kind == RawEdit::Replace)
            after[row.edit.line] = lines[row.edit.line];
        EXPECT_EQ(heights(after).join(' ').toStdString(), with(row.follow)) << qPrintable(row.edit.text);
    }

    QStringList again = lines;
    again.insert(7, lines[0]); // after a restart
    again << lines[0] << "EP,TM1,LA48,LN11,HT700.0000,RH0,RV0"
          << "GS,PN4,N 1.0000,E 2.0000,EL650.0000,--"; // and after another antenna
    const RawEdit antenna{RawEdit::Replace, 0, "AH,DC2,MA2.100,ME2,RA2.180"};
    EXPECT_EQ(changeBy(again, antenna).after[7], antenna.text);
    EXPECT_EQ(changeBy(again, antenna).after[9], "GS,PN2,N 1.0000,E 2.0000,EL549.9000,--");
    EXPECT_EQ(alikeAfter(again, antenna), "3 4") << "the pole may have been the same under both antennas";

    EXPECT_EQ(RecordedHeights(lines).editAt(8).text, lines[0]);
    EXPECT_EQ(RecordedHeights(lines).editAt(8).line, 7);
    EXPECT_EQ(RecordedHeights(lines).editAt(10).text, "LS,HI0.000,HR0.000");
    EXPECT_EQ(withTrueHeight(lines[0], "AH,DC2,MA1.800,ME2,RA2.080"), "AH,DC2,MA1.800,ME2,RA1.880");
}

// As where the geoid ends. The records mark a missing height with a number.
TEST(RawEdit, AMissingHeightOfAGnssPointIsNotRaised)
{
    const QStringList lines{"AH,DC2,MA2.000,ME2,RA2.000", "EP,TM1,LA48,LN11,HT500.0000,RH0,RV0",
        "GS,PN1,N 1.0000,E 2.0000,EL-99999999.0000,--"};
    EXPECT_EQ(changesWith(lines, {RawEdit::Replace, 0, "AH,DC2,MA1.800,ME2,RA1.800"}),
        (Changes{{1, "EP,TM1,LA48,LN11,HT500.2000,RH0,RV0"}}));
    EXPECT_EQ(changesWith(lines, {RawEdit::Replace, 2, "GS,PN1,N 1.0000,E 2.0000,EL450.0000,--"}), Changes());
}

TEST(RawEdit, StakesWithoutAPointFollowTheAntenna)
{
    const QStringList lines{"AH,DC2,MA2.000,ME2,RA2.000", "EP,TM1,LA48,LN11,HT500.0000,RH0,RV0",
        "GK,PN,N 1.0000,E 2.0000,EL450.0000,--", "EP,TM1,LA48,LN11,HT501.0000,RH0,RV0",
        "GK,PN,N 1.0000,E 2.0000,EL451.0000,--"};
    const QString first = "GK,PN,N 1.0000,E 2.0000,EL450.2000,--";
    EXPECT_EQ(changesWith(lines, {RawEdit::Replace, 0, "AH,DC2,MA1.800,ME2,RA1.800"}),
        (Changes{{1, "EP,TM1,LA48,LN11,HT500.2000,RH0,RV0"}, {2, first}, {3, "EP,TM1,LA48,LN11,HT501.2000,RH0,RV0"},
            {4, "GK,PN,N 1.0000,E 2.0000,EL451.2000,--"}}));
    EXPECT_EQ(changesWith(lines, {RawEdit::Replace, 1, "EP,TM1,LA48,LN11,HT500.2000,RH0,RV0"}), (Changes{{2, first}}));
}

/// In the second system north is where east is in the first.
struct TwoSystems : PositionConverter {
    void follow(const JobState &state) override { isTurned = state.coordinateSystem == u"Turned"; }
    std::optional<PntXYZ> toProject(double latitude, double longitude, double height) override
    {
        return isTurned ? PntXYZ{latitude * 1e5, longitude * 1e5, height}
                        : PntXYZ{longitude * 1e5, latitude * 1e5, height};
    }
    GeodeticPosition toWgs84(const PntXYZ &place) override
    {
        const double north = place.y / 1e5, east = place.x / 1e5;
        return {PositionConverted, isTurned ? east : north, isTurned ? north : east, place.z, {}};
    }
    bool isTurned = false;
};

TEST(RawEdit, ThePlaceOfAGnssPointIsOneInAllItsRecords)
{
    const QStringList lines{"CS,CO3,ZG,ZNPlain,DN", "EP,TM1,LA0.02000000000,LN0.01000000000,HT500.0000,RH0,RV0",
        "GS,PN1,N 2000.0000,E 1000.0000,EL450.0000,--", "OC,OP1,N 2000.0000,E 1000.0000,EL450.0000,--",
        "CS,CO3,ZG,ZNTurned,DN", "AP,PN1,N 1000.0000,E 2000.0000,EL450.0000,--",
        "EP,TM1,LA0.02000000000,LN0.01000000000,HT500.0000,RH0,RV0", "GS,PN2,N 1000.0000,E 2000.0000,EL450.0000,--"};
    const Changes position{{1, "EP,TM1,LA0.02001000000,LN0.00998000000,HT500.0000,RH0,RV0"}},
        measured{{2, "GS,PN1,N 2001.0000,E 998.0000,EL450.0000,--"}},
        occupied{{3, "OC,OP1,N 2001.0000,E 998.0000,EL450.0000,--"}},
        adjusted{{5, "AP,PN1,N 998.0000,E 2001.0000,EL450.0000,--"}};
    for (const Changes &edited : {position, measured, adjusted}) {
        const auto &[line, record] = *edited.begin();
        Changes others;
        for (const Changes &each : {position, measured, occupied, adjusted})
            if (each != edited)
                others.insert(each.begin(), each.end());
        EXPECT_EQ(changesWith(lines, {RawEdit::Replace, line, record, 1, std::make_shared<TwoSystems>()}), others)
            << qPrintable(record);
    }
}

TEST(RawEdit, KeepsABackupAndNotesWithTheirRecordsAlsoWhenEnciphered)
{
    for (const bool isEnciphered : {false, true}) {
        Job job;
        job.raw.Close();
        QFile::remove(job.path());
        job.raw.SetEnciphered(isEnciphered, "a key");
        ASSERT_FALSE(job.raw.OpenFile(job.path()));
        job.raw.WriteNote({ReplayNote::Replace, "5"});
        job.raw.WriteStorePoint(makePoint("5", 1, 2, 3));
        const QByteArray before = job.written();
        QStringList lines;
        ASSERT_FALSE(readRawLines(job.raw, lines));
        const QStringList old = lines.last(2);

        ASSERT_FALSE(applyRawEdit(job.raw, {RawEdit::InsertHeights, lines.size() - 1, "LS,HI1.8,HR2"}, lines));
        const auto backups = QDir(job.folder.path()).entryInfoList({"*_bak1*"});
        ASSERT_EQ(backups.size(), 1);
        QFile backup(backups.first().filePath());
        ASSERT_TRUE(backup.open(QIODevice::ReadOnly));
        EXPECT_EQ(backup.readAll(), before);
        ASSERT_FALSE(applyRawEdit(job.raw, {RawEdit::Replace, lines.size() - 1, "SP,PN5,N 9,E 1,EL3,--"}, lines));
        ASSERT_FALSE(applyRawEdit(job.raw, {RawEdit::AppendComment, 0, "QM:End\nSetup"}, lines));
        ASSERT_FALSE(readRawLines(job.raw, lines));
        EXPECT_EQ(lines.last(5),
            QStringList(
                {"LS,HI1.8,HR2", old[0], "--Edited, was: " + old[1], "SP,PN5,N 9,E 1,EL3,--", "-- QM:EndSetup"}));
        EXPECT_NE(job.written().contains("LS,HI1.8"), isEnciphered);

        RecordList shown;
        ASSERT_FALSE(shown.read(job.raw));
        EXPECT_EQ(shown.texts(), lines);
        EXPECT_EQ(shown.recordAbove(shown.size() - 1, QLatin1String("LS")), "LS,HI1.8,HR2");
        EXPECT_EQ(shown.recordAbove(0, QLatin1String("LS")), QString());
    }
}
