#include "survey/cogo/ui/linecmdbar.h"

#include "project/projectcoding.h"
#include "shell/mappick.h"
#include "shell/ui/subjects/topotools.h"
#include "survey/cogo/inverse.h"
#include "survey/cogo/ui/drawtoolbar.h"
#include "text_answers.h"
#include "text_coding.h"
#include "text_cogo.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/resultpage.h"

namespace {

int segmentKind(const MapPick &pick) { return pick.path.vertices[pick.segment + 1].kind; }

QString externalTitle(const MapPick &pick)
{
    if (pick.origin == MapPick::Design)
        return CLoadStr(text::LineOfDesign);
    const int kind = segmentKind(pick);
    const int wording = kind == ArcThrough ? text::LineArcThroughOfDrawing
        : isArcKind(kind)                  ? text::LineArcOfDrawing
                                           : text::LineOfDrawing;
    return CLoadStr(wording).arg(pick.name).trimmed();
}

QString segmentTitle(const QString &label, FigureVertex start)
{
    const FigureVertex next = start.next();
    const bool isThrough = next->kind == ArcThrough;
    if (!isArcKind(next->kind))
        return CLoadStr(text::LineSegment).arg(label, start->point.name, next->point.name);
    if (!next.next())
        return CLoadStr(isThrough ? text::LineOpenArcThrough : text::LineOpenArc)
            .arg(label, start->point.name, next->point.name);
    return CLoadStr(isThrough ? text::LineArcThrough : text::LineArc)
        .arg(label, start->point.name, next->point.name, next.next()->point.name);
}

} // namespace

CLineCmdBar::CLineCmdBar(Workbench &bench) : CogoBar(bench, barMode)
{
    const std::tuple<Command, int, const char *> commands[] = {
        {Continue, text::LineContinue, "play-fill"},
        {End, text::LineEnd, "stop-fill"},
        {Close, text::LineClose, "pentagon"},
        {Reverse, text::LineReverse, "arrow-left-right"},
        {Spline, text::CogoSpline, "bezier2"},
        {Draw, text::CogoDraw, "vector-pen"},
        {DeleteSegment, text::LineCut, "scissors"},
        {DeleteFigure, text::CogoDelete, "trash3"},
        {EditPoints, text::LineEditPoints, "list-ol"},
        {Choose, text::LineChoose, "list-ul"},
        {StorePoints, text::LineStorePoints, "node-plus"},
        {Partition, text::LinePartition, "distribute-horizontal"},
        {Offset, text::CogoOffset, "arrow-up-right"},
        {Stake, text::CogoStake, "stake"},
        {Info, text::LineInfoButton, "info-circle"},
    };
    for (const auto &[command, caption, icon] : commands)
        m_buttons[command] = addCommand(caption, icon, command);
    addSmallDoneButton();
}

void CLineCmdBar::SetSegment(const MapPick &pick)
{
    if (pick.segment + 1 >= pick.path.vertices.size())
        return;
    m_externalPick = pick.origin == MapPick::Project ? std::nullopt : std::optional(pick);
    m_vertex = m_externalPick ? 0 : pick.vertex;
    openInstead();
}

CFigures &CLineCmdBar::figures() const { return m_bench.coding.figures(); }

FigureVertex CLineCmdBar::vertex() const
{
    const FigureVertex start = figures().vertex(m_vertex);
    return start.next() ? start : FigureVertex();
}

std::optional<MapPick> CLineCmdBar::shown() const
{
    const FigureVertex start = vertex();
    if (!start)
        return m_externalPick;
    return MapPick{.kind = MapPick::Line,
        .path = Path::of(*start.figure),
        .segment = start.index,
        .figure = start.figure->id,
        .vertex = start->id};
}

QString CLineCmdBar::title() const
{
    if (const FigureVertex start = vertex())
        return segmentTitle(figures().GetFigureLabel(start.figure), start);
    return m_externalPick ? externalTitle(*m_externalPick) : CLoadStr(text::LineTapAnother);
}

ToolBar::Outcome CLineCmdBar::recompute(scene::Key sketch)
{
    const auto pick = shown();
    if (pick) {
        drawPath(sketch, pick->path, {.weight = 2, .hasArrow = true});
        if (segmentKind(*pick) != SplineCurve)
            drawPath(sketch, pick->path.segment(pick->segment), {.weight = 5});
    }
    showButtons(pick);
    setTitle(title());
    return {};
}

void CLineCmdBar::showButtons(const std::optional<MapPick> &pick)
{
    const FigureVertex start = vertex();
    for (const auto &[command, button] : m_buttons) {
        const bool isForAnyLine = command == StorePoints || command == Offset || command == Stake || command == Info;
        button->setEnabled(isForAnyLine ? pick.has_value() : bool(start));
    }
    const bool isOfDrawing = m_externalPick && m_externalPick->origin == MapPick::Drawing;
    setShown(m_buttons[StorePoints], isOfDrawing && m_bench.commands.isBound(MapCommand::StoreLine));
    setShown(m_buttons[Spline], !isOfDrawing);
    setShown(m_buttons[EditPoints], !isOfDrawing);
    setShown(m_buttons[Partition], m_bench.commands.isBound(MapCommand::PartitionLine));
    setShown(m_buttons[Offset], m_bench.commands.isBound(MapCommand::OffsetLine));
    setShown(m_buttons[Stake], m_bench.commands.isBound(MapCommand::StakeLine));
    if (!start)
        return;
    m_buttons[Reverse]->setEnabled(!start.figure->isClosed());
    m_buttons[Partition]->setEnabled(segmentKind(*pick) != SplineCurve && segmentKind(*pick) != ArcThrough);
    m_buttons[Spline]->setText(
        CLoadStr(CFigures::HasSplineSegment(start.figure) ? text::LineStraight : text::CogoSpline));
}

