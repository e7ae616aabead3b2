#include "points/ui/storedialogs.h"

#include "coding/ui/automaplistdlg.h"
#include "points/ui/pointdesk.h"
#include "project/projectcoding.h"
#include "project/ui/recomputednotice.h"
#include "text_answers.h"
#include "text_job_ui.h"
#include "text_uikit.h"
#include "uikit/ui/dialogs/prompt.h"

void StoreDialogs::refuse(Field field, const QString &why)
{
    if (!why.isEmpty())
        CPrompt(m_title).ShowMessage(why);
    if (leadTo && field != OfNone)
        leadTo(field);
}

bool StoreDialogs::allowsLetters(const QString &question)
{
    const bool areAllowed = CPrompt(m_title).askToLose(question, text::EntryAllowLetters, text::AnswerCorrect);
    if (areAllowed)
        m_desk.allowLetters();
    return areAllowed;
}

StoreQuestions::TakenName StoreDialogs::settleTakenName(const QString &question, const QString &freeName)
{
    CPrompt box(m_title);
    box.SetOkButton(CLoadStr(text::ReplacePoint));
    box.SetExtraButton(CLoadStr(text::StoreAsFreeName).arg(freeName));
    box.SetCancelButton(CLoadStr(text::Cancel));
    const int answer
        = freeName.isEmpty() ? box.Prompt(question, 0) : box.PromptWithExtraButton(question, CPrompt::Extra);
    return answer == CPrompt::Extra ? FreeName : answer == 1 ? Replace : OtherName;
}

bool StoreDialogs::isCodeMeant(const QString &code)
{
    return !m_desk.asksForNewCodes
        || isNewCodeSettled(m_desk.coding.codes(), m_title, code, text::StoreWithout, m_desk.codesLeftOut);
}

void StoreDialogs::tellCorrected(const std::optional<Failure> &failure)
{
    tellRecomputed(m_desk.project, m_title, failure);
}
