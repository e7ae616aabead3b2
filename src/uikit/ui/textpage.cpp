#include "textpage.h"

#include "theme.h"

#include <QFontDatabase>
#include <QPlainTextEdit>
#include <QScroller>

TextPage::TextPage(const QString &title, const QString &text, QWidget *parent) : CXGDialog(parent)
{
    auto *view = new QPlainTextEdit;
    QFont columns = QFontDatabase::systemFont(QFontDatabase::FixedFont);
    columns.setPixelSize(Theme::current().textSize(16));
    view->setStyleSheet(QStringLiteral("font-family:\"%1\";font-size:%2px").arg(columns.family()).arg(columns.pixelSize()));
    view->setReadOnly(true);
    view->setLineWrapMode(QPlainTextEdit::NoWrap);
    view->setPlainText(text);
    QScroller::grabGesture(view->viewport(), QScroller::TouchGesture);
    SetTitle(title);
    SetHeaderStyle(BackOnly);
    setZone(CXGHeader::Keyboard, false);
    setContent(view);
}
