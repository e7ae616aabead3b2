#include "instrument/instruments.h"
#include "support/fakeinstrument.h"

#include <QSignalSpy>
#include <gtest/gtest.h>

namespace {

using enum MeasureMode;

struct CountingTool : MeasureTool {
    QString caption() const override { return {}; }
    Want want() const override { return wanted; }
    bool enter() override { return enters; }
    bool take(const Reading &) override
    {
        ++readings;
        whenTaking();
        return usesReadings;
    }
    void finished() override { readingsWhenFinished.push_back(readings); }
    void leave() override
    {
        ++left;
        whenLeaving();
    }

    QString unstored() const override { return unsaved; }
    void resumeWork() override { ++goesOn; }

    Want wanted;
    QString unsaved;
    int goesOn = 0;
    bool enters = true;
    bool usesReadings = true;
    std::function<void()> whenTaking = [] {};
    std::function<void()> whenLeaving = [] {};
    int readings = 0;
    std::vector<int> readingsWhenFinished;
    int left = 0;
};

struct Modes : testing::Test {
    Modes()
    {
        station.moveTo({.place = {1070.7107, 1929.2893, 99.5}});
        instruments.addTool(StorePoint, plain);
        instruments.addTool(AngleOffset, method);
        instruments.setCurrent(&station);
    }

    FakeInstrument station{InstrumentKind::TotalStation};
    CountingTool plain, method;
    Instruments instruments;
};

TEST_F(Modes, AMethodReturnsToTheLastPlainMode)
{
    instruments.SetMeasureMode(ManualShot);
    method.enters = false;
    instruments.OnModeCommand(AngleOffset);
    EXPECT_EQ(instruments.mode(), ManualShot);
    method.enters = true;
    instruments.OnModeCommand(AngleOffset);
    method.whenTaking = [this] { instruments.RestoreMeasureMode(); };
    instruments.Measure();
    EXPECT_EQ(method.readings, 1);
    EXPECT_EQ(method.left, 1);
    EXPECT_EQ(instruments.mode(), ManualShot);
    EXPECT_FALSE(instruments.canMeasure()) << "it has no tool";
}

TEST_F(Modes, AMethodThatHoldsSomethingEndsByTheSurveyorsWord)
{
    QStringList questions;
    bool agrees = false;
    instruments.confirmDiscard = [&](const QString &, const QString &question) {
        questions += question;
        return agrees;
    };
    instruments.OnModeCommand(AngleOffset);
    method.unsaved = "2 shots";
    instruments.setCurrent(&station);
    instruments.noteConnected("robot");
    EXPECT_EQ(instruments.mode(), AngleOffset) << "he does not want to end it with another instrument";
    instruments.noteConnected("robot");
    EXPECT_EQ(std::exchange(questions, {}).size(), 1) << "the same one changes nothing";
    instruments.OnModeCommand(AngleOffset);
    EXPECT_EQ(method.goesOn, 1);
    EXPECT_TRUE(questions.isEmpty());
    station.answersAtOnce = false;
    instruments.Measure();
    instruments.OnModeCommand(StorePoint);
    EXPECT_EQ(instruments.mode(), AngleOffset);
    EXPECT_TRUE(station.isMeasuring()) << "he stays, and so does a long occupation";
    EXPECT_FALSE(instruments.confirmCloseProject());
    agrees = true;
    instruments.OnModeCommand(StorePoint);
    EXPECT_EQ(instruments.mode(), StorePoint);
    ASSERT_EQ(questions.size(), 3);
    EXPECT_TRUE(questions[0].contains("2 shots"));
}

TEST_F(Modes, AToolThatIsLeftDoesNotTakeTheModeFromTheNext)
{
    method.whenLeaving = [this] { instruments.RestoreMeasureMode(); };
    instruments.SetMeasureMode(AngleOffset);
    instruments.SetMeasureMode(StakeOut);
    EXPECT_EQ(instruments.mode(), StakeOut);
}

TEST_F(Modes, ALateReadingReachesNoTool)
{
    station.answersAtOnce = false;
    instruments.Measure();
    instruments.Measure();
    EXPECT_EQ(station.wants.size(), 1u) << "the second press is ignored";
    QSignalSpy failed(&instruments, &Instruments::failed);
    instruments.SetMeasureMode(AngleOffset);
    station.answer();
    EXPECT_EQ(plain.readings + method.readings, 0);
    EXPECT_EQ(plain.readingsWhenFinished, std::vector{0});
    EXPECT_TRUE(failed.isEmpty()) << "a cancel is no failure";

    instruments.Measure();
    station.moveTo(std::nullopt);
    station.answer();
    EXPECT_EQ(failed.size(), 1);
}

TEST_F(Modes, ASeriesEndsByTheButtonOrWhenAReadingIsNotUsed)
{
    const Reading somewhere{.place = {1, 2, 3}};
    plain.wanted.isSeries = true;
    instruments.Measure();
    station.moveTo(somewhere);
    station.moveTo(somewhere);
    instruments.Measure();
    station.moveTo(somewhere);
    EXPECT_EQ(plain.readings, 2);
    EXPECT_EQ(plain.readingsWhenFinished, std::vector{2});

    plain.usesReadings = false;
    instruments.Measure();
    station.moveTo(somewhere);
    EXPECT_FALSE(station.isMeasuring());
}

TEST_F(Modes, TheListAndTheButtonFollowTheInstrument)
{
    CountingTool backsight;
    backsight.wanted = {.quantity = Want::AnglesOnly, .sight = Want::Backsight};
    const ModeListing forStations{.isOffered = [](Instrument &instrument) { return bool(instrument.telescope()); }};
    instruments.addTool(StorePoint, plain, forStations);
    instruments.addTool(Backsight, backsight, forStations);
    ASSERT_EQ(instruments.offeredModes().size(), 2u);
    EXPECT_EQ(instruments.offeredModes()[0].mode, Backsight);

    station.isSetUp = false;
    EXPECT_FALSE(instruments.canMeasure());
    instruments.SetMeasureMode(Backsight);
    EXPECT_TRUE(instruments.canMeasure());

    instruments.setCurrent(nullptr);
    EXPECT_EQ(backsight.left, 1);
    EXPECT_EQ(instruments.mode(), Idle);
    EXPECT_TRUE(instruments.offeredModes().empty());
}

} // namespace
