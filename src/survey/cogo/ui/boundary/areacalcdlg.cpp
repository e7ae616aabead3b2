#include "survey/cogo/ui/boundary/areacalcdlg.h"

#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "project/projectcoordsys.h"
#include "shell/report.h"
#include "shell/ui/tools/toolresults.h"
#include "shell/ui/tools/viewbars.h"
#include "survey/cogo/inverse.h"
#include "survey/cogo/ui/boundary/areatoolbar.h"
#include "text_boundary.h"
#include "text_cogo.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/shownunits.h"
#include "units/surveyutility.h"

#include <QLabel>

namespace {

const QString sketchName = QStringLiteral("area");
enum Action { Compute, StoreFirst, StoreSecond };

int largeUnitFor(int areaUnit)
{
    return areaUnit == unit::SquareMetre ? unit::Hectare : areaUnit == unit::SquareFoot ? unit::Acre : unit::UsAcre;
}

/// How the outline runs there, in a report.
int wayText(int kind)
{
    return kind == ArcThrough ? text::AreaArcThrough
        : kind == ShortArc    ? text::AreaShortArc
        : kind == LongArc     ? text::AreaLongArc
                              : text::AreaCurveTo;
}

bool haveSameCorners(const std::optional<Path> &a, const std::optional<Path> &b)
{
    const auto isSame
        = [](const PathVertex &one, const PathVertex &other) { return dist(one.point, other.point) == 0; };
    return a && b && std::ranges::equal(a->vertices, b->vertices, isSame);
}

} // namespace

CAreaCalcDlg::CAreaCalcDlg(Workbench &bench, CAreaToolbar &bar) : CXGDialog(&bar), m_bench(bench), m_bar(bar)
{
    SetTitle(CLoadStr(text::AreaTitle));
    SetHelpPage("Area.htm");
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::AreaDefine), "pentagon");
    SetExtraButton(CLoadStr(text::AreaMap), "map");
    SetCancelButton(CLoadStr(text::CogoDone));
    m_pages = form()->addButtons({{CLoadStr(text::AreaResultsPage), {}}, {CLoadStr(text::AreaPartitionPage), {}}});
    for (CBtn *page : std::as_const(m_pages)) {
        page->setCheckable(true);
        connect(page, &CBtn::clicked, this, [this, page] {
            m_showsPartition = page == m_pages.last();
            RefreshControls();
        });
    }
    m_results = form()->addValues({});
    m_note = form()->addNote({});
    m_scaleNote = form()->addNote({});
    addPartitionPage();
}

void CAreaCalcDlg::addPartitionPage()
{
    m_method
        = form()->addCombo(CLoadStr(text::AreaMethod), {CLoadStr(text::AreaByHinge), CLoadStr(text::AreaByDirection)});
    m_side = form()->addCombo(CLoadStr(text::AreaPiece));
    m_hinge = form()->addCombo(CLoadStr(text::AreaHinge), {QString(), QString()});
    m_direction = addField<DirectionField>(*form(), CLoadStr(text::CogoDirection), m_bench.units);
    m_target = form()->addNumber(CLoadStr(text::AreaTarget));
    m_unit = form()->addCombo(CLoadStr(text::AreaUnit));
    const std::pair<int, int> units[] = {{text::AreaAcres, unit::Acre}, {text::AreaSquareFeet, unit::SquareFoot},
        {text::AreaHectares, unit::Hectare}, {text::AreaSquareMetres, unit::SquareMetre},
        {text::AreaUsAcres, unit::UsAcre}, {text::AreaSquareUsFeet, unit::SquareUsFoot}};
    for (const auto &[caption, code] : units)
        m_unit->AddItem(CLoadStr(caption), code);
    m_unit->SelectData(m_bench.units.GetAreaUnit());
    m_actions = form()->addButtons({{CLoadStr(text::AreaCompute), {}}, {CLoadStr(text::AreaStoreFirst), {}},
        {CLoadStr(text::AreaStoreSecond), {}}});
    m_parallel = form()->addNote({});
    m_cutText = form()->addNote({});

    connect(m_side, &QComboBox::currentIndexChanged, this, [this] {
        followPoints();
        proposeDirection();
    });
    for (CComboEx *choice : {m_method, m_hinge, m_unit})
        connect(choice, &QComboBox::currentIndexChanged, this, &CAreaCalcDlg::forgetCut);
    connect(m_target, &QLineEdit::textChanged, this, &CAreaCalcDlg::forgetCut);
    connect(m_direction, &QLineEdit::textChanged, this, [this] {
        m_isDirectionProposed = m_direction->isBlank();
        forgetCut();
    });
    connect(m_actions[Compute], &CBtn::clicked, this, &CAreaCalcDlg::OnCompute);
    connect(m_actions[StoreFirst], &CBtn::clicked, this, [this] { storeCut(m_cut->first); });
    connect(m_actions[StoreSecond], &CBtn::clicked, this, [this] { storeCut(m_cut->second); });
    // Also while the map is looked at, or when a new point replaces a corner.
    connect(&m_bench.points, &CSvPnts::pointsChanged, this, &CAreaCalcDlg::followPoints);
    connect(&m_bench.project, &CQuillmarkDoc::designChanged, this, &CAreaCalcDlg::followPoints);
}

