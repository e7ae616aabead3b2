// Presses each shortcut on the keyboard, wherever the one before has left the focus.
#include "setupfixture.h"

#include "mapview/ndcview.h"
#include "shell/livesettings.h"
#include "shell/ui/viewcontrolbar.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/keypadsheet.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/dialogs/textpage.h"
#include "uikit/ui/lists/gridview.h"

#include <QLineEdit>
#include <QSet>
#include <QTest>

namespace {

struct Keys : SetupFixture {
    Keys()
    {
        begin("Yard");
        station.setUp();
        program.addPoint("3", {1100, 2000, 100});
        program.addFigure({{"2", 0}, {"3", 0}});
        station.sight(90, 90, 100);
    }

    /// Assigns this key to an action that has none at first, and takes it from the action that had it.
    void assign(KeyId action, Qt::Key key)
    {
        hand.then([=, this] {
            std::vector<ShortcutKey> &keys = bench.settings->shortcuts.keys;
            for (std::size_t i = 0; i < keys.size(); ++i) {
                if (KeyMap::actions()[i].id == action)
                    keys[i].keyCode = KeyMap::codeOf(key);
                else if (keys[i].keyCode == KeyMap::codeOf(key))
                    keys[i].keyCode = 0;
            }
        });
    }
    SurveyorHand &press(Qt::Key key)
    {
        hand.at({}).until("rest", [this] { return bench.frame.isIdle() && !station.station().isBusy(); });
        return hand.press(key);
    }
    SurveyorHand &press(KeyId action)
    {
        hand.at({});
        assign(action, Qt::Key_F5);
        return press(Qt::Key_F5);
    }
    /// Presses Tab until the button with this caption has the focus.
    SurveyorHand &reach(const QString &caption)
    {
        return hand.until("the ring on " + caption, [this, caption] {
            const QWidget *focus = QApplication::focusWidget();
            const auto *button = qobject_cast<const CBtn *>(focus);
            const bool isThere = focus && (focus->accessibleName() == caption || (button && button->text() == caption));
            if (!isThere)
                QTimer::singleShot(0, [this] { QTest::keyClick(bench.frame.windowHandle(), Qt::Key_Tab); });
            return isThere;
        });
    }
    void awaitMode(MeasureMode mode)
    {
        hand.until(QStringLiteral("mode %1").arg(int(mode)), [=, this] { return instruments().mode() == mode; });
    }
    void awaitBar(int mode)
    {
        hand.at({}).until(QStringLiteral("bar %1").arg(mode), [=, this] { return bench.frame.isShown(mode); });
    }
    const t2::DriverState &state() { return station.station().state(); }
};

} // namespace

TEST_F(Keys, OpenTheirPages)
{
    const auto leave = [this] { bench.frame.pages().cancelAll(); };
    const std::pair<Qt::Key, const char *> pages[] = {{Qt::Key_T, "Targets"}, {Qt::Key_O, "Set up"},
        {Qt::Key_S, "Stake points"}, {Qt::Key_Z, "Staking list"}, {Qt::Key_F, "Calculator"}, {Qt::Key_D, "Codes"},
        {Qt::Key_L, "Lines"}, {Qt::Key_W, "Key in points"}, {Qt::Key_P, "Points"}, {Qt::Key_X, "Add a comment"},
        {Qt::Key_U, "Raw data file"}, {Qt::Key_V, "Calculations and checks"}, {Qt::Key_Backspace, "Map layers"}};
    for (const auto &[key, title] : pages)
        press(key).at(title).then(leave);
    const std::pair<KeyId, const char *> others[] = {{KeyId::Joystick, "Joystick"}, {KeyId::Level, "Level"},
        {KeyId::ChooseEdmMode, "EDM mode"}, {KeyId::MeasureMode, "Set up and measure"}};
    for (const auto &[action, title] : others)
        press(action).at(title).then(leave);
    ASSERT_TRUE(run());
}

