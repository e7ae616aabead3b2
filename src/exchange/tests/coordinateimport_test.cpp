#include "exchange/points/coordinateimport.h"
#include "job/points/pointstore.h"

#include "exchange/points/exportxyz.h"
#include "job/notes/basenote.h"
#include "job/notes/computednote.h"
#include "job/notes/nextnamenote.h"
#include "job/replay/rawreplay.h"
#include "job/tests/pointproject.h"

#include <QSignalSpy>
#include <QtMath>

namespace {

struct CoordinateExchange : testing::Test {
    PointProject project;
    CSvPnts &points = project.points;
    CoordinateImport import{points, project.job};

    void open(const QByteArray &lines)
    {
        const auto failure = import.open(project.write("in.csv", lines));
        ASSERT_FALSE(failure) << qPrintable(failure->text);
    }
    int run(const ImportOptions &options = {}, qint64 upToLine = 0)
    {
        CoordinateImport::Result result;
        const auto failure = import.run(options, result, upToLine);
        EXPECT_FALSE(failure) << qPrintable(failure->text);
        return result.stored;
    }
    /// "Leave out": what was done here stays, and what is new in the list goes along with it.
    SiteEdits::Outcome takeWhatIsNew(const QByteArray &lines)
    {
        open(lines);
        ImportOptions options{.replaces = true};
        const SiteEdits::Outcome edits = import.findPutBack(import.plan(options), options);
        options.merged = edits.merged;
        options.added = edits.added;
        options.marks = edits.marks;
        for (const QString &name : edits.points)
            if (!edits.merged.contains(name) && !edits.added.contains(name))
                options.kept.insert(name);
        run(options);
        return edits;
    }
    QByteArray exported(PointLine line, const QString &list = "all", const QString &separator = ",", int decimals = 3,
        bool hasHeadings = false)
    {
        int count = 0;
        const auto failure
            = CExportXYZ(points, project.job.units)
                  .Export(project.folder.filePath("out.txt"), {list, line, hasHeadings, separator, decimals}, count);
        EXPECT_FALSE(failure) << qPrintable(failure->text);
        return project.read("out.txt");
    }
};

struct HillConverter : PositionConverter {
    std::optional<PntXYZ> toProject(double latitude, double longitude, double height) override
    {
        return latitude > 80 ? std::nullopt : std::optional(PntXYZ{longitude * 10, latitude * 10, height});
    }
};

} // namespace

TEST_F(CoordinateExchange, SaysWhatHappensToNamesBeforeItStoresThem)
{
    project.add("2", 1, 1, 9, "OLD");
    open("1,5,6,7,A\n2,15,16,17,B\n3,x,6\n1,25,26,27,C\n");
    QSignalSpy news(&points, &CSvPnts::pointsChanged);

    ImportPlan plan = import.plan({});
    EXPECT_EQ(plan.points, 1);
    EXPECT_EQ(plan.existing, 1);
    EXPECT_EQ(plan.repeated, 1);
    EXPECT_EQ(plan.refused, 3);
    ASSERT_EQ(plan.problems.size(), 3u);
    EXPECT_EQ(plan.problems[1].line, 3);
    EXPECT_EQ(news.count(), 0);

    EXPECT_EQ(run(), 1);
    EXPECT_EQ(points.FindPoint("2")->getCode(), "OLD");
    EXPECT_EQ(points.FindPoint("1")->getCode(), "A");

    plan = import.plan({.replaces = true});
    EXPECT_EQ(plan.ambiguous, QStringList("1"));
    EXPECT_EQ(plan.points, 3);
    EXPECT_EQ(run({.replaces = true}), 3);
    EXPECT_EQ(points.FindPoint("1")->getCode(), "C");
    EXPECT_EQ(points.FindPoint("2")->getNorthing(), 15);
    EXPECT_EQ(news.count(), 2); // each import is one step
}

TEST_F(CoordinateExchange, LeavesOutWhatTheTableHasNoRoomFor)
{
    open("1,5,6,7,A\n" + QString(20, u'č').toUtf8() + ",5,6,7,A\n2,5,6,7," + QString(53, u'č').toUtf8()
        + "\n3,5,6,7,A\n");
    const ImportPlan plan = import.plan({});
    ASSERT_EQ(plan.problems.size(), 2u);
    EXPECT_TRUE(plan.problems[0].text.endsWith("is too long: 16 characters fit.")) << qPrintable(plan.problems[0].text);
    EXPECT_TRUE(plan.problems[1].text.endsWith("is too long: 52 characters fit.")) << qPrintable(plan.problems[1].text);
    EXPECT_EQ(run(), 2);
}

TEST_F(CoordinateExchange, KeepsReplacedPointsInTheStakingList)
{
    for (const char *name : {"1", "2", "3"})
        project.add(name, 6, 5, 7);
    EXPECT_FALSE(points.EditPoints({"1", "2"}, [](CgPointQM &point) {
        point.SetStakeOrder(point.getName().toInt());
        point.setRole(EnumSurveyRoleType::stakedOut);
    }));
    open("1,5,6,7\n2,5,6.5,7\n3,5,6.5,7\n");
    EXPECT_EQ(run({.replaces = true}), 3);
    EXPECT_EQ(points.FindPoint("1")->getRole(), EnumSurveyRoleType::stakedOut);
    EXPECT_EQ(points.FindPoint("2")->getRole(), EnumSurveyRoleType::toStakeOut); // it has moved
    EXPECT_EQ(points.FindPoint("3")->getRole(), EnumSurveyRoleType::userEnteredPoint);
}

TEST_F(CoordinateExchange, ANewPointOfTheOfficeDoesNotTakeTheNumberOfAMeasuredOne)
{
    for (const char *name : {"1", "2", "3", "4", "MEAN"})
        project.add(name, 6, 5, 7);
    for (const auto &[name, role] :
        {std::pair("1", EnumSurveyRoleType::measured), std::pair("2", EnumSurveyRoleType::storedDuringStakeOut),
            std::pair("3", EnumSurveyRoleType::measured), std::pair("MEAN", EnumSurveyRoleType::calculated)})
        EXPECT_FALSE(points.EditPoints({name}, [role](CgPointQM &point) { point.setRole(role); }));
    open("1,15,6,7\n2,15,6,7\n3,5,6,7\n4,15,6,7\nMEAN,15,6,7\n");
    EXPECT_EQ(import.plan({.replaces = true}).measured, QStringList({"1", "2", "MEAN"}));
    EXPECT_EQ(run({.replaces = true, .kept = {"1", "2", "MEAN"}}), 2);
    EXPECT_EQ(points.FindPoint("MEAN")->getNorthing(), 5);
    EXPECT_EQ(points.FindPoint("2")->getNorthing(), 5);
    EXPECT_EQ(points.FindPoint("4")->getNorthing(), 15);
    EXPECT_EQ(run({.replaces = true}), 5);
    EXPECT_EQ(points.FindPoint("2")->getNorthing(), 15);
}

