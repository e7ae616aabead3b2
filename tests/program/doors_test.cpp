#include "setupfixture.h"

#include "coding/ui/topotoolbar.h"
#include "foundation/text.h"
#include "points/ui/pointcontext.h"
#include "shell/mappick.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/subjects/projecttools.h"
#include "shell/ui/subjects/topotools.h"
#include "shell/ui/viewcontrolbar.h"
#include "text_job_ui.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

#include <QCloseEvent>
#include <QWindow>

#include <set>

namespace {

/// A project with a line and a total station that is set up, so that every tool can open.
struct Doors : SetupFixture {
    Doors()
    {
        begin("Yard");
        station.setUp();
        program.addPoint("3", {1100, 2000, 100});
        program.addPoint("4", {1100, 2100, 100});
        figure = program.addFigure({{"3", 0}, {"4", 0}});
        QObject::connect(
            &bench.frame, &CMainFrame::toolChanged, &context, [this] { shownModes.insert(bench.frame.GetBarMode()); });
    }

    /// Opens something from the map, checks that a dialog with help or a tool appears, and returns to the map.
    void tryDoor(const QString &name, const std::function<void()> &open)
    {
        hand.at({}).until("rest before " + name, [this] { return bench.frame.isIdle(); });
        hand.then([this, open] { QTimer::singleShot(0, &context, open); });
        hand.at("*").until("something behind " + name, [this] { return !bench.frame.isIdle(); });
        hand.then([this, name] {
            const CXGDialog *page = bench.frame.pages().top();
            EXPECT_FALSE(page && lacksHelp(*page)) << "no help behind " << qPrintable(name);
        });
        leave();
    }
    SurveyorHand &choose(MenuId entry)
    {
        return hand.at({}).then([=, this] { bench.menu.runEntry(entry); });
    }
    void leave()
    {
        hand.at("*").until("the way back", [this] {
            if (bench.frame.pages().top())
                bench.frame.pages().cancelAll();
            else if (!isIdleMode(bench.frame.GetBarMode()))
                bench.frame.hideTool(bench.frame.GetBarMode());
            else
                return bench.frame.isIdle();
            return false;
        });
    }
    void tryCommand(MapCommand command, const MapPick &pick)
    {
        tryDoor(QStringLiteral("map command %1").arg(int(command)), [=, this] { bench.commands.run(command, pick); });
    }
    /// Imports a design with the point K1, a nail at 2050 north and 1010 east.
    void importDesign()
    {
        const QString path = program.projectFolder("Yard") + "/site.xml";
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(
            "<LandXML><Units><Metric linearUnit='meter'/></Units><CgPoints><CgPoint name='K1' code='NAIL'>2050 1010 99"
            "</CgPoint></CgPoints></LandXML>");
        file.close();
        hand.menu("Import and export", "Import LandXML").at("Import LandXML").then([this, path] {
            program.chooseFile(path);
        });
        hand.tap("Open").at("Map layers").tap("Done");
    }
    MapPick line() const
    {
        const figure_rec &found = *bench.coding.figures().FindFigureById(figure);
        return {.kind = MapPick::Line, .path = Path::of(found), .figure = figure, .vertex = found.vertices[0].id};
    }

    int figure = 0;
    std::set<int> shownModes;
    QObject context;
};

} // namespace

TEST_F(Doors, EveryEntryKeyAndCommandIsBound)
{
    for (const MenuEntry &entry : menuTable())
        EXPECT_TRUE(bench.menu.isOffered(entry.id)) << qPrintable(CLoadStr(entry.caption));
    for (const KeyAction &action : KeyMap::actions()) {
        const bool isForDialogs
            = action.id == KeyId::KeyPad || action.id == KeyId::Accept || action.id == KeyId::Cancel;
        EXPECT_TRUE(isForDialogs || bench.keys.isBound(action.id)) << action.name;
    }
    for (int command = 0; command <= int(MapCommand::StoreLine); ++command)
        EXPECT_TRUE(bench.commands.isBound(MapCommand(command))) << "map command " << command;
    for (const int caption :
        {text::DatabaseMap, text::DatabaseRotate, text::DatabaseAverage, text::DatabaseStake, text::DatabaseOffset})
        EXPECT_EQ(std::ranges::count(bench.pointContext.commands, caption, &PointCommand::caption), 1)
            << qPrintable(CLoadStr(caption));
    EXPECT_TRUE(bench.frame.fieldSources.calculator && bench.frame.fieldSources.map);
    for (int mode = 0; mode < barModeCount; ++mode)
        EXPECT_TRUE(!barHelpPage(mode) || !bench.frame.GetToolbarHelpTopic(mode).isEmpty()) << barHelpPage(mode);
}

