#include "coding/ui/codecompletion.h"

#include "text_coding_ui.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QFocusEvent>
#include <QLineEdit>

CodeCompletion::CodeCompletion(QLineEdit &field) : m_field(field) { field.installEventFilter(this); }

/// Empty when nothing was added to them, or it was taken.
QString CodeCompletion::openLetters() const
{
    const qsizetype end = m_field.selectionStart();
    return end > 0 && m_field.selectionEnd() == m_field.text().size() ? m_field.text().first(end) : QString();
}

bool CodeCompletion::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::FocusOut)
        m_letters
            = static_cast<const QFocusEvent *>(event)->reason() == Qt::MouseFocusReason ? openLetters() : QString();
    return QObject::eventFilter(watched, event);
}

void CodeCompletion::settle(const QString &title, CodeLetters &known)
{
    const QString code = m_field.text(), letters = m_field.hasFocus() ? openLetters() : std::exchange(m_letters, {});
    const QString fewest = known.value(code);
    if (letters.isEmpty() || !code.startsWith(letters) || (!fewest.isEmpty() && letters.startsWith(fewest)))
        return;
    if (CPrompt(title).AskYesNo(CLoadStr(text::MeantCodeQuestion).arg(letters, code), 1, {}, code, letters) == 1)
        known.insert(code, letters);
    else
        m_field.setText(letters);
}
