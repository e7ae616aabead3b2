#include "project/projectlist.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

void makeProject(const QTemporaryDir &folder, const QString &name, const QString &settings, int minutesAgo)
{
    QDir(folder.path()).mkpath(name + "/notes");
    QFile file(folder.filePath(name + '/' + settings));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    ASSERT_TRUE(
        file.setFileTime(QDateTime::currentDateTime().addSecs(-60 * minutesAgo), QFileDevice::FileModificationTime));
}

} // namespace

TEST(ProjectList, ShowsProjectsNewestFirst)
{
    const QTemporaryDir folder;
    makeProject(folder, "Old road", "Old road.ini", 90);
    makeProject(folder, "Quay", "Quay.ini", 5);
    makeProject(folder, "Photos", "other.ini", 1);
    const auto projects = projectsIn(folder.path() + '/');
    ASSERT_EQ(projects.size(), 2U);
    EXPECT_EQ(projects[0].name, "Quay");
    EXPECT_EQ(projects[1].name, "Old road");
    EXPECT_TRUE(projectsIn(folder.path() + "/missing").empty());

    makeProject(folder, "Old road", "Old road.dbf", 1); // a point was stored, and the program was killed
    EXPECT_EQ(projectsIn(folder.path() + '/')[0].name, "Old road");
}

TEST(ProjectList, ChecksNamesOfNewProjects)
{
    const QTemporaryDir folder;
    makeProject(folder, "Quay", "Quay.ini", 5);
    const struct {
        QString name;
        bool isFine;
    } rows[] = {{"  Job 7", true}, {QStringLiteral("Straße 12"), true}, {"", false}, {"   ", false}, {"Job.7", false},
        {"Job,7", false}, {"O'Hara", false}, {"..", false}, {"a/b", false}, {"Quay", false}, {QString(201, 'x'), false},
        {"a\nb", false}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name.toStdString());
        EXPECT_EQ(!checkProjectName(folder.path(), row.name), row.isFine);
    }
}

TEST(ProjectList, DeletesAProjectWholeOrNotAtAll)
{
    const QTemporaryDir folder;
    makeProject(folder, "Quay", "Quay.ini", 5);
    makeProject(folder, "Road", "Road.ini", 5);
    EXPECT_FALSE(deleteProject(folder.path(), "Quay"));
    EXPECT_TRUE(deleteProject(folder.path(), "Quay"));
    EXPECT_TRUE(deleteProject(folder.path(), ""));
    EXPECT_TRUE(deleteProject(folder.path(), ".."));
    EXPECT_EQ(projectsIn(folder.path()).size(), 1U);
    EXPECT_EQ(
        QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot), QStringList{"Road"});
}

TEST(ProjectList, DeletesOfALinkedProjectOnlyTheLink)
{
    const QTemporaryDir folder, card;
    makeProject(folder, "Road", "Road.ini", 5);
    makeProject(card, "Quay", "Quay.ini", 5);
    ASSERT_TRUE(QFile::link(card.filePath("Quay"), folder.filePath("Quay")));
    ASSERT_TRUE(QFile::link(".", folder.filePath("Holiday"))); // a link to the projects folder itself
    ASSERT_TRUE(QFile::link(card.path(), folder.filePath(".Holiday.deleted")));
    for (const char *name : {"Quay", "Holiday"})
        EXPECT_FALSE(deleteProject(folder.path(), name));
    EXPECT_EQ(
        QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot), QStringList{"Road"});
    EXPECT_EQ(projectsIn(folder.path()).size(), 1U);
    EXPECT_EQ(projectsIn(card.path()).size(), 1U);
}