TEST_F(CoordinateExchange, PointsOfTheFieldGiveWayWhereTheFileHasOthersOfTheirNames)
{
    for (const char *name : {"1", "2", "3", "4"}) {
        project.add(name, 10 * name[0], 5, 7);
        EXPECT_FALSE(points.EditPoints({name}, [](CgPointQM &point) { point.setRole(EnumSurveyRoleType::measured); }));
    }
    project.add("6", 6, 5, 7);
    const auto at = [](int name, double by) {
        return QByteArray::number(name) + ",5," + QByteArray::number(10 * ('0' + name) + by) + ",7\n";
    };
    using Names = QHash<QString, QString>;
    const struct {
        const char *name;
        QByteArray list;
        Names expected;
    } rows[] = {
        {"others", at(1, 20) + at(2, -5) + at(5, 0), {{"1", "7"}, {"2", "8"}}},
        {"one of them was corrected", at(1, 20) + at(2, 0.02), {{"1", "5"}}},
        {"one alone", at(3, 4), {{"3", "5"}}},
        {"as they are", at(1, 0) + at(2, 0), {}},
        {"the whole survey lies elsewhere", at(1, 500) + at(2, 500) + at(3, 500), {}},
    };
    for (const auto &[name, list, expected] : rows) {
        open(list);
        const ImportOptions options{.replaces = true};
        EXPECT_EQ(import.findInTheWay(import.plan(options), options), expected) << name;
    }
}

TEST_F(CoordinateExchange, PointsOfAnotherListGiveWayAndGetTheirNamesBackWithTheNextOne)
{
    const auto list = [](int first, int count, double northing) {
        QByteArray text;
        for (int i = 0; i < count; ++i)
            text += QString("%1,%2,%3,7\n").arg(first + i).arg(northing + i * i).arg(1000 + 4 * i).toLatin1();
        return text;
    };
    const QByteArray house = list(1, 6, 1000), kerb = list(7, 9, 1200), more = list(1, 8, 1000);
    const ImportOptions options{.replaces = true};
    const auto take = [&](const QByteArray &text) {
        open(text);
        const QHash<QString, QString> names = import.findInTheWay(import.plan(options), options);
        EXPECT_FALSE(points.RenumberPoints(names));
        run(options);
        return names;
    };
    using Names = QHash<QString, QString>;
    const Names exchanged{{"7", "16"}, {"8", "17"}, {"16", "7"}, {"17", "8"}};
    for (const auto &[text, stamp] : {std::pair(house, "house"), {kerb, "kerb"}}) {
        QSet<QString> before;
        for (const CgPoint *point : points.collection()->points())
            before << point->getName();
        EXPECT_EQ(take(text), Names());
        QStringList added;
        for (const CgPoint *point : points.collection()->points())
            if (!before.contains(point->getName()))
                added << point->getName();
        ASSERT_FALSE(points.EditPoints(added, [stamp](CgPointQM &point) { point.setTimeStamp(stamp); }));
    }
    EXPECT_EQ(take(more), Names({{"7", "16"}, {"8", "17"}}));
    EXPECT_EQ(points.FindPoint("16")->getNorthing(), 1200);
    EXPECT_EQ(take(kerb), exchanged);
    EXPECT_EQ(take(more), exchanged);
    EXPECT_EQ(take(more), Names());
    EXPECT_EQ(points.GetCount(), 17);
    EXPECT_EQ(take(list(1, 8, 1500)), Names()) << "in a plan's own coordinates";
}

TEST_F(CoordinateExchange, AListThatComesBackLeavesMeasuredPointsAndStakesWhatTheyAre)
{
    for (const auto &[name, role] :
        {std::pair("1", EnumSurveyRoleType::measured), std::pair("2", EnumSurveyRoleType::storedDuringStakeOut)}) {
        project.add(name, 6, 5, 7);
        EXPECT_FALSE(points.EditPoints({name}, [role](CgPointQM &point) {
            point.setRole(role);
            point.setDTMAttribute(EnumDTMAttributeType::donotinclude);
        }));
    }
    project.add("3", 6, 5, 7);
    EXPECT_FALSE(points.EditPoints({"3"}, [](CgPointQM &point) {
        point.setRole(EnumSurveyRoleType::calculated);
        point.setDTMAttribute(EnumDTMAttributeType::donotinclude);
    }));
    open("1,5,6,7\n2,5,6,7\n3,5,6,7\n");
    EXPECT_EQ(run({.replaces = true}), 3);
    for (const char *name : {"2", "3"})
        EXPECT_EQ(points.FindPoint(name)->getDTMAttribute(), EnumDTMAttributeType::donotinclude) << name;
    EXPECT_EQ(points.FindPoint("3")->getRole(), EnumSurveyRoleType::calculated);
    open("1,5,6,7\n1,15,6,7\n2,15,6,7\n2,16,6,7\n");
    EXPECT_EQ(import.plan({.replaces = true}).measured, QStringList({"1", "2"}));
    run({.replaces = true, .kept = {"1", "2"}});
    for (const char *name : {"1", "2"})
        EXPECT_EQ(points.FindPoint(name)->getNorthing(), 5);
}