bool CAreaCalcDlg::isByDirection() const { return m_method->currentIndex() == 1; }
double CAreaCalcDlg::scale() const { return m_bench.job.scale.cogoCalc_getScaleFactor(); }

QString CAreaCalcDlg::scaleNote() const { return mapNote(scale(), m_bench.coordSys.scaleExample()); }

void CAreaCalcDlg::storeCut(const PntXYZ &place)
{
    QStringList corners = m_direction->points();
    for (const PathVertex &vertex : m_figure->vertices)
        corners << vertex.point.name;
    storeComputedPoint(m_bench, PntXYZ(place), corners);
}

void CAreaCalcDlg::takeFigure()
{
    const auto before = std::exchange(m_figure, m_bar.presentFigure());
    if (m_figure)
        m_figure = withOpenEdge(*m_figure);
    listSides();
    if (m_figure && !m_figure->isEmpty())
        m_figure = beginningAt(*m_figure, std::size_t(std::max(0, m_side->GetSelectedData())));
    if (!haveSameCorners(before, m_figure))
        m_cut.reset();
    m_hasArea
        = m_figure && !m_figure->isEmpty() && isDefined(m_figure->area(scale()).area) && !crossesItself(*m_figure);
    const QString first = m_hasArea ? nameOf(m_figure->vertices.front().point) : QString();
    const QString last = m_hasArea ? nameOf(m_figure->vertices.back().point) : QString();
    m_hinge->setItemText(int(Hinge::FirstPoint), CLoadStr(text::AreaFirstPoint).arg(first).trimmed());
    m_hinge->setItemText(int(Hinge::LastPoint), CLoadStr(text::AreaLastPoint).arg(last).trimmed());
}

QString CAreaCalcDlg::nameOf(const Pnt &corner) const
{
    constexpr double besideMark = 0.05; // a corner that was measured lies so near to the one of the drawing
    if (!corner.name.isEmpty())
        return corner.name;
    const CgPointQM *there = m_bench.points.FindNearestPoint(corner.x, corner.y, {}, 0, false);
    return there && dist(there->NewPnt(), corner) < besideMark ? there->getName() : numberOf(corner);
}

/// The map shows it.
QString CAreaCalcDlg::numberOf(const Pnt &corner) const
{
    const auto place = std::ranges::find_if(m_corners, [&](const Pnt &each) { return dist(each, corner) == 0; });
    return CLoadStr(text::AreaCornerNumber).arg(place - m_corners.begin() + 1);
}

std::pair<std::size_t, std::size_t> CAreaCalcDlg::cornersFacing(const PntXYZ &corner) const
{
    const auto moved = std::ranges::find_if(m_corners, [&](const Pnt &each) { return dist(each, corner) == 0; });
    return ::cornersFacing(std::size_t(moved - m_corners.begin()), m_corners.size());
}

void CAreaCalcDlg::listSides()
{
    const std::vector<PathVertex> vertices = m_figure ? m_figure->vertices : std::vector<PathVertex>();
    m_corners.clear();
    for (const PathVertex &vertex : vertices) {
        if (vertex.kind == Straight)
            m_corners.push_back(vertex.point);
    }
    QList<std::pair<QString, int>> sides;
    for (const std::size_t i : movableSides(m_figure.value_or(Path()))) {
        const auto [from, to] = cornersFacing(vertices[i].point);
        const QString one = nameOf(m_corners[from]), other = nameOf(m_corners[to]);
        sides.append({CLoadStr(text::AreaPieceWith).arg(from == to ? one : one + ", " + other), int(i)});
    }
    const QSignalBlocker quiet(m_side);
    const int selected = m_side->GetSelectedData();
    m_side->clear();
    for (const auto &[name, corner] : std::as_const(sides))
        m_side->AddItem(name, corner);
    m_side->SelectData(selected);
    m_side->setCurrentIndex(std::max(0, m_side->currentIndex()));
}

