#include "uikit/ui/dialogs/textpage.h"

#include "text_uikit.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/touchscroll.h"
#include "uikit/ui/theme/theme.h"

#include <QFile>
#include <QFontDatabase>
#include <QPlainTextEdit>
#include <QTextBrowser>
#include <QTimer>
#include <QUrl>

TextPage::TextPage(const QString &title, const QString &text, QWidget *parent) : CXGDialog(parent)
{
    auto *view = new QPlainTextEdit;
    QFont columns = QFontDatabase::systemFont(QFontDatabase::FixedFont);
    columns.setPixelSize(Theme::current().textSize(16));
    view->setStyleSheet(
        QStringLiteral("font-family:\"%1\";font-size:%2px").arg(columns.family()).arg(columns.pixelSize()));
    view->setReadOnly(true);
    view->setLineWrapMode(QPlainTextEdit::NoWrap);
    scrollByDragging(*view);
    SetTitle(title);
    SetHelpPage(QStringLiteral("report_view.htm"));
    SetHeaderStyle(BackOnly);
    setZone(CXGHeader::Keyboard, false);
    setContent(view);
    view->setPlainText(text);
    // Without this, the view would keep a scroll bar that it needed only while it was smaller, before it was first
    // shown.
    view->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    QTimer::singleShot(0, view, [view] { view->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded); });
}

void TextPage::wrapLines() { findChild<QPlainTextEdit *>()->setLineWrapMode(QPlainTextEdit::WidgetWidth); }

CTextDlg::CTextDlg(QWidget *parent)
    : TextPage({}, {}, parent),
      m_text(qobject_cast<QPlainTextEdit *>(content())),
      m_check(new SwitchBtn({}, false, this))
{
    m_check->hide();
    SetHeaderStyle(OkOnly);
    wrapLines();
}

int CTextDlg::DoModal(const QString &title, const QString &text, bool hasNoCancel, const QString &checkBox)
{
    SetTitle(title);
    m_text->setPlainText(text);
    m_check->setText(checkBox);
    m_check->setVisible(!checkBox.isEmpty());
    if (!hasNoCancel) {
        SetHeaderStyle(CancelOnly);
        SetDoneButton();
    }
    return TextPage::DoModal();
}

bool CTextDlg::isChecked() const { return m_check->isChecked(); }

void CTextDlg::arrange()
{
    TextPage::arrange();
    if (!content() || m_check->isHidden())
        return;
    QRect room = content()->geometry();
    const int height = Theme::current().rowHeight();
    m_check->setGeometry(room.x(), room.bottom() + 1 - height, room.width(), height);
    room.setBottom(room.bottom() - height - Theme::gap);
    content()->setGeometry(room);
}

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
