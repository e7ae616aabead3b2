#include "exchange/ui/exchangetools.h"

#include "exchange/ui/exportxyzpage.h"
#include "exchange/ui/importxyz.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/workbench.h"
#include "text_app_ui.h"
#include "uikit/ui/dialogs/filebrowse.h"

namespace {

void ImportCoordinates(Workbench &bench)
{
    CDlgImportXYZ(bench.pointDesk, &bench.frame).DoModal();
    bench.view.ZoomExtents();
}

void ExportCoordinates(Workbench &bench)
{
    CDlgExportXYZ page(bench.pointDesk, &bench.frame);
    page.proposeFile(bench.project.place().file(".txt"));
    page.DoModal();
}

void ExportLandXML(Workbench &bench)
{
    CFileBrowse browser;
    browser.SetTitle(CLoadStr(text::ExportLandXmlTitle));
    browser.SetHelpPage("LandXML_Export.htm");
    browser.SetOptions(CFileBrowse::Save | CFileBrowse::MayReplace);
    browser.SetPattern("*.xml");
    browser.SetStartFolder(bench.project.place().folder);
    browser.SetFileName(bench.project.proposedExportName());
    if (browser.DoModal() != CXGDialog::Ok)
        return;
    if (const auto failure = bench.project.ExportLandXML(browser.GetPathName()))
        bench.questions.tell(CLoadStr(text::ExportLandXmlTitle), failure->text);
    else
        browser.ShowFileWritten();
}

} // namespace

void installExchangeTools(Workbench &bench)
{
    bench.menu.bind(MenuId::ImportPoints, [&bench] { ImportCoordinates(bench); });
    bench.menu.bind(MenuId::ExportPoints, [&bench] { ExportCoordinates(bench); });
    bench.menu.bind(MenuId::ExportLandXml, [&bench] { ExportLandXML(bench); });
}
