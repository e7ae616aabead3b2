#include "shell/ui/tools/resultsdlg.h"

#include "foundation/text.h"
#include "text_setup.h"

#include <QPlainTextEdit>

namespace {

QString endOf(const QString &whole)
{
    constexpr qsizetype longest = 64512;
    return whole.size() <= longest ? whole : CLoadStr(text::ResultsBeginningLeftOut) + u'\n' + whole.right(longest);
}

} // namespace

CDlgResults::CDlgResults(const QString &title, const QString &text, QWidget *parent)
    : TextPage(title, endOf(text), parent)
{
    auto *view = static_cast<QPlainTextEdit *>(content());
    // The view knows its height only once it is shown.
    QTimer::singleShot(0, view, [view] {
        view->moveCursor(QTextCursor::End);
        view->moveCursor(QTextCursor::StartOfLine);
    });
}
