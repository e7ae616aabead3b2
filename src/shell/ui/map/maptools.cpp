#include "shell/ui/map/maptools.h"

#include "mapview/ndcview.h"
#include "mapview/ui/exportmetafile.h"
#include "project/projectsession.h"
#include "shell/ui/map/view3dbar.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/programmaphost.h"
#include "shell/ui/tools/viewbars.h"
#include "shell/ui/viewcontrolbar.h"

namespace {

constexpr int mostLabelled = 2000; // more than any screen has room for

void Show3DCtrlBar(Workbench &bench)
{
    C3DCtrlBar &bar = ToolBar::of<C3DCtrlBar>(bench);
    bar.isInFront() ? bar.end() : bar.open();
}

/// Returns the box around them.
scene::Box markPoints(Workbench &bench, const QStringList &names)
{
    scene::Box box;
    const scene::Key sketch = bench.model.OpenSketch(QStringLiteral("shownpoints"));
    for (const QString &name : names) {
        if (const auto point = bench.points.pointRecord(name)) {
            bench.model.MarkPosition(sketch, *point, Mark::Start);
            box.add(scenePoint(*point));
        }
    }
    bench.mapHost.markedPoints = names.mid(0, mostLabelled);
    bench.viewBar.SetViewMode(names.isEmpty()); // all else is muted
    bench.map.UpdateSafe();
    return box;
}

} // namespace

void showPointsOnMap(Workbench &bench, const QStringList &names)
{
    ToolBar::of<CMapViewBar>(bench).Activate([&bench] { markPoints(bench, {}); });
    const scene::Box box = markPoints(bench, names);
    if (box.isEmpty())
        return;
    bench.viewBar.setFollowing(false);
    bench.map.PushCameraHistory(1);
    bench.map.ZoomToStakeTarget(surveyPoint(box.low), surveyPoint(box.high));
}

void installMapTools(Workbench &bench)
{
    bench.viewBar.offer(CViewControlDlg::View3D);
    QObject::connect(&bench.viewBar, &CViewControlDlg::commandGiven, &bench.frame, [&bench](int command) {
        if (command == CViewControlDlg::View3D)
            Show3DCtrlBar(bench);
    });
    bench.menu.bind(MenuId::ExportDrawing, [&bench] { ExportMetafile(bench.map, bench.project.place().file(".pdf")); });
}
