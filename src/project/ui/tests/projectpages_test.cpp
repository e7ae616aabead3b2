#include "project/ui/jobpage.h"
#include "project/ui/projectfilespage.h"
#include "project/ui/projectmanager.h"
#include "project/ui/unitspage.h"
#include "support/screencheck.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/tests/kitfixture.h"

#include <QDir>
#include <QFile>
#include <QHeaderView>
#include <QTemporaryDir>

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

class ProjectList : public KitTest { };

TEST_F(ProjectList, IsSortedByTheTappedHeading)
{
    const QTemporaryDir folder;
    for (int age = 0; const char *name : {"Mill", "harbour", "Zoo", "Arch"}) {
        QDir(folder.path()).mkdir(name);
        QFile file(folder.filePath(QStringLiteral("%1/%1.ini").arg(name)));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.setFileTime(QDateTime::currentDateTime().addDays(-age++), QFileDevice::FileModificationTime);
    }
    CDlgStart dialog(folder.path(), "harbour", {});
    const GridView *list = dialog.findChild<GridView *>();
    const auto names = [list] {
        QStringList all;
        for (int row = 0; row < list->model()->rowCount(); ++row)
            all << list->model()->index(row, 0).data().toString();
        return all.join(' ').toStdString();
    };
    const auto tapHeading = [list](int column) {
        const QHeaderView *headings = list->horizontalHeader();
        QTest::mouseClick(headings->viewport(), Qt::LeftButton, {},
            QPoint(headings->sectionViewportPosition(column) + 20, headings->height() / 2));
    };
    runWhileShown({[&] {
        EXPECT_EQ(names(), "Mill harbour Zoo Arch");
        tapHeading(0);
        EXPECT_EQ(names(), "Arch harbour Mill Zoo");
        tapHeading(0);
        EXPECT_EQ(names(), "Zoo Mill harbour Arch");
        tapHeading(1);
        EXPECT_EQ(names(), "Arch Zoo harbour Mill");
        dialog.okButton()->click();
    }});
    EXPECT_EQ(dialog.DoModal(), CDlgStart::OpenExisting);
    EXPECT_EQ(dialog.projectName(), "harbour") << "it stays selected";
}
