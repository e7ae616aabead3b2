#include "corrections/editedrecords.h"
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
    std::vector<DeletedPoint> deleted()
    {
        std::vector<DeletedPoint> points;
        EXPECT_FALSE(readDeletedPoints(project, points));
        return points;
    }
    std::string found()
    {
        QStringList words;
        for (const DeletedPoint &point : deleted())
            words << point.name + u' ' + point.code + u' ' + point.file + (point.isNameTaken ? "taken" : "");
        return words.join(u'|').toStdString();
    }
    /// Answers its new name.
    std::string back(std::size_t place)
    {
        std::vector<DeletedPoint> chosen{deleted().at(place)};
        EXPECT_FALSE(bringBack(project, chosen));
        return chosen.front().name.toStdString();
    }
    QStringList records()
    {
        QStringList lines;
        EXPECT_FALSE(readRawLines(project.rawFile(), lines));
        return lines;
    }
    std::string codeOf(const char *name)
    {
        const CgPointQM *point = project.points().FindPoint(name);
        return point ? point->getCode().toStdString() : "none";
    }
};

} // namespace

TEST_F(DeletedPoints, AreKnownFromAllRawDataFiles)
{
    const QString monday = QFileInfo(project.rawFile().fileName()).fileName();
    for (const char *name : {"5", "6", "7", "8"})
        put(name, "TREE");
    ASSERT_TRUE(project.points().DeletePoint("5", false) && project.points().DeletePoint("6", false));
    EXPECT_EQ(found(), "6 TREE |5 TREE ");
    beginFile("Tuesday.raw");
    put("6", "POLE");
    ASSERT_TRUE(project.points().DeletePoint("7", false));
    const std::string earlier = "6 TREE " + monday.toStdString() + "taken|5 TREE " + monday.toStdString();
    EXPECT_EQ(found(), "7 TREE |" + earlier);
    EXPECT_EQ(back(0), "7");
    EXPECT_EQ(found(), earlier);
}

// Who is led from one to the next would pass it over.
TEST_F(DeletedPoints, AreToBeStakedAsBefore)
{
    for (const char *name : {"5", "6", "7"})
        put(name, "PILE");
    ASSERT_FALSE(project.points().EditPoints({"5", "6", "7"}, [order = 0](CgPointQM &point) mutable {
        point.SetStakeOrder(++order);
        point.setRole(order == 2 ? EnumSurveyRoleType::stakedOut : EnumSurveyRoleType::toStakeOut);
    }));
    ASSERT_TRUE(project.points().DeletePoint("5", false) && project.points().DeletePoint("6", false));
    reopen();
    EXPECT_EQ(back(1), "5");
    EXPECT_EQ(back(0), "6");
    const CgPointQM &open = *project.points().FindPoint("5"), &staked = *project.points().FindPoint("6");
    EXPECT_EQ(open.GetStakeOrder(), 1);
    EXPECT_EQ(open.getRole(), EnumSurveyRoleType::toStakeOut);
    EXPECT_EQ(staked.GetStakeOrder(), 2);
    EXPECT_EQ(staked.getRole(), EnumSurveyRoleType::stakedOut);
}

TEST_F(DeletedPoints, ComeBackWithAnotherNameWhereTheirsIsTaken)
{
    Pnt plate(1000.123456, 2000.25, 100.5);
    std::tie(plate.name, plate.code) = std::pair("P1", "PLATE");
    store(plate);
    ASSERT_TRUE(project.points().DeletePoint("P1", false));
    put("P1", "VALVE");
    put("P2", "TREE"); // has had the next name meanwhile
    ASSERT_TRUE(project.points().DeletePoint("P1", false));
    ASSERT_TRUE(project.points().DeletePoint("P2", false));
    put("P1", "POLE");
    EXPECT_EQ(found(), "P2 TREE |P1 VALVE taken|P1 PLATE taken");
    EXPECT_EQ(back(2), "P3");
    const QString place = "SP,PNP3,N 2000.2500,E 1000.1235,EL100.5000,--PLATE";
    EXPECT_TRUE(records().contains(place)) << "for other programs: " << records().join('\n').toStdString();
    EXPECT_EQ(found(), "P2 TREE |P1 VALVE taken");
    EXPECT_EQ(back(1), "P4");
    EXPECT_EQ(back(0), "P2");
    EXPECT_EQ(found(), "");
    for (const bool isRecomputed : {false, true}) {
        SCOPED_TRACE(isRecomputed);
        if (isRecomputed)
            ASSERT_FALSE(project.Replay(ReplayMode::RecomputeAll));
        EXPECT_EQ(codeOf("P1") + codeOf("P2") + codeOf("P3") + codeOf("P4"), "POLETREEPLATEVALVE");
        EXPECT_EQ(project.points().GetCount(), 4);
        EXPECT_NEAR(project.points().FindPoint("P3")->getEasting(), 1000.123456, isRecomputed ? 5e-4 : 1e-6);
    }
}
