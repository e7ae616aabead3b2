#include "survey/cogo/ui/travintersect.h"

#include "foundation/geometry/cogocalc.h"
#include "job/points/pointstore.h"
#include "mapview/ndcview.h"
#include "shell/report.h"
#include "shell/ui/tools/toolresults.h"
#include "text_cogo.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/dialogs/prompt.h"

using enum TravIntersectMethod;

namespace {

constexpr TravIntersectMethod methods[] = {DirectionDistance, DirectionDistanceIntersection,
    DirectionDirectionIntersection, DistanceDistanceIntersection, AngleDistance};

} // namespace

CTravIntersect::CTravIntersect(Workbench &bench) : CogoBar(bench, barMode)
{
    QStringList names;
    for (const TravIntersectMethod each : methods)
        names << methodName(each);
    addOutcome();
    m_a = addField<PointField>(CLoadStr(text::TravPointA));
    m_backsight = addField<PointField>(CLoadStr(text::TravBacksight));
    m_directionA = addField<DirectionField>(CLoadStr(text::CogoDirection));
    m_angle = addField<AngleField>(CLoadStr(text::TravAngle));
    m_distanceA = addField<DistanceField>(CLoadStr(text::TravDistanceA));
    m_b = addField<PointField>(CLoadStr(text::TravPointB));
    m_directionB = addField<DirectionField>(CLoadStr(text::TravDirectionB));
    m_distanceB = addField<DistanceField>(CLoadStr(text::CogoDistance));
    pairDirectionField(m_a, m_directionA);
    pairDirectionField(m_b, m_directionB);
    m_method = addChoice(CLoadStr(text::TravMethod), names);
    CBtn *store = addStoreButton();
    m_report = addCommand(text::CogoReport, "journal-text", FirstOwnCommand);
    addSmallDoneButton();
    setDefaultControl(store, Store);
    connect(m_method, &QComboBox::currentIndexChanged, this, &CTravIntersect::OnMethodChange);
    OnMethodChange();
}

void CTravIntersect::Show()
{
    for (PointField *field : {m_a, m_backsight, m_b}) {
        if (!field->point())
            field->clear();
    }
    open();
    focus(m_a);
}

TravIntersectMethod CTravIntersect::method() const { return methods[m_method->GetSelectedData()]; }

TypedField *CTravIntersect::firstField() const
{
    return method() == AngleDistance ? m_angle : method() == DistanceDistanceIntersection ? m_distanceA : m_directionA;
}

TypedField *CTravIntersect::secondField() const
{
    return method() == DirectionDirectionIntersection ? m_directionB : m_distanceB;
}

void CTravIntersect::OnMethodChange()
{
    const bool isTraverse = TravIntersectInput{.method = method()}.isTraverse();
    for (TypedField *field : {m_directionA, m_angle, m_distanceA, m_directionB, m_distanceB})
        setShown(field, field == firstField() || field == secondField());
    setShown(m_backsight, method() == AngleDistance);
    setShown(m_b, !isTraverse);
    setLabel(m_a, isTraverse ? text::CogoFrom : text::TravPointA);
    setLabel(m_directionA, isTraverse ? text::CogoDirection : text::TravDirectionA);
    setLabel(m_distanceB, isTraverse ? text::CogoDistance : text::TravDistanceB);
    ResetInputs();
    if (isInFront()) {
        focus(m_a);
        pickInto(m_a);
    }
}

void CTravIntersect::ResetInputs(const QString &a, const QString &b)
{
    for (TypedField *field : {m_directionA, m_angle, m_distanceA, m_directionB, m_distanceB})
        field->setValue(undefined);
    m_a->setText(a);
    m_backsight->setText(b);
    m_b->setText(b);
}

ToolBar::Outcome CTravIntersect::recompute(scene::Key sketch)
{
    const PointField *b = method() == AngleDistance ? m_backsight : m_b;
    m_input
        = {method(), m_a->point().value_or(Pnt()), method() == DirectionDistance ? Pnt() : b->point().value_or(Pnt()),
            firstField()->value().value_or(undefined), secondField()->value().value_or(undefined)};
    m_solutions = solveTravIntersect(m_input, scale());
    m_report->setEnabled(!m_solutions.empty());
    drawInput(sketch);
    if (!m_input.isComplete()) {
        const QString hint = m_a->name().isEmpty() ? CLoadStr(text::TravMeasuredElsewhere) : QString();
        return {entryProblem().isEmpty() ? hint : entryProblem()};
    }
    if (m_solutions.empty())
        return {CLoadStr(text::TravNoSolution)};
    if (m_solutions.size() == 1) {
        markResult(sketch, m_solutions[0]);
        return {coordinatesText(m_bench.units, m_solutions[0]), true};
    }
    markResult(sketch, m_solutions[0], CLoadStr(text::TravSolution).arg(1));
    markResult(sketch, m_solutions[1], CLoadStr(text::TravSolution).arg(2));
    return {CLoadStr(text::TravTwoSolutions), true};
}

