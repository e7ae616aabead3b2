#include "project/ui/jobpage.h"
#include "project/ui/projectfilespage.h"
#include "project/ui/projectmanager.h"
#include "project/ui/unitspage.h"
#include "support/screencheck.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(ProjectPages, FitEveryScreen)
{
    const QTemporaryDir folder;
    for (const char *name : {"Harbour Road", "Mill Lane 14"}) {
        QDir(folder.path()).mkdir(name);
        QFile file(folder.filePath(QStringLiteral("%1/%1.ini").arg(name)));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    }
    EXPECT_EQ(
        screencheck::run("projects", [&] { CDlgStart(folder.path(), "Mill Lane 14", {}).DoModal(); }), QStringList());
    EXPECT_EQ(screencheck::run("new-project", [&] { CDlgNewProj(folder.path()).DoModal(); }), QStringList());
    EXPECT_EQ(screencheck::run("job", [] { CPageProjJob({"Anna, Ben"}).DoModal(); }).join("\n").toStdString(), "");
    for (const bool isNew : {true, false})
        EXPECT_EQ(screencheck::run(isNew ? "units-new" : "units", [&] { CPageSettingsMisc({}, isNew).DoModal(); }),
            QStringList());
    ProjectFiles files;
    files.place = ProjectPlace::of(folder.filePath("Harbour Road"));
    files.rawFile = "Harbour Road.raw";
    files.isNewProject = true;
    EXPECT_EQ(screencheck::run("project-files", [&] { CProjStart(files, [] {}).DoModal(); }), QStringList());
}
