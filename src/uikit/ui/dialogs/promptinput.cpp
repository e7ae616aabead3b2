#include "uikit/ui/dialogs/promptinput.h"

#include "text_uikit.h"
#include "uikit/ui/controls/editex.h"

CDlgPromptInput::CDlgPromptInput(QWidget *parent) : CPrompt({}, 4, parent) { }

int CDlgPromptInput::DoModal() { return CXGDialog::DoModal(); }

void CDlgPromptInput::OnInitDialog()
{
    prepareInput(QStringList(lines.begin(), lines.end()).join(u'\n').trimmed(), value);
    CPrompt::OnInitDialog();
}

void CDlgPromptInput::OnOK()
{
    if (input().size() > maximumLength) {
        CPrompt(title()).ShowMessage(CLoadStr(text::InputTooLong).arg(maximumLength));
        return;
    }
    value = input();
    CPrompt::OnOK();
}
