#include "survey/cogo/ui/boundary/areacalcdlg.h"

#include "job/jobstate.h"
#include "shell/report.h"
#include "shell/ui/tools/toolresults.h"
#include "shell/ui/tools/viewbars.h"
#include "survey/cogo/inverse.h"
#include "survey/cogo/ui/boundary/areatoolbar.h"
#include "text_boundary.h"
#include "text_cogo.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/shownunits.h"
#include "units/surveyutility.h"

#include <QLabel>

#include <algorithm>

namespace {

const QString sketchName = QStringLiteral("area");
enum Action { Compute, StoreFirst, StoreSecond };

int largeUnitFor(int areaUnit)
{
    return areaUnit == unit::SquareMetre ? unit::Hectare : areaUnit == unit::SquareFoot ? unit::Acre : unit::UsAcre;
}

/// Lists the corners of a figure in order, so that anyone can compute the area again.
QString outlineText(const Path &figure, const CSurveyUtility &units)
{
    QStringList corners;
    for (const PathVertex &vertex : figure.vertices) {
        const Pnt &point = vertex.point;
        const int arc = vertex.kind == ArcThrough ? text::AreaArcThrough
            : vertex.kind == ShortArc             ? text::AreaShortArc
                                                  : text::AreaLongArc;
        const QString place = point.name.isEmpty() ? coordinatesText(units, point) : point.name;
        corners << (vertex.kind == Straight ? place : CLoadStr(arc).arg(place));
    }
    return corners.join(QStringLiteral(", "));
}

bool haveSameCorners(const std::optional<Path> &a, const std::optional<Path> &b)
{
    const auto isSame
        = [](const PathVertex &one, const PathVertex &other) { return dist(one.point, other.point) == 0; };
    return a && b && std::ranges::equal(a->vertices, b->vertices, isSame);
}

/// Removes a last corner that repeats the first, as after an outline was tapped all round. A partition needs the last
/// side open.
void dropClosingCorner(std::vector<PathVertex> &corners)
{
    constexpr double tolerance = 1e-6;
    const std::size_t count = corners.size();
    if (count > 3 && dist(corners.front().point, corners.back().point) < tolerance
        && !isArcKind(corners[count - 2].kind))
        corners.pop_back();
}

} // namespace

CAreaCalcDlg::CAreaCalcDlg(Workbench &bench, CAreaToolbar &bar) : CXGDialog(&bar), m_bench(bench), m_bar(bar)
{
    SetTitle(CLoadStr(text::AreaTitle));
    SetHelpPage("Area.htm");
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::AreaDefine), "pentagon");
    SetExtraButton(CLoadStr(text::AreaMap), "map");
    SetDoneButton();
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
    addPartitionPage();
}

void CAreaCalcDlg::addPartitionPage()
{
    m_method
        = form()->addCombo(CLoadStr(text::AreaMethod), {CLoadStr(text::AreaByHinge), CLoadStr(text::AreaByDirection)});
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
    m_cutText = form()->addNote({});

    for (CComboEx *choice : {m_method, m_hinge, m_unit})
        connect(choice, &QComboBox::currentIndexChanged, this, &CAreaCalcDlg::forgetCut);
    connect(m_target, &QLineEdit::textChanged, this, &CAreaCalcDlg::forgetCut);
    connect(m_direction, &QLineEdit::textChanged, this, &CAreaCalcDlg::forgetCut);
    connect(m_actions[Compute], &CBtn::clicked, this, &CAreaCalcDlg::OnCompute);
    connect(m_actions[StoreFirst], &CBtn::clicked, this,
        [this] { store(m_cut->first, isByDirection() ? m_actions[StoreSecond] : cancelButton()); });
    connect(m_actions[StoreSecond], &CBtn::clicked, this, [this] { store(m_cut->second, cancelButton()); });
}

bool CAreaCalcDlg::isByDirection() const { return m_method->currentIndex() == 1; }
double CAreaCalcDlg::scale() const { return m_bench.job.scale.cogoCalc_getScaleFactor(); }

void CAreaCalcDlg::takeFigure()
{
    m_figure = m_bar.presentFigure();
    if (m_figure)
        dropClosingCorner(m_figure->vertices);
    m_hasArea
        = m_figure && !m_figure->isEmpty() && isDefined(m_figure->area(scale()).area) && !crossesItself(*m_figure);
}

void CAreaCalcDlg::store(PntXYZ place, CBtn *next)
{
    QStringList corners = m_direction->points();
    for (const PathVertex &vertex : m_figure->vertices)
        corners << vertex.point.name;
    const bool isStored = storeComputedPoint(m_bench, place, corners).has_value();
    const auto before = std::exchange(m_figure, std::nullopt);
    takeFigure();
    if (!haveSameCorners(before, m_figure)) // the new point has replaced a corner
        m_cut.reset();
    RefreshControls();
    if (isStored && m_cut)
        setPrimaryButton(next);
}

void CAreaCalcDlg::ComputeArea()
{
    takeFigure();
    const QString first = m_hasArea ? m_figure->vertices.front().point.name : QString();
    const QString last = m_hasArea ? m_figure->vertices.back().point.name : QString();
    m_hinge->setItemText(int(Hinge::FirstPoint), CLoadStr(text::AreaFirstPoint).arg(first).trimmed());
    m_hinge->setItemText(int(Hinge::LastPoint), CLoadStr(text::AreaLastPoint).arg(last).trimmed());
    m_hinge->setCurrentIndex(int(Hinge::FirstPoint));
    m_direction->refreshUnits();
    forgetCut();
    if (!m_hasArea)
        return;
    const auto result = m_figure->area(scale());
    Report report(m_bench.units, title());
    report.value(CLoadStr(text::AreaDefine), outlineText(*m_figure, m_bench.units));
    report.area(onGround(text::CogoArea), result.area);
    AppendCogoHistory(m_bench, report.distance(onGround(text::AreaPerimeter), result.perimeter).text());
}