TEST_F(Keys, OpenTheirBars)
{
    const std::pair<Qt::Key, int> bars[] = {
        {Qt::Key_B, InverseMode}, {Qt::Key_C, TraverseMode}, {Qt::Key_Y, SelectLineMode}, {Qt::Key_Q, SelectPointMode}};
    for (const auto &[key, mode] : bars) {
        press(key);
        awaitBar(mode);
        hand.press(Qt::Key_Escape);
    }
    press(Qt::Key_H).at("Menu").tap("Map");
    ASSERT_TRUE(run());
}

TEST_F(Keys, ChooseAModeAndMeasureInIt)
{
    press(Qt::Key_K);
    awaitMode(MeasureMode::ShowOnly);
    press(Qt::Key_J);
    awaitMode(MeasureMode::StorePoint);
    press(Qt::Key_Return).at("New point").tap("Store");
    press(Qt::Key_I);
    awaitMode(MeasureMode::StoreAtOnce);
    press(Qt::Key_Return).until("the point", [this] { return bench.points.PointExists("5"); });
    ASSERT_TRUE(run());
    expectAt("4", standardShot);
    expectAt("5", standardShot);

    press(KeyId::UndoLastPoint).at("Undo").tap("Delete");
    ASSERT_TRUE(run());
    EXPECT_FALSE(bench.points.PointExists("5"));
}

TEST_F(Keys, BeginTheirMethods)
{
    using enum MeasureMode;
    const auto endMethod = [this] {
        hand.then([this] { bench.frame.pages().cancelAll(); });
        hand.at({}).then([this] { instruments().SetMeasureMode(StorePoint); });
    };
    press(Qt::Key_E);
    awaitMode(DistanceOffset);
    endMethod();
    press(Qt::Key_N).at("Backsight check").tap("By hand").at({});
    awaitMode(CheckBacksight);
    endMethod();
    press(Qt::Key_A).at("Angle offset");
    endMethod();
    press(Qt::Key_M).at("Multiple sets").tap("Use it").at("Multiple sets");
    endMethod();
    press(Qt::Key_R);
    awaitBar(ResectionMode);
    ASSERT_TRUE(run());
}

TEST_F(Keys, MeasureWhereverTheLargeButtonDoes)
{
    int shots = 0;
    const auto counting = QObject::connect(&instruments(), &Instruments::measured, [&] { ++shots; });
    const auto awaitShot = [&](int number) {
        hand.until(QStringLiteral("shot %1").arg(number), [&shots, number] { return shots == number; });
    };
    press(Qt::Key_S).at("Stake points").enter("Point", "3").tap("Stake");
    awaitBar(StakeMode);
    hand.press(Qt::Key_Return);
    awaitShot(1);
    const auto &readout = program.app.bench().subjects.get<InstrumentTools>().readout();
    hand.then([&] { EXPECT_EQ(readout.page(), readout.pageCount() - 1); });
    reach("Next page").press(Qt::Key_Return).then([&] { EXPECT_EQ(readout.page(), 0); });
    hand.press(Qt::Key_Escape);
    press(Qt::Key_R);
    awaitBar(ResectionMode);
    hand.type("3").press(Qt::Key_Return).then([&] { EXPECT_EQ(shots, 1) << "Enter has ended the entry"; });
    hand.press(Qt::Key_Return);
    awaitShot(2);
    ASSERT_TRUE(run());
    QObject::disconnect(counting);
}

