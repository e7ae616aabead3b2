#include "shell/ui/subjects/topotools.h"

#include "coding/linepoints.h"
#include "coding/ui/figurelistdlg.h"
#include "coding/ui/topotoolbar.h"
#include "mapview/ndcview.h"
#include "points/ui/pointdesk.h"
#include "project/projectcoding.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "shell/keymap.h"
#include "shell/livesettings.h"
#include "shell/mapcommands.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/subjects/pointtools.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_coding.h"
#include "text_command_bar.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/progresswnd.h"

#include <QTimer>

namespace {

void offerToGoOn(Workbench &bench, const figure_rec &line, PassingNotice::Stay stay = PassingNotice::ForAWhile)
{
    PassingNotice::offer(
        CLoadStr(text::LineWasMeasured).arg(bench.coding.figures().GetFigureLabel(&line)), CLoadStr(text::LineGoesOn),
        [&bench, id = line.id] {
            if (const figure_rec *figure = bench.coding.figures().FindFigureById(id))
                bench.coding.topo().goOnWith(*figure);
        },
        stay);
}

void chooseNextCode(Workbench &bench)
{
    TopoState &topo = bench.coding.topo();
    const auto code = bench.pointDesk.ShowAutomapListDlg(topo.code(), &bench.frame);
    if (!code)
        return;
    const figure_rec *before = bench.coding.figures().activeFigure();
    topo.chooseCode(*code);
    const figure_rec *now = bench.coding.figures().activeFigure();
    const figure_rec *open = topo.openLineOf(*code);
    if (now && (now != before || topo.isWayOpen(*code))) {
        const QString news = now != before ? CLoadStr(text::LineOfCodeGoesOn).arg(topo.figureText())
                                           : CLoadStr(text::LineStaysOn).arg(topo.figureText(), *code);
        PassingNotice::offer(news, CLoadStr(text::NewFigure), [&topo] { topo.beginLine(); });
    } else if (!now && open) {
        offerToGoOn(bench, *open);
    }
}

FigureDesk deskOf(Workbench &bench)
{
    ProjectCoding &coding = bench.coding;
    return {.figures = coding.figures(),
        .codes = coding.codes(),
        .topo = coding.topo(),
        .chooseCode
        = [&bench](const QString &present) { return bench.pointDesk.ShowAutomapListDlg(present, &bench.frame); },
        .choosePoint = [&bench] { return ChoosePointName(bench); }};
}

const figure_rec *chooseFigure(Workbench &bench, FigureChoice choice)
{
    FigureDesk desk = deskOf(bench);
    if (choice == FigureChoice::ToDrawOn && bench.commands.isBound(MapCommand::JoinPoints)) {
        const auto leadTo = [&bench](MapCommand command) {
            return [&bench, command](const figure_rec *figure) { // once the list is gone
                QTimer::singleShot(0, &bench.frame, [&bench, command, id = figure ? figure->id : 0] {
                    bench.commands.run(command, {.kind = MapPick::Line, .figure = id});
                });
            };
        };
        desk.joinPoints = leadTo(MapCommand::JoinPoints);
        desk.addCorner = leadTo(MapCommand::AddCorner);
    }
    const figure_rec *chosen = ChooseFigure(desk, true, &bench.frame, choice);
    bench.map.UpdateSafe();
    return chosen;
}

void chooseNextFigure(Workbench &bench)
{
    if (const figure_rec *figure = chooseFigure(bench, FigureChoice::ToDrawOn))
        bench.coding.topo().SelectFigure(figure);
}

/// Stands until the surveyor has decided about the next point. Pages, tools and other notices only interrupt it.
/// Returns what begins it, when the program is at rest.
std::function<void()> standingOffer(
    Workbench &bench, const std::function<bool()> &isOpen, const std::function<void()> &offer)
{
    constexpr int pauseMs = 500;
    auto *offers = new QTimer(&bench.frame);
    offers->setInterval(pauseMs);
    const auto offerAtRest = [&bench, isOpen, offer] {
        const auto *notice = bench.frame.findChild<PassingNotice *>();
        if (isOpen() && bench.frame.isAtRest() && !(notice && notice->isVisible())) // what is told first has its time
            offer();
    };
    const auto interrupt = [offers] {
        if (offers->isActive())
            PassingNotice::withdrawOffer();
    };
    QObject::connect(offers, &QTimer::timeout, offers, offerAtRest);
    QObject::connect(&bench.frame, &CMainFrame::toolChanged, offers, interrupt);
    QObject::connect(&bench.coding.topo(), &TopoState::changed, offers, [offers, isOpen, interrupt] {
        if (isOpen())
            return;
        interrupt();
        offers->stop();
    });
    return [offers, isOpen, offerAtRest] {
        offerAtRest();
        if (isOpen())
            offers->start();
    };
}

/// A project opens without a line, also after a power cut in the middle of a house. The next point would be stored
/// without.
void keepOfferingInterruptedLine(Workbench &bench)
{
    const TopoState &topo = bench.coding.topo();
    const auto begin = standingOffer(
        bench, [&topo] { return topo.interruptedLine() != nullptr; },
        [&bench, &topo] { offerToGoOn(bench, *topo.interruptedLine(), PassingNotice::UntilWithdrawn); });
    QObject::connect(&bench.frame, &CMainFrame::cameToRest, &bench.frame, begin);
}

/// A forgotten point joins the line that is being measured at its end. What is told first has its time.
void offerPlaceInLine(Workbench &bench, const QString &point)
{
    constexpr int pauseMs = 500;
    CFigures &figures = bench.coding.figures();
    const figure_rec *line = figures.activeFigure();
    if (!bench.frame.isAtRest() || !line || !line->last() || line->last()->point.name != point || !runsBack(*line))
        return;
    if (const auto *notice = bench.frame.findChild<PassingNotice *>(); notice && notice->isPassing()) {
        QTimer::singleShot(pauseMs, &bench.frame, [&bench, point] { offerPlaceInLine(bench, point); });
        return;
    }
    PassingNotice::offer(CLoadStr(text::LineRunsBack).arg(figures.GetFigureLabel(line), point),
        CLoadStr(text::LinePutBetween), [&figures, point, id = line->id] {
            if (const figure_rec *figure = figures.FindFigureById(id))
                figures.InsertPoint(*figure, point);
        });
}

/// What the next point would have got, before others came between.
struct FormerNext {
    QString name; // empty: it still counts on
    std::optional<QString> code;
    // What it gets instead. Once that is another, the surveyor has decided.
    QString nameNow = {}, codeNow = {};

