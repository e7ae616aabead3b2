#include "project/recomputed.h"

#include "job/tests/pointproject.h"

// The records of one day, each time with another story of the names in them.
TEST(PointsRestingOn, FollowsEachPointThroughItsNames)
{
    const QStringList setup{"SP,PNA,N 1.0,E 1.0,EL1.0,--", "SP,PNB,N 9.0,E 9.0,EL1.0,--", "LS,HI1.5,HR2.0",
        "BK,OPA,BPB,BS45.0,BC0.0", "SS,OPA,FP1,AR1.0,ZE90.0,SD5.0,--"};
    const QString another = "SP,PNA,N 5.0,E 5.0,EL1.0,--", second = "SS,OPA,FP2,AR1.0,ZE90.0,SD5.0,--";
    const struct {
        const char *what;
        QStringList records;
        QHash<QString, Moved> moved;
        const char *resting;
    } rows[] = {
        {"the station", {}, {{"A", Moved::InPlan}}, "1"},
        {"the backsight", {}, {{"B", Moved::InPlan}}, "1"},
        {"only raised, the backsight turns nothing", {}, {{"B", Moved::InElevation}}, ""},
        {"what was measured has followed a correction", {}, {{"A", Moved::ByReplay}}, ""},
        {"the station has another name now", {"--QM:Rename,PNA,--C", "DP,PNA", "SP,PNC,N 1.0,E 1.0,EL1.0,--"},
            {{"C", Moved::InPlan}}, "1"},
        {"the name belongs to another point now", {"DP,PNA", another, "BK,OPA,BPB,BS45.0,BC0.0", second},
            {{"A", Moved::InPlan}}, "2"},
        {"the shot was measured again from elsewhere",
            {"BK,OPC,BPB,BS45.0,BC0.0", "--QM:Replace,PN1", "SS,OPC,FP1,AR1.0,ZE90.0,SD5.0,--"}, {{"A", Moved::InPlan}},
            ""},
        {"the shot was replaced by a calculated point", {"--QM:Replace,PN1", "AP,PN1,N 1.0,E 1.0,EL1.0,--"},
            {{"A", Moved::InPlan}}, ""},
        {"computed by way of a point that was computed later",
            {"--Computed,PN2,FPC", "SP,PN2,N 1.0,E 1.0,EL1.0,--", "--Computed,PNC,FPA", "AP,PNC,N 1.0,E 1.0,EL1.0,--"},
            {{"A", Moved::ByReplay}}, "2,C"},
        {"moved by hand since it was computed",
            {"--Computed,PN2,FPA", "SP,PN2,N 1.0,E 1.0,EL1.0,--", "--QM:Replace,PN2", "AP,PN2,N 7.0,E 1.0,EL1.0,--"},
            {{"A", Moved::ByReplay}}, "2"},
        {"typed since it was computed",
            {"--Computed,PN2,FPA", "SP,PN2,N 1.0,E 1.0,EL1.0,--", "AP,PN2,N 7.0,E 1.0,EL1.0,--", "--QM:Typed,PN2"},
            {{"A", Moved::ByReplay}}, ""},
        {"an elevation from a benchmark is computed again",
            {"RE,OPC,FE2.0,ZE90.0,SD9.0,--", "--Computed,PNC,FPA", "--QM:Elevation,PNC", "AP,PNC,N 1.0,E 1.0,EL1.0,--"},
            {{"A", Moved::ByReplay}}, ""},
        {"a corner is computed again from its sight",
            {"--Computed,PN2,FPA", "--SI,PN2,AR1.0,ZE90.0,SD1.0", "SP,PN2,N 1.0,E 1.0,EL1.0,--"},
            {{"A", Moved::ByReplay}}, ""},
        {"a depth is computed again from the point above",
            {"--Computed,PN2,FPA", "--OS,OPA,FP2,ND0.000,ED0.000,LD1.500", "SP,PN2,N 1.0,E 1.0,EL1.0,--"},
            {{"A", Moved::ByReplay}}, ""},
        {"by a free station", {"RS,PNA,CR1.0,ZE90.0,SD9.0", "SP,PN2,N 1.0,E 1.0,EL1.0,--"}, {{"A", Moved::InPlan}},
            "1,2"},
    };
    for (const auto &row : rows) {
        PointProject project;
        for (const char *name : {"A", "B", "C", "1", "2"})
            project.add(name, 0, 0);
        ASSERT_FALSE(project.points.raw().BackupFile(QStringList("SP,PNC,N 3.0,E 3.0,EL1.0,--") + setup + row.records));
        EXPECT_EQ(pointsRestingOn(row.moved, project.points).join(',').toStdString(), row.resting) << row.what;
    }
}
