#include "job/points/ellipsoidalheight.h"
#include "job/points/pointlistmodel.h"
#include "job/points/pointstore.h"
#include "job/points/pointsummary.h"
#include "job/tests/pointproject.h"

#include <QSignalSpy>

namespace {

struct PointLists : testing::Test {
    PointProject project;
    PointLists()
    {
        project.add("10", 300, 10, 5, "FENCE");
        project.add("2", 100, 30, undefined, "TREE", "oak");
        project.add("A1", 200, 20, 7, "tree 2");
    }
    QStringList names(const PointListModel &list) const
    {
        QStringList all;
        for (int row = 0; row < list.rowCount(); ++row)
            all << list.index(row, 0).data().toString();
        return all;
    }
};

} // namespace

TEST_F(PointLists, SortByAnyColumnBothWays)
{
    PointListModel list(project.points, project.job);
    EXPECT_EQ(list.CountShownColumns(), 10);
    EXPECT_EQ(list.GetColumnTable().size(), 19u);
    EXPECT_EQ(names(list), QStringList({"2", "10", "A1"}));
    list.sort(0, Qt::DescendingOrder);
    EXPECT_EQ(list.GetSortField(), -1);
    EXPECT_EQ(names(list), QStringList({"A1", "10", "2"}));
    list.sort(1); // northing first
    EXPECT_EQ(list.GetSortField(), 3);
    EXPECT_EQ(names(list), QStringList({"10", "A1", "2"}));
    EXPECT_EQ(list.index(0, 1).data().toString(), "10.000");
    EXPECT_EQ(list.index(2, 3).data().toString(), "");

    project.job.units.coordinateOrder = 2;
    PointListModel eastings(project.points, project.job);
    eastings.sort(1);
    EXPECT_EQ(names(eastings), QStringList({"2", "A1", "10"}));
}

TEST_F(PointLists, FindWhatTheSurveyorLooksFor)
{
    PointListModel list(project.points, project.job);
    const struct {
        const char *what;
        PointCriteria criteria;
        QStringList found;
    } rows[] = {
        {"names", {.names = "1-5,A1"}, {"2", "A1"}},
        {"code in any letters", {.code = "tree"}, {"2", "A1"}},
        {"code as written", {.code = "tree", .matchesCase = true}, {"A1"}},
        {"whole code", {.code = "tree", .isWholeCode = true}, {"2"}},
        {"window", {.from = PntXYZ{150, 0}, .to = PntXYZ{undefined, 15}}, {"10"}},
        {"elevations: a missing one lies in no window",
            {.from = PntXYZ{undefined, undefined, 0}, .to = PntXYZ{undefined, undefined, 6}}, {"10"}},
        {"elevations from 6", {.from = PntXYZ{undefined, undefined, 6}}, {"A1"}},
        {"elevations to 6", {.to = PntXYZ{undefined, undefined, 6}}, {"10"}},
        {"all of it", {.names = "1-20", .code = "TREE"}, {"2"}},
        {"around a point", {.names = "2", .isByDistance = true, .centre = "10", .radius = 100.5}, {"10", "A1"}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.what);
        ASSERT_FALSE(list.find(row.criteria));
        EXPECT_EQ(names(list), row.found);
    }
    project.add("TP-1", 5, 5);
    ASSERT_FALSE(list.find({.names = "TP-1, 2"}));
    EXPECT_EQ(names(list), QStringList({"2", "TP-1"}));
    project.add("P 2", 6, 6);
    ASSERT_FALSE(list.find({.names = "P 2"}));
    EXPECT_EQ(names(list), QStringList("P 2")) << "and not point 2";
    ASSERT_FALSE(list.find({.names = "TP-1 2, P 2"}));
    EXPECT_EQ(names(list), QStringList({"2", "P 2", "TP-1"}));
    ASSERT_FALSE(list.find({.names = "P 2"}));
    ASSERT_TRUE(project.points.DeletePoint("P 2", false));
    EXPECT_EQ(names(list), QStringList()) << "and not point 2 now";
    EXPECT_TRUE(list.find({.names = "P 2"}));
    EXPECT_TRUE(list.find({.names = "TP 1-5"}));
    project.add("C", 5, 5);
    ASSERT_FALSE(list.find({.isByDistance = true, .centre = "C", .radius = 0.1}));
    ASSERT_TRUE(project.points.DeletePoint("C", false));
    EXPECT_EQ(names(list), QStringList("TP-1")) << "and not all points";
    ASSERT_TRUE(project.points.DeletePoint("TP-1", false));
    EXPECT_TRUE(list.find({.names = "2 5-"})) << "a range without an end is no wish for all points";
    for (const char *unclear : {"101-1-101-5", "A1-20", "1-A20", "A1-B10", "A-TOP"})
        EXPECT_TRUE(list.find({.names = unclear})) << unclear << " would find 10, but neither 101-2 nor A2";
    EXPECT_TRUE(list.find({.names = ","}));
    EXPECT_TRUE(list.find({.isByDistance = true, .centre = "77", .radius = 5}));
    EXPECT_TRUE(list.find({.isByDistance = true, .centre = "10", .radius = 0}));
    EXPECT_TRUE(list.find({.isByDistance = true, .radius = 5, .code = "TREE"})) << "near which point?";
    list.showAll();
    EXPECT_EQ(list.rowCount(), 3);
}

