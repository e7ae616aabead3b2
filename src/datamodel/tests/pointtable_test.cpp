#include "datamodel/points/pointlist.h"
#include "datamodel/points/pointrecords.h"
#include "datamodel/points/points.h"
#include "datamodel/points/pointstorebase.h"
#include "kit/table/tableengine.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

class PointTableTest : public testing::Test {
protected:
    static CgPoint &fill(
        CgPoint &point, const QString &name, double north = 0, double east = 0, double elevation = undefined)
    {
        point.setName(name);
        point.setNorthing(north);
        point.setEasting(east);
        point.setElevation(elevation);
        return point;
    }
    void add(const QString &name, double north = 0)
    {
        CgPoint point;
        const auto failure = table.RecAdd(fill(point, name, north));
        EXPECT_FALSE(failure) << failure->text.toStdString();
    }
    QStringList names()
    {
        QStringList names;
        for (bool isThere = table.RecFirst(); isThere; isThere = table.RecNext())
            names << table.ReadName();
        return names;
    }

    QTemporaryDir folder;
    QString path = folder.filePath("job.dbf");
    TableEngine engine;
    CCgPointDBQM table{&engine};
};

const std::vector<TableField> oldFields = {{"NAME", 'C', 32}, {"DESC", 'C', 32}, {"NORTH", 'N', 16, 6},
    {"EAST", 'N', 16, 6}, {"ELEVATION", 'N', 16, 6}, {"CODE", 'C', 32}, {"STATE", 'N', 4}, {"PNTREF", 'C', 32},
    {"PNTGEO", 'N', 4}, {"DTMATTRIB", 'N', 4}, {"TIMESTAMP", 'C', 32}, {"ROLE", 'N', 4}, {"ID", 'C', 10},
    {"SURVORDER", 'C', 2}, {"PNTSURV", 'N', 4}, {"ZONENUMBER", 'N', 4}, {"SURVHORD", 'C', 2}, {"SURVVORD", 'C', 2},
    {"NOTE", 'C', 32}, {"LAT", 'N', 16, 10}, {"LON", 'N', 16, 10}, {"HGT", 'N', 16, 6}, {"LATSTDDEV", 'N', 16, 6},
    {"LONSTDDEV", 'N', 16, 6}, {"HGTSTDDEV", 'N', 16, 6}};

} // namespace

TEST_F(PointTableTest, GivesBackWhatAPointHeld)
{
    ASSERT_FALSE(table.DBCreate(path));
    EXPECT_EQ(table.fieldMode(), 1);
    CgPoint point;
    fill(point, "Grenze Ł1", 5000000.123456, -0.5);
    point.setCode("A code of more than thirty-two characters, Größe");
    point.setNote("a note that is, with its last words, longer than its field as well");
    point.setDesc("No code");
    point.setRole(EnumSurveyRoleType::toStakeOut);
    point.setDTMAttribute(EnumDTMAttributeType::spot);
    point.setSurveyVerticalOrder("1");
    point.SetStakeOrder(100);
    point.setTimeStamp("2024-05-31T14:03:09");
    point.SetGeodetic(48, 11, 500, 0.01, 0.01, 0.02);
    ASSERT_FALSE(table.RecAdd(point));
    ASSERT_FALSE(table.DBOpen(path));
    ASSERT_TRUE(table.RecFind("Grenze Ł1"));

    CgPoint read;
    table.ReadRecord(read);
    EXPECT_EQ(read.getName(), point.getName());
    EXPECT_EQ(read.getNorthing(), 5000000.123456);
    EXPECT_EQ(read.getEasting(), -0.5);
    EXPECT_FALSE(isDefined(read.getElevation()));
    EXPECT_EQ(read.getCode(), point.getCode());
    EXPECT_EQ(read.getNote(), point.getNote());
    EXPECT_EQ(read.getDesc(), "");
    EXPECT_EQ(read.getRole(), EnumSurveyRoleType::toStakeOut);
    EXPECT_EQ(read.getDTMAttribute(), EnumDTMAttributeType::spot);
    EXPECT_EQ(read.getPointGeometry(), EnumPointGeometryType::point);
    EXPECT_FALSE(read.hasValue_State());
    EXPECT_EQ(read.getSurveyVerticalOrder(), "1");
    EXPECT_EQ(read.GetStakeOrder(), 100);
    EXPECT_EQ(read.getTimeStamp(), point.getTimeStamp());
    EXPECT_FALSE(read.hasGeodetic()) << "this table has no fields for it";
}

