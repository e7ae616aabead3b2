// Another implementation reads the tables that this one writes, and vice versa.
#include "kit/table/table.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <shapefil.h>

TEST(Shapelib, ReadsOurTables)
{
    const QTemporaryDir folder;
    Table table;
    ASSERT_EQ(table.create(folder.filePath("points.dbf"), {{"NAME", 'C', 12}, {"NORTH", 'N', 16, 6}, {"DAY", 'D', 8}}),
        TableError::None);
    for (const double north : {5.25, -1234567.890123, double(NAN)}) {
        TableRecord record = table.newRecord();
        EXPECT_TRUE(
            record.setRightText(0, "Größe") && record.setNumber(1, north) && record.setDate(2, QDate(2024, 5, 31)));
        ASSERT_EQ(table.append(record), TableError::None);
    }
    ASSERT_EQ(table.setDeleted(1, true), TableError::None);

    const DBFHandle file = DBFOpen(folder.filePath("points").toLocal8Bit().constData(), "rb");
    ASSERT_TRUE(file);
    EXPECT_STREQ(DBFGetCodePage(file), "UTF-8");
    EXPECT_EQ(DBFGetFieldCount(file), 3);
    ASSERT_EQ(DBFGetRecordCount(file), 3);
    EXPECT_TRUE(DBFIsRecordDeleted(file, 0));
    EXPECT_EQ(QString::fromUtf8(DBFReadStringAttribute(file, 1, 0)).trimmed(), "Größe");
    EXPECT_EQ(DBFReadDoubleAttribute(file, 1, 1), -1234567.890123);
    EXPECT_TRUE(DBFIsAttributeNULL(file, 2, 1));
    EXPECT_STREQ(DBFReadStringAttribute(file, 1, 2), "20240531");
    DBFClose(file);
}

TEST(Shapelib, WritesTablesThatOpenHere)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("points.dbf");
    const DBFHandle file = DBFCreateEx(path.toLocal8Bit().constData(), "LDID/87");
    ASSERT_TRUE(file);
    DBFAddField(file, "NAME", FTString, 10, 0);
    DBFAddField(file, "HEIGHT", FTDouble, 12, 3);
    DBFWriteStringAttribute(file, 0, 0, "T\xfcr");
    DBFWriteDoubleAttribute(file, 0, 1, 12.5);
    DBFWriteStringAttribute(file, 1, 0, "A");
    DBFWriteNULLAttribute(file, 1, 1);
    DBFClose(file);

    Table table;
    ASSERT_EQ(table.open(path, {{{"NAME"}, true, {}}}), TableError::None);
    EXPECT_EQ(table.recordCount(), 2);
    EXPECT_EQ(table.first(0), 2);
    EXPECT_EQ(table.read(1)->text(0), "Tür");
    EXPECT_EQ(table.read(1)->number(1), 12.5);
    EXPECT_FALSE(table.read(2)->number(1));
    EXPECT_EQ(table.read(2)->text(1), "");
}
