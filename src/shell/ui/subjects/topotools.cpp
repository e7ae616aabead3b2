#include "shell/ui/subjects/topotools.h"

#include "coding/ui/figurelistdlg.h"
#include "coding/ui/topotoolbar.h"
#include "mapview/ndcview.h"
#include "points/ui/pointcontext.h"
#include "project/projectcoding.h"
#include "project/projectsession.h"
#include "shell/keymap.h"
#include "shell/livesettings.h"
#include "shell/mappick.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/subjects/pointtools.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_command_bar.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QTimer>

namespace {

void chooseNextCode(Workbench &bench)
{
    TopoState &topo = bench.coding.topo();
    if (const auto code = bench.pointContext.ShowAutomapListDlg(topo.code(), &bench.frame))
        topo.SetDescription(*code);
}

FigureContext figureContextOf(Workbench &bench)
{
    ProjectCoding &coding = bench.coding;
    return {.figures = coding.figures(),
        .codes = coding.codes(),
        .topo = coding.topo(),
        .chooseCode
        = [&bench](const QString &present) { return bench.pointContext.ShowAutomapListDlg(present, &bench.frame); },
        .choosePoint = [&bench] { return ChoosePointName(bench); }};
}

const figure_rec *chooseFigure(Workbench &bench, FigureChoice choice)
{
    FigureContext context = figureContextOf(bench);
    if (choice == FigureChoice::ToDrawOn && bench.commands.isBound(MapCommand::JoinPoints)) {
        const auto leadTo = [&bench](MapCommand command) {
            return [&bench, command](const figure_rec *figure) { // deferred until the list has closed
                QTimer::singleShot(0, &bench.frame, [&bench, command, id = figure ? figure->id : 0] {
                    bench.commands.run(command, {.kind = MapPick::Line, .figure = id});
                });
            };
        };
        context.joinPoints = leadTo(MapCommand::JoinPoints);
        context.addCorner = leadTo(MapCommand::AddCorner);
    }
    const figure_rec *chosen = ChooseFigure(context, true, &bench.frame, choice);
    bench.map.UpdateSafe();
    return chosen;
}

void chooseNextFigure(Workbench &bench)
{
    if (const figure_rec *figure = chooseFigure(bench, FigureChoice::ToDrawOn))
        bench.coding.topo().SelectFigure(figure);
}

/// Returns a function that shows progress in a window. The window closes at the end of each stage, because a message
/// may follow.
FigureProgress progressWindow(QWidget &frame)
{
    return [&frame, window = std::shared_ptr<CProgressWnd>()](const QString &title, int percent) mutable {
        if (percent >= 100) {
            window.reset();
            return true;
        }
        if (!window)
            window = std::make_shared<CProgressWnd>(&frame, title);
        window->SetPos(percent);
        return !window->PeekAndPump();
    };
}

void buildFullBar(Workbench &bench)
{
    auto *bar = new CTopoToolbar1(bench.coding.topo());
    bench.frame.addToolbar(TopoMode, bar);
    QObject::connect(bar, &CXGToolbar::commandGiven, bar, [&bench](int command) {
        if (command == CTopoToolbar1::MainMenu)
            bench.menu.ShowMainMenu();
        else if (command == CTopoToolbar1::Compact)
            bench.frame.showTool(CompactTopoMode);
        else if (command == CTopoToolbar1::Code)
            chooseNextCode(bench);
        else if (command == CTopoToolbar1::Figure)
            chooseNextFigure(bench);
        else if (command == CTopoToolbar1::UserButton)
            bench.keys.RunUserButton(bench.frame.GetBarMode());
    });
    bench.keys.bindWhenIdle(KeyId::CodeList, [&bench] { chooseNextCode(bench); });
    bench.keys.bindWhenIdle(KeyId::FigureList, [&bench] { chooseNextFigure(bench); });
}

void buildCompactBar(Workbench &bench)
{
    auto *bar = new CTopoToolbar2;
    bench.frame.addToolbar(CompactTopoMode, bar);
    QObject::connect(bar, &CXGToolbar::commandGiven, bar, [&bench, bar](int command) {
        BarSituation &bars = bench.frame.situation();
        if (command == CTopoToolbar2::MainMenu)
            bench.menu.ShowMainMenu();
        else if (command == CTopoToolbar2::Full)
            bench.frame.showTool(TopoMode);
        else if (command == CTopoToolbar2::ViewBar)
            bars.compactShowsViewBar = !bars.compactShowsViewBar;
        else if (command == CTopoToolbar2::MeasuringBar)
            bars.compactShowsInstrumentBar = !bars.compactShowsInstrumentBar;
        bar->showState(bars.compactShowsViewBar, bars.compactShowsInstrumentBar);
        bench.frame.RecalcBars();
    });
    bar->showState(true, true);
}

/// Starts the drawing tool. If the project has no points, lets the surveyor enter the first one.
void beginDrawing(Workbench &bench)
{
    if (bench.points.GetCount() > 0)
        return bench.menu.runEntry(MenuId::Draw);
    if (!CPrompt(CLoadStr(text::NoPointToDrawTitle))
             .confirmAction(CLoadStr(text::NoPointToDrawQuestion), text::AnswerKeyIn, text::AnswerCancel))
        return;
    const auto name = EnterNewPoint(bench, {});
    if (const auto point = name ? bench.points.pointRecord(*name) : std::nullopt)
        bench.commands.run(MapCommand::DrawFromPoint, {.point = *point});
}

} // namespace

CTopoToolbar3 *makeCommandBar(Workbench &bench)
{
    auto *bar = new CTopoToolbar3;
    QObject::connect(bar, &CXGToolbar::commandGiven, bar, [&bench](int command) {
        if (command == CTopoToolbar3::MainMenu)
            bench.menu.ShowMainMenu();
        else if (command == CTopoToolbar3::Draw)
            beginDrawing(bench);
        else if (command == CTopoToolbar3::Staking)
            bench.menu.RunStakingCommandMenu();
        else if (command == CTopoToolbar3::Inverse)
            bench.menu.runEntry(MenuId::Inverse);
        else if (command == CTopoToolbar3::Offset)
            bench.menu.runEntry(MenuId::Offset);
        else if (command == CTopoToolbar3::Pattern)
            bench.menu.runEntry(MenuId::Pattern);
    });
    return bar;
}

const figure_rec *ChooseFigure(Workbench &bench) { return chooseFigure(bench, FigureChoice::ToEdit); }

void EditFigurePoints(Workbench &bench, const figure_rec &figure)
{
    FigurePointsDlg(figureContextOf(bench), figure, &bench.frame).DoModal();
}

void installTopoTools(Workbench &bench)
{
    bench.coding.figures().showProgress = progressWindow(bench.frame);
    buildFullBar(bench);
    buildCompactBar(bench);
    bench.keys.bindWhenIdle(KeyId::MainMenu, [&bench] { bench.menu.ShowMainMenu(); });
}
