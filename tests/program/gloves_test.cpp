// Does the same work by taps and by keys in a thick glove, which holds each key for a second and strikes it twice.
// Anything that a key did twice, or that a held key did, would leave a trace.
#include "foundation/text.h"
#include "glove.h"
#include "gnss/g2.h"
#include "gnssrover.h"
#include "program.h"
#include "shell/ui/menuapp.h"
#include "standardstation.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/keypad.h"
#include "uikit/ui/controls/tapguard.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QFile>
#include <QTest>

namespace {

struct Hands {
    virtual ~Hands() = default;
    virtual Hands &at(const QString &title) = 0;
    virtual Hands &press(const QString &caption) = 0;
    virtual Hands &fill(const QString &label, const QString &text) = 0;
    virtual Hands &measure() = 0;
    virtual Hands &shortcut(Qt::Key key) = 0;
    /// Ends the entry in a bar by Enter. Only the next Enter measures.
    virtual Hands &endEntry() = 0;
};

struct ByTaps : Hands {
    explicit ByTaps(Program &program) : hand(program.hand) { }
    Hands &at(const QString &title) override { return hand.at(title), *this; }
    Hands &press(const QString &caption) override { return hand.tap(caption), *this; }
    Hands &fill(const QString &label, const QString &text) override { return hand.enter(label, text), *this; }
    Hands &measure() override { return press("Measure"); }
    Hands &shortcut(Qt::Key key) override { return hand.press(key), *this; }
    Hands &endEntry() override { return hand.press(Qt::Key_Return), *this; }
    SurveyorHand &hand;
};

struct ByGlove : Hands {
    explicit ByGlove(Program &program) : glove(program) { }
    Hands &at(const QString &title) override { return glove.at(title), *this; }
    Hands &press(const QString &caption) override { return glove.press(caption), *this; }
    Hands &fill(const QString &label, const QString &text) override { return glove.fill(label, text), *this; }
    Hands &measure() override { return glove.enter(), *this; }
    Hands &shortcut(Qt::Key key) override { return glove.strike(key, QChar(key).toLower()), *this; }
    Hands &endEntry() override { return glove.enter(1), *this; }
    Glove glove;
};

void typeShot(Hands &hands, const char *circle, const char *zenith, const char *distance)
{
    hands.at({}).measure().at("Manual shot").fill("Circle reading", circle).fill("Zenith angle", zenith);
    hands.fill("Slope distance", distance).press("Use");
}

void keyIn(Hands &hands)
{
    const char *points[][3] = {{"1000", "2000", "100"}, {"1100", "2000", "100"}, {"1100", "2100", "102"}};
    hands.at({}).shortcut(Qt::Key_W).at("Key in points");
    for (const auto &[north, east, height] : points)
        hands.fill("Northing", north).fill("Easting", east).fill("Elevation", height).press("Store");
    hands.press("Done");
}

void setUp(Hands &hands)
{
    hands.at({}).shortcut(Qt::Key_O).at("Set up").fill("Station point", "1").fill("Instrument height", "1.5");
    hands.fill("Backsight point", "2").fill("Target height", "1.6").press("Accept");
    typeShot(hands, "0", "90", "100");
    hands.at("Backsight summary").press("Accept");
}

void measurePoints(Hands &hands)
{
    typeShot(hands, "45.3", "88", "50");
    hands.at("New point").fill("Code", "KERB").press("Store").press("Add it");
    typeShot(hands, "46", "88", "51");
    hands.at("New point").press("Store");
}

void stake(Hands &hands)
{
    hands.at({})
        .shortcut(Qt::Key_S)
        .at("Stake points")
        .fill("Point", "3")
        .press("Stake")
        .at("Turn to 3")
        .press("Continue");
    typeShot(hands, "45", "90", "141");
    hands.at({}).press("Store").at("Staked point").press("Store");
}

void resect(Hands &hands)
{
    const char *right = "100";
    hands.at({}).shortcut(Qt::Key_R).fill("Instrument height", "1.5").fill("Known point", "1").endEntry();
    typeShot(hands, "0", right, "70.711");
    hands.at({}).fill("Known point", "2").endEntry();
    typeShot(hands, right, right, "70.711");
    hands.at({}).press("Accept").at("New point").press("Store").at("Backsight summary").press("Accept");
}

void exportPoints(Hands &hands)
{
    hands.at({}).press("Menu").at("Menu").press("Import and export").at("Import and export").press("Export points");
    hands.at("Export points")
        .press("Export")
        .press("Save")
        .at("Import and export")
        .press("Back")
        .at("Menu")
        .press("Map");
}

constexpr int shortDelayMs = 150; // long enough for two strikes on a busy machine

struct Gloves : testing::Test {
    ~Gloves() override { tapguard::setDelay(20); }