void CAreaCalcDlg::followPoints()
{
    takeFigure();
    RefreshControls();
}

/// Most cuts run parallel to a side of the piece. Where one corner names the piece, the side is the one that moves,
/// unless the present direction is that of a side at this corner: who has read so means it.
void CAreaCalcDlg::proposeDirection()
{
    if (!m_hasArea || !m_isDirectionProposed)
        return;
    const auto [from, to] = cornersFacing(m_figure->vertices.front().point);
    const auto present = parallelSide();
    const auto isAtCorner = [&](const Pnt &end) { return dist(end, m_corners[from]) == 0; };
    if (m_corners.size() > 3 && from == to && present && (isAtCorner(present->first) || isAtCorner(present->second)))
        return;
    m_direction->setValue(from == to ? azm(m_figure->vertices.back().point, m_figure->vertices.front().point)
                                     : azm(m_corners[from], m_corners[to]));
    m_isDirectionProposed = true;
    RefreshControls();
}

/// The side that the cut is parallel to, as far as the field can show it.
std::optional<std::pair<Pnt, Pnt>> CAreaCalcDlg::parallelSide() const
{
    constexpr double shown = 1.0 / 3600;
    const auto direction = m_direction->value();
    const std::vector<PathVertex> corners = m_figure ? m_figure->vertices : std::vector<PathVertex>();
    for (const std::size_t i : direction &&m_hasArea ? movableSides(*m_figure) : std::vector<std::size_t>()) {
        const Pnt &from = corners[(i + corners.size() - 1) % corners.size()].point, &to = corners[i].point;
        if (std::abs(std::remainder(azm(from, to) - *direction, 180)) < shown)
            return std::pair(from, to);
    }
    return std::nullopt;
}

QString CAreaCalcDlg::parallelText() const
{
    const auto side = isByDirection() ? parallelSide() : std::nullopt;
    return side ? CLoadStr(text::AreaParallel).arg(nameOf(side->first), nameOf(side->second)) : QString();
}

void CAreaCalcDlg::ComputeArea()
{
    takeFigure();
    m_hinge->setCurrentIndex(int(Hinge::FirstPoint));
    const bool isProposed = m_isDirectionProposed;
    m_direction->showAgain();
    m_isDirectionProposed = isProposed;
    proposeDirection();
    forgetCut();
    if (!m_hasArea || m_bar.figure().isOpen())
        return;
    const auto result = m_figure->area(scale());
    const QString onGround = groundNote(scale());
    Report report = beginReport(title());
    report.area((CLoadStr(text::CogoArea) + u' ' + onGround).trimmed(), result.area);
    if (!onGround.isEmpty())
        report.area(CLoadStr(text::CogoAreaInPlan), m_figure->area(1).area);
    report.distance((CLoadStr(text::AreaPerimeter) + u' ' + onGround).trimmed(), result.perimeter);
    for (const QString &remark : {m_bar.remark(), scaleNote()})
        if (!remark.isEmpty())
            report.line(remark);
    noteResult(report);
}

/// Begins with the outline, so that others can compute it anew.
Report CAreaCalcDlg::beginReport(const QString &heading) const
{
    QStringList corners;
    for (const PathVertex &vertex : withOpenEdge(m_bar.presentFigure().value_or(Path())).vertices) {
        const Pnt &point = vertex.point;
        const QString place = point.name.isEmpty() ? coordinatesText(m_bench.units, point) : point.name;
        corners << (vertex.kind == Straight ? place : CLoadStr(wayText(vertex.kind)).arg(place));
    }
    return Report(m_bench.units, heading).value(CLoadStr(text::AreaDefine), corners.join(QStringLiteral(", ")));
}

/// Looked at twice, it was still calculated once.
void CAreaCalcDlg::noteResult(const Report &report)
{
    if (std::exchange(m_noted, report.text()) != report.text())
        AppendCogoHistory(m_bench, m_noted);
}

void CAreaCalcDlg::forgetCut()
{
    m_cut.reset();
    RefreshControls();
}

