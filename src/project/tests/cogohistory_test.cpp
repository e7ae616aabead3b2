#include "project/cogohistory.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(CogoHistory, ReportsStandBelowEachOther)
{
    const QTemporaryDir folder;
    ASSERT_TRUE(QDir(folder.path()).mkdir("Job"));
    const ProjectPlace project = ProjectPlace::of(folder.filePath("Job"));
    EXPECT_EQ(readCogoHistory(project), QString());
    EXPECT_FALSE(AppendCogoHistory(project, "Inverse 1 to 2\r\nDistance 12.500 m"));
    EXPECT_FALSE(AppendCogoHistory(project, "Only a heading"));
    EXPECT_EQ(readCogoHistory(project).toStdString(),
        "\n-------------------------------\n Inverse 1 to 2\n-------------------------------\nDistance 12.500 m\n"
        "\n-------------------------------\n Only a heading\n-------------------------------\n");
    EXPECT_TRUE(AppendCogoHistory(ProjectPlace::of(folder.filePath("Gone")), "x"));
}