    std::string pointsAfter(const std::vector<void (*)(Hands &)> &parts, bool isByKeys)
    {
        tapguard::setDelay(isByKeys ? shortDelayMs : 20);
        Program program; // in portrait format
        program.newProject("Yard", ProjectKind::Awkward);
        std::unique_ptr<Hands> hands;
        isByKeys ? hands.reset(new ByGlove(program)) : hands.reset(new ByTaps(program));
        program.hand.at({}).then([&] { emit program.bench().frame.projectOpened(true); });
        hands->at("Instrument").press("Manual shots").press("Connect").at("First station").press("Later");
        for (const auto part : parts)
            part(*hands);
        program.hand.at({}).then([] {});
        EXPECT_TRUE(program.run()) << (isByKeys ? "by keys" : "by taps");
        const auto contentOf = [](const QString &path) {
            QFile file(path);
            return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        };
        const QByteArray records = contentOf(program.bench().project.rawFile().fileName());
        return contentOf(program.bench().project.place().file(".txt")).toStdString()
            + std::to_string(records.count("\nSS,")) + " shots";
    }
};

} // namespace

TEST_F(Gloves, StoreTheSamePointsAsTaps)
{
    const std::vector<void (*)(Hands &)> day{keyIn, setUp, measurePoints, stake, resect, exportPoints};
    const std::string points = pointsAfter(day, false);
    EXPECT_EQ(std::ranges::count(points, '\n'), 7) << points;
    EXPECT_EQ(pointsAfter(day, true), points);
}

TEST_F(Gloves, TypeOnWhileTheReceiverLosesItsFix)
{
    tapguard::setDelay(shortDelayMs);
    Program program;
    program.newProject("Site");
    GnssRover rover(program, {.rate = 20, .noiseFactor = 0});
    rover.useSystem();
    rover.connectByTaps();
    SurveyorHand &hand = program.hand;
    Glove glove(program);
    // The solution changes to float, is lost, and comes back.
    const auto writeMeanwhile = [&](const QString &page, const QString &text) {
        static constexpr int qualities[] = {5, 0, 0, 1, 4};
        for (int i = 0; i < text.size(); ++i) {
            glove.at(page).write(text.mid(i, 1));
            hand.at(page).then([&, i] { rover.setQuality(qualities[i % 5]); });
            hand.at(page).until("the receiver tells", [&, i] {
                const bool isFixed = rover.gnss().GetSolutionStatus() == SOLUTION_FIXED;
                return isFixed == (qualities[i % 5] == 4);
            });
        }
        hand.then([&] { rover.setQuality(4); });
    };
    glove.at({}).enter().at("Measure").press("Accept").at("New point").reach("Code");
    writeMeanwhile("New point", "KERBSTONE");
    glove.at("New point").press("Store").press("Add it").at({});
    glove.at({}).strike(Qt::Key_W, "w").at("Key in points").reach("Northing");
    writeMeanwhile("Key in points", "5661002.25");
    glove.fill("Easting", "614924").press("Store").press("Done");
    // The same during a measurement.
    hand.at({}).until("fix", [&] { return rover.gnss().GetSolutionStatus() == SOLUTION_FIXED; });
    glove.at({}).enter().at("Measure");
    hand.at("Measure").then([&] { rover.setQuality(5); });
    glove.at("Measure").enter().enter();
    hand.at("Measure").then([&] { rover.setQuality(4); });
    glove.at("Measure").press("Accept").at("New point").press("Store");
    hand.at({}).then([] {});
    ASSERT_TRUE(program.run());
    const Workbench &bench = program.bench();
    EXPECT_EQ(bench.points.GetCount(), 3);
    EXPECT_EQ(bench.points.pointRecord("1").value_or(Pnt()).code, "KERBSTONE");
    EXPECT_NEAR(bench.points.pointRecord("2").value_or(Pnt()).y, 5661002.25, 1e-6);
}

