#include "shell/ui/tools/resultsdlg.h"

#include "foundation/text.h"
#include "text_setup.h"

#include <QPlainTextEdit>
#include <QRegularExpression>

namespace {

QString endOf(const QString &whole)
{
    constexpr qsizetype longest = 64512;
    return whole.size() <= longest ? whole : CLoadStr(text::ResultsBeginningLeftOut) + u'\n' + whole.right(longest);
}

/// A line too long for the screen goes on below, but no coordinate there without its letter.
QString withLettersHeld(QString results)
{
    static const QRegularExpression letterAndNumber(QStringLiteral("\\b(\\p{Lu}) (?=-?\\d)"));
    return results.replace(letterAndNumber, QStringLiteral("\\1\u00A0"));
}

} // namespace

CDlgResults::CDlgResults(const QString &title, const QString &text, QWidget *parent)
    : TextPage(title, withLettersHeld(endOf(text)), parent)
{
    wrapLines();
    auto *view = static_cast<QPlainTextEdit *>(content());
    // The view knows its height only once it is shown.
    QTimer::singleShot(0, view, [view] {
        view->moveCursor(QTextCursor::End);
        view->moveCursor(QTextCursor::StartOfLine);
    });
}
