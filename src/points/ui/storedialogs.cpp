#include "points/ui/storedialogs.h"

#include "coding/ui/automaplistdlg.h"
#include "points/ui/pointcontext.h"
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
    if (focusField && field != OfNone)
        focusField(field);
}

bool StoreDialogs::allowsLetters(const QString &question)
{
    const bool areAllowed = CPrompt(m_title).confirmDestructive(question, text::EntryAllowLetters, text::AnswerCorrect);
    if (areAllowed)
        m_context.allowLetters();
    return areAllowed;
}

StoreQuestions::TakenName StoreDialogs::askAboutTakenName(const QString &question, const QString &freeName)
{
    CPrompt box(m_title);
    box.SetOkButton(CLoadStr(text::ReplacePoint));
    box.SetExtraButton(CLoadStr(text::StoreAsFreeName).arg(freeName));
    box.SetCancelButton(CLoadStr(text::Cancel));
    const int answer
        = freeName.isEmpty() ? box.Prompt(question, 0) : box.PromptWithExtraButton(question, CPrompt::Extra);
    return answer == CPrompt::Extra ? FreeName : answer == 1 ? Replace : OtherName;
}

bool StoreDialogs::confirmUnknownCode(const QString &code)
{
    return !m_context.asksForNewCodes
        || confirmNewCode(m_context.coding.codes(), m_title, code, text::StoreWithout, m_context.ignoredCodes);
}

void StoreDialogs::showCorrected(const std::optional<Failure> &failure)
{
    showRecomputed(m_context.project, m_title, failure);
}