TEST_F(PointTableTest, MissingCoordinatesStayMissing)
{
    ASSERT_FALSE(table.DBCreate(path));
    CgPoint point;
    ASSERT_FALSE(table.RecAdd(fill(point, "1", undefined, undefined, 5)));
    point.setElevation(undefined);
    ASSERT_FALSE(table.RecUpdate(point));
    CgPoint read;
    table.ReadRecord(read);
    EXPECT_FALSE(isDefined(read.getNorthing())) << "not the origin";
    EXPECT_FALSE(isDefined(read.getElevation())) << "not the old one";
}

TEST_F(PointTableTest, RefusesWhatWouldComeBackAsAnotherPoint)
{
    ASSERT_FALSE(table.DBCreate(path));
    add("12");
    CgPoint point;
    EXPECT_TRUE(table.RecAdd(fill(point, "12")));
    EXPECT_TRUE(table.RecAdd(fill(point, QString(33, 'x'))));
    EXPECT_TRUE(table.RecAdd(fill(point, "")));
    EXPECT_TRUE(table.RecAdd(fill(point, "far", 1e12)));
    point.setCode(QString(200, 'c'));
    EXPECT_TRUE(table.RecAdd(fill(point, "13")));
    EXPECT_EQ(names(), QStringList("12"));
}

TEST_F(PointTableTest, WalksByNameOrByRecord)
{
    ASSERT_FALSE(table.DBCreate(path));
    EXPECT_FALSE(table.RecFirst());
    for (const char *name : {"100", "2", "A", "10"})
        add(name);
    EXPECT_EQ(names(), QStringList({"2", "A", "10", "100"}));
    ASSERT_TRUE(table.RecFind("A"));
    ASSERT_FALSE(table.RecDel());
    EXPECT_TRUE(table.RecNext());
    EXPECT_EQ(table.ReadName(), "10");
    EXPECT_FALSE(table.RecFind("A"));
    EXPECT_TRUE(table.RecGoto(3));
    EXPECT_FALSE(table.RecGoto(0));
    table.DBIndexClose();
    EXPECT_EQ(names(), QStringList({"100", "2", "10"}));
    EXPECT_TRUE(table.RecLast());
    EXPECT_EQ(table.RecNumber(), 4);
}

TEST_F(PointTableTest, ShowsItselfSortedByAnyColumn)
{
    ASSERT_FALSE(table.DBCreate(path));
    ASSERT_TRUE(table.RelateCreate());
    EXPECT_FALSE(table.RelateGoto(1));
    add("1", 30);
    add("2", -10);
    add("3", 9);
    EXPECT_EQ(table.RelateFieldCount(), 19);
    EXPECT_EQ(table.RelateFieldName(3), "NORTH");
    const struct {
        int column;
        const char *order;
    } rows[] = {{1, "123"}, {-1, "321"}, {3, "231"}, {-3, "132"}};
    for (const auto &row : rows) {
        table.RelateSort(row.column);
        QString order;
        for (int i = 1; table.RelateGoto(i); ++i)
            order += table.RelateFieldData(1);
        EXPECT_EQ(order, row.order) << row.column;
    }
    add("4", 0);
    ASSERT_TRUE(table.RelateGoto(3));
    EXPECT_EQ(table.RelateFieldData(1), "4") << "a new point takes its place in the view";
}