    bool isOpen(const TopoState &topo) const
    {
        return (!name.isEmpty() || code) && nameNow == topo.pointId() && codeNow == topo.code();
    }
};

/// Without what is no other, or no longer possible.
FormerNext settled(FormerNext former, const Workbench &bench)
{
    const TopoState &topo = bench.coding.topo();
    std::tie(former.nameNow, former.codeNow) = std::pair(topo.pointId(), topo.code());
    if (former.name == former.nameNow || bench.points.PointExists(former.name))
        former.name.clear();
    if (former.code == former.codeNow || topo.selectionMode() != NoLineCommand) // else it is that of the line
        former.code.reset();
    return former;
}

/// A benchmark or a typed station among the details need not end their row of names, nor change their code.
void offerFormerNext(Workbench &bench, const FormerNext &former)
{
    constexpr auto stay = PassingNotice::AsButton; // the surveyor may be walking to the next point
    TopoState &topo = bench.coding.topo();
    if (!former.code)
        return PassingNotice::offer(
            CLoadStr(text::NextNameNotice).arg(topo.pointId()), CLoadStr(text::NextNameAsBefore).arg(former.name),
            [&topo, former] { topo.SetPointId(former.name); }, stay);
    constexpr qsizetype mostLetters = 9; // text and button stand side by side
    QStringList names{former.name, former.code->isEmpty() ? CLoadStr(text::NextWithoutCode) : *former.code};
    names.removeAll(QString());
    const QString before = names.join(QStringLiteral(", "));
    const QString whole = topo.code(), shown = whole.size() > mostLetters ? whole.left(mostLetters - 1) + u'…' : whole,
                  code = whole.isEmpty() ? CLoadStr(text::NextWithoutCode) : CLoadStr(text::NextWithCode).arg(shown);
    const QString now = former.name.isEmpty() ? CLoadStr(text::NextCodeNotice).arg(code)
                                              : CLoadStr(text::NextNameAndCodeNotice).arg(topo.pointId(), code);
    PassingNotice::offer(
        now, before.size() > mostLetters ? CLoadStr(text::NextAllAsBefore) : CLoadStr(text::NextAsBefore).arg(before),
        [&topo, former] {
            topo.chooseCode(*former.code);
            if (!former.name.isEmpty())
                topo.SetPointId(former.name);
        },
        stay);
}

/// Of the points that are entered from one rest to the next.
void keepOfferingFormerNext(Workbench &bench)
{
    const auto former = std::make_shared<FormerNext>(), offered = std::make_shared<FormerNext>();
    const auto offer = [&bench, offered] { offerFormerNext(bench, *offered); };
    const auto begin = standingOffer(
        bench, [&bench, offered] { return offered->isOpen(bench.coding.topo()); }, offer);
    QObject::connect(&bench.pointDesk, &PointDesk::rowLeft, &bench.frame, [&bench, former](const QString &next) {
        const bool beginsNumbers = bench.points.GetCount() == 1 && bench.coding.topo().pointId().toInt() > 0;
        if (!beginsNumbers && (former->name.isEmpty() || bench.points.PointExists(former->name)))
            former->name = next;
    });
    QObject::connect(&bench.pointDesk, &PointDesk::codeLeft, &bench.frame, [former](const QString &next) {
        if (!former->code)
            former->code = next;
    });
    QObject::connect(
        &bench.frame, &CMainFrame::workBegins, &bench.frame, [former, offered] { *former = *offered = {}; });
    QObject::connect(&bench.frame, &CMainFrame::cameToRest, &bench.frame, [&bench, former, offered, offer, begin] {
        const FormerNext latest = settled(std::exchange(*former, {}), bench);
        if (!latest.isOpen(bench.coding.topo()))
            return;
        *offered = latest;
        offer();
        begin();
    });
}

/// The window goes with each stage, since a message may follow.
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
    bench.keys.bindAtRest(KeyId::CodeList, [&bench] { chooseNextCode(bench); });
    bench.keys.bindAtRest(KeyId::FigureList, [&bench] { chooseNextFigure(bench); });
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

/// A drawing needs a point to begin at.
void beginDrawing(Workbench &bench)
{
    if (bench.points.GetCount() > 0)
        return bench.menu.runEntry(MenuId::Draw);
    if (!bench.questions.askToDo(CLoadStr(text::NoPointToDrawTitle), CLoadStr(text::NoPointToDrawQuestion),
            {text::AnswerKeyIn, text::AnswerCancel}))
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
    FigurePointsDlg(deskOf(bench), figure, &bench.frame).DoModal();
}

void installTopoTools(Workbench &bench)
{
    bench.coding.figures().showProgress = progressWindow(bench.frame);
    buildFullBar(bench);
    buildCompactBar(bench);
    keepOfferingInterruptedLine(bench);
    keepOfferingFormerNext(bench);
    QObject::connect(&bench.points, &CSvPnts::pointsChanged, &bench.frame, [&bench](const auto &news) {
        constexpr int untilStoredMs = 500; // and its page is gone
        if (news.size() == 1 && news.front().kind == PointNews::Added && !news.front().isUndo)
            QTimer::singleShot(
                untilStoredMs, &bench.frame, [&bench, point = news.front().name] { offerPlaceInLine(bench, point); });
    });
    bench.keys.bindAtRest(KeyId::MainMenu, [&bench] { bench.menu.ShowMainMenu(); });
}