// The office sends its list again with some new points, and knows nothing of what was corrected here.
TEST_F(CoordinateExchange, AnOldListIsKnownByWhatWasCorrectedSince)
{
    const QByteArray list = "moved,5,6,7,A\nlifted,5,16,7,A\nrevised,5,26,7,A\nsame,5,36,7,A\nrecoded,5,46,7,A\n"
                            "deleted,5,56,7,A\nrenamed,5,66,7,A\n";
    open(list);
    EXPECT_EQ(run(), 7);
    EXPECT_FALSE(points.EditPoints({"moved", "revised"}, [](CgPointQM &point) { point.setNorthing(5.2); }));
    EXPECT_FALSE(points.EditPoints({"moved", "lifted"}, [](CgPointQM &point) { point.setElevation(7.3); }));
    EXPECT_FALSE(points.EditPoints({"recoded"}, [](CgPointQM &point) { point.setCode("B"); }));
    EXPECT_FALSE(points.RenamePoint("renamed", "new"));
    EXPECT_TRUE(points.DeletePoint("deleted", false));
    const struct {
        const char *name;
        QByteArray lines;
        const char *putBack;
    } rows[] = {{"all of it", list, "moved lifted recoded revised deleted renamed"},
        {"without elevations", "moved,5,6\nlifted,5,16\nrevised,5.1,26,7\nsame,5.1,36,7\n", "moved"},
        {"with other news", "moved,5,6,6.9,A\nlifted,5.1,16,7,A\nrevised,5,26,6.9,B\nsame,5,36,6.9,A\n",
            "moved lifted revised"},
        {"with what was corrected", "moved,5.2,6,7.3,A\nrecoded,5,46,7,B\n", ""},
        {"moved by the office", "same,6,36,7,A\nrecoded,6,46,7,A\ndeleted,6,56,7,A\n", ""},
        {"deleted to be imported anew", "deleted,5,56,7,A\nrenamed,5,66,7,A\n", ""}};
    for (const auto &[name, lines, putBack] : rows) {
        open(lines);
        const ImportOptions options{.replaces = true};
        EXPECT_EQ(import.findPutBack(import.plan(options), options).points.join(' ').toStdString(), putBack) << name;
    }
    open(list);
    EXPECT_EQ(run({.replaces = true, .kept = {"moved", "deleted"}}), 5);
    EXPECT_EQ(points.FindPoint("moved")->getNorthing(), 5.2);
    EXPECT_FALSE(points.PointExists("deleted"));
}

// It may be another trade's list with last month's plan, or the client wants the first width after all.
TEST_F(CoordinateExchange, TellsWhatAListHasAsAnEarlierOneOfAPlanThatWasMovedHere)
{
    const auto list = [](double width, double elevation) {
        return QStringLiteral("A,10,20,%2\nB,10,%1,5\nC,18,%1,5\nD,18,20,5\n").arg(20 + width).arg(elevation).toUtf8();
    };
    open(list(9, 5));
    EXPECT_EQ(run(), 4);
    std::vector<Pnt> moved;
    RawRecords records = points.raw().records();
    records.putLine(nextNameNote("1"));
    const SiteMove move{.from = {0, 0, 0}, .to = {0.8, 0, 0}};
    for (const QString name : {"A", "B", "C", "D"}) {
        Pnt &corner = moved.emplace_back(*points.pointRecord(name));
        static_cast<PntXYZ &>(corner) = move.placeAfter(corner);
        records.WriteNote({ReplayNote::Remember, name, move.text()});
        records.WriteAddPoint(corner);
    }
    EXPECT_FALSE(points.MovePoints(moved, records, false));
    const struct {
        QByteArray list;
        QStringList earlier;
    } rows[] = {{list(9.6, 5), {}}, {list(9, 4.8), {"B", "C"}}, {list(9, 5) + "T,14,25,5\n", {"A", "B", "C"}},
        {list(9.6, 4.8) + "U,14,27,5\n", {}}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.list.constData());
        EXPECT_EQ(takeWhatIsNew(row.list).earlier, row.earlier);
        EXPECT_NEAR(points.FindPoint("C")->getEasting(), 30.4, 1e-6);
    }
}

