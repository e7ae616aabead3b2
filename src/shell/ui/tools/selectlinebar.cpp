#include "shell/ui/tools/selectlinebar.h"

#include "drawing/ndcmodel.h"
#include "job/jobstate.h"
#include "project/projectcoding.h"
#include "shell/linefrompoints.h"
#include "text_app_ui.h"
#include "text_shell.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"

#include <QTimer>

namespace {

constexpr int figureTypeWithoutPoints = 6; // in older figure files: a line whose vertices are not points of the project

} // namespace

CSelectLineToolbar::CSelectLineToolbar(Workbench &bench) : ToolBar(bench, barMode)
{
    addOutcome();
    m_mode = addCombo(CLoadStr(text::LineChoiceMode));
    m_kind = addCombo(CLoadStr(text::LineChoiceKind),
        {CLoadStr(text::LineChoiceStraight), CLoadStr(text::LineChoiceArcRight), CLoadStr(text::LineChoiceArcLeft),
            CLoadStr(text::LineChoiceArcThrough)});
    FormField::of(m_mode)->setStacked();
    FormField::of(m_kind)->setStacked();
    m_start = addField<PointField>(CLoadStr(text::LineChoiceStart));
    m_end = addField<PointField>(CLoadStr(text::LineChoiceEnd));
    m_third = addField<PointField>(CLoadStr(text::LineChoiceMiddle));
    addStoreButton(CLoadStr(text::TakePoint));
    m_reverse = addButton(CLoadStr(text::LineChoiceReverse), "arrow-left-right", Reverse);
    addDoneButton(CLoadStr(text::LeavePoint));
    offerModes(false);
    connect(m_mode, &QComboBox::currentIndexChanged, this, &CSelectLineToolbar::changeMode);
    connect(m_kind, &QComboBox::currentIndexChanged, this, &CSelectLineToolbar::changeKind);
}

void CSelectLineToolbar::offerModes(bool isSegmentOnly)
{
    const QSignalBlocker quiet(m_mode);
    m_isSegmentOnly = isSegmentOnly;
    m_mode->clear();
    if (!isSegmentOnly)
        m_mode->AddItem(CLoadStr(text::LineChoiceFigure), WholeFigure);
    m_mode->AddItem(CLoadStr(text::LineChoiceSegment), Segment);
    if (!isSegmentOnly)
        m_mode->AddItem(CLoadStr(text::LineChoicePoints), FromPoints);
}

void CSelectLineToolbar::start(Done done, bool isSegmentOnly)
{
    m_done = std::move(done);
    if (isSegmentOnly != m_isSegmentOnly)
        offerModes(isSegmentOnly);
    changeMode();
    open();
}

void CSelectLineToolbar::changeMode()
{
    m_picked.reset();
    m_road.clear();
    for (PointField *field : {m_start, m_end, m_third})
        field->clear();
    for (QWidget *piece : std::initializer_list<QWidget *>{m_kind, m_start, m_end})
        setShown(piece, m_mode->GetSelectedData() == FromPoints);
    changeKind();
}

void CSelectLineToolbar::changeKind()
{
    const auto kind = PointLineKind(m_kind->currentIndex());
    setShown(m_third, m_mode->GetSelectedData() == FromPoints && kind != PointLineKind::Straight);
    FormField::of(m_third)->setLabel(
        CLoadStr(kind == PointLineKind::ArcThrough ? text::LineChoiceMiddle : text::LineChoiceCentre));
    refresh();
    if (isInFront())
        askMap();
}

void CSelectLineToolbar::askMap()
{
    const int mode = m_mode->GetSelectedData();
    if (mode == FromPoints)
        return ToolBar::askMap();
    const QString title = CLoadStr(mode == Segment ? text::LineChoiceTapSegment : text::LineChoiceTapFigure);
    m_bench.frame.pick(PickMode::Lines, title, [this](const MapPick &pick) {
        take(pick);
        return true;
    });
}

void CSelectLineToolbar::take(const MapPick &pick)
{
    m_road = pick.kind == MapPick::Alignment ? pick.name : QString();
    if (pick.kind != MapPick::Line && m_road.isEmpty())
        return;
    m_picked = m_road.isEmpty() ? std::optional(pick) : std::nullopt;
    m_isReversed = false;
    refresh();
}

