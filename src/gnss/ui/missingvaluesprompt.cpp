#include "gnss/ui/missingvaluesprompt.h"

#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"

bool askForValues(const std::vector<MissingValue> &missing)
{
    for (const MissingValue &next : missing) {
        CPrompt prompt(next.title);
        prompt.inputField()->SetPassword(next.isSecret);
        if (!prompt.PromptInput(next.question, next.isSecret ? QString() : *next.value))
            return false;
        if (!next.isSecret)
            *next.value = prompt.input().trimmed();
        else if (!prompt.input().isEmpty()) // an old one is not shown
            *next.value = prompt.input();
    }
    return true;
}