void CLineCmdBar::run(int command)
{
    auto pick = shown();
    if (pick && command == Info)
        showInfo(*pick);
    else if (pick && command >= StorePoints)
        runOnLine(command, *pick);
    else if (const FigureVertex start = vertex())
        runOnFigure(command, start);
}

void CLineCmdBar::runOnLine(int command, const MapPick &pick)
{
    switch (command) {
    case StorePoints:
        return m_bench.commands.run(MapCommand::StoreLine, pick);
    case Partition:
        end();
        return m_bench.commands.run(MapCommand::PartitionLine, pick);
    case Offset:
        return m_bench.commands.run(MapCommand::OffsetLine, pick);
    case Stake:
        return m_bench.commands.run(MapCommand::StakeLine, pick);
    }
}

void CLineCmdBar::showInfo(const MapPick &pick)
{
    const auto copy = pick.path.toFigure();
    const FigureVertex start = vertex() ? vertex() : copy->at(pick.segment);
    ResultSheet sheet = ResultSheet::ofReport(figures().GetSegmentInfoText(start));
    sheet.enlarge(CLoadStr(text::InfoLineLength));
    if (!sheet.figures.isEmpty()) // distinguishes it from the length of the line
        sheet.figures.front().label = CLoadStr(text::LineSegmentLength);
    sheet.enlarge(CLoadStr(text::InfoSquareMetres));
    for (ResultSheet::Row &figure : sheet.figures)
        figure.limit = groundNote(scale());
    sheet.enlarge(CLoadStr(text::InfoAreaInPlan).trimmed());
    ResultPage(CLoadStr(text::LineInfoTitle), sheet, &m_bench.frame).DoModal();
}

void CLineCmdBar::runOnFigure(int command, FigureVertex start)
{
    const figure_rec &figure = *start.figure;
    switch (command) {
    case Continue:
        if (figures().SetFigureClosed(figure, true)) {
            m_bench.coding.topo().ContinueFigure(&figure);
            PassingNotice::showText(CLoadStr(text::LineContinues).arg(figures().GetFigureLabel(&figure)));
        }
        break;
    case End:
        if (ask(text::LineEndTitle, text::LineEndQuestion, text::AnswerEnd) && figures().SetFigureClosed(figure, false))
            stopLengthening(figure);
        break;
    case Close:
        return closeFigure(figure);
    case Reverse:
        if (const FigureVertex turned = figures().ReverseFigure(figure, start))
            m_vertex = CFigures::GetSegmentStart(turned)->id;
        break;
    case Spline:
        if (CFigures::HasSplineSegment(&figure)) {
            if (ask(text::LineShapeTitle, text::LineStraightQuestion, text::AnswerChange))
                figures().MakeFigureStraight(figure);
        } else if (ask(text::LineShapeTitle, text::LineSplineQuestion, text::AnswerChange)) {
            figures().MakeFigureSpline(figure);
        }
        break;
    case Draw:
        return of<CDrawToolbar>(m_bench).Open({}, &figure);
    case DeleteSegment:
        if (figures().ConfirmRemoveSegment(start))
            m_vertex = 0;
        break;
    case DeleteFigure:
        figures().ConfirmDeleteFigure(figure);
        break;
    case EditPoints:
        return EditFigurePoints(m_bench, figure);
    case Choose:
        chooseFigure();
    }
}

bool CLineCmdBar::ask(int title, int question, int action)
{
    return CPrompt(CLoadStr(title)).confirmAction(CLoadStr(question), action, text::AnswerCancel);
}

void CLineCmdBar::stopLengthening(const figure_rec &figure)
{
    if (figures().activeFigure() == &figure)
        m_bench.coding.topo().SetSelectionMode(NoLineCommand);
}

void CLineCmdBar::closeFigure(const figure_rec &figure)
{
    CPrompt box(CLoadStr(text::LineCloseTitle));
    box.SetOkButton(CLoadStr(text::LineIsFinished));
    box.SetExtraButton(CLoadStr(text::LineTakesMore));
    box.SetCancelButton(CLoadStr(text::CogoCancel));
    const int answer = box.PromptWithExtraButton(CLoadStr(text::LineCloseQuestion));
    if ((answer != CXGDialog::Ok && answer != CXGDialog::Extra) || !figures().CloseFigure(figure))
        return;
    if (answer == CXGDialog::Ok)
        stopLengthening(figure);
    else
        figures().SetFigureClosed(figure, true);
}

void CLineCmdBar::chooseFigure()
{
    if (const figure_rec *figure = ChooseFigure(m_bench); figure && figure->vertices.size() > 1)
        m_vertex = figure->first()->id;
}
