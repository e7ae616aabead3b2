#include "survey/control/ui/prismconstantdlg.h"

#include "foundation/text.h"
#include "survey/control/ui/corrections.h"
#include "text_control.h"
#include "text_totalstation_ui.h"
#include "totalstation/targets/constanttext.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

PrismConstantDlg::PrismConstantDlg(CSetupManager &manager, std::function<std::vector<qsizetype>()> askForShots)
    : m_manager(manager),
      m_askForShots(std::move(askForShots))
{
    const QString millimetres = QStringLiteral("mm");
    SetTitle(CLoadStr(text::PrismConstantTitle));
    SetHelpPage(QStringLiteral("measured_height.htm"));
    SetOkButton(CLoadStr(text::HeightAnswerCorrect), QStringLiteral("check-lg"));
    m_before = form()->addNumber(CLoadStr(text::PrismConstantBefore), {}, millimetres);
    m_now = form()->addNumber(CLoadStr(text::PrismConstantNow), {}, millimetres);
    form()->addNote(CLoadStr(text::PrismConstantOfNext));
    setFirstField(m_before);
}

void PrismConstantDlg::OnOK()
{
    for (CEditEx *field : {m_before, m_now}) {
        if (readPrismConstant(field->text()))
            continue;
        CPrompt(title()).ShowMessage(CLoadStr(text::TargetConstantWrong).arg(field->accessibleName()));
        return form()->refuse(field);
    }
    if (offerPrismCorrection(
            m_manager, m_askForShots(), *readPrismConstant(m_before->text()), *readPrismConstant(m_now->text())))
        CXGDialog::OnOK();
}
