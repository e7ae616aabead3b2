#include "points/ui/storedialogs.h"

#include "coding/ui/automaplistdlg.h"
#include "coding/ui/featuredlg.h"
#include "points/ui/pointdesk.h"
#include "project/projectcoding.h"
#include "text_answers.h"
#include "text_job_ui.h"
#include "text_uikit.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"

void StoreDialogs::refuse(Field field, const QString &why)
{
    if (!why.isEmpty())
        CPrompt(m_title).ShowMessage(why);
    if (leadTo && field != OfNone)
        leadTo(field);
}

bool StoreDialogs::allowsLetters(const QString &why)
{
    CPrompt box(CLoadStr(text::NumbersOnlyTitle));
    box.ShowMessage(why, CLoadStr(text::AllowLetters));
    return box.isChecked();
}

StoreQuestions::TakenName StoreDialogs::settleTakenName(const QString &question, const QString &freeName)
{
    CPrompt box(m_title);
    box.SetOkButton(CLoadStr(text::ReplacePoint));
    box.SetExtraButton(CLoadStr(text::StoreAsFreeName).arg(freeName));
    box.SetCancelButton(CLoadStr(text::Cancel));
    const int answer = freeName.isEmpty()
        ? box.AskYesNo(question, 0, {}, CLoadStr(text::ReplacePoint), CLoadStr(text::Cancel))
        : box.PromptWithExtraButton(question, 0);
    return answer == CPrompt::Extra ? FreeName : answer == 1 ? Replace : OtherName;
}

bool StoreDialogs::isCodeMeant(const QString &code)
{
    return !m_desk.asksForNewCodes
        || isNewCodeSettled(
            m_desk.coding.codes(), m_desk.points, m_title, code, text::StoreWithout, m_desk.codeLetters);
}

StoreQuestions::PlaceChange StoreDialogs::changesPlace(const QString &question, const Pnt &point, bool isTyped)
{
    if (isTyped)
        return askForPlaces(m_desk, m_title, question, {point});
    const int answer = CPrompt(m_title).AskYesNo(question, 0, {}, CLoadStr(text::AnswerChange), CLoadStr(text::Cancel));
    return answer == 1 ? MovesAlone : StaysThere;
}

StoreQuestions::PlaceChange askForPlaces(
    PointDesk &desk, const QString &title, const QString &question, const std::vector<Pnt> &points)
{
    CPrompt box(title);
    box.SetOkButton(CLoadStr(text::PlaceCorrectAll));
    box.SetExtraButton(CLoadStr(text::AnswerChange));
    box.SetCancelButton(CLoadStr(text::Cancel));
    const int answer = box.PromptWithExtraButton(question + "\n\n" + CLoadStr(text::PlaceWasWrong), 0);
    if (answer == CPrompt::Extra)
        return StoreQuestions::MovesAlone;
    return answer == 1 && desk.correctPlaces(title, points) ? StoreQuestions::IsCorrected : StoreQuestions::StaysThere;
}

void StoreDialogs::settleAttributes(const QString &point, const QString &code)
{
    PrepareAttributes(m_desk.coding.attributes(), point, code);
}

void sayStored(const TopoState &topo, const QString &name)
{
    PassingNotice::say(topo.storedNotice(name), topo.hasOtherName(name) ? PassingNotice::Caution : PassingNotice::Done);
}