void CAreaCalcDlg::RefreshControls()
{
    m_pages.first()->setChecked(!m_showsPartition);
    m_pages.last()->setChecked(m_showsPartition);
    form()->setShown(m_results, !m_showsPartition);
    m_lacksArc = m_hasArea && !m_bar.figure().isOpen() && m_bar.lineWithArc();
    form()->setShown(m_note, m_showsPartition || !m_hasArea || m_bar.figure().isOpen() || m_lacksArc);
    okButton()->setRole(m_showsPartition ? CBtn::Plain : CBtn::Primary);
    m_actions[Compute]->setRole(m_cut ? CBtn::Plain : CBtn::Primary);
    m_actions[StoreFirst]->setRole(m_cut ? CBtn::Primary : CBtn::Plain);
    m_scaleNote->setText(QStringList{m_bar.remark(), scaleNote()}.join(u'\n').trimmed());
    form()->setShown(m_scaleNote, !m_showsPartition && m_hasArea && !m_scaleNote->text().isEmpty());
    for (QWidget *piece :
        std::initializer_list<QWidget *>{m_method, m_side, m_target, m_unit, m_actions[Compute]->parentWidget()})
        form()->setShown(piece, m_showsPartition);
    form()->setShown(m_hinge, m_showsPartition && !isByDirection());
    form()->setShown(m_direction, m_showsPartition && isByDirection());
    m_parallel->setText(parallelText());
    form()->setShown(m_parallel, m_showsPartition && !m_parallel->text().isEmpty());
    m_hinge->setEnabled(m_hasArea);
    m_actions[Compute]->setEnabled(m_hasArea);
    showArea();
    showCut();
    arrange(); // the key pad stands beside the fields
}

void CAreaCalcDlg::showArea()
{
    const CSurveyUtility &units = m_bench.units;
    const auto result = m_hasArea ? m_figure->area(scale()) : FigureArea::Result{undefined, undefined};
    const int small = units.GetAreaUnitFor();
    // Whoever wants half of it needs the whole.
    m_note->setText(m_hasArea && !m_lacksArc && !m_bar.figure().isOpen()
            ? CLoadStr(text::AreaOfWhole)
                  .arg(withSpacedUnits(units.FormatArea(result.area, small, m_unit->GetSelectedData())))
            : !m_figure ? m_bar.whatIsGone()
                        : CLoadStr(m_figure->isEmpty()     ? text::AreaNone
                                : m_lacksArc               ? text::AreaArcMissing
                                : m_hasArea                ? text::AreaLinesMissing
                                : crossesItself(*m_figure) ? text::AreaCrossed
                                                           : text::AreaBadArc));
    const QString onGround = groundNote(scale());
    QList<ValueCard::Row> rows{
        {(CLoadStr(text::CogoArea) + u' ' + onGround).trimmed(), units.FormatArea(result.area, small, small)},
        {QString(), units.FormatArea(result.area, small, largeUnitFor(small))},
        {(CLoadStr(text::AreaPerimeter) + u' ' + onGround).trimmed(), units.FormatDistance(result.perimeter)}};
    if (m_hasArea && !onGround.isEmpty())
        rows.append({CLoadStr(text::CogoAreaInPlan), units.FormatArea(m_figure->area(1).area, small, small)});
    m_results->setRows(rows);
}

void CAreaCalcDlg::showCut()
{
    m_actions[StoreFirst]->setText(CLoadStr(isByDirection() ? text::AreaStoreFirst : text::AreaStorePoint));
    m_actions[StoreSecond]->setVisible(isByDirection());
    m_actions[StoreFirst]->setEnabled(m_cut.has_value());
    m_actions[StoreSecond]->setEnabled(m_cut.has_value());
    form()->setShown(m_cutText, m_showsPartition && m_cut);
    if (!m_cut)
        return m_cutText->setText({});
    const auto line = [this](int name, const PntXYZ &place) {
        return CLoadStr(name) + ": " + withSpacedUnits(coordinatesText(m_bench.units, place));
    };
    m_cutText->setText(isByDirection()
            ? line(text::AreaNewFirst, m_cut->first) + u'\n' + line(text::AreaNewSecond, m_cut->second)
            : line(text::AreaNewPoint, m_cut->first));
}

/// Which of the two pieces has the wanted area. Empty where the cut does not part the outline in two.
QString CAreaCalcDlg::cornersOfPiece() const
{
    constexpr double onCut = 0.001;
    const std::vector<PntXYZ> piece = pieceOf(*m_figure, *m_cut, scale());
    QStringList corners;
    for (const Pnt &corner : m_corners) {
        const auto isHere = [&](const PntXYZ &each) { return dist(each, corner) < onCut; };
        if (std::ranges::any_of(piece, isHere) && !isHere(m_cut->first) && !isHere(m_cut->second))
            corners << nameOf(corner);
    }
    return corners.join(QStringLiteral(", "));
}