QString CAreaCalcDlg::onGround(int name) const { return (CLoadStr(name) + u' ' + groundNote(scale())).trimmed(); }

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
    form()->setShown(m_note, !m_hasArea);
    for (QWidget *piece :
        std::initializer_list<QWidget *>{m_method, m_target, m_unit, m_actions[Compute]->parentWidget()})
        form()->setShown(piece, m_showsPartition);
    form()->setShown(m_hinge, m_showsPartition && !isByDirection());
    form()->setShown(m_direction, m_showsPartition && isByDirection());
    m_hinge->setEnabled(m_hasArea);
    m_actions[Compute]->setEnabled(m_hasArea);
    showArea();
    showCut();
    CBtn *next = !m_hasArea ? okButton() : m_showsPartition ? m_actions[m_cut ? StoreFirst : Compute] : cancelButton();
    setPrimaryButton(next);
    setFirstField(next);
    arrange(); // shows the key pad if there are fields now
}

void CAreaCalcDlg::showArea()
{
    m_note->setText(CLoadStr(!m_figure ? text::AreaPointGone
            : m_figure->isEmpty()      ? text::AreaNone
            : crossesItself(*m_figure) ? text::AreaCrossed
                                       : text::AreaBadArc));
    const CSurveyUtility &units = m_bench.units;
    const auto result = m_hasArea ? m_figure->area(scale()) : FigureArea::Result{undefined, undefined};
    const int small = units.GetAreaUnitFor();
    m_results->setRows({{onGround(text::CogoArea), units.FormatArea(result.area, small, small)},
        {QString(), units.FormatArea(result.area, small, largeUnitFor(small))},
        {onGround(text::AreaPerimeter), units.FormatDistance(result.perimeter)}});
}

void CAreaCalcDlg::showCut()
{
    m_actions[StoreFirst]->setText(CLoadStr(isByDirection() ? text::AreaStoreFirst : text::AreaStorePoint));
    m_actions[StoreSecond]->setVisible(isByDirection());
    m_actions[StoreFirst]->setEnabled(m_cut.has_value());
    m_actions[StoreSecond]->setEnabled(m_cut.has_value());
    form()->setShown(m_cutText, m_showsPartition && m_cut);
    if (m_cut)
        m_cutText->setText(withSpacedUnits(cutText()));
}

QString CAreaCalcDlg::cutText() const
{
    const auto line = [this](int name, const PntXYZ &place) {
        return CLoadStr(name) + ": " + coordinatesText(m_bench.units, place);
    };
    return isByDirection() ? line(text::AreaNewFirst, m_cut->first) + u'\n' + line(text::AreaNewSecond, m_cut->second)
                           : line(text::AreaNewPoint, m_cut->first);
}

void CAreaCalcDlg::OnCompute()
{
    const CSurveyUtility &units = m_bench.units;
    // As the input and output units are the same, the number is not converted.
    const auto typed = units.RecallDistance(m_target->text(), unit::Metre, unit::Metre, false, nullptr, false);
    if (!(typed > 0)) {
        CPrompt(title()).ShowMessage(CLoadStr(text::AreaTargetNeeded));
        return form()->refuse(m_target);
    }
    double azimuth = undefined;
    if (isByDirection() && !m_direction->readInto(azimuth))
        return;
    const int own = units.GetAreaUnitFor(), chosen = m_unit->GetSelectedData();
    const double target = units.ConvertArea(*typed, chosen, own);
    m_cut = isByDirection() ? PartitionByDirection(*m_figure, azimuth, target, scale())
                            : PartitionByHinge(*m_figure, Hinge(m_hinge->currentIndex()), target, scale());
    RefreshControls();
    if (!m_cut)
        return CPrompt(title()).ShowMessage(
            CLoadStr(isByDirection() ? text::AreaNoDirectionCut : text::AreaNoHingeCut));
    const QString found = CLoadStr(isByDirection() ? text::AreaDirectionCut : text::AreaHingeCut)
                              .arg(units.FormatArea(m_cut->area, own, chosen));
    Report report(units, CLoadStr(text::AreaPartitionPage));
    report.value(CLoadStr(text::AreaDefine), outlineText(*m_figure, units));
    AppendCogoHistory(m_bench, report.line(cutText()).line(found).text());
    PassingNotice::showText(found);
}

void CAreaCalcDlg::OnOK()
{
    m_bar.openForOutline();
    EndModeless();
}

void CAreaCalcDlg::OnCommand(int)
{
    NDCModel &model = m_bench.model;
    const scene::Key sketch = model.OpenSketch(sketchName);
    m_bar.DrawFigure(sketch, !m_showsPartition);
    if (m_showsPartition && m_cut) {
        model.InsertSketchLine(sketch, m_cut->first, m_cut->second, {.colour = scene::Colour::Foreground, .weight = 3});
        m_bar.mark(sketch, m_cut->first, isByDirection() ? text::AreaNewFirst : text::AreaNewPoint);
        if (isByDirection())
            m_bar.mark(sketch, m_cut->second, text::AreaNewSecond);
    }
    ToolBar::of<CMapViewBar>(m_bench).showSketch(sketch, [&model] { model.DeleteSketch(sketchName); });
}