TEST_F(PointLists, FollowTheProject)
{
    PointListModel list(project.points, project.job);
    ASSERT_FALSE(list.find({.code = "TREE"}));
    project.add("3", 1, 1, 1, "TREE");
    EXPECT_EQ(names(list), QStringList({"2", "3", "A1"}));
    ASSERT_TRUE(project.points.DeletePoint("2", false));
    EXPECT_EQ(names(list), QStringList({"3", "A1"}));
    QSignalSpy changed(&list, &QAbstractItemModel::dataChanged);
    ASSERT_FALSE(project.points.EditPoint("3", [](CgPointQM &point) { point.setNote("new"); }));
    EXPECT_EQ(changed.count(), 1);
    EXPECT_EQ(list.rowOf("A1"), 1);
    EXPECT_EQ(list.rowOf("2"), -1);
    list.setFollowing(false);
    project.add("4", 1, 1, 1, "TREE");
    EXPECT_EQ(list.rowCount(), 2);
    list.setFollowing(true);
    EXPECT_EQ(names(list), QStringList({"3", "4", "A1"}));
    project.points.ReleaseCollection();
    EXPECT_EQ(list.rowCount(), 0);
}

TEST_F(PointLists, OfferOnlyMeasuredPointsWhenPositionsAreWanted)
{
    ASSERT_FALSE(
        project.points.EditPoint("2", [](CgPointQM &point) { point.SetGeodetic(48.5, 11.25, 520, 0.01, 0.01, 0.02); }));
    PointListModel list(project.points, project.job, PointListModel::ForChoiceWithPosition);
    ASSERT_EQ(names(list), QStringList({"2"}));
    EXPECT_EQ(list.columnCount(), 11);
    EXPECT_TRUE(list.index(0, 5).data().toString().contains("30")) << qPrintable(list.index(0, 5).data().toString());
    EXPECT_EQ(list.index(0, 7).data().toString(), "520.000m");
}

TEST_F(PointLists, MarkTheHeightsThatNoGeoidHasMadeElevations)
{
    const auto measuredAt = [](double height) {
        return [height](CgPointQM &point) { point.SetGeodetic(48.5, 11.25, height, 0.01, 0.01, 0.02); };
    };
    ASSERT_FALSE(project.points.EditPoint("10", measuredAt(5)));
    ASSERT_FALSE(project.points.EditPoint("A1", measuredAt(54.3)));
    const PointListModel list(project.points, project.job);
    EXPECT_EQ(list.index(list.rowOf("10"), 3).data().toString(), "ell. 5.000");
    EXPECT_EQ(list.index(list.rowOf("A1"), 3).data().toString(), "7.000");
}

TEST_F(PointLists, SumUpNumbersAndExtents)
{
    NumberRuns runs = describeNumbers({1, 2, 3, 7, 8, 10});
    EXPECT_EQ(runs.used, "  1-3,\r\n  7-8,\r\n  10");
    EXPECT_EQ(runs.free, "  4-6,\r\n  9,\r\n  11-");
    runs = describeNumbers({2, 3});
    EXPECT_EQ(runs.used, "  2-3");
    EXPECT_EQ(runs.free, "  1,\r\n  4-");
    EXPECT_EQ(describeNumbers({}).free, "  1-");

    const QString summary = DescribePointSet(project.points, project.job.units);
    EXPECT_TRUE(summary.contains("Points: 3"));
    EXPECT_TRUE(summary.contains("300.000m"));
    EXPECT_TRUE(summary.contains("5.000m")) << qPrintable(summary); // the missing elevation is ignored
    EXPECT_TRUE(summary.contains("  1,\r\n  3-9,\r\n  11-"));
}

TEST(EllipsoidalPoints, AreThoseMeasuredWithoutAGeoid)
{
    PointProject project;
    CSvPnts &points = project.points;
    const struct {
        const char *name;
        double elevation;
        std::optional<GnssPosition> position;
        bool isEllipsoidal;
    } rows[] = {
        {"G", 44.5, GnssPosition{48, 11, 44.5}, true},
        {"LEVELLED", 8.9, GnssPosition{48, 11.2, 44.8}, false},
        {"BENCH", 8.4, std::nullopt, false},
    };
    for (const auto &[name, elevation, position, isEllipsoidal] : rows) {
        Pnt point(1000, 2000, elevation);
        point.name = name;
        const PointOrigin origin = position ? PointOrigin::measured(PointOrigin::OnGround) : PointOrigin::typed();
        ASSERT_FALSE(points.AddOrReplacePoint({.record = point, .origin = origin, .position = position}));
        EXPECT_EQ(points.ellipsoidal().contains(*points.FindPoint(name)), isEllipsoidal) << name;
    }
}
