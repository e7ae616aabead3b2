#include "coding/stakinglist.h"
#include "coding/tests/codingfixture.h"
#include "job/points/pointstore.h"
#include "job/replay/rawreplay.h"

#include <sys/resource.h>

namespace {

struct Staking : testing::Test, Coding {
    StakingListQM list{points, job, answers};

    Staking()
    {
        const struct {
            const char *name;
            double east;
        } rows[] = {{"10", 0}, {"9", 30}, {"A", 11}, {"2", 20}, {"X", 5}};
        for (const auto &row : rows)
            put(row.name, row.east, 0);
    }
    QString order() const
    {
        QString names;
        for (const CgPointQM *point : list.entries())
            names += point->getName() + ' ';
        return names.trimmed();
    }
    QString next(const QString &name) const { return list.GetNextPoint(name, instrument).value_or(Pnt()).name; }
    QString previous(const QString &name) const { return list.GetPreviousPoint(name, instrument).value_or(Pnt()).name; }
    QString nearest() const { return list.FindNearestPoint(0, 1, instrument)->getName(); }

    InstrumentKind instrument = InstrumentKind::TotalStation;
};

TEST_F(Staking, PointsHaveTheirOrder)
{
    const auto mark = [](CgPointQM &point) { point.setRole(EnumSurveyRoleType::controlPoint); };
    ASSERT_FALSE(points.EditPoints({"2"}, mark));
    EXPECT_TRUE(list.AddPoints({"9", "10", "nobody", "9"}));
    EXPECT_FALSE(list.AddByName("9"));
    Pnt design(12, 0);
    design.name = "D";
    ASSERT_FALSE(
        points.AddOrReplacePoint({.record = design, .origin = PointOrigin::designed(EnumSurveyRoleType::toStakeOut)}));
    EXPECT_TRUE(list.AddPoints({"2", "A"}));
    EXPECT_EQ(order(), "9 10 D 2 A");
    list.MoveItem("D", true);
    list.MoveItem("9", true);
    EXPECT_EQ(order(), "9 D 10 2 A");
    list.OrderByName();
    EXPECT_EQ(order(), "2 9 10 A D");
    list.OrderByNearest("10");
    EXPECT_EQ(order(), "10 A D 2 9");
    list.RemovePoint("A");
    EXPECT_EQ(points.FindPoint("A")->getRole(), EnumSurveyRoleType::null);
    EXPECT_EQ(order(), "10 D 2 9");
    // The list is saved with the points.
    auto again = std::make_unique<CgPointsQM>();
    points.ReleaseCollection();
    ASSERT_FALSE(again->OpenPointTable(folder.filePath("p.dbf")));
    ASSERT_FALSE(again->LoadPoints());
    points.Attach(std::move(again), folder.path() + '/');
    EXPECT_EQ(order(), "10 D 2 9");
    list.ClearList();
    EXPECT_EQ(order(), "");
    EXPECT_EQ(points.FindPoint("9")->getRole(), EnumSurveyRoleType::null);
}

TEST_F(Staking, NumbersInsideNamesSortBySizeToo)
{
    const QStringList names{"P-10", "P-2", "P-02", "P-2a", "10", "9", "1000000000000", "A1", "A", "#3"};
    for (const QString &name : names)
        put(name, 0, 0);
    list.AddPoints(names);
    list.OrderByName();
    EXPECT_EQ(order(), "9 10 1000000000000 #3 A A1 P-02 P-2 P-2a P-10");
}

// When the point table is computed again, only the records say what role a point had.
TEST_F(Staking, APointThatIsEditedWhileItIsListedStaysWhatItWas)
{
    const std::pair<const char *, std::function<void(CgPointQM &)>> edits[] = {
        {"note", [](CgPointQM &point) { point.setNote("in the wall"); }},
        {"code", [](CgPointQM &point) { point.setCode("NAIL, OLD"); }},
        {"place", [](CgPointQM &point) { point.setEasting(77); }},
        {"staked, and not after all",
            [](CgPointQM &point) {
                point.setRole(point.getRole() == EnumSurveyRoleType::stakedOut ? EnumSurveyRoleType::toStakeOut
                                                                               : EnumSurveyRoleType::stakedOut);
            }},
    };
    const QStringList names{"2", "9", "A"};
    const int roles[]
        = {EnumSurveyRoleType::controlPoint, EnumSurveyRoleType::measured, EnumSurveyRoleType::userEnteredPoint};
    const auto recorded = [this](const QString &name) {
        ReplayResult replayed;
        EXPECT_FALSE(points.raw().Replay(ReplayMode::RecomputeAll, replayed));
        return std::ranges::find(replayed.points, name, [](const ReplayedPoint &point) {
            return point.record.name;
        })->role;
    };
    for (const auto &[what, edit] : edits) {
        for (int i = 0; i < 3; ++i) {
            PointToStore point{
                .record = *points.pointRecord(names[i]), .origin = PointOrigin::designed(roles[i]), .replace = true};
            ++point.record.y;
            ASSERT_FALSE(points.AddOrReplacePoint(point));
            ASSERT_EQ(recorded(names[i]), roles[i]);
        }
        list.AddPoints(names);
        for (int time = 0; time < 2; ++time)
            ASSERT_FALSE(points.EditPoints(names, edit));
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(recorded(names[i]), roles[i]) << what;
        list.ClearList();
    }
    // A role that the surveyor sets also counts while the point is in the list.
    list.AddPoints(names);
    ASSERT_FALSE(
        points.EditPoints(names, [](CgPointQM &point) { point.setRole(EnumSurveyRoleType::userEnteredPoint); }));
    EXPECT_EQ(recorded("2"), EnumSurveyRoleType::userEnteredPoint);
}

TEST_F(Staking, MixedNamesHaveOneOrder)
{
    put("10A", 40, 0); // sorted by its characters, it would stand between 10 and 9
    for (const QStringList &names : {QStringList{"9", "10", "10A"}, {"10A", "9", "10"}, {"10", "10A", "9"}}) {
        list.ClearList();
        list.AddPoints(names);
        list.OrderByName();
        EXPECT_EQ(order(), "9 10 10A");
    }
}

TEST_F(Staking, GoesRoundThePointsThatAreLeft)
{
    list.AddPoints({"10", "9", "A", "2"});
    EXPECT_EQ(next("2"), "10");
    EXPECT_EQ(next("X"), "10");
    EXPECT_EQ(previous("10"), "2");
    list.MarkStaked("10");
    EXPECT_EQ(next("2"), "9");
    EXPECT_EQ(order(), "10 9 A 2");
    EXPECT_EQ(nearest(), "A");
    job.orientation.SetOccupiedPoint("A");
    job.orientation.SetBacksightPoint("9");
    EXPECT_EQ(next("9"), "2");
    EXPECT_EQ(previous("2"), "2");
    EXPECT_EQ(nearest(), "2");
    job.orientation.SetBacksightPoint("2");
    EXPECT_EQ(nearest(), "9");
    job.orientation.SetBacksightPoint("9");
    list.MarkStaked("2");
    EXPECT_EQ(next("9"), "");
    instrument = InstrumentKind::GnssRover; // a rover has no station to skip
    EXPECT_EQ(next("9"), "A");
    EXPECT_EQ(previous("A"), "9");
    EXPECT_EQ(nearest(), "A");
}

} // namespace
