#include "uikit/ui/dialogs/textpage.h"

#include "uikit/ui/controls/dragscroll.h"
#include "uikit/ui/theme/theme.h"

#include <QFontDatabase>
#include <QPlainTextEdit>
#include <QTimer>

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
    // Shown for the first time, the view keeps a scroll bar that only its smaller beginnings needed.
    view->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    QTimer::singleShot(0, view, [view] { view->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded); });
}

void TextPage::wrapLines() { findChild<QPlainTextEdit *>()->setLineWrapMode(QPlainTextEdit::WidgetWidth); }