// The office has revised a shed, and knows nothing of what was done to it on the site.
TEST_F(CoordinateExchange, WhatWasDoneHereAndWhatIsNewInTheListHoldBoth)
{
    using Shed = std::vector<PntXYZ>;
    const Shed plan{{20, 20, 5}, {32, 20, 5}, {32, 28, 5}, {20, 28, 5}};
    const auto with = [](Shed shed, std::initializer_list<int> corners, const PntXYZ &change) {
        for (const int corner : corners)
            shed[corner] = {shed[corner].x + change.x, shed[corner].y + change.y, shed[corner].z + change.z};
        return shed;
    };
    const auto shifted = [](Shed shed, const PntXYZ &by) {
        for (PntXYZ &corner : shed)
            corner = {corner.x + by.x, corner.y + by.y, corner.z + by.z};
        return shed;
    };
    const double turn = qRadiansToDegrees(std::asin(0.28));
    const auto turned = [](Shed shed, const PntXYZ &pivot) {
        for (PntXYZ &corner : shed) {
            const double x = corner.x - pivot.x, y = corner.y - pivot.y;
            corner = {pivot.x + 0.96 * x + 0.28 * y, pivot.y + 0.96 * y - 0.28 * x, corner.z};
        }
        return shed;
    };
    const PntXYZ east{0.6, 0, 0}, up{0, 0, 0.1}, lower{0, 0, -0.08}, longer{0, 1, 0}, north{0, 0.25, 0},
        site{600, 0, 95}, raised{0.6, 0, 95};
    Shed fifth = plan, fifthNew = shifted(plan, {0.2, 0.1, 0});
    for (Shed *shed : {&fifth, &fifthNew})
        shed->push_back({26, 14, 5});
    const Shed wider = with(plan, {2, 3}, longer), allNew = with(shifted(plan, {0.2, 0.1, 0}), {2}, longer);
    Shed beside = with(plan, {1, 2, 3}, longer);
    beside.push_back({19, 19, 5});
    const struct {
        const char *name;
        PntXYZ here; // all corners, on the site
        bool isTyped;
        Shed list, merged;
        bool isAsked = true;
        PntXYZ corner = {0, 0, 0}; // typed beside that since
        bool isTurned = false; // about its first corner
    } rows[] = {{"all lower", east, false, shifted(plan, lower), shifted(shifted(plan, lower), east)},
        {"one lower", east, false, with(plan, {0}, lower), shifted(with(plan, {0}, lower), east)},
        {"typed, lower", east, true, shifted(plan, lower), shifted(shifted(plan, lower), east)},
        {"longer", east, false, wider, shifted(wider, east)},
        {"typed, longer", east, true, wider, shifted(wider, east)},
        {"longer and lower", east, false, with(wider, {2, 3}, lower), shifted(with(wider, {2, 3}, lower), east)},
        {"raised, moved by the office", up, false, shifted(plan, east), shifted(shifted(plan, east), up)},
        {"raised, one lower", up, false, with(plan, {0}, lower), shifted(with(plan, {0}, lower), up)},
        {"all new", east, false, allNew, shifted(allNew, east)},
        {"the office was told", east, false, shifted(wider, east), shifted(wider, east), false},
        {"the office was told, and lowers it", east, false, shifted(shifted(wider, east), lower),
            shifted(shifted(wider, east), lower), false},
        {"all new, one typed", east, false, allNew, shifted(allNew, east), true, north},
        {"a typed one new", east, false, with(plan, {2}, longer), shifted(with(plan, {2}, longer), east), true, north},
        {"a new corner", east, false, fifth, shifted(fifth, east)},
        {"a new corner, from 0.00 far away", site, false, fifth, shifted(fifth, site)},
        {"all new, with a new corner", raised, false, fifthNew, shifted(fifthNew, raised)},
        {"all lower, from 0.00", site, false, shifted(plan, lower), shifted(shifted(plan, lower), site)},
        {"all new, from 0.00 nearby", raised, false, allNew, shifted(allNew, raised)},
        {"all lower, from 0.00 nearby", {0, 0, 95}, false, shifted(plan, lower), shifted(plan, {0, 0, 94.92})},
        {"all new, from 0.00 far away", site, false, allNew, allNew, false},
        {"from far away", {600, 0, 0}, false, allNew, allNew, false},
        {"turned, new but for the pivot", {0, 0, 0}, false, beside, turned(beside, plan[0]), true, {0, 0, 0}, true},
        {"turned, the office was told", {0, 0, 0}, false, turned(plan, plan[0]), turned(plan, plan[0]), false,
            {0, 0, 0}, true}};
    int shed = 0;
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const QString series = QStringLiteral("S%1-").arg(++shed);
        const auto listOf = [&series](const Shed &corners) {
            QByteArray lines;
            for (std::size_t i = 0; i < corners.size(); ++i)
                lines += QStringLiteral("%1%2,%3,%4,%5,SHED\n")
                             .arg(series)
                             .arg(i)
                             .arg(corners[i].y, 0, 'f', 3)
                             .arg(corners[i].x, 0, 'f', 3)
                             .arg(corners[i].z, 0, 'f', 3)
                             .toUtf8();
            return lines;
        };
        const auto expectAt = [&](const Shed &corners) {
            for (std::size_t i = 0; i < corners.size(); ++i)
                EXPECT_TRUE(points.pointRecord(series + QString::number(i))->IsNear(corners[i], 1e-6)) << i;
        };
        open(listOf(plan));
        EXPECT_EQ(run({.replaces = true}), 4);
        std::vector<Pnt> moved;
        RawRecords records = points.raw().records();
        records.putLine(nextNameNote("1"));
        const SiteMove move = row.isTurned
            ? SiteMove{.turn = turn, .from = plan[0], .to = plan[0]}
            : SiteMove{.rise = row.here.z, .from = {0, 0, 0}, .to = {row.here.x, row.here.y, 0}};
        for (int i = 0; i < 4; ++i) {
            Pnt &corner = moved.emplace_back(*points.pointRecord(series + QString::number(i)));
            static_cast<PntXYZ &>(corner) = move.placeAfter(corner);
            if (!row.isTyped)
                records.WriteNote({ReplayNote::Remember, corner.name, move.text()});
            if (!row.isTyped)
                records.WriteAddPoint(corner);
        }
        EXPECT_FALSE(points.MovePoints(moved, records, false));
        if (row.corner.y != 0) {
            Pnt &corner = moved[2];
            corner.y += row.corner.y;
            RawRecords typed = points.raw().records();
            typed.WriteStorePoint(corner);
            EXPECT_FALSE(points.MovePoints({corner}, typed, false));
        }
        for (const int time : {1, 2, 3}) { // once more on another day, and then revised again
            if (row.isTyped && time == 3)
                continue;
            SCOPED_TRACE(time);
            const PntXYZ again = time == 3 ? PntXYZ{0.03, 0.05, 0} : PntXYZ{0, 0, 0};
            const bool isAsked = row.isAsked && !(time == 3 && row.here.x == site.x); // to be laid again
            const SiteEdits::Outcome edits = takeWhatIsNew(listOf(shifted(row.list, again)));
            EXPECT_EQ(!edits.points.isEmpty(), isAsked);
            EXPECT_EQ(!edits.merged.isEmpty() || !edits.added.isEmpty(), isAsked && time != 2);
            const bool isTurned = row.isTurned && isAsked;
            expectAt(shifted(isAsked ? row.merged : row.list, isTurned ? turned({again}, {0, 0, 0})[0] : again));
        }
        ReplayResult replayed;
        EXPECT_FALSE(points.raw().Replay(ReplayMode::RecomputeAll, replayed));
        for (const ReplayedPoint &point : replayed.points)
            EXPECT_TRUE(point.record.IsNear(*points.pointRecord(point.record.name), 1e-4))
                << qPrintable(point.record.name);
    }
}

TEST_F(CoordinateExchange, AListThatNumbersItsPointsAnewIsReadAsTheyLie)
{
    project.add("1", 1080, 1000, 9);
    project.add("2", 1080, 1012, 9);
    project.add("3", 1089, 1012, 9);
    project.add("4", 1089, 1005, 9);
    const struct {
        const char *name, *list;
        bool isExchanged;
    } rows[] = {{"in their order", "1,1012,1080,9\n2,1012,1089,9\n3,1005,1089,9\n4,1000,1080,9\n", false},
        {"in the other one", "1,1080,1012,9\n2,1089,1012,9\n3,1089,1005,9\n4,1080,1000,9\n", true},
        {"another house", "1,1180,1012,9\n2,1189,1012,9\n3,1189,1005,9\n4,1180,1000,9\n", false}};
    for (const auto &[name, list, isExchanged] : rows) {
        open(list);
        const auto better = import.plan({}).betterReading();
        EXPECT_EQ(better && better->isExchanged && better->factor == 1, isExchanged) << name;
    }
}

TEST_F(CoordinateExchange, ASquareGridInAnotherOrderMayBeNumberedAnew)
{
    const auto grid = [](double easting, double northing, bool isByColumns) {
        QByteArray text;
        for (int i = 0; i < 9; ++i)
            text += QString("%1,%2,%3,9\n")
                        .arg(i + 1)
                        .arg(northing + 5 * (isByColumns ? i % 3 : i / 3))
                        .arg(easting + 5 * (isByColumns ? i / 3 : i % 3))
                        .toLatin1();
        return text;
    };
    open(grid(1000, 1000, false));
    run();
    const struct {
        const char *name;
        QByteArray list;
        bool isNumberedAnew;
    } rows[] = {{"as it was", grid(1000, 1000, false), false}, {"in the other order", grid(1000, 1000, true), true},
        {"beside it", grid(1000, 1020, true), false}};
    for (const auto &[name, list, isNumberedAnew] : rows) {
        open(list);
        EXPECT_EQ(import.plan({.replaces = true}).isNumberedAnew, isNumberedAnew) << name;
    }
}

