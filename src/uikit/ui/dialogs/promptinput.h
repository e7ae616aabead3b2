#pragma once

#include "uikit/ui/dialogs/prompt.h"

#include <array>

/// Asks for one text under a message of up to three lines. A text that is too long is refused, not cut.
///     CDlgPromptInput box;
///     box.lines = {question};
///     if (box.DoModal() == CXGDialog::Ok) use(box.value);
class CDlgPromptInput : public CPrompt {
    Q_OBJECT
public:
    explicit CDlgPromptInput(QWidget *parent = nullptr);

    std::array<QString, 3> lines;
    QString value; ///< changed by Ok only
    int maximumLength = 80;

    int DoModal() override;

protected:
    void OnInitDialog() override;
    void OnOK() override;
};
