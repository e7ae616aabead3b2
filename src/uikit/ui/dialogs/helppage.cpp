#include "uikit/ui/dialogs/helppage.h"

#include "text_uikit.h"
#include "uikit/ui/controls/dragscroll.h"

#include <QFile>
#include <QTextBrowser>
#include <QUrl>

HelpPage::HelpPage(const QString &path, QWidget *parent) : CXGDialog(parent)
{
    auto *browser = new QTextBrowser;
    browser->setOpenExternalLinks(false);
    browser->setSource(
        path.startsWith(QLatin1Char(':')) ? QUrl(QStringLiteral("qrc") + path) : QUrl::fromLocalFile(path));
    scrollByDragging(*browser);
    SetTitle(browser->documentTitle().isEmpty() ? CLoadStr(text::Help) : browser->documentTitle());
    SetHeaderStyle(BackOnly);
    setZone(CXGHeader::Keyboard, false);
    setZone(CXGHeader::Calculator, false);
    setContent(browser);
}