TEST_F(CoordinateExchange, AListThatComesBackRoundedMovesNothing)
{
    project.add("STN", 6.0004, 5, 7);
    open("STN,5,6,7\n");
    EXPECT_EQ(run({.replaces = true}), 1);
    EXPECT_EQ(points.pointRecord("STN")->x, 6.0004);
    EXPECT_TRUE(project.read("site.raw").contains("--QM:Keep,PNSTN"));
    open("STN,5,6.001,7\n");
    EXPECT_EQ(run({.replaces = true}), 1);
    EXPECT_EQ(points.pointRecord("STN")->x, 6.001);

    const struct {
        const char *list;
        double northing, elevation; // afterwards
        double lengthFactor = 1;
    } rows[] = {{"5.12,6.25,7.79", 5.1249, 7.7851}, {"5.12,6.253,7.79", 5.12, 7.79},
        {"5.1,6.3,7.8", 5.1, 7.8}, // a design may have moved there
        {"5.12,6.25,7.795", 5.12, 7.795}, {"5.11,6.25,7.79", 5.11, 7.79},
        {"1.562,1.905,2.373", 5.1249, 7.7851, 1 / 0.3048}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.list);
        const QString name = "A" + QString::number(points.GetCount());
        project.add(name, 6.25, 5.1249, 7.7851);
        open(name.toLatin1() + ',' + row.list);
        EXPECT_EQ(run({.layout = {.lengthFactor = row.lengthFactor}, .replaces = true}), 1);
        EXPECT_NEAR(points.pointRecord(name)->y, row.northing, 1e-9);
        EXPECT_NEAR(points.pointRecord(name)->z, row.elevation, 1e-9);
    }
}

TEST_F(CoordinateExchange, AListWithLevelledHeightsLeavesMeasuredPointsWhereTheyWereMeasured)
{
    const Pnt station = [this] {
        project.add("S", 0, 0, 100);
        return *points.pointRecord("S");
    }();
    RawRecords records = points.raw().records();
    records.WriteHeights(1.5, 1.5, true);
    records.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 1.5});
    Pnt shot(0, 10.0004, 100), fix(20, 30.0004, 101);
    shot.name = "shot";
    fix.name = "fix";
    records.WriteSideshot(station, shot, {0, 90, 10.0004, 1.5});
    const PointOrigin measured = PointOrigin::measured(PointOrigin::OfGround);
    ASSERT_FALSE(points.AddOrReplacePoint({.record = shot, .origin = measured}, records));
    const GnssPosition position{.latitude = 3, .longitude = 2, .height = 101};
    ASSERT_FALSE(points.AddOrReplacePoint({.record = fix, .origin = measured, .position = position}));
    open("shot,10,0,100.25\nfix,30,20,101.25\n");
    EXPECT_EQ(run({.replaces = true}), 2);
    for (const char *name : {"shot", "fix"})
        EXPECT_EQ(points.FindPoint(name)->getRole(), EnumSurveyRoleType::measured) << name;
    EXPECT_TRUE(points.FindPoint("fix")->hasGeodetic());
    ReplayResult replayed;
    ASSERT_FALSE(points.raw().Replay(ReplayMode::RecomputeAll, replayed));
    EXPECT_TRUE(replayed.positions.value("fix").isLevelled);
    for (const ReplayedPoint &point : replayed.points)
        EXPECT_TRUE(points.pointRecord(point.record.name)->IsNear(point.record, 1e-4)) << qPrintable(point.record.name);
    EXPECT_TRUE(project.read("site.raw").contains("--QM:Elevation,PNshot")) << "in plan it follows its shot";
    Pnt typed(0, 10, 100.31);
    typed.name = "shot";
    ASSERT_FALSE(points.AddOrReplacePoint({.record = typed, .origin = PointOrigin::typed(), .replace = true}));
    EXPECT_EQ(points.FindPoint("shot")->getRole(), EnumSurveyRoleType::measured) << "typed from the same list";
    EXPECT_EQ(points.pointRecord("shot")->y, shot.y);
    open("shot,10.02,0.01,\n"); // a registry's, without heights
    EXPECT_EQ(run({.replaces = true}), 1);
    EXPECT_TRUE(project.read("site.raw").contains("--KeptElevation,PNshot\n--QM:Replace,PNshot\nSP,PNshot,N 10.0200"));
    Pnt edited = *points.pointRecord("shot");
    edited.y = 10.03;
    ASSERT_FALSE(points.AddOrReplacePoint({.record = edited, .origin = PointOrigin::asBefore(), .replace = true}));
    EXPECT_TRUE(project.read("site.raw").contains("--KeptElevation,PNshot\n--QM:Replace,PNshot\nSP,PNshot,N 10.0300"));
    edited.z += 0.02;
    edited.y = 10.04;
    ASSERT_FALSE(points.AddOrReplacePoint({.record = edited, .origin = PointOrigin::asBefore(), .replace = true}));
    EXPECT_EQ(project.read("site.raw").count("--KeptElevation,PNshot"), 2) << "typed, too";
}

TEST_F(CoordinateExchange, APointWhoseNameHasLostItsZerosComesBackAsItself)
{
    for (const char *name : {"007", "08"})
        project.add(name, 6, 5, 7, "TREE");
    open("7,5,6,7.2,OAK\n8,5.1,6,7,OAK\n");
    EXPECT_EQ(import.plan({.replaces = true}).existing, 1);
    EXPECT_EQ(run({.replaces = true}), 2);
    EXPECT_EQ(points.FindPoint("007")->getCode(), "OAK");
    EXPECT_EQ(points.FindPoint("007")->getElevation(), 7.2);
    EXPECT_FALSE(points.PointExists("7"));
    EXPECT_TRUE(points.PointExists("8")) << "another point";
}

TEST_F(CoordinateExchange, ControlThatHasLostItsZerosAndMovedIsItselfIfTheSurveyorSaysSo)
{
    for (const char *name : {"01", "02", "03", "04"})
        project.add(name, 6, 5, 7);
    open("1,5.02,6,7\n2,7,6,7\n3,5.02,6,7\n03,5.02,6,7\n4,5,6,7.1\n");
    const ImportPlan plan = import.plan({.replaces = true});
    EXPECT_EQ(plan.nearlyNamed, QStringList("01")) << "2 is too far away, 03 is there itself, and 4 is known";
    EXPECT_EQ(plan.moved.size(), 2);
    const ImportOptions same{.replaces = true, .lostZeros = {"01"}};
    EXPECT_EQ(import.plan(same).moved.size(), 3);
    run(same);
    EXPECT_EQ(points.pointRecord("01")->y, 5.02);
    EXPECT_FALSE(points.PointExists("1"));
    EXPECT_TRUE(points.PointExists("2"));
}