TEST_F(Doors, EveryEntryOpensSomethingAndEveryBarIsReached)
{
    for (const MenuEntry &entry : menuTable()) {
        if (entry.id != MenuId::ExportShapefile) // it shows no page
            tryDoor(CLoadStr(entry.caption), [this, id = entry.id] { bench.menu.runEntry(id); });
    }

    const MapPick point{.point = *bench.points.pointRecord("3")};
    for (const MapCommand command : {MapCommand::OpenPoint, MapCommand::OpenPlace, MapCommand::EditPoint,
             MapCommand::StakePoint, MapCommand::OffsetFromPoint, MapCommand::DrawFromPoint})
        tryCommand(command, point);
    for (const MapCommand command :
        {MapCommand::OpenLine, MapCommand::StakeLine, MapCommand::OffsetLine, MapCommand::PartitionLine})
        tryCommand(command, line());
    for (const MeasureMode mode : {MeasureMode::Invert, MeasureMode::Baseline, MeasureMode::Resection})
        tryDoor("a measuring mode", [=, this] { instruments().OnModeCommand(mode); });
    for (const auto command : {CViewControlDlg::View3D, CViewControlDlg::BackgroundLayers, CViewControlDlg::Surfaces,
             CViewControlDlg::MapSettings})
        tryDoor("a map button", [=, this] { emit bench.viewBar.commandGiven(command); });
    tryDoor("points on the map", [this] { bench.pointContext.run(text::DatabaseMap, {"3"}); });
    hand.then([this] { bench.pointContext.run(text::DatabaseOffset, {"3"}); });
    leave();
    choose(MenuId::Area).at("Area").tap("Outline");
    leave();
    choose(MenuId::StakeElevation).at("Stake elevation").type("100").tap("Stake");
    hand.at({}).until("staking", [this] { return bench.frame.isShown(StakeMode); });
    leave();
    CEditEx field;
    tryDoor("a point for a field", [&] { program.app.frame().ShowPointList("Point", {}, &field); });
    hand.at({}).tap("Smaller bar").tap("Larger bar");
    ASSERT_TRUE(run());

    // These need a road, a surface, a parcel or a template, and are opened in the tests of those.
    shownModes.insert({SectionViewMode, SurfaceMode, ParcelMode, TemplateOpenMode});
    for (int mode = TopoMode; mode < barModeCount; ++mode)
        EXPECT_TRUE(mode == NoBarMode || shownModes.contains(mode)) << "bar mode " << mode;
}

TEST_F(Doors, APromptOpensItsHelp)
{
    hand.menu("Survey", "Undo").at("*").tap("Help").picture("prompt-help");
    hand.at("Undo").tap("Back").at("*").picture("prompt-with-help").tap("Keep");
    hand.at("Menu").press(Qt::Key_F1).at("Menu").tap("Back").tap("Map");
    hand.at({}).then([this] { bench.units.RecallDistance("far"); });
    hand.at("*").tap("Help").at("Typing a distance").tap("Back").at("*").tap("Continue");
    choose(MenuId::StakeElevation).at("Stake elevation").type("high").tap("Stake");
    hand.at("*").see("high").tap("Help").at("Typing a distance");
    leave();
    ASSERT_TRUE(run());
    EXPECT_TRUE(bench.points.PointExists("4"));
}

