#include "survey/cogo/ui/cogotools.h"

#include "instrument/ui/instrumenttools.h"
#include "points/ui/pointcontext.h"
#include "project/projectcoding.h"
#include "project/projectsession.h"
#include "shell/keymap.h"
#include "shell/ui/menuapp.h"
#include "survey/cogo/ui/coordaveragerdlg.h"
#include "survey/cogo/ui/drawtoolbar.h"
#include "survey/cogo/ui/inversetoolbar.h"
#include "survey/cogo/ui/linecmdbar.h"
#include "survey/cogo/ui/maptoolbar.h"
#include "survey/cogo/ui/offsetx.h"
#include "survey/cogo/ui/pointtool.h"
#include "survey/cogo/ui/tapetools.h"
#include "survey/cogo/ui/travintersect.h"
#include "survey/cogo/ui/triangledlg.h"
#include "text_cogo.h"
#include "text_job_ui.h"
#include "units/surveyutility.h"

namespace {

/// An entry in the list of measuring modes that opens a bar and leaves the mode unchanged.
template <class Bar> class BarAmongModes : public MeasureTool {
public:
    BarAmongModes(Workbench &bench, Instruments &instruments, MeasureMode mode, int title, const QString &icon)
        : m_bench(bench),
          m_instruments(instruments)
    {
        const auto isOffered
            = [](Instrument &instrument) { return instrument.kind() != InstrumentKind::GnssReference; };
        instruments.addTool(
            mode, *this, {.title = CLoadStr(title), .icon = icon, .isOffered = isOffered, .isCommand = true});
    }
    ~BarAmongModes() override { m_instruments.removeTool(*this); }

    QString caption() const override { return {}; }
    bool take(const Reading &) override { return false; }
    bool enter() override
    {
        ToolBar::of<Bar>(m_bench).open();
        return false;
    }

private:
    Workbench &m_bench;
    Instruments &m_instruments;
};

void bindTaps(Workbench &bench)
{
    bench.commands.bind(
        MapCommand::OpenPoint, [&bench](const MapPick &pick) { ToolBar::of<CPointTool>(bench).ShowPoint(pick); });
    bench.commands.bind(
        MapCommand::OpenLine, [&bench](const MapPick &pick) { ToolBar::of<CLineCmdBar>(bench).SetSegment(pick); });
    bench.commands.bind(
        MapCommand::OpenPlace, [&bench](const MapPick &pick) { ToolBar::of<CMapToolbar>(bench).Activate(pick.point); });
    bench.commands.bind(MapCommand::JoinPoints, [&bench](const MapPick &pick) {
        ToolBar::of<CDrawToolbar>(bench).JoinPoints(bench.coding.figures().FindFigureById(pick.figure));
    });
    bench.commands.bind(MapCommand::AddCorner, [&bench](const MapPick &pick) {
        ToolBar::of<CDrawToolbar>(bench).AddCorner(bench.coding.figures().FindFigureById(pick.figure));
    });
    bench.commands.bind(MapCommand::DrawFromPoint,
        [&bench](const MapPick &pick) { ToolBar::of<CDrawToolbar>(bench).Open(pick.point.name); });
}

void bindMenuAndKeys(Workbench &bench)
{
    const auto inverse = [&bench] { ToolBar::of<CInverseToolbar>(bench).Activate(); };
    bench.menu.bind(MenuId::Inverse, inverse);
    bindCalculationKey(bench, KeyId::Inverse, inverse);
    const auto traverse = [&bench] { ToolBar::of<CTravIntersect>(bench).Show(); };
    bench.menu.bind(MenuId::TraverseIntersect, traverse);
    bindCalculationKey(bench, KeyId::TraverseIntersect, traverse);
    bench.menu.bind(MenuId::Average, [&bench] { bench.pointContext.chooseFor(text::DatabaseAverage); });
    bench.menu.bind(MenuId::OffsetByMeasure, [&bench] { ToolBar::of<COffsetX>(bench).open(); });
    bench.menu.bind(MenuId::Draw, [&bench] { ToolBar::of<CDrawToolbar>(bench).Open(); });

    Triangle &triangle = bench.subjects.make<Triangle>();
    QObject::connect(&bench.project, &CQuillmarkDoc::opened, &bench.frame, [&triangle] { triangle = {}; });
    bench.menu.bind(MenuId::Triangle, [&bench, &triangle, shownIn = int(unit::Metre)]() mutable {
        // Converts the sides if the project's length unit has changed since the last use.
        const int now = CSurveyUtility::GetUnitCode(bench.units.GetDistanceUnits());
        for (const Triangle::Part side : {Triangle::SideA, Triangle::SideB, Triangle::SideC})
            if (double &length = triangle.parts[side]; isDefined(length))
                length = unit::convertDistance(length, shownIn, now);
        shownIn = now;
        CTriangleDlg(bench.units, triangle, &bench.frame).DoModal();
    });
}

} // namespace

void bindCalculationKey(Workbench &bench, KeyId key, std::function<void()> open)
{
    bench.keys.bind(key, [&bench, open = std::move(open)](int barMode, int) {
        if (!isIdleMode(barMode) || IsStoreMode(bench.subjects.get<InstrumentTools>().instruments().mode()))
            return false;
        open();
        return true;
    });
}

void installCogoTools(Workbench &bench, InstrumentTools &instruments)
{
    bindTaps(bench);
    bindMenuAndKeys(bench);
    bench.pointContext.commands.push_back({.caption = text::DatabaseAverage,
        .icon = "align-center",
        .run = [&bench](const QStringList &names) { CCoordAveragerDlg(bench, names).DoModal(); }});
    bench.frame.fieldSources.map = [&bench](CEditEx &field, int mode) {
        if (bench.project.isOpen())
            ToolBar::of<CInverseToolbar>(bench).fetchFor(field, mode);
        return bench.project.isOpen();
    };
    bench.subjects.make<BarAmongModes<CInvertTool>>(
        bench, instruments.instruments(), MeasureMode::Invert, text::InvertToolTitle, "arrow-bar-down");
    bench.subjects.make<BarAmongModes<CBaselineToolbar>>(
        bench, instruments.instruments(), MeasureMode::Baseline, text::BaselineToolTitle, "arrow-bar-right");
}
