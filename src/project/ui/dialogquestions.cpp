#include "project/ui/dialogquestions.h"

#include "project/ui/projectfilespage.h"
#include "text_app_ui.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QFileInfo>
#include <QScopedValueRollback>

bool DialogQuestions::confirmAction(const QString &title, const QString &question, Answers answers)
{
    CPrompt prompt(title);
    prompt.SetHelpPage(m_helpPage);
    return prompt.AskYesNo(question, !answers.isNoDefault, {}, CLoadStr(answers.yes), CLoadStr(answers.no)) == 1;
}

void DialogQuestions::tell(const QString &title, const QString &text)
{
    CPrompt prompt(title);
    prompt.SetHelpPage(m_helpPage);
    prompt.ShowMessage(text);
}

void DialogQuestions::withHelp(const QString &page, const std::function<void()> &work)
{
    const QScopedValueRollback help(m_helpPage, page);
    work();
}

bool DialogQuestions::reviewFiles(ProjectFiles &files)
{
    return CProjStart(files, showJobPage).DoModal() == CXGDialog::Ok;
}

std::optional<QString> DialogQuestions::chooseOtherRawFile(const QString &path, const Failure &reason)
{
    CPrompt(CLoadStr(text::RawDataFile)).ShowMessage(reason.text);
    CFileBrowse browser;
    browser.SetTitle(CLoadStr(text::NameNewRawFile));
    browser.SetOptions(CFileBrowse::Save | CFileBrowse::MayReplace);
    browser.SetPattern("*." + QFileInfo(path).suffix());
    browser.SetStartFolder(QFileInfo(path).path());
    if (browser.DoModal() != CXGDialog::Ok)
        return std::nullopt;
    return browser.GetPathName();
}
