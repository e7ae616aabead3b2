#include "uikit/ui/dialogs/helppage.h"

#include "text_uikit.h"

#include <QFile>
#include <QScroller>
#include <QTextBrowser>
#include <QUrl>

HelpPage::HelpPage(const QString &path, QWidget *parent) : CXGDialog(parent)
{
    auto *browser = new QTextBrowser;
    browser->setOpenExternalLinks(false);
    browser->setSource(
        path.startsWith(QLatin1Char(':')) ? QUrl(QStringLiteral("qrc") + path) : QUrl::fromLocalFile(path));
    QScroller::grabGesture(browser->viewport(), QScroller::TouchGesture);
    SetTitle(browser->documentTitle().isEmpty() ? CLoadStr(text::Help) : browser->documentTitle());
    SetHeaderStyle(BackOnly);
    setZone(CXGHeader::Keyboard, false);
    setZone(CXGHeader::Calculator, false);
    setContent(browser);
}