TEST_F(Doors, TheHistoryKeyWorksInTheBarsThatWriteIt)
{
    constexpr int buttonOnTheCase = 193;
    EXPECT_EQ(KeyMap::codeOf(Qt::Key_Launch1), buttonOnTheCase);
    EXPECT_EQ(KeyMap::KeyName(buttonOnTheCase), "Button 1");
    EXPECT_FALSE(bench.keys.RunAction(KeyId::History, 'N', InverseMode));
    EXPECT_FALSE(bench.keys.RunAction(KeyId::History, 'V', DrawMode));
    choose(MenuId::Inverse).then([this] { bench.frame.setFocus(); }).press(Qt::Key_V);
    hand.at("Calculations and checks").tap("Back").at({}).until("the bar", [this] {
        return bench.frame.isShown(InverseMode);
    });
    leave();
    ASSERT_TRUE(run());
}

TEST_F(Doors, NoCalculationBreaksIntoAMethod)
{
    chooseMode("Set up").at("Set up").enter("Station point", "1").tap("Point").enter("Backsight point", "2");
    hand.tap("Accept").at({}).until("the wait for the backsight", [this] { return IsStoreMode(instruments().mode()); });
    ASSERT_TRUE(run());
    for (const KeyId key : {KeyId::Inverse, KeyId::TraverseIntersect, KeyId::StationOffset})
        EXPECT_FALSE(bench.keys.RunAction(key, 0, TopoMode)) << int(key);
}

TEST_F(Doors, ATypedPointThatOnlyTheDesignKnowsIsOfferedForStoring)
{
    importDesign();
    chooseMode("Set up").at("Set up").enter("Station point", "K1").tap("Point").enter("Backsight point", "2");
    hand.enter("Instrument height", "1.5").tap("Accept").at("Station point").see("design file").tap("Cancel");
    hand.at("Station point").see("no point K1").tap("Continue").at("Set up").enter("Station point", "K1");
    hand.enter("Instrument height", "1.5").tap("Accept");
    hand.at("Station point").tap("Store").at("New point").picture("design-point-stored").tap("Store");
    hand.see("NAIL has no colour").tap("Just store");
    hand.at({}).until("the wait for the backsight", [this] { return IsStoreMode(instruments().mode()); });
    ASSERT_TRUE(run());
    const Pnt stored = bench.points.pointRecord("K1").value_or(Pnt());
    EXPECT_TRUE(stored.IsNearXYZ(1010, 2050, 99, 1e-6));
    EXPECT_EQ(stored.code, "NAIL");
}

TEST_F(Doors, ATappedPointOfTheDesignIsStakedAsTheOfficeCallsIt)
{
    importDesign();
    hand.at({}).tapMap({1010, 2050}).tap("Stake").at("Stake out").see("design file").tap("Store");
    hand.at("New point").tap("Store").see("NAIL has no colour").tap("Just store");
    hand.at("Stake points").tap("Cancel").at({}).tap("Done");
    ASSERT_TRUE(run());
    const Pnt stored = bench.points.pointRecord("K1").value_or(Pnt());
    EXPECT_TRUE(stored.IsNearXYZ(1010, 2050, 99, 1e-6));
    EXPECT_EQ(stored.code, "NAIL");
}

TEST_F(Doors, TheCommandBarAsksForAFirstPointToDrawFrom)
{
    program.newProject("Empty");
    bench.frame.addToolbar(NoBarMode, makeCommandBar(bench));
    auto *bar = static_cast<CXGToolbar *>(bench.frame.toolbar(NoBarMode));
    const auto give = [&](int command) {
        hand.at({}).then([=, this] { QTimer::singleShot(0, &context, [=] { emit bar->commandGiven(command); }); });
    };
    give(CTopoToolbar3::Draw);
    hand.at("No points").tap("Key in").at("New point").enter("Northing", "10").enter("Easting", "20").tap("Store");
    hand.at({}).until("the drawing", [this] { return bench.frame.isShown(DrawMode); });
    leave();
    give(CTopoToolbar3::Staking);
    hand.at("Stake out").tap("Cut sheet").at("Cut sheet");
    leave();
    ASSERT_TRUE(run());
}

