#include "exchange/ui/exchangetools.h"

#include "exchange/copies.h"
#include "exchange/fieldbook/fbkwriter.h"
#include "exchange/landxmlexport.h"
#include "exchange/sdr/sdr33writer.h"
#include "exchange/shapefile/importshape.h"
#include "exchange/shapefile/shapeexport.h"
#include "exchange/ui/exchangerun.h"
#include "exchange/ui/exportdxfdlg.h"
#include "exchange/ui/exportxyzpage.h"
#include "exchange/ui/importshapedlg.h"
#include "exchange/ui/importxyz.h"
#include "exchange/ui/layertools.h"
#include "kit/device/devicefolders.h"
#include "project/cogohistory.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "shell/livesettings.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/workbench.h"
#include "text_app_ui.h"
#include "text_exchange.h"
#include "text_shell.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/prompt.h"

namespace {

void ImportCoordinates(Workbench &bench)
{
    CDlgImportXYZ dialog(bench.pointContext, &bench.frame);
    if (dialog.DoModal() == CXGDialog::Ok && dialog.isToStakeOut()) {
        bench.settings->staking.sortStakeListById = false; // keeps the order of the file
        bench.settings.save();
    }
    bench.view.ZoomExtents();
}

void ExportCoordinates(Workbench &bench)
{
    CDlgExportXYZ page(bench.pointContext, &bench.frame);
    page.proposeFile(bench.project.place().file(".txt"));
    page.DoModal();
}

void ExportDXF(Workbench &bench)
{
    if (CDlgExportDXF(bench.project, bench.coding, &bench.frame).DoModal() == CXGDialog::Ok)
        bench.settings.save();
}

/// Asks for a file in the project's folder and exports to it. If there are many points, the progress window appears at
/// once.
void exportFile(const Workbench &bench, int title, const char *helpPage, const QString &name, int points,
    const std::function<ExchangeOutcome(const QString &, const PercentCallback &)> &write)
{
    const QString pattern = u'*' + name.mid(name.lastIndexOf(u'.'));
    const QString path = askForFile({CLoadStr(title), helpPage, pattern, bench.project.place().folder, name});
    if (!path.isEmpty())
        std::ignore = runExchange(CLoadStr(title), path, points, std::bind_front(write, path));
}

void exportLandXml(Workbench &bench)
{
    exportFile(bench, text::ExportLandXmlTitle, "LandXML_Export.htm", bench.project.proposedExportName(), 0,
        [&](const auto &path, const auto &) { return ExportLandXML(bench.project, bench.coding, path); });
}

void ExportFieldBook(Workbench &bench)
{
    const QString &name = bench.project.place().name;
    exportFile(bench, text::FieldBookTitle, "FBK_Export.htm", name + ".fbk", bench.points.GetCount(),
        [&](const auto &path, const auto &progress) {
            return FbkWriter(bench.project, bench.coding).Export(path, name, progress);
        });
}

void ExportSDR(Workbench &bench)
{
    exportFile(bench, text::SdrTitle, "SDR_File_Export.htm", bench.project.place().name + ".sdr",
        bench.points.GetCount(), [&](const auto &path, const auto &progress) {
            return ExportSdr33(bench.project, bench.coding, path, progress);
        });
}

void ExportRawFile(Workbench &bench)
{
    exportFile(bench, text::RawCopyTitle, "Raw_File_Copy.htm",
        CLoadStr(text::RawCopyName).arg(bench.project.place().name) + ".raw", 0,
        std::bind_front(copyRawFile, std::ref(bench.project)));
}

void exportHistory(Workbench &bench)
{
    if (readCogoHistory(bench.project.place()).isEmpty())
        return CPrompt(CLoadStr(text::MenuExportHistory)).ShowMessage(CLoadStr(text::NoHistory));
    exportFile(bench, text::MenuExportHistory, "COGO_History.htm",
        CLoadStr(text::HistoryCopyName).arg(bench.project.place().name) + ".txt", 0,
        std::bind_front(copyHistory, std::ref(bench.project)));
}

void ImportShapefile(Workbench &bench)
{
    const QString title = CLoadStr(text::ShapeImportTitle);
    const QString path = askForFile({title, "shape_file_import.htm", "*.shp", bench.folders.projects});
    if (path.isEmpty())
        return;
    const auto chooseField = [&](const QStringList &fields, const QString &shapeType) {
        CImportShapeDlg dialog(&bench.frame);
        dialog.SetFields(fields, shapeType);
        return dialog.DoModal() == CXGDialog::Ok ? std::optional(dialog.GetSelectedField()) : std::nullopt;
    };
    const auto import = [&](const PercentCallback &progress) {
        return CImportShape(bench.project, bench.coding).Import(path, chooseField, progress);
    };
    if (runExchange(title, path, 0, import).isDone())
        bench.view.ZoomExtents();
}

void ExportShapes(Workbench &bench)
{
    const QString folder = shapefileFolder(bench.project);
    std::ignore = runExchange(
        CLoadStr(text::ShapeExportTitle), folder, bench.points.GetCount(), [&](const PercentCallback &progress) {
            return ExportShapefiles(bench.project, bench.coding, folder, progress);
        });
}

} // namespace

void installExchangeTools(Workbench &bench)
{
    bench.menu.bind(MenuId::ImportPoints, [&bench] { ImportCoordinates(bench); });
    bench.menu.bind(MenuId::ExportPoints, [&bench] { ExportCoordinates(bench); });
    bench.menu.bind(MenuId::ExportLandXml, [&bench] { exportLandXml(bench); });
    bench.menu.bind(MenuId::ExportDxf, [&bench] { ExportDXF(bench); });
    bench.menu.bind(MenuId::ExportFieldBook, [&bench] { ExportFieldBook(bench); });
    bench.menu.bind(MenuId::ExportSdr, [&bench] { ExportSDR(bench); });
    bench.menu.bind(MenuId::ExportRawFile, [&bench] { ExportRawFile(bench); });
    bench.menu.bind(MenuId::ExportHistory, [&bench] { exportHistory(bench); });
    bench.menu.bind(MenuId::ImportShapefile, [&bench] { ImportShapefile(bench); });
    bench.menu.bind(MenuId::ExportShapefile, [&bench] { ExportShapes(bench); });
    installLayerTools(bench);
}