TEST_F(CoordinateExchange, CoordinatesAloneMoveAPointAndKeepItsCode)
{
    project.add("1", 1, 1, 9, "TREE", "oak");
    project.add("2", 1, 1, 9, "TREE", "elm");
    open("1,5,6,7,\n2,5,6,7,\n");
    EXPECT_TRUE(import.plan({.replaces = true}).newCodes.isEmpty()) << "an empty column tells nothing";
    open("1,5,6,7\n2,5,6,7,\n3,5,6,7,POST\n");
    EXPECT_EQ(import.plan({.replaces = true}).newCodes, (QHash<QString, QString>{{"2", ""}}));
    EXPECT_EQ(run({.replaces = true}), 3);
    const Pnt moved = points.pointRecord("1").value();
    EXPECT_EQ(moved.code + moved.note, "TREEoak");
    EXPECT_EQ(moved.y, 5);
    EXPECT_TRUE(project.read("site.raw").contains("PN1,N 5.0000,E 6.0000,EL7.0000,--TREE"));
    EXPECT_EQ(points.FindPoint("2")->getCode() + points.FindPoint("2")->getNote(), "");
}

TEST_F(CoordinateExchange, WhatAListLeavesOutStaysWithThePoint)
{
    project.add("HW1", 1, 1, 9, "HW", "Photo 810");
    open("HW1,5,6,,MARK\nHW2,5,6,,MARK\n");
    EXPECT_EQ(run({.replaces = true}), 2);
    const Pnt known = points.pointRecord("HW1").value();
    EXPECT_EQ(known.code + ' ' + known.note, "MARK Photo 810");
    EXPECT_EQ(known.z, 9);
    EXPECT_FALSE(isDefined(points.pointRecord("HW2")->z));
}

TEST_F(CoordinateExchange, KeepsMissingElevationsMissing)
{
    open("1,5,6,TREE\n2,5,6,,A\n3,5,6,0,A\n");
    EXPECT_EQ(run(), 3);
    EXPECT_FALSE(isDefined(points.FindPoint("1")->getElevation()));
    EXPECT_FALSE(isDefined(points.FindPoint("2")->getElevation()));
    EXPECT_EQ(points.FindPoint("3")->getElevation(), 0);
}

TEST_F(CoordinateExchange, AZeroAmongHeightsMayBeNone)
{
    open("1,5,6,0.000\n2,5,7,312.5\n3,5,8,0\n");
    EXPECT_TRUE(import.plan({}).heights.areDoubtful());
    EXPECT_EQ(run({.isZeroMissing = true}), 3);
    EXPECT_FALSE(isDefined(points.FindPoint("1")->getElevation()));
    EXPECT_EQ(points.FindPoint("2")->getElevation(), 312.5);
    open("4,5,6,0.000\n5,5,7,-0.42\n");
    EXPECT_FALSE(import.plan({}).heights.areDoubtful()) << "by the sea";
}

TEST_F(CoordinateExchange, AFirstLineWithAPositionAloneIsNoHeading)
{
    for (const bool hasHeading : {false, true}) {
        open(QByteArray(hasHeading ? "Name,N,E,Z,Code,Note,Latitude,Longitude,Height,sN,sE,sZ\n" : "")
            + "A,,,,,,52.1,5.2,60,0.01,0.01,0.02\nB,,,,,,52.2,5.2,60,0.01,0.01,0.02\n");
        EXPECT_EQ(import.likelyLayout().hasHeadings, hasHeading);
    }
}

TEST_F(CoordinateExchange, AHeadingTellsThatNotesHaveAFieldOfTheirOwn)
{
    const struct {
        const char *headings, *line, *code, *note;
    } rows[] = {{"Name,N,E,Z,Description", "1,5,6,7,WALL, OLD", "WALL, OLD", ""},
        {"Name,N,E,Z,Code,Note,Date", "1,5,6,7,HOUSE,old,2026", "HOUSE,old,2026", ""},
        {"Nr;Rechtswert;Hochwert;Höhe;Code;Bemerkung", "1;5,5;6,5;7;HOUSE;Nr. 3", "HOUSE", "Nr. 3"},
        {"Name,East,North,Code,Remark", "1,5,6,HOUSE,by the gate", "HOUSE", "by the gate"}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.headings);
        open(QByteArray(row.headings) + '\n' + row.line + '\n' + row.line + '\n');
        run({.layout = import.likelyLayout(), .replaces = true});
        EXPECT_EQ(points.FindPoint("1")->getCode(), row.code);
        EXPECT_EQ(points.FindPoint("1")->getNote(), row.note);
    }
}

TEST_F(CoordinateExchange, CodesWithZerosAndCommasGoInAndOut)
{
    open("1,5000,2000,100,010\n2,5,6,7,\"WALL, OLD\"\n");
    EXPECT_EQ(run(), 2);
    project.add("3", 6, 5, 7, "NODESC"); // measured without a code
    EXPECT_EQ(exported(PointLine::Short, "all", ",", 0), "1,5000,2000,100,010\n2,5,6,7,\"WALL, OLD\"\n3,5,6,7,\n");
}

TEST_F(CoordinateExchange, TellsTheRawDataFile)
{
    project.add("2", 1, 1);
    const QByteArray before = project.read("site.raw");
    open("1,5,6,7,A\n2,5,6,7,B\n");
    project.job.timeStamp = true;
    run({.replaces = true});
    EXPECT_TRUE(project.job.timeStamp);
    const QList<QByteArray> records = project.read("site.raw").mid(before.size()).split('\n');
    ASSERT_EQ(records.size(), 6);
    EXPECT_TRUE(records[0].startsWith("--Import Coordinate File: "));
    EXPECT_TRUE(records[1].startsWith("JB,"));
    EXPECT_EQ(records[2], "SP,PN1,N 5.0000,E 6.0000,EL7.0000,--A");
    EXPECT_EQ(records[3], "--QM:Replace,PN2");
    EXPECT_EQ(records[4], "SP,PN2,N 5.0000,E 6.0000,EL7.0000,--B");

    // Without records, a replaced point would be computed from those of the former one.
    const QByteArray written = project.read("site.raw");
    open("2,15,6,7,B\n3,5,6,7,A\n");
    run({.replaces = true, .writesRecords = false});
    const QByteArray added = project.read("site.raw").mid(written.size());
    EXPECT_TRUE(added.contains("SP,PN2,N 15.0000"));
    EXPECT_FALSE(added.contains("PN3"));
}

TEST_F(CoordinateExchange, EndsWhereTheSurveyorWantsIt)
{
    QByteArray lines;
    for (int i = 1; i <= 30000; ++i)
        lines += QByteArray::number(i) + ",5,6,7\n";
    open(lines);
    EXPECT_EQ(run({}, 11), 10);
    CoordinateImport::Result result;
    ASSERT_FALSE(import.run({.replaces = true}, result, 0, [](int progress) { return progress < 500; }));
    EXPECT_TRUE(result.isCancelled);
    EXPECT_EQ(points.GetCount(), result.stored); // what was stored until then stays
    EXPECT_GT(result.stored, 10);
    EXPECT_LT(result.stored, 30000);
}

