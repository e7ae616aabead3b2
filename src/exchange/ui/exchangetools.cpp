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
#include "project/ui/dialogquestions.h"
#include "shell/livesettings.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/workbench.h"
#include "text_app_ui.h"
#include "text_exchange.h"
#include "text_shell.h"
#include "uikit/ui/dialogs/filebrowse.h"

namespace {

void ImportCoordinates(Workbench &bench)
{
    CDlgImportXYZ dialog(bench.pointDesk, &bench.frame);
    if (dialog.DoModal() == CXGDialog::Ok && dialog.isToStakeOut()) {
        bench.settings->staking.sortStakeListById = false; // the staking list keeps the order of the file
        bench.settings.save();
    }
    bench.view.ZoomExtents();
}

void ExportCoordinates(Workbench &bench)
{
    CDlgExportXYZ page(bench.pointDesk, &bench.frame);
    page.proposeFile(bench.project.place().file(".txt"));
    page.DoModal();
}

void exportLandXml(Workbench &bench)
{
    const QString title = CLoadStr(text::ExportLandXmlTitle);
    const QString path = askForFile(
        {title, "LandXML_Export.htm", "*.xml", bench.project.place().folder, bench.project.proposedExportName()});
    if (!path.isEmpty())
        std::ignore = runExchange(
            title, path, 0, [&](const ExchangeProgress &) { return ExportLandXML(bench.project, bench.coding, path); });
}

void ExportDXF(Workbench &bench)
{
    if (CDlgExportDXF(bench.project, bench.coding, &bench.frame).DoModal() == CXGDialog::Ok)
        bench.settings.save();
}

/// Asks for a file in the project's folder, and has it written.
void exportFile(const Workbench &bench, int title, const char *helpPage, const char *ending,
    const std::function<ExchangeOutcome(const QString &, const ExchangeProgress &)> &write)
{
    const ProjectPlace &place = bench.project.place();
    const QString path
        = askForFile({CLoadStr(title), helpPage, QString("*") + ending, place.folder, place.name + ending});
    if (!path.isEmpty())
        std::ignore = runExchange(CLoadStr(title), path, bench.points.GetCount(), std::bind_front(write, path));
}

void ExportFieldBook(Workbench &bench)
{
    exportFile(bench, text::FieldBookTitle, "FBK_Export.htm", ".fbk", [&](const auto &path, const auto &progress) {
        return FbkWriter(bench.project, bench.coding).Export(path, bench.project.place().name, progress);
    });
}

void ExportSDR(Workbench &bench)
{
    exportFile(bench, text::SdrTitle, "SDR_File_Export.htm", ".sdr", [&](const auto &path, const auto &progress) {
        return ExportSdr33(bench.project, bench.coding, path, progress);
    });
}

void ExportRawFile(Workbench &bench)
{
    const QString title = CLoadStr(text::RawCopyTitle),
                  name = CLoadStr(text::RawCopyName).arg(bench.project.place().name);
    const QString path = askForFile(
        {title, "Raw_File_Copy.htm", "*.raw", bench.project.place().folder, name + QStringLiteral(".raw")});
    if (!path.isEmpty())
        std::ignore = runExchange(title, path, 0,
            [&](const ExchangeProgress &progress) { return copyRawFile(bench.project, path, progress); });
}

void exportHistory(Workbench &bench)
{
    const QString title = CLoadStr(text::MenuExportHistory);
    if (readCogoHistory(bench.project.place()).isEmpty())
        return bench.questions.tell(title, CLoadStr(text::NoHistory));
    const ProjectPlace &place = bench.project.place();
    const QString name = CLoadStr(text::HistoryCopyName).arg(place.name) + QStringLiteral(".txt");
    const QString path = askForFile({title, "COGO_History.htm", "*.txt", place.folder, name});
    if (!path.isEmpty())
        std::ignore = runExchange(title, path, 0,
            [&](const ExchangeProgress &progress) { return copyHistory(bench.project, path, progress); });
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
    const auto import = [&](const ExchangeProgress &progress) {
        return CImportShape(bench.project, bench.coding).Import(path, chooseField, progress);
    };
    if (runExchange(title, path, 0, import).isDone())
        bench.view.ZoomExtents();
}

void ExportShapes(Workbench &bench)
{
    const QString folder = shapefileFolder(bench.project);
    std::ignore = runExchange(
        CLoadStr(text::ShapeExportTitle), folder, bench.points.GetCount(), [&](const ExchangeProgress &progress) {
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
