#include "survey/cogo/ui/tapetools.h"

#include "job/notes/depthnote.h"
#include "job/raw/rawwriter.h"
#include "shell/report.h"
#include "survey/cogo/constructions.h"
#include "survey/cogo/ui/storerecorded.h"
#include "text_cogo.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"

CBaselineToolbar::CBaselineToolbar(Workbench &bench) : CogoBar(bench, barMode)
{
    addOutcome();
    m_start = addField<PointField>(CLoadStr(text::CogoStart));
    m_end = addField<PointField>(CLoadStr(text::CogoEnd));
    m_station = addField<StationField>(CLoadStr(text::BaselineToolStation),
        CEditEx::FromCalculator | CEditEx::DistanceFromMap | CEditEx::FromInstrument);
    m_offset = addField<DistanceField>(CLoadStr(text::BaselineToolOffset));
    m_side = addChoice(CLoadStr(text::BaselineToolSide), {CLoadStr(text::CogoLeft), CLoadStr(text::CogoRight)});
    setDefaultControl(addStoreButton(CLoadStr(text::BaselineToolStore)), Store);
    addDoneButton(CLoadStr(text::BaselineToolClose));
    m_offset->onNegativeEntry([this] { m_side->setCurrentIndex(Left); });
    m_station->setValue(0);
    m_offset->setValue(0);
}

double CBaselineToolbar::signedOffset() const
{
    const double offset = std::abs(m_offset->value().value_or(undefined));
    return m_side->GetSelectedData() == Left ? 0 - offset : offset;
}

ToolBar::Outcome CBaselineToolbar::recompute(scene::Key sketch)
{
    const auto start = m_start->point(), end = m_end->point();
    markKnown(sketch, start.value_or(Pnt()));
    markKnown(sketch, end.value_or(Pnt()));
    if (start && end)
        m_bench.model.InsertSketchLine(sketch, *start, *end, {.hasArrow = true});
    const auto station = m_station->value();
    if (!start || !end || !station || !m_offset->value())
        return {entryProblem()};
    const auto place = pointOnBaseline(*start, *end, *station, signedOffset(), scale());
    if (!place)
        return {CLoadStr(text::CogoPointsCoincide)};
    m_result = *place;
    markResult(sketch, m_result);
    if (const auto foot = pointOnBaseline(*start, *end, *station, 0, scale()))
        m_bench.model.InsertSketchLine(sketch, m_result, *foot, constructionLineStyle());
    return {coordinatesText(m_bench.units, m_result), true};
}

void CBaselineToolbar::StorePoint()
{
    const auto number = [](double value) { return QString::number(value, 'f', 4); };
    const QString line
        = CLoadStr(text::BaselineToolRecord)
              .arg(m_start->point()->name, m_end->point()->name, number(*m_station->value()), number(signedOffset()));
    const auto write = [&line](RawWriter &records, const Pnt &point) {
        records.WriteLine(line);
        records.WriteStorePoint(point);
    };
    if (storeRecordedPoint(
            m_bench, m_result, PointOrigin::computedDetail(sourcePoints()), write, CLoadStr(text::BaselineToolPoint)))
        focus(m_station);
}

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
    storeRecordedPoint(
        m_bench, m_result, PointOrigin::computedDetail({above}), [&](RawWriter &records, const Pnt &point) {
            records.WriteLine(DepthNote{above, point.name, *m_depth->value()}.comment());
            records.WriteStorePoint(point);
        });
}