TEST_F(CoordinateExchange, ConvertsPositionsWithoutCoordinates)
{
    HillConverter converter;
    CoordinateImport positions(points, project.job, &converter);
    ASSERT_FALSE(positions.open(
        project.write("gnss.csv", "G1,,,,A,,45,10,500,0.01,0.02,0.03\nG2,,,,A,,89,10,500,0.01,0.02,0.03\n")));
    EXPECT_EQ(positions.plan({.layout = {.line = PointLine::Long}}).refused, 1);
    CoordinateImport::Result result;
    ASSERT_FALSE(positions.run({.layout = {.line = PointLine::Long}}, result));
    ASSERT_EQ(result.stored, 1);
    EXPECT_EQ(points.FindPoint("G1")->getNorthing(), 450);
    EXPECT_EQ(points.FindPoint("G1")->getLatitude(), 45);
    EXPECT_TRUE(
        project.read("site.raw").contains("LA45.00000000000,LN10.00000000000,HT500.0000,RN0.0100,RE0.0200,RV0.0300"));

    // One point of its own site's three was moved since.
    for (const auto &[away, off] : {std::pair(0.1, 0.0), {1.6, 1.6}}) {
        const QByteArray northing = QByteArray::number(450 + away);
        ASSERT_FALSE(positions.open(project.write("list.csv",
            "A1," + northing + ",100,5,A,,45,10,500,0,0,0\nA2," + northing + ",100,5,A,,45,10,500,0,0,0\n"
                + "A3,480,100,5,A,,45,10,500,0,0,0\n")));
        EXPECT_NEAR(positions.plan({.layout = {.line = PointLine::Long}}).metresOff(), off, 1e-9);
    }
}

TEST_F(CoordinateExchange, RefusesOtherChangesMeanwhile)
{
    QByteArray lines;
    for (int i = 1; i <= 10001; ++i)
        lines += QByteArray::number(i) + ",5,6,7\n";
    open(lines);
    std::optional<Failure> refusal;
    CoordinateImport::Result result;
    ASSERT_FALSE(import.run({}, result, 0, [&](int) {
        refusal = points.AddOrReplacePoint({.record = Pnt(1, 2), .origin = PointOrigin::typed()});
        return true;
    }));
    EXPECT_TRUE(refusal);
    EXPECT_EQ(points.GetCount(), 10001);
    project.add("later", 1, 2);
}

TEST_F(CoordinateExchange, WritesEveryLayout)
{
    project.add("10", 6, 5, 7, "TREE", "oak");
    project.add("9", 16, 15, undefined, "A");
    EXPECT_EQ(exported(PointLine::Short), "9,15.000,16.000,,A\n10,5.000,6.000,7.000,TREE:oak\n");
    EXPECT_EQ(exported(PointLine::Short, "9", " "), "9 15.000 16.000 . A\n");
    EXPECT_EQ(exported(PointLine::Long, "10", " ", 0), "10 5 6 7 TREE oak      \n");
    EXPECT_EQ(exported(PointLine::Angles, "9-10"), "9,15.000,16.000,,,,A\n10,5.000,6.000,7.000,,,TREE\n");
    EXPECT_TRUE(exported(PointLine::Long, "all", ",", 3, true).startsWith("Name,Northing,Easting,"));
    project.job.units.coordinateOrder = 2;
    EXPECT_TRUE(exported(PointLine::Short, "10", ",", 3, true).endsWith("\n10,6.000,5.000,7.000,TREE:oak\n"));
    project.job.units.coordinateOrder = 1;

    ASSERT_FALSE(points.EditPoint(
        "10", [](CgPointQM &point) { point.SetGeodetic(-45.504200944444, 11.5, 520, 0.01, 0.02, 0.03); }));
    EXPECT_EQ(exported(PointLine::Long, "10"),
        "10,5.000,6.000,7.000,TREE,oak,-45.50420094444,11.50000000000,520.000,0.010,0.020,0.030\n");
    EXPECT_EQ(exported(PointLine::Angles, "10", ",", 4), "10,5.0000,6.0000,7.0000,-45.30151234,11.30000000,TREE\n");
}

TEST_F(CoordinateExchange, ReportsTheQualityThatTheRecordsTell)
{
    GnssPointRecord record;
    record.realTime = GnssPointRecord::RealTime{.epochs = 5, .solution = "Fixed", .pdopMax = 1.84, .minSatellites = 11};
    record.latitude = 48;
    record.longitude = 11;
    record.height = 520;
    record.northDeviation = 0.011;
    record.eastDeviation = 0.012;
    record.verticalDeviation = 0.021;
    Pnt point(6, 5, 7);
    point.name = "G1";
    point.code = "A";
    RawRecords records = points.raw().records();
    records.WriteGnssStatistics(point, 2, record);
    ASSERT_FALSE(points.AddOrReplacePoint({.record = point, .origin = PointOrigin::typed()}, records));
    project.add("1", 1, 1);
    // The table has no room for positions: after the project was opened again, they come from the records.
    ReplayResult replayed;
    ASSERT_FALSE(points.raw().Replay(ReplayMode::RestoreState, replayed));
    points.takePositions(replayed);
    EXPECT_EQ(exported(PointLine::Quality), "G1,A,5.000,0.011,6.000,0.012,7.000,0.021,Fixed,1.8,11\n");
    // Point 1 comes first and has no quality.
    const QByteArray withHeadings = exported(PointLine::Quality, "all", ",", 3, true);
    EXPECT_TRUE(withHeadings.startsWith("Point ID,Description,Northing Coordinates,"));
    EXPECT_EQ(withHeadings.count('\n'), 2);
    EXPECT_TRUE(exported(PointLine::Long, "G1").contains("48.00000000000,11.00000000000,520.000,0.011,0.012,0.021"));

    project.add("G1b", 1, 1);
    ASSERT_TRUE(points.DeletePoint("G1", false));
    project.add("G1", 6, 5, 7); // another one, typed
    ReplayResult later;
    ASSERT_FALSE(points.raw().Replay(ReplayMode::RestoreState, later));
    EXPECT_TRUE(later.positions.isEmpty());
}

