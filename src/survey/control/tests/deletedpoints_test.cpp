#include "project/tests/openproject.h"
#include "survey/control/deletedpoints.h"

namespace {

struct DeletedPoints : testing::Test, OpenProject {
    void put(const QString &name, const QString &code)
    {
        Pnt point(1000, 2000, 100);
        std::tie(point.name, point.code) = std::pair(name, code);
        store(point);
    }
    void beginFile(const QString &name)
    {
        surveyor.review = [this, name](ProjectFiles &files) {
            files.startsNewRawFile = !QFile::exists(file(name));
            files.rawFile = file(name);
        };
        reopen();
        surveyor.review = {};
    }
    std::string found()
    {
        std::vector<DeletedPoint> deleted;
        EXPECT_FALSE(readDeletedPoints(project, deleted));
        QStringList words;
        for (const auto &[name, code, file] : deleted)
            words << name + u' ' + code + u' ' + file;
        return words.join(u'|').toStdString();
    }
};

} // namespace

TEST_F(DeletedPoints, AreKnownFromAllRawDataFilesUntilTheirNamesAreTaken)
{
    const QString monday = QFileInfo(project.rawFile().fileName()).fileName();
    for (const char *name : {"5", "6", "7", "8"})
        put(name, "TREE");
    ASSERT_TRUE(project.points().DeletePoint("5", false) && project.points().DeletePoint("6", false));
    EXPECT_EQ(found(), "6 TREE |5 TREE ");
    beginFile("Tuesday.raw");
    put("6", "POLE");
    ASSERT_TRUE(project.points().DeletePoint("7", false));
    EXPECT_EQ(found(), "7 TREE |5 TREE " + monday.toStdString());
    ASSERT_FALSE(bringBack(project, {"7"}));
    EXPECT_EQ(found(), "5 TREE " + monday.toStdString());
}