TEST_F(Keys, MeasureAfterATapOnAButtonAndNeverEndATool)
{
    int shots = 0;
    const auto counting = QObject::connect(&instruments(), &Instruments::measured, [&] { ++shots; });
    const auto measure = [&](int number) {
        hand.press(Qt::Key_Return).until(QStringLiteral("shot %1").arg(number), [&shots, number] {
            return shots == number;
        });
        hand.until("rest", [this] { return !instruments().current().isMeasuring(); });
    };
    press(Qt::Key_K);
    awaitMode(MeasureMode::ShowOnly);
    hand.tap("Join with a line");
    measure(1);
    hand.tap("Menu").at("Menu").tap("Map").at({});
    measure(2);
    press(Qt::Key_S).at("Stake points").enter("Point", "3").tap("Stake");
    awaitBar(StakeMode);
    hand.tap("Skip").at("Stake points").tap("Stake").at({});
    measure(3);
    reach("Skip").press(Qt::Key_Return).at("Stake points").tap("Stake").at({});
    measure(4);
    hand.press(Qt::Key_Escape);
    press(Qt::Key_R);
    awaitBar(ResectionMode);
    hand.type("3").press(Qt::Key_Return).type("1.5").press(Qt::Key_Return);
    measure(5);
    ASSERT_TRUE(run());
    EXPECT_TRUE(bench.frame.isOpen(ResectionMode));
    QObject::disconnect(counting);
}

TEST_F(Keys, StoreWhatIsTypedBriskly)
{
    QByteArray keys = "1100\r2050\r101\r\r1200\r2150\r102\r\r";
    bool isDown = false;
    const std::function<void()> typeOn = [&] {
        const char key = keys.front();
        if (isDown)
            keys.remove(0, 1);
        if (!keys.isEmpty()) // scheduled before the key, because a page that it opens runs its own event loop
            QTimer::singleShot(5, &bench.frame, typeOn);
        isDown = !isDown;
        isDown ? QTest::keyPress(bench.frame.windowHandle(), key) : QTest::keyRelease(bench.frame.windowHandle(), key);
    };
    press(Qt::Key_W).at("Key in points").then([&] {
        tapguard::setDelay(tapguard::defaultDelayMs);
        typeOn();
    });
    hand.until("the second point", [this] { return bench.points.PointExists("5"); }).tap("Done");
    ASSERT_TRUE(run());
    tapguard::setDelay(20);
    expectAt("4", {2050, 1100, 101});
    expectAt("5", {2150, 1200, 102});
}

// A button that was disabled during the measurement would lose the focus. A button that keeps the focus is pressed
// again by Enter.
TEST_F(Keys, MeasureAgainAfterAButtonThatHadTheRing)
{
    int shots = 0;
    const auto counting = QObject::connect(&instruments(), &Instruments::measured, [&] { ++shots; });
    const auto measure = [&](int first, int last) {
        for (int shot = first; shot <= last; ++shot) {
            hand.press(Qt::Key_Return).until("the shot", [&shots, shot] { return shots == shot; });
            hand.until("rest", [this] { return !instruments().current().isMeasuring(); });
        }
    };
    press(Qt::Key_K);
    awaitMode(MeasureMode::ShowOnly);
    reach("Measure");
    measure(1, 3);
    reach("Join with a line").press(Qt::Key_Return);
    measure(4, 4);
    reach("Target").press(Qt::Key_Return).at("Targets").tap("Cancel").at({});
    measure(5, 5);
    reach("View only").press(Qt::Key_Return).at("Set up and measure").tap("Point").at({});
    awaitMode(MeasureMode::StorePoint);
    hand.press(Qt::Key_Return).at("New point").tap("Cancel").at("*").tap("Discard").at({});
    ASSERT_TRUE(run());
    QObject::disconnect(counting);
}

