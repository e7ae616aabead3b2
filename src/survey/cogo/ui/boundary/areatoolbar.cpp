#include "survey/cogo/ui/boundary/areatoolbar.h"

#include "drawing/runs.h"
#include "exchange/backgrounds/backgroundlayers.h"
#include "mapview/ndcview.h"
#include "project/projectcoding.h"
#include "survey/cogo/boundary/plotaround.h"
#include "survey/cogo/boundary/projectlines.h"
#include "survey/cogo/boundary/side.h"
#include "survey/cogo/inverse.h"
#include "survey/cogo/ui/boundary/areacalcdlg.h"
#include "text_boundary.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/surveyutility.h"

static PntXYZ middleOf(const Path &line)
{
    PntXYZ middle{0, 0, 0};
    for (const PathVertex &vertex : line.vertices) {
        middle.x += vertex.point.x / double(line.vertices.size());
        middle.y += vertex.point.y / double(line.vertices.size());
    }
    return middle;
}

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
    computeArea();
    m_dialog->ShowModeless();
}

void CAreaToolbar::computeArea()
{
    if (!m_dialog)
        m_dialog = new CAreaCalcDlg(m_bench, *this);
    m_dialog->ComputeArea();
}

void CAreaToolbar::openForOutline()
{
    if (m_figure.HasEntries()
        && CPrompt(CLoadStr(text::AreaTitle))
               .AskYesNo(CLoadStr(text::AreaNewQuestion), 0, {}, CLoadStr(text::AreaNewFigure),
                   CLoadStr(text::AreaKeepFigure)))
        m_figure.clear();
    open();
}

void CAreaToolbar::beginWith(const MapPick &line)
{
    openForOutline();
    m_mode->setCurrentIndex(1);
    InputCallback(line);
    refresh();
}

void CAreaToolbar::pointRenamed(const QString &oldName, const QString &newName)
{
    m_figure.pointRenamed(oldName, newName);
    if (m_pending && m_pending->point.name == oldName)
        m_pending->point.name = newName;
}

bool CAreaToolbar::isLineMode() const { return m_mode->currentIndex() == 1; }

/// Of the project and of drawings.
void CAreaToolbar::eachLineAbout(const PntXYZ &place, const std::function<void(const Path &)> &tell) const
{
    for (const auto &line : m_bench.coding.figures().figures())
        tell(*line);
    for (const Path &line : m_bench.subjects.get<BackgroundLayers>().closedLinesAbout(place))
        tell(withoutNames(line));
}

SettledOutline CAreaToolbar::settled() const
{
    const Path outline = withPresentPoints(m_figure.path(), m_bench.points).value_or(Path());
    return settleTappedArcs(
        outline, [&](const auto &tell) { eachLineAbout(middleOf(outline), tell); }, scale());
}

std::optional<Path> CAreaToolbar::presentFigure() const
{
    return whatIsGone().isEmpty() ? std::optional(settled().path) : std::nullopt;
}

QString CAreaToolbar::whatIsGone() const
{
    return withPresentPoints(m_figure.path(), m_bench.points) ? QString() : CLoadStr(text::AreaPointGone);
}

QString CAreaToolbar::remark() const
{
    const double area = settled().otherArea;
    const int unit = m_bench.units.GetAreaUnitFor();
    const Path outline = m_figure.path();
    std::vector<PathVertex> corners = outline.vertices;
    std::erase_if(corners, [](const PathVertex &vertex) { return isArcKind(vertex.kind); });
    const auto drawn = std::ranges::count_if(corners, [](const auto &corner) { return corner.point.name.isEmpty(); });
    QStringList remarks;
    if (drawn > 0)
        remarks << CLoadStr(drawn < std::ssize(corners) ? text::AreaPartlyDrawn : text::AreaDrawn);
    if (m_figure.missed())
        remarks << misclosureText(*m_figure.missed(), m_bench.units);
    if (isDefined(area))
        remarks << CLoadStr(text::AreaOtherHalf).arg(m_bench.units.FormatArea(area, unit, unit));
    return remarks.join(QStringLiteral(". "));
}

void CAreaToolbar::mark(scene::Key sketch, const PntXYZ &place, int label)
{
    markResult(sketch, place);
    // The name of a point stands above it on the right.
    const scene::Key words = m_bench.model.CreateLineStyleSegment(sketch, {});
    m_bench.model.scene().attributes(words).alignment = scene::alignment(u"<^");
    m_bench.model.InsertText(words, place, CLoadStr(label));
}