void CTravIntersect::drawInput(scene::Key sketch)
{
    const auto &[method, a, b, first, second] = m_input;
    markKnown(sketch, a);
    markKnown(sketch, b);
    if (method == DirectionDistance) {
        DrawConstruction(sketch, a, first, second);
    } else if (method == AngleDistance) {
        DrawConstruction(sketch, a, azm(a, b) + first, second);
        if (crds_xyDefined(a) && crds_xyDefined(b))
            m_bench.model.InsertSketchLine(sketch, a, b, constructionLineStyle());
    } else {
        const bool hasDirectionA = method != DistanceDistanceIntersection;
        const bool hasDirectionB = method == DirectionDirectionIntersection;
        DrawConstruction(sketch, a, hasDirectionA ? first : undefined, hasDirectionA ? undefined : first);
        DrawConstruction(sketch, b, hasDirectionB ? second : undefined, hasDirectionB ? undefined : second);
    }
}

// Draws a direction as a line, as long as `distance` if that is defined. Without a direction, draws the distance as a
// circle.
void CTravIntersect::DrawConstruction(scene::Key sketch, const PntXYZ &from, double direction, double distance)
{
    NDCModel &model = m_bench.model;
    if (!crds_xyDefined(from))
        return;
    if (isDefined(direction)) {
        double length = isDefined(distance) ? distance : m_solutions.empty() ? rayLength : 0;
        if (!isDefined(distance)) {
            for (const PntXYZ &solution : m_solutions)
                length = std::max(length, dist(from, solution, scale()));
        }
        model.InsertSketchLine(
            sketch, from, traversed(from, direction, length, scale()), {.hasArrow = m_solutions.size() < 2});
    } else if (distance > 0) {
        const auto onCircle = [&](double azimuth) { return traversed(from, azimuth, distance, scale()); };
        model.InsertCirclePnt(model.CreateLineStyleSegment(sketch, {}), onCircle(0), onCircle(120), onCircle(240));
    }
}

std::optional<PntXYZ> CTravIntersect::chooseSolution()
{
    const std::vector<PntXYZ> solutions = m_solutions;
    if (solutions.size() == 1)
        return solutions[0];
    m_bench.map.BringAllIntoView({solutions[0], solutions[1], m_input.a, m_input.b});
    CPrompt box(CLoadStr(text::TravWhichSolution));
    box.SetOkButton(CLoadStr(text::TravSolution).arg(1), "");
    box.SetExtraButton(CLoadStr(text::TravSolution).arg(2), "");
    box.SetCancelButton(CLoadStr(text::CogoCancel));
    const int answer = box.PromptWithExtraButton(
        CLoadStr(text::TravBothSolutions)
            .arg(coordinatesText(m_bench.units, solutions[0]), coordinatesText(m_bench.units, solutions[1])));
    if (answer != CXGDialog::Ok && answer != CXGDialog::Extra)
        return std::nullopt;
    return solutions[answer == CXGDialog::Ok ? 0 : 1];
}

void CTravIntersect::OnStore()
{
    const TravIntersectInput input = m_input;
    const auto place = chooseSolution();
    const auto name = place ? storeComputedPoint(m_bench, *place, sourcePoints()) : std::nullopt;
    if (const auto stored = name ? m_bench.points.pointRecord(*name) : std::nullopt) {
        AppendCogoHistory(m_bench, travIntersectReport(input, {*stored}, m_bench.units, scale()));
        // A traverse continues from the new point, with its last station as the backsight.
        input.isTraverse() ? ResetInputs(*name, input.a.name) : ResetInputs(input.a.name, input.b.name);
    }
    focus(firstField());
}

void CTravIntersect::OnReport()
{
    std::vector<Pnt> results;
    for (const PntXYZ &solution : m_solutions)
        results.emplace_back(solution);
    showResult(CLoadStr(text::TravReportTitle), travIntersectReport(m_input, results, m_bench.units, scale()));
}