TEST_F(CoordinateExchange, BringsBackWhatItWrote)
{
    project.add("MON 12", 6, 5, undefined, "101", "a, \"b\"");
    project.add("7", 1234567.891, -5, 0.125, "");
    project.add("8", 1, 2, 3, "KERB", "two\nlines");
    for (const int format : {0, 1, 2, 3}) {
        for (const char separator : {',', ' '}) {
            const CoordinateLayout layout{format < 2 ? PointLine::Long : PointLine::Short, format % 2 == 0, separator};
            SCOPED_TRACE(format);
            SCOPED_TRACE(separator);
            exported(layout.line, "all", QString(QChar(separator)), 3, layout.hasHeadings);
            PointProject other;
            CoordinateImport back(other.points, other.job);
            ASSERT_FALSE(back.open(project.folder.filePath("out.txt")));
            CoordinateImport::Result result;
            ASSERT_FALSE(back.run({.layout = layout}, result));
            ASSERT_EQ(result.stored, 3);
            for (const char *name : {"MON 12", "7", "8"}) {
                const Pnt before = points.FindPoint(name)->NewPnt();
                const auto after = other.points.pointRecord(name);
                ASSERT_TRUE(after);
                EXPECT_TRUE(after->IsNear(before, 1e-6));
                EXPECT_EQ(after->code, before.code);
                EXPECT_EQ(after->note, QString(before.note).replace('\n', ' '));
            }
        }
    }
}

TEST_F(CoordinateExchange, TellsWhenNothingWasWritten)
{
    project.add("1", 1, 1);
    int count = 5;
    CExportXYZ exporter(points, project.job.units);
    EXPECT_TRUE(exporter.Export(project.folder.filePath("no/such/folder.txt"), {"all"}, count));
    EXPECT_EQ(count, 0);
    EXPECT_TRUE(exporter.Export(project.folder.path(), {"all"}, count));
    const QString path = project.write("kept.txt", "before");
    EXPECT_TRUE(exporter.Export(path, {"5-9"}, count));
    EXPECT_EQ(project.read("kept.txt"), "before");
}

// A kerb was measured instead of the cable beside it, and the top of a duct.
TEST_F(CoordinateExchange, PointsThatWereMovedHaveNoPositionOfTheOldPlace)
{
    HillConverter positions;
    const struct {
        const char *name;
        double northing, elevation;
        QByteArray position;
    } rows[] = {{"here", 5, 7, "0.50000000000,0.60000000000,7.000,0.000,0.000,0.000"},
        {"levelled", 5, 7.02, "0.50000000000,0.60000000000,7.000,0.000,0.000,0.000"},
        {"lowered", 5, 6.9, "0.50000000000,0.60000000000,,0.000,0.000,"}, {"shifted", 5.3, 7, ",,,,,"}};
    std::vector<Pnt> moved;
    for (const auto &row : rows) {
        project.add(row.name, 6, 5, 7);
        ASSERT_FALSE(points.EditPoint(row.name, [](CgPointQM &point) { point.SetGeodetic(0.5, 0.6, 7, 0, 0, 0); }));
        moved.emplace_back(6, row.northing, row.elevation).name = row.name;
    }
    ASSERT_FALSE(points.MovePoints(moved, points.raw().records(), false));
    int count = 0;
    CExportXYZ exporter(points, project.job.units, &positions);
    const QString path = project.folder.filePath("list.txt");
    ASSERT_FALSE(exporter.Export(path, {"all", PointLine::Long}, count));
    const QByteArrayList lines = project.read("list.txt").split('\n');
    for (const auto &row : rows) {
        const auto line
            = std::ranges::find_if(lines, [&row](const QByteArray &each) { return each.startsWith(row.name); });
        ASSERT_NE(line, lines.end());
        EXPECT_TRUE(line->endsWith(",,," + row.position)) << line->data();
    }
    EXPECT_TRUE(exporter.remarks().join('\n').contains("do not lie where they were measured: point shifted."));
    EXPECT_TRUE(exporter.remarks().join('\n').contains("is not the measured one: point lowered."));
    ASSERT_FALSE(exporter.Export(path, {"all", PointLine::Angles}, count));
    EXPECT_TRUE(project.read("list.txt").contains("shifted,5.300,6.000,7.000,,,"));
    EXPECT_FALSE(exporter.remarks().join('\n').contains("lowered"));
}

// Only their coordinates were put right by a known point.
TEST_F(CoordinateExchange, PositionsFromAnAveragedBaseAreSaidToBeRough)
{
    double latitude = 51;
    for (const bool isAverage : {true, false}) {
        RawRecords base = points.raw().records();
        writeBaseNote(base, {.isAverage = isAverage});
        base.WriteAntenna(1.5, 1.5, false, {});
        base.WriteBasePosition(std::nullopt, ++latitude, -115, 1000);
        ASSERT_FALSE(points.raw().Append(base));
        GnssPointRecord measured;
        measured.latitude = latitude + 0.001;
        measured.longitude = -115;
        measured.height = 990;
        measured.realTime = GnssPointRecord::RealTime{.epochs = 5, .solution = "RTK fixed"};
        measured.reference = GnssPointRecord::Reference{"1", latitude, -115, 1001.5, "RTCM3"};
        Pnt point(5, latitude, 990);
        point.name = isAverage ? "rough" : "good";
        RawRecords records = points.raw().records();
        records.WriteGnssStatistics(point, 2, measured);
        ASSERT_FALSE(points.AddOrReplacePoint({.record = point,
                                                  .origin = PointOrigin::measured(PointOrigin::OfGround),
                                                  .position = GnssPosition{measured.latitude, measured.longitude, 990}},
            records));
    }
    int count = 0;
    CExportXYZ exporter(points, project.job.units);
    for (const auto &[line, isTold] : {std::pair(PointLine::Long, true), {PointLine::Short, false}}) {
        ASSERT_FALSE(exporter.Export(project.folder.filePath("list.txt"), {"all", line}, count));
        EXPECT_EQ(
            exporter.remarks().join('\n').contains("the base stood on an averaged position: point rough."), isTold)
            << qPrintable(exporter.remarks().join('\n'));
    }
}

TEST_F(CoordinateExchange, TellsWhichCodesHaveANoteBehindThem)
{
    project.add("1", 1, 1);
    Pnt corner(2, 2);
    corner.name = "9";
    corner.code = "HSE";
    corner.note = "SE house corner";
    ASSERT_FALSE(points.AddOrReplacePoint({.record = corner, .origin = PointOrigin::typed()}));
    int count = 0;
    CExportXYZ exporter(points, project.job.units);
    for (const auto &[line, isTold] : {std::pair(PointLine::Short, true), {PointLine::Long, false}}) {
        ASSERT_FALSE(exporter.Export(project.folder.filePath("list.txt"), {"all", line}, count));
        EXPECT_EQ(
            exporter.remarks().join('\n').contains("Notes stand behind the code, after a colon: point 9."), isTold);
    }
}