TEST_F(PointTableTest, ReadsTablesOfOlderPrograms)
{
    {
        Table old;
        ASSERT_EQ(old.create(path, oldFields), TableError::None);
        TableRecord record = old.newRecord();
        record.setText(0, "12"); // left-aligned
        record.setNumber(2, 7);
        record.setInteger(11, EnumSurveyRoleType::toStakeOut);
        record.setText(17, "3");
        record.setNumber(19, 48.1234567891);
        record.setNumber(20, 11);
        ASSERT_EQ(old.append(record), TableError::None);
        record.setRightText(0, "9");
        record.setInteger(11, EnumSurveyRoleType::controlPoint);
        ASSERT_EQ(old.append(record), TableError::None);
    }
    ASSERT_FALSE(table.DBOpen(path));
    EXPECT_EQ(table.fieldMode(), 2);
    EXPECT_EQ(names(), QStringList({"9", "12"}));
    ASSERT_TRUE(table.RecFind("12"));
    CgPoint listed;
    table.ReadRecord(listed);
    EXPECT_EQ(listed.getDTMAttribute(), EnumDTMAttributeType::donotinclude) << "said by its role alone";
    EXPECT_EQ(listed.GetStakeOrder(), 3) << "they kept the place in the staking list as the vertical order";
    EXPECT_FALSE(listed.hasValue_SurveyVerticalOrder());
    EXPECT_DOUBLE_EQ(listed.getLatitude(), 48.1234567891);
    ASSERT_TRUE(table.RecFind("9"));
    CgPoint control;
    table.ReadRecord(control);
    EXPECT_EQ(control.GetStakeOrder(), 0);
    EXPECT_EQ(control.getSurveyVerticalOrder(), "3");
    control.setNote(QString(60, 'n'));
    EXPECT_FALSE(table.RecUpdate(control)) << "the table got the fields for long texts";
}

TEST_F(PointTableTest, RefusesAndRepairsNamesThatOccurTwice)
{
    {
        Table old;
        ASSERT_EQ(old.create(path, oldFields), TableError::None);
        for (const char *name : {"7", "8", "7", "7_2"}) {
            TableRecord record = old.newRecord();
            record.setRightText(0, name);
            ASSERT_EQ(old.append(record), TableError::None);
        }
    }
    const auto failure = table.DBOpen(path);
    ASSERT_TRUE(failure);
    EXPECT_TRUE(failure->text.contains("named 7"));
    EXPECT_EQ(table.error(), TableError::DuplicateKey);
    QStringList newNames;
    EXPECT_FALSE(CCgPointDBQM::RepairNames(path, newNames));
    EXPECT_EQ(newNames, QStringList("7_3"));
    EXPECT_TRUE(QFile::exists(folder.filePath("job_damaged.dbf")));
    ASSERT_FALSE(table.DBOpen(path));
    EXPECT_EQ(names(), QStringList({"7", "8", "7_2", "7_3"}));
}

TEST_F(PointTableTest, ASecondProjectClosesTheFirst)
{
    ASSERT_FALSE(table.DBCreate(path));
    CCgPointDBQM second(&engine);
    ASSERT_FALSE(second.DBCreate(folder.filePath("other.dbf")));
    EXPECT_FALSE(table.isOpen());
    EXPECT_TRUE(second.isOpen());
}

TEST(PointList, HoldsNamesAndRanges)
{
    CSvPnts_QMBase store;
    PointList list(store);
    const struct {
        const char *text;
        QStringList inside, outside;
    } rows[] = {
        {"1-5 8", {"1", "3", "8"}, {"6", "", "10"}},
        {" 1..5 ", {"5"}, {"6"}},
        {"1 - 5", {"3"}, {"6"}},
        {"3-4-9", {"4", "7"}, {"3"}},
        {"7,8", {"7,8"}, {"7"}},
    };
    for (const auto &row : rows) {
        EXPECT_TRUE(list.parse_listStr(row.text));
        for (const QString &name : row.inside)
            EXPECT_TRUE(list.parse_nameIsInList(name)) << row.text << ' ' << name.toStdString();
        for (const QString &name : row.outside)
            EXPECT_FALSE(list.parse_nameIsInList(name)) << row.text << ' ' << name.toStdString();
    }
    EXPECT_FALSE(list.parse_idIsInList(1));
    EXPECT_FALSE(list.parse_listStr("5-"));
    EXPECT_FALSE(list.parse_nameIsInList("5"));

    QStringList many;
    for (int i = 0; i < 500; ++i)
        many << QString::number(2 * i);
    EXPECT_TRUE(list.parse_listStr(many.join(' ')));
    EXPECT_TRUE(list.parse_nameIsInList("998")) << "lists have no limit";
}
