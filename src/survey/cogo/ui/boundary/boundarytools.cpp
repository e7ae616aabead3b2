#include "survey/cogo/ui/boundary/boundarytools.h"

#include "points/ui/pointcontext.h"
#include "project/perproject.h"
#include "shell/mappick.h"
#include "shell/ui/menuapp.h"
#include "survey/cogo/ui/boundary/areatoolbar.h"
#include "survey/cogo/ui/boundary/linepartitiontoolbar.h"
#include "survey/cogo/ui/boundary/offsettoolbar.h"
#include "survey/cogo/ui/boundary/parcelsdlg.h"
#include "survey/cogo/ui/boundary/parceltool.h"
#include "survey/cogo/ui/boundary/patterntoolbar.h"
#include "survey/cogo/ui/cogotools.h"
#include "text_job_ui.h"

void installBoundaryTools(Workbench &bench)
{
    bench.menu.bind(MenuId::Area, [&bench] { ToolBar::of<CAreaToolbar>(bench).ShowAreaDlg(); });
    bench.menu.bind(MenuId::Pattern, [&bench] { ToolBar::of<CPatternToolbar>(bench).open(); });

    const auto offset = [&bench] { ToolBar::of<COffsetToolbar>(bench).chooseLine(); };
    bench.menu.bind(MenuId::Offset, [&bench, offset] {
        ToolBar::of<COffsetToolbar>(bench).selectParallelLines();
        offset();
    });
    bindCalculationKey(bench, KeyId::StationOffset, offset);
    bench.commands.bind(MapCommand::OffsetFromPoint,
        [&bench](const MapPick &point) { ToolBar::of<COffsetToolbar>(bench).chooseLine(point); });
    const auto offsetFrom = [&bench](const QStringList &names) {
        if (const auto point = bench.points.pointRecord(names.first()))
            bench.commands.run(MapCommand::OffsetFromPoint, {.point = *point});
    };
    bench.pointContext.commands.push_back(
        {.caption = text::DatabaseOffset, .icon = "arrow-up-right", .run = offsetFrom, .chosen = PointCommand::One});
    bench.commands.bind(
        MapCommand::OffsetLine, [&bench](const MapPick &line) { ToolBar::of<COffsetToolbar>(bench).Activate(line); });
    bench.commands.bind(MapCommand::PartitionLine,
        [&bench](const MapPick &line) { ToolBar::of<CLinePartitionToolbar>(bench).Activate(line); });

    bench.subjects.make<PerProject<ParcelListState>>(bench.project, [] { return std::make_unique<ParcelListState>(); });
    bench.menu.bind(MenuId::Parcels, [&bench] { CParcelsDlg(bench).DoModal(); });
    bench.commands.bind(
        MapCommand::OpenParcel, [&bench](const MapPick &parcel) { ToolBar::of<CParcelTool>(bench).Activate(parcel); });
}
