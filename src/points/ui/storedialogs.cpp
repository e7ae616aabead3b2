#include "points/ui/storedialogs.h"

#include "coding/ui/automaplistdlg.h"
#include "coding/ui/featuredlg.h"
#include "points/ui/pointdesk.h"
#include "project/projectcoding.h"
#include "text_answers.h"
#include "text_coding.h"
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

bool StoreDialogs::goesOn(const OpenLine &line)
{
    const QString no = CLoadStr(line.isJoining ? text::NewFigure : text::OnlyPoint);
    return CPrompt(m_title).AskYesNo(line.question, line.isLikely, {}, CLoadStr(text::AnswerGoOn), no) == 1;
}

bool StoreDialogs::closesLine(const QString &question)
{
    return CPrompt(m_title).AskYesNo(question, 1, {}, CLoadStr(text::CloseLine), CLoadStr(text::OnlyAgain)) == 1;
}

bool StoreDialogs::isOnlyAgain(const QString &question)
{
    return CPrompt(m_title).AskYesNo(question, 1, {}, CLoadStr(text::OnlyAgain), CLoadStr(text::AnotherLine)) == 1;
}

StoreQuestions::WayOfLine StoreDialogs::wayOfLine(const QString &question, bool isLikelyNew)
{
    CPrompt box(m_title);
    box.SetOkButton(CLoadStr(text::NewFigure));
    box.SetExtraButton(CLoadStr(text::LineRunsThrough));
    box.SetCancelButton(CLoadStr(text::LinePassesBy));
    const int answer = box.PromptWithExtraButton(question, isLikelyNew);
    return answer == CPrompt::Extra ? RunsThrough : answer == 1 ? IsNewLine : RunsPast;
}

bool StoreDialogs::leavesLines(const QString &question, bool hasOther)
{
    // Without another line for it, the point may be one of many that get a new code each.
    const QString yes = CLoadStr(hasOther ? text::AnswerMove : text::AnswerTakeOut);
    return CPrompt(m_title).AskYesNo(question, hasOther, {}, yes, CLoadStr(text::AnswerKeep)) == 1;
}

void sayStored(const TopoState &topo, const QString &name)
{
    PassingNotice::say(topo.storedNotice(name), topo.hasOtherName(name) ? PassingNotice::Caution : PassingNotice::Done);
}
