#include "survey/cogo/ui/inverttool.h"

#include "job/notes/depthnote.h"
#include "job/raw/rawwriter.h"
#include "shell/report.h"
#include "survey/cogo/ui/storerecorded.h"
#include "text_cogo.h"
#include "uikit/ui/controls/btn.h"

CInvertTool::CInvertTool(Workbench &bench) : CogoBar(bench, barMode)
{
    addOutcome();
    m_point = addField<PointField>(CLoadStr(text::InvertBelow));
    m_depth = addField<DistanceField>(CLoadStr(text::InvertDepth), CEditEx::FromCalculator);
    setDefaultControl(addStoreButton(), Store);
    addSmallDoneButton();
    m_depth->setValue(0);
}

ToolBar::Outcome CInvertTool::recompute(scene::Key sketch)
{
    const auto above = m_point->point();
    const auto depth = m_depth->value();
    markKnown(sketch, above.value_or(Pnt()));
    if (above && !isDefined(above->z))
        return {CLoadStr(text::InvertNeedsElevation).arg(above->name)};
    if (!above || !depth)
        return {entryProblem()};
    m_result = {above->x, above->y, above->z - *depth};
    return {coordinatesText(m_bench.units, m_result), true};
}

void CInvertTool::StoreInvert()
{
    const QString above = m_point->point()->name;
    storeRecordedPoint(m_bench, m_result, PointOrigin::taped({above}), [&](RawWriter &records, const Pnt &point) {
        records.WriteLine(DepthNote{above, point.name, *m_depth->value()}.comment());
        records.WriteStorePoint(point);
    });
}
