#include "job/csvtable.h"

#include <gtest/gtest.h>

TEST(CsvTable, LinesAreCutIntoCells)
{
    using Table = QList<QStringList>;
    EXPECT_EQ(readCsvTable("", u','), Table());
    EXPECT_EQ(readCsvTable(",a,,b\r\n\nc", u','), (Table{{"", "a", "", "b"}, {}, {"c"}}));
    EXPECT_EQ(readCsvTable(" a   b\n", u' '), (Table{{"a", "b"}}));
    EXPECT_EQ(readCsvTable(R"("kerb, 6""",1/2" pin,"open)", u','), (Table{{"kerb, 6\"", "1/2\" pin", "open"}}));
    EXPECT_EQ(readCsvTable("1.236;-.5;x1;-", u';', 2), (Table{{"1.24", "-0.50", "x1", "-"}}));
    EXPECT_EQ(readCsvTable(QString(2500, u'x'), u',').size(), 2);
}
