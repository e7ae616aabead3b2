#include "shell/ui/map/maptools.h"

#include "foundation/text.h"
#include "mapview/ndcview.h"
#include "project/projectsession.h"
#include "shell/ui/map/view3dbar.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/programmaphost.h"
#include "shell/ui/tools/viewbars.h"
#include "shell/ui/viewcontrolbar.h"
#include "text_mapview.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QFileInfo>

namespace {

constexpr int maxLabelled = 2000; // more than any screen has room for

void Show3DCtrlBar(Workbench &bench)
{
    C3DCtrlBar &bar = ToolBar::of<C3DCtrlBar>(bench);
    bar.isInFront() ? bar.end() : bar.open();
}

/// Marks these points on the map, or removes all marks if there are none. Returns the box around the points.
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
    bench.mapHost.markedPoints = names.mid(0, maxLabelled);
    bench.viewBar.SetViewMode(names.isEmpty()); // all other objects are muted while points are marked
    bench.map.UpdateSafe();
    return box;
}

/// Asks which part of the map to export and where, and writes it as a drawing (PDF or SVG).
void ExportMetafile(NDCView &map, const QString &proposedPath)
{
    constexpr int first = 100;
    CMenuPage menu(CLoadStr(text::ExportDrawing));
    menu.SetHelpPage(QStringLiteral("export_drawing.htm"));
    menu.addEntry(CLoadStr(text::MapAsShown), "map", first + int(ExportPart::MapAsShown));
    menu.addEntry(CLoadStr(text::WholeDrawing), "arrows-fullscreen", first + int(ExportPart::Everything));
    menu.addEntry(CLoadStr(text::ProjectObjects), "bounding-box", first + int(ExportPart::Project));
    const int command = menu.DoModal();
    if (command < first)
        return;
    CFileBrowse browser;
    browser.SetTitle(CLoadStr(text::ExportDrawing));
    browser.SetOptions(CFileBrowse::Save | CFileBrowse::MayReplace);
    browser.SetPattern("*.pdf,*.svg");
    browser.SetExchangeFolder(QFileInfo(proposedPath).path());
    browser.SetFileName(QFileInfo(proposedPath).fileName());
    if (browser.DoModal() != CXGDialog::Ok)
        return;
    DelayedProgress sign(CLoadStr(text::ExportDrawing), QFileInfo(browser.GetPathName()).fileName(), 1, nullptr,
        qsizetype(map.CountItems()));
    const auto failure = map.ExportDrawing(ExportPart(command - first), browser.GetPathName());
    sign.hide();
    if (failure)
        CPrompt(CLoadStr(text::ExportDrawing)).ShowMessage(failure->text);
    else
        browser.ShowFileWritten();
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
