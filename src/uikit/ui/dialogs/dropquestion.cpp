#include "uikit/ui/dialogs/dropquestion.h"

#include "text_answers.h"
#include "text_uikit.h"
#include "uikit/ui/dialogs/prompt.h"

bool mayDropMeasured(const CXGDialog &page)
{
    // A page below, such as that of the receiver or of a method, still has what was measured.
    const auto pages = page.parentWidget()->findChildren<CXGDialog *>(Qt::FindDirectChildrenOnly);
    return std::ranges::any_of(pages, [&](const CXGDialog *other) { return other != &page && other->isVisible(); })
        || CPrompt(page.title())
               .AskYesNo(CLoadStr(text::DropMeasured), 0, {}, CLoadStr(text::AnswerDrop), CLoadStr(text::KeepEditing))
        == 1;
}
