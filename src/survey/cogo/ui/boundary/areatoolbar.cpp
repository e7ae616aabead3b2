#include "survey/cogo/ui/boundary/areatoolbar.h"

#include "survey/cogo/boundary/areapartition.h"
#include "survey/cogo/boundary/projectlines.h"
#include "survey/cogo/inverse.h"
#include "survey/cogo/ui/boundary/areacalcdlg.h"
#include "text_boundary.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/surveyutility.h"

CAreaToolbar::CAreaToolbar(Workbench &bench) : CogoBar(bench, barMode)
{
    addOutcome();
    m_mode = addChoice(CLoadStr(text::AreaTaps), {CLoadStr(text::AreaTapsPoints), CLoadStr(text::AreaTapsLines)});
    m_name = addEnteredPoint(text::AreaPointName, [this] { takeTyped(); });
    breakRow();
    m_buttons[Corner] = addCommand(text::AreaCorner, "record-circle", Corner);
    m_buttons[Centre] = addCommand(text::AreaCentre, "bullseye", Centre);
    m_buttons[OnArc] = addCommand(text::AreaOnArc, "curve", OnArc);
    m_buttons[Reverse] = addCommand(text::AreaReverse, "arrow-left-right", Reverse);
    m_buttons[Remove] = addCommand(text::AreaRemove, "backspace", Remove);
    m_buttons[Results] = addCommand(text::AreaResults, "check-lg", Results);
    m_buttons[Results]->setRole(CBtn::Primary);
    for (const Command kind : {Corner, Centre, OnArc})
        m_buttons[kind]->setCheckable(true);
    m_name->setMovesOn(false);
    setEnterMovesOn(false);
    setEscapeCommand(Results);
    connect(m_mode, &QComboBox::currentIndexChanged, this, [this] {
        m_pending.reset();
        refresh();
        askMap();
    });
}

void CAreaToolbar::ShowAreaDlg()
{
    if (!m_dialog)
        m_dialog = new CAreaCalcDlg(m_bench, *this);
    m_dialog->ComputeArea();
    m_dialog->ShowModeless();
}

void CAreaToolbar::openForOutline()
{
    if (m_figure.HasEntries()
        && CPrompt(CLoadStr(text::AreaTitle))
               .confirmDestructive(CLoadStr(text::AreaNewQuestion), text::AreaNewFigure, text::AreaKeepFigure))
        m_figure.clear();
    open();
}

bool CAreaToolbar::isLineMode() const { return m_mode->currentIndex() == 1; }

std::optional<Path> CAreaToolbar::presentFigure() const
{
    return withCurrentCoordinates(m_figure.path(), m_bench.points);
}

void CAreaToolbar::mark(scene::Key sketch, const PntXYZ &place, int label)
{
    markResult(sketch, place);
    // Aligned so that it does not cover the name of the point, which stands above it on the right.
    const scene::Key words = m_bench.model.CreateLineStyleSegment(sketch, {});
    m_bench.model.scene().attributes(words).alignment = scene::alignment(u"<^");
    m_bench.model.InsertText(words, place, CLoadStr(label));
}

void CAreaToolbar::DrawFigure(scene::Key sketch, bool hasClosingEdge)
{
    const Path path = presentFigure().value_or(m_figure.path());
    if (path.vertices.empty())
        return;
    const Pnt &first = path.vertices.front().point, &last = path.vertices.back().point;
    mark(sketch, first, text::AreaStartMark);
    if (path.isEmpty())
        return;
    drawPath(sketch, path, {.weight = 3});
    if (hasClosingEdge)
        m_bench.model.InsertSketchLine(sketch, last, first, {.pattern = scene::LinePattern::Dashed, .weight = 2});
    if (dist(first, last) > 0)
        mark(sketch, last, text::AreaEndMark);
}

ToolBar::Outcome CAreaToolbar::recompute(scene::Key sketch)
{
    DrawFigure(sketch, true);
    if (m_pending)
        mark(sketch, m_pending->point, text::AreaArcMark);
    showControls();
    const auto path = presentFigure();
    if (!path)
        return {CLoadStr(text::AreaPointGone)};
    if (m_pending)
        return {CLoadStr(text::AreaTapArcEnd)};
    const double area = path->area(scale()).area;
    const int unit = m_bench.units.GetAreaUnitFor();
    if (!isDefined(area))
        return {CLoadStr(text::AreaBadArc)};
    if (!path->isEmpty() && crossesItself(*path))
        return {CLoadStr(text::AreaCrossed)};
    return {(CLoadStr(text::AreaSoFar).arg(m_bench.units.FormatArea(area, unit, unit)) + u' ' + groundNote(scale()))
                .trimmed()};
}

void CAreaToolbar::showControls()
{
    if (!m_figure.HasEntries()) // an arc needs a start
        m_pickKind = Straight;
    setShown(m_name, !isLineMode());
    setShown(m_buttons[Reverse], isLineMode());
    for (const auto &[command, kind] : {std::pair(Corner, Straight), {Centre, ShortArc}, {OnArc, ArcThrough}}) {
        setShown(m_buttons[command], !isLineMode());
        m_buttons[command]->setChecked(m_pickKind == kind);
        m_buttons[command]->setEnabled(kind == Straight || (!m_pending && m_figure.HasEntries()));
    }
    m_buttons[Reverse]->setEnabled(m_figure.CanReverse());
    m_buttons[Remove]->setEnabled(m_figure.HasEntries());
    m_buttons[Results]->SetIcon(m_figure.GetEntryCount() < 3 ? "arrow-left" : "check-lg");
}

void CAreaToolbar::askMap()
{
    const QString title = CLoadStr(isLineMode() ? text::AreaTapLines : text::AreaTapPoints);
    m_bench.frame.pick(isLineMode() ? PickMode::Lines : PickMode::Points, title, [this](const MapPick &pick) {
        InputCallback(pick);
        refresh();
        return true;
    });
}

void CAreaToolbar::InputCallback(const MapPick &pick)
{
    const bool isOwn = pick.origin == MapPick::Project;
    if (pick.kind == MapPick::Point)
        return takePoint(isOwn ? pick.point : Pnt(PntXYZ(pick.point)));
    const Path segment = pick.path.segment(pick.segment);
    if (segment.hasSpline())
        PassingNotice::showText(CLoadStr(text::AreaNoSpline));
    else
        m_figure.AddToFigure(isOwn ? segment : withoutNames(segment));
}

void CAreaToolbar::takePoint(const Pnt &point)
{
    if (m_pickKind != Straight) {
        m_pending = PathVertex{point, std::exchange(m_pickKind, Straight)};
        return;
    }
    if (const auto arc = std::exchange(m_pending, std::nullopt))
        m_figure.AddToFigure(arc->point, arc->kind);
    m_figure.AddToFigure(point);
}

void CAreaToolbar::takeTyped()
{
    if (m_name->name().isEmpty())
        return;
    if (const auto point = m_name->point()) {
        takePoint(*point);
        m_name->showName({});
    }
}

void CAreaToolbar::run(int command)
{
    switch (command) {
    case Results:
        m_pending.reset();
        m_name->showName({});
        ShowAreaDlg();
        return end();
    case Remove:
        m_pending.reset();
        return m_figure.RemoveLastSegment();
    case Reverse:
        return m_figure.ReverseLastSegment();
    default:
        m_pickKind = command == Centre ? ShortArc : command == OnArc ? ArcThrough : Straight;
    }
}
