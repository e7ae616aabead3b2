#pragma once

#include "uikit/ui/dialogs/prompt.h"

/// Knows whether a button has closed it. The end of the program closes a question too, and that is no answer: the next
/// run asks again.
///     Question box(title);
///     if (!box.AskYesNo(message) && box.isAnswered) drop();
class Question : public CPrompt {
public:
    using CPrompt::CPrompt;
    bool isAnswered = false;

protected:
    void OnOK() override
    {
        isAnswered = true;
        CPrompt::OnOK();
    }
    void OnCancel() override
    {
        isAnswered = true;
        CPrompt::OnCancel();
    }
};