void CAreaToolbar::DrawFigure(scene::Key sketch, bool hasClosingEdge)
{
    const Path path = presentFigure().value_or(m_figure.path());
    if (path.vertices.empty())
        return;
    const Pnt first = path.vertices.front().point, last = withOpenEdge(path).vertices.back().point;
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
        return {whatIsGone()};
    if (const QString problem = entryProblem(); !problem.isEmpty())
        return {problem};
    if (m_pending)
        return {CLoadStr(text::AreaTapArcEnd)};
    if (m_figure.isOpen())
        return {CLoadStr(text::AreaNotClosed)};
    if (path->vertices.size() < 3)
        return {CLoadStr(text::AreaNothingYet)};
    const double area = path->area(scale()).area;
    if (!isDefined(area))
        return {CLoadStr(text::AreaBadArc)};
    if (!path->isEmpty() && crossesItself(withOpenEdge(*path)))
        return {CLoadStr(text::AreaCrossed)};
    const int unit = m_bench.units.GetAreaUnitFor();
    const QString found = CLoadStr(text::AreaSoFar).arg(m_bench.units.FormatArea(area, unit, unit));
    const QString shown = (found + u' ' + groundNote(scale())).trimmed(), more = remark();
    return {lineWithArc()    ? shown + u' ' + CLoadStr(text::AreaWithoutArc)
            : more.isEmpty() ? shown
                             : shown + QStringLiteral(". ") + more};
}

std::optional<Path> CAreaToolbar::lineWithArc() const
{
    const Path outline = presentFigure().value_or(Path());
    if (outline.isEmpty())
        return std::nullopt;
    std::optional<Path> found;
    eachLineAbout(middleOf(outline), [&](const Path &line) {
        if (!found && cutsArcShort(outline, line))
            found = line;
    });
    return found;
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
    m_buttons[Results]->SetIcon(m_figure.GetEntryCount() < 3 || m_figure.isOpen() ? "arrow-left" : "check-lg");
}

void CAreaToolbar::askMap()
{
    const QString title = CLoadStr(isLineMode() ? text::AreaTapLines : text::AreaTapPoints);
    m_bench.frame.pick(isLineMode() ? PickMode::Lines : PickMode::PointsAndLines, title, [this](const MapPick &pick) {
        InputCallback(pick);
        refresh();
        return true;
    });
    m_bench.frame.pickBetween([this](const PntXYZ &place) { return takePlotAround(place); },
        [this](const PntXYZ &place, double nearest) { return isAmidPlot(place, nearest); });
}

/// Of the map, in its coordinates.
scene::Box CAreaToolbar::partInSight() const
{
    const scene::View view = m_bench.map.view();
    scene::Box part;
    for (const double x : {0., view.size().width()})
        for (const double y : {0., view.size().height()})
            part.add(view.toWorld({x, y}));
    return part;
}

static bool reachesInto(const Path &line, const scene::Box &part)
{
    scene::Box reach;
    for (const PathVertex &vertex : line.vertices)
        reach.add(scenePoint(vertex.point));
    return reach.meets(part);
}

/// None where so much is in sight that no finger means one of the plots.
static Path plotInSight(const PntXYZ &place, const std::vector<Path> &lines)
{
    constexpr std::size_t mostCorners = 10'000;
    std::size_t corners = 0;
    for (const Path &line : lines)
        corners += line.vertices.size();
    return corners > mostCorners ? Path() : plotAround(place, lines);
}

bool CAreaToolbar::isInSight(const Path &line) const
{
    const scene::View view = m_bench.map.view();
    const QRectF window({}, view.size());
    return std::ranges::all_of(line.vertices,
        [&](const PathVertex &vertex) { return window.contains(view.toPixel(scenePoint(vertex.point))); });
}

/// The outlines there that may be meant, the likeliest first: the smallest, and what was measured before what was drawn
/// of about the same size. Of drawings, which are full of lines, only one. None once there is an outline.
std::vector<Path> CAreaToolbar::plotsAround(const PntXYZ &place) const
{
    constexpr double aboutSame = 0.5; // a wall may lie in the middle of a plot that is drawn, and half outside it
    std::vector<std::pair<double, Path>> plots;
    if (m_figure.HasEntries())
        return {};
    for (const auto &line : m_bench.coding.figures().figures())
        if (line->isClosed() && encloses(*line, place))
            plots.emplace_back(line->area().area * aboutSame, *line);
    std::pair<double, Path> drawn(HUGE_VAL, {});
    const auto takeDrawn = [&drawn](const Path &line) {
        if (const double area = line.area().area; area < drawn.first)
            drawn = {area, withoutNames(line)};
    };
    for (const Path &line : m_bench.subjects.get<BackgroundLayers>().closedLinesAbout(place))
        if ((isInSight(line) || !isRectangle(line)) // the frame of a sheet reaches round every place
            && encloses(line, place))
            takeDrawn(line);

    // A plot whose sides belong to several lines. A fence across it has another code.
    const scene::Box part = partInSight();
    std::map<QString, std::vector<Path>> byCode;
    std::vector<Path> all;
    for (const auto &line : m_bench.coding.figures().figures())
        if (reachesInto(*line, part)) {
            byCode[line->code].push_back(*line);
            all.push_back(*line);
        }
    for (const auto &[code, lines] : byCode)
        if (const Path plot = plotInSight(place, lines); !plot.isEmpty())
            plots.emplace_back(plot.area().area * aboutSame, plot);
    for (const std::vector<Path> &layer : m_bench.subjects.get<BackgroundLayers>().linesIn(part))
        if (const Path plot = plotInSight(place, layer); !plot.isEmpty())
            takeDrawn(plot);
    plots.push_back(std::move(drawn));
    std::ranges::stable_sort(plots, {}, &std::pair<double, Path>::first);
    plots.emplace_back(HUGE_VAL, plotInSight(place, all));
    std::vector<Path> lines;
    for (auto &[size, line] : plots)
        if (!line.isEmpty())
            lines.push_back(std::move(line));
    return lines;
}