std::optional<AreaCut> CAreaCalcDlg::cutInDirection(double azimuth, double target)
{
    const Path outline = withOpenEdge(*m_bar.presentFigure());
    const auto found = divideInDirection(outline, std::size_t(m_side->GetSelectedData()), azimuth, target, scale());
    if (!found)
        return std::nullopt;
    const QSignalBlocker quiet(m_side);
    m_side->SelectData(int(found->side));
    takeFigure();
    return found->cut;
}

void CAreaCalcDlg::OnCompute()
{
    const CSurveyUtility &units = m_bench.units;
    // Half of the area above is typed as 4973.1/2; in metres, where nothing is feet and inches.
    const QString text = m_target->text();
    const bool isPlain = std::ranges::none_of(text, [](QChar c) { return c.isLetter() || c == u'\'' || c == u'"'; });
    const double typed = isPlain
        ? units.RecallDistance(text, unit::Metre, unit::Metre, false, nullptr, false).value_or(0)
        : 0; // 5000 ft is no area
    if (!(typed > 0) || !std::isfinite(typed)) {
        CPrompt(title()).ShowMessage(CLoadStr(text::AreaTargetNeeded));
        return form()->refuse(m_target);
    }
    double azimuth = undefined;
    if (isByDirection() && !m_direction->readInto(azimuth))
        return;
    const int own = units.GetAreaUnitFor(), chosen = m_unit->GetSelectedData();
    const double target = units.ConvertArea(typed, chosen, own);
    m_cut = isByDirection() ? cutInDirection(azimuth, target)
                            : PartitionByHinge(*m_figure, Hinge(m_hinge->currentIndex()), target, scale());
    RefreshControls();
    if (!m_cut)
        return CPrompt(title()).ShowMessage(
            CLoadStr(isByDirection() ? text::AreaNoDirectionCut : text::AreaNoHingeCut));
    const QString corners = cornersOfPiece();
    QStringList found{CLoadStr(isByDirection() ? text::AreaDirectionCut : text::AreaHingeCut)
                          .arg((units.FormatArea(m_cut->area, own, chosen) + u' ' + groundNote(scale())).trimmed())};
    if (!corners.isEmpty())
        found << CLoadStr(text::AreaPieceAt).arg(corners);
    if (const QString parallel = parallelText(); !parallel.isEmpty())
        found << parallel;
    noteResult(beginReport(CLoadStr(text::AreaPartitionPage)).line(m_cutText->text()).line(found.join(u' ')));
    CPrompt(title()).ShowNotice(found.join(u' '));
}

void CAreaCalcDlg::OnOK()
{
    m_bar.openForOutline();
    EndModeless();
}

/// Of the corners that have no point to be named by.
void CAreaCalcDlg::drawNumbers(scene::Key sketch)
{
    const scene::Key words = m_bench.model.CreateLineStyleSegment(sketch, {});
    m_bench.model.scene().attributes(words).alignment = scene::alignment(u">v"); // beside "Start" and "End"
    for (const Pnt &corner : m_corners) {
        if (const QString number = numberOf(corner); nameOf(corner) == number)
            m_bench.model.InsertText(words, corner, number);
    }
}

void CAreaCalcDlg::OnCommand(int)
{
    NDCModel &model = m_bench.model;
    const scene::Key sketch = model.OpenSketch(sketchName);
    m_bar.DrawFigure(sketch, !m_showsPartition);
    if (m_showsPartition)
        drawNumbers(sketch);
    if (m_showsPartition && m_cut) {
        model.InsertSketchLine(sketch, m_cut->first, m_cut->second, {.colour = scene::Colour::Foreground, .weight = 3});
        m_bar.mark(sketch, m_cut->first, isByDirection() ? text::AreaNewFirst : text::AreaNewPoint);
        if (isByDirection())
            m_bar.mark(sketch, m_cut->second, text::AreaNewSecond);
        if (const PntXYZ middle = middleOfPiece(*m_figure, *m_cut, scale()); crds_xyDefined(middle)) {
            const scene::Key words = model.CreateLineStyleSegment(sketch, {});
            model.scene().attributes(words).alignment = scene::alignment(u"**");
            const QString area
                = m_bench.units.FormatArea(m_cut->area, m_bench.units.GetAreaUnitFor(), m_unit->GetSelectedData());
            model.InsertText(words, middle, withSpacedUnits(area));
        }
    }
    ToolBar::of<CMapViewBar>(m_bench).showSketch(sketch, [&model] { model.DeleteSketch(sketchName); });
}
