#include "totalstation/ui/targets/targetheightpage.h"

#include "foundation/text.h"
#include "text_totalstation_ui.h"
#include "uikit/ui/controls/typedfields.h"

TargetHeightPage::TargetHeightPage(const CSurveyUtility &units, const QString &target, double height)
{
    SetTitle(CLoadStr(text::TargetHeightLabel));
    SetSubtitle(target);
    SetHelpPage(QStringLiteral("screen_target_manager.htm"));
    SetOkButton(CLoadStr(text::StationUse));
    m_field = addField<DistanceField>(*form(), CLoadStr(text::TargetHeightLabel), units);
    m_field->setValue(height);
    form()->addNote(CLoadStr(text::TargetHeightNote));
    setFirstField(m_field);
}

void TargetHeightPage::OnOK()
{
    if (m_field->readInto(m_height))
        CXGDialog::OnOK();
}