bool CAreaToolbar::takePlotAround(const PntXYZ &place)
{
    if (std::vector<Path> plots = plotsAround(place); !plots.empty()) {
        takePlot(std::move(plots));
        return true;
    }
    if (m_figure.HasEntries()
        || std::ranges::none_of(m_bench.subjects.get<BackgroundLayers>().closedLinesAbout(place),
            [&](const Path &line) { return encloses(line, place); }))
        return false;
    PassingNotice::say(CLoadStr(text::AreaZoomOut), PassingNotice::Caution);
    return true;
}

/// The first, and offers the next in its place.
void CAreaToolbar::takePlot(std::vector<Path> plots)
{
    const auto areaOf = [this](const Path &line) {
        const int unit = m_bench.units.GetAreaUnitFor();
        return m_bench.units.FormatArea(line.area(scale()).area, unit, unit);
    };
    const Path plot = plots.front();
    const QString refusal = plot.hasSpline() ? CLoadStr(text::AreaNoSpline) : QString();
    if (refusal.isEmpty())
        takeWhole(plot);
    else
        PassingNotice::say(refusal, PassingNotice::Caution);
    const auto isOther = [&](const Path &line) { return !line.hasSpline() && areaOf(line) != areaOf(plot); };
    const auto next = std::ranges::find_if(plots, isOther);
    if (next == plots.end())
        return;
    std::ranges::rotate(plots, next);
    const QString other = CLoadStr(text::AreaOtherPlot).arg(areaOf(plots.front()));
    PassingNotice::offer(refusal.isEmpty() ? other : refusal + QStringLiteral(". ") + other,
        CLoadStr(text::AreaTakeOther), [bar = QPointer(this), plots] {
            if (bar)
                bar->takePlot(plots);
        });
}

/// In a small one a finger reaches a side or a corner from everywhere. What lies inside, such as a tree, is nearer.
bool CAreaToolbar::isAmidPlot(const PntXYZ &place, double nearest) const
{
    constexpr double clearlyNearer = 0.9;
    return std::ranges::any_of(plotsAround(place), [&](const Path &plot) {
        const auto depth = depthAmid(plot, place);
        return depth && nearest > clearlyNearer * *depth;
    });
}

/// Its area stands in the bar at once. Whoever reads one plot after the other there has them all in the report.
void CAreaToolbar::takeWhole(const Path &line)
{
    m_mode->setCurrentIndex(1); // as after a tap on one of its sides
    m_figure.TakeWhole(line, scale());
    refresh();
    computeArea();
}

void CAreaToolbar::InputCallback(MapPick pick)
{
    PassingNotice::withdrawOffer(); // it was about the tap before
    if (m_figure.path().isClosed()) // a corner more would be a spur
        return PassingNotice::say(CLoadStr(text::AreaClosed), PassingNotice::Caution);
    const bool isOwn = pick.origin == MapPick::Project;
    if (pick.kind == MapPick::Point)
        return takePoint(isOwn ? pick.point : Pnt(PntXYZ(pick.point)));
    if (pick.kind != MapPick::Line)
        return;
    const Path segment = pick.path.segment(pick.segment);
    if (segment.hasSpline())
        return PassingNotice::say(CLoadStr(text::AreaNoSpline));
    if (m_figure.contains(segment))
        return PassingNotice::say(CLoadStr(text::AreaTakenAlready));
    // Among points the outline goes on along a line. One that lies elsewhere may be a tap beside a point.
    if (!isLineMode() && (m_pending || m_figure.HasEntries())) {
        if (m_pending || !m_figure.GoOnAlong(isOwn ? segment : withoutNames(segment)))
            PassingNotice::say(CLoadStr(text::AreaLineApart), PassingNotice::Caution);
        return;
    }
    m_mode->setCurrentIndex(1); // whoever begins with a line wants lines
    if (!m_figure.HasEntries() && sidesOf(pick.path).size() > 1 && !pick.path.hasSpline())
        offerWholeLine(text::AreaOneSide, isOwn ? pick.path : withoutNames(pick.path));
    m_figure.AddToFigure(isOwn ? segment : withoutNames(segment));
}

void CAreaToolbar::offerWholeLine(int remark, const Path &line)
{
    PassingNotice::offer(CLoadStr(remark), CLoadStr(text::AreaWholeLine), [bar = QPointer(this), line] {
        if (bar)
            bar->takeWhole(line);
    });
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
    if (const auto line = lineWithArc(); line && line->isClosed() && !line->hasSpline())
        offerWholeLine(text::AreaArcThere, *line);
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
    PassingNotice::withdrawOffer();
    switch (command) {
    case Results:
        if (m_pending && m_figure.GetEntryCount() > 1) // its arc leads back to the first corner
            takePoint(m_figure.path().vertices.front().point);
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