/// Sets m_choice to the line between the entered points, if there is one. Returns the text that the bar shows.
QString CSelectLineToolbar::chooseFromPoints()
{
    const auto kind = PointLineKind(m_kind->currentIndex());
    const auto start = m_start->point(), end = m_end->point();
    const auto third = kind == PointLineKind::Straight ? Pnt() : m_third->point();
    if (!start || !end || !third)
        return CLoadStr(text::LineChoiceNeedsPoints);
    const auto path = lineFromPoints(kind, *start, *end, *third);
    if (!path)
        return CLoadStr(kind == PointLineKind::Straight ? text::LineChoiceNoLength : text::LineChoiceNotAnArc);
    m_choice = MapPick{.kind = MapPick::Line, .path = *path};
    return describe(*m_choice);
}

/// Like chooseFromPoints(), but with the line that was tapped on the map.
QString CSelectLineToolbar::chooseFromMap()
{
    const bool isSegment = m_mode->GetSelectedData() == Segment;
    const figure_rec *figure = m_picked ? m_bench.coding.figures().FindFigureById(m_picked->figure) : nullptr;
    if (!m_picked && !m_road.isEmpty())
        return CLoadStr(text::LineChoiceIsRoad).arg(m_road);
    if (!m_picked || (m_picked->figure && !figure))
        return CLoadStr(m_isSegmentOnly ? text::LineChoiceTapSegment : text::LineChoiceOrPoints);
    MapPick line = *m_picked;
    if (figure)
        line.path = Path::of(*figure);
    if (line.path.hasSpline())
        return CLoadStr(text::LineChoiceHasSpline);
    if (isSegment && figure && figure->type == figureTypeWithoutPoints)
        return CLoadStr(text::LineChoiceNoSegments);
    if (isSegment)
        line.path = line.path.segment(line.segment);
    if (line.path.isEmpty())
        return CLoadStr(text::LineChoiceNoLength);
    if (m_isReversed)
        line.path = line.path.reversed();
    line.segment = 0;
    m_choice = line;
    return describe(line);
}

QString CSelectLineToolbar::describe(const MapPick &line) const
{
    const bool isSegment = m_mode->GetSelectedData() == Segment;
    QString words = CLoadStr(isSegment ? text::LineChoiceSegmentInfo : text::LineChoiceFigureInfo);
    const QString first = line.path.vertices.front().point.name, last = line.path.vertices.back().point.name;
    if (line.origin != MapPick::Project)
        words += CLoadStr(text::LineChoiceKindInfo).arg(CLoadStr(text::LineChoiceOfDrawing));
    if (!first.isEmpty() && !last.isEmpty())
        words += CLoadStr(text::LineChoiceFromInfo).arg(first) + CLoadStr(text::LineChoiceToInfo).arg(last);
    const double length = line.path.length(m_bench.job.scale.cogoCalc_getScaleFactor());
    return words + CLoadStr(text::LineChoiceLengthInfo).arg(m_bench.units.FormatDistance(length));
}

ToolBar::Outcome CSelectLineToolbar::recompute(scene::Key sketch)
{
    m_choice.reset();
    const QString words = m_mode->GetSelectedData() == FromPoints ? chooseFromPoints() : chooseFromMap();
    m_reverse->setEnabled(m_choice && !m_isSegmentOnly);
    if (!m_choice)
        return {.text = words};

    NDCModel &model = m_bench.model;
    const scene::Key style = model.CreateLineStyleSegment(sketch, {.weight = 4});
    m_bench.coding.figures().DrawFigure(m_choice->path, style, !m_isSegmentOnly);
    const auto &vertices = m_choice->path.vertices;
    if (m_mode->GetSelectedData() == FromPoints && isArcKind(vertices[1].kind) && vertices[1].kind != ArcThrough) {
        model.InsertSketchLine(sketch, vertices[1].point, vertices[0].point, {});
        model.InsertSketchLine(sketch, vertices[1].point, vertices[2].point, {});
    }
    return {.text = words, .canStore = true};
}

void CSelectLineToolbar::run(int)
{
    if (m_mode->GetSelectedData() != FromPoints) {
        m_isReversed = !m_isReversed;
        return;
    }
    const QString start = m_start->text();
    m_start->setText(m_end->text());
    m_end->setText(start);
    // Seen from its other end, an arc to the right runs to the left.
    constexpr int right = int(PointLineKind::ArcClockwise), left = int(PointLineKind::ArcCounterClockwise);
    if (const int kind = m_kind->currentIndex(); kind == right || kind == left)
        m_kind->setCurrentIndex(right + left - kind);
}

void CSelectLineToolbar::store()
{
    const Done done = std::exchange(m_done, nullptr);
    const auto line = m_choice;
    end();
    if (done)
        done(line);
}

void CSelectLineToolbar::ended()
{
    if (const Done done = std::exchange(m_done, nullptr))
        QTimer::singleShot(0, this, [done] { done(std::nullopt); });
}