// Closing the window cancels the open page, which must not open the page that comes next.
TEST(Window, EndsTheProgramAlsoFromItsPages)
{
    Program program;
    program.newProject("Yard");
    QTimer::singleShot(30'000, &program.app, [] { qFatal("The program goes on without its window."); });
    program.hand.at("Menu").tap("Data").at("Data").then([&] { program.app.frame().close(); });
    QTimer::singleShot(0, &program.app, [&] { EXPECT_TRUE(program.run()); });
    QTimer::singleShot(0, &program.app, [&] { program.bench().menu.ShowMainMenu(); });
    QApplication::setQuitOnLastWindowClosed(true);
    EXPECT_EQ(QApplication::exec(), 0);
    QApplication::setQuitOnLastWindowClosed(false);
    EXPECT_FALSE(program.app.frame().pages().top());
}

// An import that continued in a closed program would use objects that no longer exist.
TEST(Window, StaysUntilWhatBlocksItIsDone)
{
    Program program;
    program.newProject("Yard");
    CMainFrame &frame = program.app.frame();
    {
        const CProgressWnd progress(&frame, "Import points");
        EXPECT_FALSE(frame.close());
    }
    EXPECT_TRUE(frame.close());
}

// Nobody has answered the question, so nothing may follow from it.
TEST(Window, StaysOverAnOpenQuestionAlsoOneThatItsClosingRaises)
{
    Program program;
    program.newProject("Yard");
    CMainFrame &frame = program.app.frame();
    int answers = 0;
    const auto ask = [&answers] { answers += CPrompt("Yard").AskYesNo("Store it?", 1, {}, "Store", "Drop") == 0; };
    QTimer::singleShot(0, &frame, [&] {
        CXGDialog page;
        page.SetTitle("Road");
        page.DoModal();
        ask();
    });
    program.hand.at("Road").then([&] { EXPECT_FALSE(frame.close()); }).at("Yard").see("Store it?").then([&] {
        EXPECT_FALSE(frame.close());
        EXPECT_EQ(answers, 0);
    });
    program.hand.tap("Drop").at({}).then([] {});
    ASSERT_TRUE(program.run());
    EXPECT_EQ(answers, 1);
    EXPECT_TRUE(frame.isVisible());
    EXPECT_TRUE(frame.close());
}

// If the window is closed again while the first closing still asks, Qt takes that as accepted: the window would
// disappear without the program.
TEST(Window, AsksOnceHoweverOftenItIsClosed)
{
    Program program;
    program.newProject("Yard");
    CMainFrame &frame = program.app.frame();
    QTimer::singleShot(0, &frame, [] {
        CXGDialog page;
        page.SetTitle("Road");
        page.form()->addText("Name", "1");
        page.DoModal();
    });
    program.hand.at("Road").enter("Name", "7").then([&] { EXPECT_FALSE(frame.close()); });
    program.hand.at("Quillmark").see("Exit anyway?").then([&] {
        QCloseEvent again;
        QCoreApplication::sendEvent(frame.windowHandle(), &again);
        QEvent endOfSession(QEvent::Quit);
        QCoreApplication::sendEvent(qApp, &endOfSession);
        EXPECT_FALSE(again.isAccepted() || endOfSession.isAccepted());
    });
    program.hand.tap("Go back").at("Road").tap("Cancel").at({}).then([] {});
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(frame.windowHandle() && frame.windowHandle()->isVisible());
}

// The unit of length cannot be changed later, so a project without a choice must not remain.
TEST(Window, LeavesNoProjectBehindWhoseUnitsNobodyChose)
{
    Program program;
    const QString folder = program.projectFolder("Yard");
    bool isMade = true;
    QTimer::singleShot(0, &program.app, [&] { isMade = NewProject(program.bench(), folder); });
    program.hand.at("Project files").tap("Start work").at("Units and scale").then([&] {
        program.app.frame().pages().cancelAll();
    });
    program.hand.at({}).then([] {});
    ASSERT_TRUE(program.run());
    EXPECT_FALSE(isMade || QFileInfo::exists(folder));
}
