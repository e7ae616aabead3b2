#include "corrections/editedrecords.h"
#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "job/notes/recordwords.h"
#include "job/replay/rawreplay.h"
#include "job/tests/jobfixture.h"
#include "project/tests/openproject.h"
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
        EXPECT_EQ(changesWith(lines, {RawEdit::Replace, line, record, std::make_shared<TwoSystems>()}), others)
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
