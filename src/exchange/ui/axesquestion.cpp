#include "exchange/ui/axesquestion.h"

#include "foundation/text.h"
#include "project/projectcoordsys.h"
#include "text_answers.h"
#include "text_exchange.h"
#include "uikit/ui/dialogs/prompt.h"

std::optional<FileAxes> askForAxes(
    ProjectCoordSys &system, const QString &title, const scene::Box &area, const QByteArray &stated)
{
    if (!system.confirmSystem(title, area, stated))
        return std::nullopt;
    const auto fitting = system.axesThatFit(area);
    if (!fitting)
        return system.confirmArea(title, area) ? std::optional(FileAxes()) : std::nullopt;
    CPrompt question(title);
    question.SetOkButton(CLoadStr(fitting->isExchanged ? text::AxesExchange : text::AxesChangeSigns));
    question.SetExtraButton(CLoadStr(text::AnswerUseAnyway));
    const int answer = question.PromptWithExtraButton(system.warningAbout(area));
    return answer == CXGDialog::Ok ? fitting : answer == CXGDialog::Extra ? std::optional(FileAxes()) : std::nullopt;
}
