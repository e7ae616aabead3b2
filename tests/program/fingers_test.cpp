// Tests a first morning without a keyboard, and fingers that tap twice.
#include "finger.h"
#include "gnssrover.h"
#include "uikit/ui/controls/tapguard.h"

#include <QDir>

TEST(Fingers, ThePadAloneGivesAProjectAKeyedPointAndAMeasuredOne)
{
    QTemporaryDir home;
    Program program(home.path());
    GnssRover rover(program, {.rate = 20, .noiseFactor = 0});
    SurveyorHand &hand = program.hand;
    Finger finger(program);
    hand.at("Tip").picture("first-tip").tap("Begin").at("Projects").tap("New").at("New project");
    finger.touch("Name").keys("LOT7");
    hand.picture("pad-letters");
    finger.touch("Done").touch("Create");
    hand.at("Project files").tap("Start work").at("Units and scale").tap("Use").at("LOT7").tap("Later");
    hand.at("Instrument").tap("No instrument").menu("Survey", "Key in points").at("Key in points");
    finger.touch("Northing").keys("5000.25");
    hand.picture("pad-digits");
    finger.touch("Next").keys("1000.5").touch("Next").keys("12").touch("Done").fill("Northing", "5001").touch("Store");
    hand.tap("Done").at("Menu").tap("Map").at({}).then([&] { rover.useSystem(); });
    rover.connectByTaps();
    finger.touch("Measure");
    hand.at("Measure");
    finger.touch("Accept");
    hand.at("New point");
    finger.touch("Antenna height").keys("3");
    hand.picture("pad-antenna");
    finger.touch("Done").touch("Store");
    hand.at({}).picture("stored");
    ASSERT_TRUE(program.run());

    program.reopenProject();
    EXPECT_EQ(program.bench().project.place().name, "LOT7");
    EXPECT_TRUE(program.bench().points.pointRecord("1").value_or(Pnt()).IsNear({1000.5, 5001, 12}, 1e-6));
    EXPECT_NEAR(program.bench().points.pointRecord("2").value_or(Pnt()).z, 1307, 1e-3);
}

TEST(Fingers, ANewProjectIsEncryptedWithoutFurtherNotice)
{
    QTemporaryDir home;
    Program program(home.path());
    Finger finger(program);
    program.hand.at("Tip").tap("Begin").at("Projects").tap("New").at("New project").type("Site");
    finger.touch("Create");
    program.hand.at("Project files");
    finger.touch("Encrypt the raw data file").touch("Start work").touch("Encrypt");
    program.hand.at("Units and scale").tap("Use").at("Site").tap("Later").at("Instrument").tap("No instrument");
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(QFile::exists(program.bench().project.place().file(".rae")));
}

TEST(Fingers, ADoubleTapOnDeleteDeletesNothing)
{
    Program program;
    program.newProject("Old");
    program.newProject("Site");
    program.addPoint("1", {1000, 2000, 10});
    SurveyorHand &hand = program.hand;
    Finger finger(program);
    // The worst case: the second tap hits the button that confirms, wherever that is.
    const std::function<void()> tapAgain = [&] {
        if (!program.app.frame().pages().top()->inherits("CPrompt"))
            return QTimer::singleShot(0, &program.app, tapAgain);
        const QWidget *agrees = finger.find("Delete");
        ASSERT_TRUE(agrees);
        finger.touchNow(agrees, agrees->rect().center());
        tapguard::setDelay(1);
    };
    const auto bounce = [&](const char *refusal) {
        hand.then([&] {
            tapguard::setDelay(60'000);
            tapAgain();
        });
        finger.touch("Delete");
        hand.at("*").tap(refusal);
    };
    hand.menu("Data", "Points").at("Points").row("1");
    bounce("Keep");
    hand.at("Points").tap("Done").at("Menu").tap("Projects").at("Projects").row("Old");
    bounce("Keep");
    hand.at("Projects").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(program.bench().points.GetCount(), 1);
    EXPECT_TRUE(QDir(program.projectFolder("Old")).exists());
}

TEST(Fingers, TheKeyForFeetMeansThoseOfTheProject)
{
    Program program;
    program.newProject("Site", ProjectKind::Awkward);
    SurveyorHand &hand = program.hand;
    Finger finger(program);
    hand.menu("Survey", "Key in points").at("Key in points");
    finger.touch("Northing").keys("5000000").touch("ftUS").touch("Next").keys("1000").touch("Done").touch("Store");
    hand.tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    EXPECT_NEAR(program.bench().points.pointRecord("1").value_or(Pnt()).y, 5000000, 1e-6);
}
