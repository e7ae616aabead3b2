#include "exchange/tests/openproject.h"
#include "shell/livesettings.h"
#include "support/fakeinstrument.h"
#include "survey/stakeout/stakecourse.h"

#include <QCoreApplication>
#include <QSignalSpy>

namespace {

struct Course : testing::Test, OpenProject, StakeQuestions {
    Course()
    {
        instruments.setCurrent(&rover);
        QObject::connect(&course, &StakeCourse::reachedChanged, [this](bool isReached) { heard << isReached; });
        course.start(StakeTarget::ofPoint({1052, 1986, 99.5}), [this](StakeEnd how) { ended = how; });
        QSignalSpy changed(&course, &StakeCourse::changed);
        while (!course.isLeading() && changed.wait()) {
        }
    }
    void moveTo(const PntXYZ &place) { rover.moveTo({.place = place}); }

    bool turnTo(const Pnt &) override { return true; }
    std::optional<StakeResult> storeStake(const Reading &reading, Guide guide, NavigationRules rules, double) override
    {
        ++asked;
        course.StopStaking(); // it has no say while a stake is being stored
        return stores ? std::optional(RecordStakeResult(Pnt(reading.place), guide, rules, project.job().units))
                      : std::nullopt;
    }
    bool wantsHub() override { return false; }

    FakeInstrument rover;
    Instruments instruments;
    LiveSettings live{project.MakeProjectPath(".program")};
    int asked = 0;
    bool stores = true;
    QList<bool> heard;
    std::optional<StakeEnd> ended;
    StakeCourse course{{instruments, project, coding, live, *this}};
};

TEST_F(Course, TellsOnceThatTheTargetIsReached)
{
    for (const double north : {0.5, 0.031, 0.030, -0.01, 0.02})
        moveTo({1052, 1986 + north, 99.5});
    EXPECT_EQ(heard, QList{true});
    moveTo({1052.03, 1986.03, 99.5});
    rover.moveTo(std::nullopt);
    EXPECT_EQ(heard, (QList{true, false}));
    EXPECT_FALSE(course.canStore());
}

TEST_F(Course, GoesOnWhenTheInstrumentIsThroughWithTheStake)
{
    moveTo({1052, 1986, 99.5});
    stores = false;
    instruments.Measure();
    EXPECT_TRUE(course.isLeading()) << "the surveyor cancelled";

    stores = true;
    struct Slow : FakeInstrument {
        void deliverNow() { deliver({.place = {1052, 1986, 99.5}}); }
    } slow;
    slow.answersAtOnce = false;
    instruments.setCurrent(&slow);
    EXPECT_FALSE(course.isUnderWay()) << "another instrument has another position";
    course.start(StakeTarget::ofPoint({1052, 1986, 99.5}), [this](StakeEnd how) { ended = how; });
    instruments.Measure();
    slow.deliverNow();
    QCoreApplication::processEvents();
    EXPECT_EQ(asked, 2);
    EXPECT_FALSE(ended) << "it still measures";
    EXPECT_FALSE(instruments.canMeasure());
    slow.moveTo(std::nullopt);
    slow.answer();
    QCoreApplication::processEvents();
    EXPECT_EQ(ended, StakeEnd::Stored);
    EXPECT_FALSE(course.isUnderWay());
    instruments.setCurrent(nullptr);
}

} // namespace
