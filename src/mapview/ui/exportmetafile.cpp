#include "mapview/ui/exportmetafile.h"

#include "foundation/text.h"
#include "mapview/ndcview.h"
#include "text_mapview.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QFileInfo>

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
    PatientProgress sign(CLoadStr(text::ExportDrawing), QFileInfo(browser.GetPathName()).fileName(), 1, nullptr,
        qsizetype(map.CountItems()));
    const auto failure = map.ExportDrawing(ExportPart(command - first), browser.GetPathName());
    sign.hide();
    if (failure)
        CPrompt(CLoadStr(text::ExportDrawing)).ShowMessage(failure->text);
    else
        browser.ShowFileWritten();
}
