#include "shell/ui/subjects/topotools.h"

#include "coding/ui/topotoolbar.h"
#include "job/ui/pointdesk.h"
#include "project/projectcoding.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "shell/keymap.h"
#include "shell/livesettings.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/workbench.h"
#include "text_app_ui.h"

namespace {

/// Into the project's code list. False: the surveyor was told why not.
bool addCode(Workbench &bench, const QString &code)
{
    AutomapCollectionQM &list = bench.coding.codes().automap();
    AutomapObjectQM *added = list.AddCode(code);
    if (!added) {
        bench.questions.tell(CLoadStr(text::NextCode), CLoadStr(text::CodeNotAllowed).arg(code));
        return false;
    }
    added->LoadFromCode();
    if (const auto failure = list.SaveCodeList()) {
        list.RemoveCode(code);
        bench.questions.tell(CLoadStr(text::NextCode), failure->text);
        return false;
    }
    return true;
}

/// Typed points get codes and join figures as measured ones do.
void buildCodeTools(Workbench &bench)
{
    PointTools &tools = bench.pointDesk.tools;
    CEdFcfDoc &codes = bench.coding.codes();
    CFigures &figures = bench.coding.figures();
    TopoState &topo = bench.coding.topo();
    tools.codes = [&codes] { return codes.codes().mid(1); }; // without the one that stands for no code
    tools.nextCode = [&topo] { return topo.code(); };
    tools.setNextCode = [&topo](const QString &code) { topo.SetDescription(code); };
    tools.isCode = [&codes](const QString &code) { return codes.hasFeature(code); };
    tools.addCode = [&bench](const QString &code) { return addCode(bench, code); };
    tools.chooseCode = [&bench, &codes](const QString &code) { return ::chooseCode(codes, code, &bench.frame); };
    tools.zoneOfCode = [&codes](const QString &code) { return codes.featureOf(code).zoneNumber; };
    tools.figureCommand = [&topo] { return topo.selectionMode(); };
    tools.setFigureCommand = [&topo](int command) { topo.SetSelectionMode(command); };
    tools.canEndArc = [&topo] { return topo.canDrawArc(); };
    tools.joinFigure = [&codes, &figures](const Pnt &point, int command) {
        const figure_rec *figure = figures.activeFigure();
        figures.JoinWhenStored(command == NoLineCommand ? FigureJoin()
                                                        : FigureJoin{.point = point.name,
                                                            .command = command,
                                                            .feature = &codes.featureOf(point.code),
                                                            .figure = figure ? figure->id : 0});
    };
}

void buildFullBar(Workbench &bench)
{
    auto *bar = new CTopoToolbar1(bench.coding.topo(), bench.coding.codes(), bench.coding.figures());
    bench.frame.addToolbar(TopoMode, bar);
    QObject::connect(bar, &CXGToolbar::commandGiven, bar, [&bench](int command) {
        if (command == CTopoToolbar1::MainMenu)
            bench.menu.ShowMainMenu();
        else if (command == CTopoToolbar1::Compact)
            bench.frame.showTool(CompactTopoMode);
        else if (command == CTopoToolbar1::UserButton)
            bench.keys.RunUserButton(bench.frame.GetBarMode());
    });
    bench.keys.bindAtRest(KeyId::CodeList, [bar] { bar->ChooseCode(); });
    bench.keys.bindAtRest(KeyId::FigureList, [bar] { bar->ChooseFigure(); });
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

} // namespace

void installTopoTools(Workbench &bench)
{
    buildCodeTools(bench);
    buildFullBar(bench);
    buildCompactBar(bench);
    bench.keys.bindAtRest(KeyId::MainMenu, [&bench] { bench.menu.ShowMainMenu(); });
}