// A hand in a thick glove trembles, and a tracked prism returns its shot at once.
TEST_F(Keys, MeasureOnceWhenStruckTwice)
{
    press(Qt::Key_I);
    awaitMode(MeasureMode::StoreAtOnce);
    const auto tap = [this] {
        for (CBtn *button : bench.frame.findChildren<CBtn *>())
            if (button->text() == "Measure")
                QTest::mouseClick(bench.frame.windowHandle(), Qt::LeftButton, {},
                    button->mapTo(&bench.frame, button->rect().center()));
    };
    int points = bench.points.GetCount();
    const std::function<void()> ways[] = {[this] { QTest::keyClick(bench.frame.windowHandle(), Qt::Key_Return); }, tap};
    for (const auto &measure : ways) {
        ++points;
        hand.then([&, this] {
            tapguard::setDelay(60'000); // longer than the delay on any busy machine
            measure();
            EXPECT_TRUE(QTest::qWaitFor(
                [&] { return bench.points.GetCount() == points && !instruments().current().isMeasuring(); }));
            measure();
            EXPECT_FALSE(instruments().current().isMeasuring());
            tapguard::setDelay(20);
        });
        ASSERT_TRUE(run());
        EXPECT_EQ(bench.points.GetCount(), points);
    }
}

TEST_F(Keys, EndACheckAndBringHelpOnTheMap)
{
    press(Qt::Key_N).at("Backsight check").tap("By hand").at({});
    awaitMode(MeasureMode::CheckBacksight);
    hand.press(Qt::Key_Escape);
    awaitMode(MeasureMode::StorePoint);
    press(Qt::Key_Q);
    awaitBar(SelectPointMode);
    hand.enter("Point", "3").press(Qt::Key_Return);
    awaitBar(TopoMode);
    awaitMode(MeasureMode::CheckShot);
    hand.press(Qt::Key_Escape);
    awaitMode(MeasureMode::StorePoint);
    press(Qt::Key_V).at("Calculations and checks").tap("Check a point").at({});
    awaitBar(SelectPointMode);
    hand.press(Qt::Key_Escape);
    press(Qt::Key_F1).at("*").until("the help", [this] { return dynamic_cast<HelpPage *>(bench.frame.pages().top()); });
    hand.then([this] { bench.frame.pages().cancelAll(); });
    ASSERT_TRUE(run());
}

TEST_F(Keys, FindTheFocusWhereSomethingCanBeDone)
{
    // The focus must also be right the second time, and in a tool that was opened from a page.
    for (int i = 0; i < 2; ++i) {
        press(Qt::Key_P).at("Points").press(Qt::Key_Down).then([this] {
            EXPECT_EQ(bench.frame.pages().top()->findChild<GridView *>()->selectedRow(), 0);
        });
        hand.tap("Done");
    }
    hand.menu("Calculations", "Area").at("Area").tap("Outline");
    awaitBar(AreaMode);
    hand.type("3").press(Qt::Key_Return).see("Area 0").press(Qt::Key_Escape);
    hand.at("Area").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(run());
}

TEST_F(Keys, ReckonWithTheRingOnAFunction)
{
    const auto type = [this](const char *digits) {
        hand.then([=, this] {
            for (const char *digit = digits; *digit; ++digit)
                QTest::keyClick(bench.frame.windowHandle(), *digit);
        });
    };
    press(Qt::Key_F).at("Calculator");
    type("150");
    reach("sin").press(Qt::Key_Return);
    type("300"); // typed in quick succession, unlike shortcuts
    hand.press(Qt::Key_Return).press(Qt::Key_Plus).then([this] {
        const QAbstractItemModel &levels = *bench.frame.pages().top()->findChild<GridView *>()->model();
        EXPECT_EQ(levels.index(levels.rowCount() - 1, 1).data().toString().toDouble(), 300.5);
        bench.frame.pages().cancelAll();
    });
    ASSERT_TRUE(run());
}

TEST_F(Keys, MoveTheMap)
{
    scene::Camera before;
    const auto expect = [&](Qt::Key key, bool isMoved, bool isZoomed) {
        hand.at({}).then([&] { before = bench.map.GetCamera(); }).press(key).then([=, &before, this] {
            SCOPED_TRACE(key);
            const scene::Camera now = bench.map.GetCamera();
            EXPECT_EQ(scene::length(now.target - before.target) > 1e-6, isMoved);
            EXPECT_EQ(std::abs(now.width / before.width - 1) > 1e-6, isZoomed);
        });
    };
    for (const Qt::Key arrow : {Qt::Key_Left, Qt::Key_Up, Qt::Key_Right, Qt::Key_Right, Qt::Key_Down})
        expect(arrow, true, false);
    expect(Qt::Key_Plus, false, true);
    expect(Qt::Key_Minus, false, true);
    expect(Qt::Key_Home, true, true);
    // In a field, these keys edit the text.
    hand.then([this] { bench.frame.toolbar(TopoMode)->findChild<QLineEdit *>()->setFocus(); });
    expect(Qt::Key_Left, false, false);
    expect(Qt::Key_Up, false, false);
    hand.press(Qt::Key_Return); // ends the entry

    // From a tool, too, Tab reaches the buttons of the map and the measuring bar.
    press(Qt::Key_B);
    awaitBar(InverseMode);
    QSet<const QWidget *> reached;
    for (int i = 0; i < 40; ++i)
        hand.press(Qt::Key_Tab).then([&] { reached += QApplication::focusWidget()->parentWidget(); });
    hand.press(Qt::Key_Escape);
    ASSERT_TRUE(run());
    EXPECT_TRUE(reached.contains(&bench.viewBar));
}

TEST_F(Keys, SwitchTheInstrument)
{
    const std::pair<KeyId, bool t2::DriverState::*> switches[] = {{KeyId::LaserPointer, &t2::DriverState::isLaserOn},
        {KeyId::GuideLight, &t2::DriverState::isGuideLightOn}, {KeyId::TargetRecognition, &t2::DriverState::isAtrOn},
        {KeyId::PrismTracking, &t2::DriverState::isTracking}};
    for (const auto &[action, isOn] : switches) {
        const bool before = state().*isOn;
        for (const bool wanted : {!before, before})
            press(action).until("the switch", [=, this] { return state().*isOn == wanted; });
    }
    const auto awaitEdmMode = [this](int mode) {
        hand.until("the distance mode", [=, this] { return station.station().GetEDMModeIndex() == mode; });
    };
    press(Qt::Key_2);
    awaitEdmMode(1);
    press(Qt::Key_1);
    awaitEdmMode(0);
    for (const int mode : station.station().model().listEDMModes(true, false)) {
        if (mode > int(KeyId::EdmMode8) - int(KeyId::EdmMode1))
            continue;
        press(KeyId(int(KeyId::EdmMode1) + mode));
        awaitEdmMode(mode);
    }
    press(KeyId::PrismSearch).until("the lock", [this] {
        return station.sim.world().lock == StationWorld::Lock::Following;
    });
    ASSERT_TRUE(run());
}

// Tab moves the focus on the map, so a tool would never receive it.
TEST_F(Keys, TabIsNoKeyOfATool)
{
    const auto capture = [this](const char *action, Qt::Key key) {
        hand.menu("Settings", "Keys").at("Keys").row(action).tap("Assign").press(Qt::Key_Tab).press(key).tap("Save");
        hand.backToMap();
    };
    capture("Measure", Qt::Key_F9);
    capture("Key pad", Qt::Key_F8);
    ASSERT_TRUE(run());
    const auto codeOf = [this](KeyId action) {
        const std::size_t entry
            = std::ranges::find(KeyMap::actions(), action, &KeyAction::id) - KeyMap::actions().begin();
        return bench.settings->shortcuts.keys[entry].keyCode;
    };
    EXPECT_EQ(codeOf(KeyId::Measure), KeyMap::codeOf(Qt::Key_F9));
    EXPECT_EQ(codeOf(KeyId::KeyPad), KeyMap::codeOf(Qt::Key_Tab));
}

TEST_F(Keys, AnswerADialog)
{
    assign(KeyId::Accept, Qt::Key_F6);
    assign(KeyId::Cancel, Qt::Key_F7);
    assign(KeyId::KeyPad, Qt::Key_F8);
    press(Qt::Key_X).at("Add a comment").type("Wind").press(Qt::Key_F6);
    press(Qt::Key_W).at("Key in points");
    for (const bool isShown : {true, false})
        hand.press(Qt::Key_F8).until(isShown ? "the key pad" : "its end", [=, this] {
            return bool(KeyPadSheet::shownIn(&bench.frame)) == isShown;
        });
    hand.press(Qt::Key_F7);
    ASSERT_TRUE(run());
    EXPECT_THAT(records(), HasSubstr("Wind"));
}
