#include "foundation/files/smallfile.h"
#include "foundation/files/wholefile.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "project/tests/projectfixture.h"
#include "support/lostmedium.h"
#include "survey/setup/setupcommit.h"
#include "survey/setup/setupheights.h"
#include "survey/setup/setupinforce.h"

namespace {

using enum MeasureMode;

struct Station : testing::Test, Office {
    Station()
    {
        EXPECT_TRUE(project.CreateProject(folderOfProject()));
        project.job().now = [this] { return now; };
        for (const Pnt &point : {namedPoint("1", 0, 0, 100), namedPoint("2", 0, 100, 100), namedPoint("3", 50, 0, 100)})
            EXPECT_FALSE(project.points().AddOrReplacePoint({.record = point, .origin = PointOrigin::typed()}));
        setUp();
    }
    SetupRecord setupOn(const QString &point, double instrumentHeight = 1.5)
    {
        SetupRecord setup{.orientation = COrientate(&project.points())};
        setup.orientation.SetOccupiedPoint(point);
        setup.orientation.SetBacksightPoint("2");
        setup.orientation.backsightShot = {0, 90, 100, 1.5};
        setup.orientation.instrumentHeight = instrumentHeight;
        return setup;
    }
    void setUp()
    {
        SetupRecord record = setupOn("1");
        EXPECT_FALSE(putSetupInForce(record, {}, project.points(), project.job()));
        setup.begin("Total station");
    }
    void reopen()
    {
        setup.forget();
        project.OnCloseDocument();
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    }

    QDateTime now{{2026, 5, 4}, {8, 0}};
    CQuillmarkDoc project{settings, settingsFile(), surveyor};
    SetupInForce setup{project};
};

TEST_F(Station, IsInDoubtOnceAnotherSetupWasBegunAndLeft)
{
    const struct {
        const char *name;
        MeasureMode mode;
        bool isInDoubt;
    } rows[] = {
        {"side shot", StorePoint, false},
        {"sets from the set-up in force", MultiSet, false},
        {"backsight", Backsight, true},
        {"free station", Resection, true},
    };
    for (const auto &[name, mode, isInDoubt] : rows) {
        SCOPED_TRACE(name);
        setup.doubtAfterShot(mode);
        EXPECT_FALSE(setup.takeDoubt(mode)) << "the method is still under way";
        EXPECT_EQ(setup.takeDoubt(StorePoint), isInDoubt);
        EXPECT_FALSE(setup.takeDoubt(StorePoint)) << "asked twice";
    }
}

TEST_F(Station, IsInNoDoubtOnceItWasMeasuredOrHasEnded)
{
    setup.doubt();
    setUp();
    EXPECT_FALSE(setup.takeDoubt(StorePoint)) << "another has taken its place";
    setup.doubt();
    setup.end();
    EXPECT_FALSE(setup.takeDoubt(StorePoint)) << "there is nothing left to ask about";
    reopen();
    EXPECT_FALSE(setup.exists());
}

TEST_F(Station, HasStayedOnOneVisitOnly)
{
    EXPECT_TRUE(setup.hasStayed(setupOn("1").orientation));
    EXPECT_FALSE(setup.hasStayed(setupOn("3").orientation));
    EXPECT_FALSE(setup.hasStayed(setupOn("1", 1.6).orientation));
    COrientate raised = setupOn("1").orientation; // and given the height that it had before
    raised.backsightShot.zenith = 90.03;
    EXPECT_FALSE(setup.hasStayed(raised)) << "the backsight seems 52 mm too low";
    raised.backsightShot = {180, 90.002, 100, 1.5};
    EXPECT_TRUE(setup.hasStayed(raised)) << "its circle was turned";
    now = now.addDays(1);
    EXPECT_FALSE(setup.hasStayed(setupOn("1").orientation));
    setup.noteStanding();
    EXPECT_TRUE(setup.hasStayed(setupOn("1").orientation));
    reopen();
    EXPECT_FALSE(setup.hasStayed(setupOn("1").orientation));
}

TEST(SetupHeights, HoldWhereTheyWereTypedLast)
{
    const TargetHeight prism{"Prism", 1.8}, raised{"Prism", 2.1}, unset{"Prism", 0}, mini{"Mini", 0.1},
        unused{"Mini", 0};
    const struct {
        const char *name;
        bool isSameHandheld;
        TargetHeight then, now;
        HeightFrom from;
    } rows[] = {
        {"the next day", true, prism, prism, HeightFrom::Handheld},
        {"typed for another project since", true, prism, raised, HeightFrom::Handheld},
        {"typed as 0", true, prism, unset, HeightFrom::Handheld},
        {"another target, with its own height", true, prism, mini, HeightFrom::Handheld},
        {"another target that nobody has used", true, prism, unused, HeightFrom::Surveyor},
        {"a new handheld", false, prism, unset, HeightFrom::Project},
        {"a handheld with heights of its own", false, prism, raised, HeightFrom::Surveyor},
        {"one that uses another target", false, prism, mini, HeightFrom::Surveyor},
        {"which has the same height", false, {"Mini", 1.8}, prism, HeightFrom::Handheld},
        {"a file that does not name its target", false, {"", 1.8}, raised, HeightFrom::Surveyor},
    };
    for (const auto &row : rows)
        EXPECT_EQ(heightFrom(row.isSameHandheld, row.then, row.now), row.from) << row.name;
}

TEST_F(Station, KeepsItsHeightsBesideTheSettingsOfTheProject)
{
    const QString file = project.place().file(".ini");
    const QByteArray settings = readSmallFile(file).value();
    const SetupHeights heights{"a1", {"Default Prism", 1.8}, {"Mini = [no. 2]; old", 1.3}, "2Robot 7"};
    ASSERT_FALSE(writeSetupHeights(project, heights));
    EXPECT_EQ(readSetupHeights(project), heights);
    EXPECT_GT(readSmallFile(file)->size(), settings.size());

    const QByteArray unreadable = settings + QByteArray(9 << 20, ' ');
    ASSERT_FALSE(writeWholeFile(file, unreadable));
    EXPECT_TRUE(writeSetupHeights(project, heights));
    EXPECT_EQ(QFileInfo(file).size(), unreadable.size()) << "the settings are lost";
}

TEST_F(Station, LeavesTheHeightsOfAProjectOnAnotherCardAlone)
{
    const QString place = folderOfProject(), other = place + "-other";
    const SetupHeights theirs{"a1", {"Prism", 1.8}, {"Prism", 1.8}};
    ASSERT_FALSE(writeSetupHeights(project, theirs));
    project.OnCloseDocument();
    ASSERT_TRUE(QDir().rename(place, other) && project.CreateProject(place));
    ASSERT_FALSE(project.points().AddOrReplacePoint({.record = namedPoint("1", 7, 7), .origin = PointOrigin::typed()}));
    loseOpenFiles(place);
    ASSERT_TRUE(QDir().rename(place, place + "-out") && QDir().rename(other, place));
    EXPECT_TRUE(writeSetupHeights(project, {"a1", {"Prism", 2.1}, {"Prism", 2.1}}));
    EXPECT_EQ(readSetupHeights(project), theirs);
}

} // namespace
