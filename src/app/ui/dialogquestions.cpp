#include "dialogquestions.h"

#include "filebrowse.h"
#include "prompt.h"

bool DialogQuestions::askYesNo(const QString &title, const QString &question)
{
    return CPrompt(title).AskYesNo(question) == 1;
}

void DialogQuestions::tell(const QString &title, const QString &text) { CPrompt(title).ShowMessage(text); }

bool DialogQuestions::reviewFiles(ProjectFiles &) { return true; }

std::optional<QString> DialogQuestions::chooseOtherRawFile(const QString &, const Failure &reason)
{
    CPrompt().ShowMessage(reason.text);
    return std::nullopt;
}