namespace {

struct Ring : testing::Test {
    Ring()
    {
        program.app.frame().resize(800, 480);
        program.newProject("Yard");
        station.connect();
        station.setUp();
    }

    QWidget &screen() const
    {
        CXGDialog *page = frame.pages().top();
        return page ? static_cast<QWidget &>(*page) : frame;
    }
    /// Walks through all controls with Tab, and notes those that are not reached.
    void walk(const QString &place)
    {
        QSet<const QWidget *> reached{QApplication::focusWidget()};
        for (int idle = 0; idle < 3;) {
            const qsizetype before = reached.size();
            QTest::keyClick(frame.windowHandle(), Qt::Key_Tab);
            reached += QApplication::focusWidget();
            idle = reached.size() > before ? 0 : idle + 1;
        }
        const auto isReached = [&](const QWidget *widget) {
            const QWidget *around = widget->parentWidget(); // a field may be part of a drop-down list or of a list
            while (
                around && !qobject_cast<const QComboBox *>(around) && !qobject_cast<const QAbstractItemView *>(around))
                around = around->parentWidget();
            return reached.contains(widget) || (around && reached.contains(around));
        };
        for (const QWidget *widget : screen().findChildren<QWidget *>()) {
            const bool isControl = qobject_cast<const QAbstractButton *>(widget)
                || qobject_cast<const QAbstractItemView *>(widget) || KeyPadPanel::canTypeInto(widget);
            if (isControl && widget->isVisible() && widget->isEnabled() && widget->window() == &frame
                && !isReached(widget))
                missed << place + ": " + widget->metaObject()->className() + ' ' + widget->accessibleName();
        }
    }
    void returnToMap()
    {
        hand.at(SurveyorHand::anyPage).until("the map", [this] {
            CXGDialog *page = frame.pages().top();
            if (page && page->title() == "Menu")
                page->okButton()->click();
            else if (page)
                page->EndDialog(CXGDialog::Cancel);
            else if (!frame.isIdle())
                frame.hideTool(frame.GetBarMode());
            else
                return ++ticksAtRest % 3 == 0; // three times, because the menu may reopen by itself
            return false;
        });
    }

    Program program;
    CMainFrame &frame = program.app.frame();
    SurveyorHand &hand = program.hand;
    StandardStation station{program};
    QStringList missed;
    int ticksAtRest = 0;
};

} // namespace

TEST_F(Ring, ReachesEveryButton)
{
    const CMenuApp &menu = program.bench().menu;
    for (const MenuEntry &entry : menuTable()) {
        if (!menu.isOffered(entry.id))
            continue;
        const auto page = std::ranges::find(menuTable(), entry.page, &MenuEntry::id);
        const QString caption = CLoadStr(entry.caption);
        hand.at({}).tap("Menu").at("Menu");
        if (page != menuTable().end())
            hand.tap(CLoadStr(page->caption)).at(CLoadStr(page->caption));
        hand.tap(caption).at(SurveyorHand::anyPage).then([] {});
        bool isWalking = true; // the hand's next step may come between two keys
        hand.then([&] {
            tapguard::setDelay(0);
            walk(caption);
            tapguard::setDelay(20);
            isWalking = false;
        });
        hand.until("the end of the walk", [&] { return !isWalking; });
        returnToMap();
        ASSERT_TRUE(program.run()) << qPrintable(caption);
    }
    EXPECT_EQ(missed.join('\n').toStdString(), "");
}
