#include "survey/cogo/ui/offsetx.h"

#include "foundation/geometry/cogocalc.h"
#include "shell/report.h"
#include "shell/ui/tools/toolresults.h"
#include "text_cogo.h"
#include "uikit/ui/controls/btn.h"

namespace {

bool isComplete(const OffsetLine &line)
{
    return crds_xyDefined(line.point) && isDefined(line.direction) && isDefined(line.offset);
}

} // namespace

COffsetX::COffsetX(Workbench &bench) : CogoBar(bench, barMode)
{
    addOutcome();
    m_first = addLine(1);
    breakRow();
    m_second = addLine(2);
    setDefaultControl(addStoreButton(), Store);
    addSmallDoneButton();
}

COffsetX::Fields COffsetX::addLine(int number)
{
    const Fields fields{addField<PointField>(CLoadStr(text::OffsetXPoint).arg(number)),
        addField<DirectionField>(CLoadStr(text::OffsetXDirection).arg(number)),
        addField<DistanceField>(CLoadStr(text::OffsetXOffset).arg(number))};
    pairDirectionField(fields.point, fields.direction);
    return fields;
}

OffsetLine COffsetX::Fields::line() const
{
    return {
        point->point().value_or(Pnt()), direction->value().value_or(undefined), offset->value().value_or(undefined)};
}

ToolBar::Outcome COffsetX::recompute(scene::Key sketch)
{
    const OffsetLine first = m_first.line(), second = m_second.line();
    DrawOffsetLine(sketch, first);
    DrawOffsetLine(sketch, second);
    m_result = offsetLinesCrossing(first, second, scale());
    if (!m_result)
        return {isComplete(first) && isComplete(second) ? CLoadStr(text::OffsetXParallel) : entryProblem()};
    markResult(sketch, *m_result);
    return {coordinatesText(m_bench.units, *m_result), true};
}

void COffsetX::DrawOffsetLine(scene::Key sketch, const OffsetLine &line)
{
    markKnown(sketch, line.point);
    if (!isComplete(line))
        return;
    const PntXYZ beside = traversed(line.point, line.direction + 90, line.offset, scale());
    m_bench.model.InsertSketchLine(sketch, beside, traversed(beside, line.direction, rayLength), {});
    m_bench.model.InsertSketchLine(sketch, beside, line.point, constructionLineStyle());
}

void COffsetX::store() { storeComputedPoint(m_bench, PntXYZ(*m_result), sourcePoints()); }
