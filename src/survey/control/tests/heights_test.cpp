#include "job/tests/jobfixture.h"
#include "survey/control/tests/heightedit.h"

namespace {

RecordChange changeWith(const QStringList &lines, const HeightChange &change)
{
    Job job;
    job.state.scale.dcalc_applyScaleFactor(true);
    return correct(job.raw, lines, correctionOf(job.raw, lines, change, nullptr), nullptr).change();
}

/// The heights that each shot has after the change, and those that the next one would have.
std::string heightsAfter(const QStringList &lines, const HeightChange &wanted)
{
    const RecordChange change = changeWith(lines, wanted);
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
            found << record.section(u',', 2, 2).mid(2) + QString::number(numberIn(heights, instrumentField)) + '/'
                    + QString::number(numberIn(heights, targetField));
    }
    return found.join(' ').toStdString();
}

} // namespace

TEST(Heights, ReachTheChosenShotsAndLeaveTheOthers)
{
    const QStringList lines{"LS,HI1.500,HR5.000", "OC,OP1", "BK,OP1,BP2,BS45.00000,BC0.00000",
        "SS,OP1,FP1:", "--QM:Replace,PN2:", "JB,NMSite", "SS,OP1,FP2:", "SS,OP1,FP3:", "LS,HI1.500,HR5.200",
        "SS,OP1,FP4:", "LS,HI1.500,HR5.000", "SS,OP1,FP5:"};
    using enum MeasuredHeight::Of;
    const struct {
        const char *what;
        HeightChange change;
        const char *heights;
    } rows[] = {
        {"one in the middle", {Target, 6.5, {6}}, "1:1.5/5 2:1.5/6.5 3:1.5/5 4:1.5/5.2 5:1.5/5 1.5/5"},
        {"the last one", {Target, 6.5, {11}}, "1:1.5/5 2:1.5/5 3:1.5/5 4:1.5/5.2 5:1.5/6.5 1.5/5"},
        {"several", {Target, 6.5, {3, 7, 9}}, "1:1.5/6.5 2:1.5/5 3:1.5/6.5 4:1.5/6.5 5:1.5/5 1.5/5"},
        {"the instrument, which still stands there", {Instrument, 1.6, {9}},
            "1:1.6/5 2:1.6/5 3:1.6/5 4:1.6/5.2 5:1.6/5 1.6/5"},
    };
    for (const auto &row : rows)
        EXPECT_EQ(heightsAfter(lines, row.change), row.heights) << row.what;
    EXPECT_EQ(changeWith(lines, rows[0].change).inserted.front().first, 4) << "a note stays with its record";
}

TEST(Heights, OfTheInstrumentLowerAFreeStation)
{
    const QString used = "--Used for the position, used for the elevation";
    const QStringList lines{"SP,PN1,N 2000.0000,E 1100.0000,EL100.0000,--",
        "SP,PN2,N 2100.0000,E 1000.0000,EL100.0000,--", "LS,HI1.500,HR2.000", used,
        "RS,PN2,CR0.00000,ZE90.00000,SD100.0000", "RS,PN1,CR90.00000,ZE90.00000,SD100.0000",
        "SP,PNF,N 2000.0000,E 1000.0000,EL100.5000,--", "--QM:Measured,PNF", "LS,HI1.500,HR2.000",
        "OC,OPF,N 2000.0000,E 1000.0000,EL100.5000,--", "BK,OPF,BP2,BS0.00000,BC0.00000",
        "BR,OPF,BP2,AR0.00000,ZE90.00000,SD100.0000", "SS,OPF,FP3,AR90.00000,ZE90.00000,SD50.0000,--"};
    const RecordChange change = changeWith(lines, {MeasuredHeight::Instrument, 1.6, {5}});
    EXPECT_THAT(change.after[6].toStdString(), testing::HasSubstr("EL100.4000"));
    EXPECT_THAT(change.after[9].toStdString(), testing::HasSubstr("EL100.4000"));
    Job job;
    EXPECT_EQ(findConsequences(job.raw, change, nullptr).firstMoved, QStringList("F"));
}

TEST(Heights, OfAnAntennaRaiseTheChosenPointsAlone)
{
    const QStringList lines{"AH,DC2,MA2.000,ME2,RA2.080", "EP,TM1,LA48,LN11,HT500.0000,RH0,RV0",
        "GS,PN1,N 1.0000,E 2.0000,EL450.0000,--", "EP,TM1,LA48,LN11,HT600.0000,RH0,RV0",
        "GS,PN2,N 1.0000,E 2.0000,EL550.0000,--", "AP,PN1,N 1.0000,E 2.0000,EL453.0000,--"};
    const RecordChange change = changeWith(lines, {MeasuredHeight::Antenna, 1.8, {1}});
    QStringList raised = lines;
    raised[1].replace("500.0", "500.2");
    raised[2].replace("450.0", "450.2");
    raised[5].replace("453.0", "453.2");
    EXPECT_EQ(change.after, raised);
}

TEST(Distances, AreLongerWhereAPrismWasSighted)
{
    const QStringList lines{"SS,OP1,FP1,AR0.00000,ZE90.00000,SD50.0000,--",
        "SS,OP1,FP2,AR0.00000,ZE90.00000,SD50.0000,--", "SS,OP1,FP3,AR0.00000,ZE90.00000,SD0.0000,--"};
    const std::map<qsizetype, QString> right{{1, "SS,OP1,FP2,AR0.00000,ZE90.00000,SD50.0300,--"}};
    EXPECT_EQ(correctionOfDistances(lines, {1, 2}, 0.03).given, right);
}
