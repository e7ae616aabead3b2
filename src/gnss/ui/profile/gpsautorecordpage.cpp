#include "gnss/ui/profile/gpsautorecordpage.h"

#include "foundation/text.h"
#include "instrument/ui/choicecombo.h"
#include "job/points/pointreport.h"
#include "text_gnss.h"
#include "text_gnss_ui.h"
#include "text_uikit.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

CPageGPSCfgAuto::CPageGPSCfgAuto(CGPSConfig &config, const CSurveyUtility &units, QWidget *parent)
    : CXGDialog(parent),
      m_page(config, units)
{
    SetTitle(CLoadStr(text::AutoRecordTitle));
    SetOkButton(CLoadStr(text::Done));
    SetHelpPage(QStringLiteral("GPS_Auto_Recording.htm"));
    SetHeaderStyle(OkOnly);
    m_method = form()->addCombo(CLoadStr(text::RecordMethod));
    const ShownLength distance = m_page.GetDistance();
    m_distance = form()->addNumber(CLoadStr(text::RecordDistance), distance.number, distance.unit);
    m_time = form()->addNumber(CLoadStr(text::RecordTime), m_page.GetTime().chopped(1), QStringLiteral("s"));
    connect(m_method, &QComboBox::activated, this, [this] {
        m_page.SetMethod(m_method->GetSelectedData());
        FillControls();
    });
    FillControls();
}

void CPageGPSCfgAuto::FillControls()
{
    ShowChoices(*m_method, m_page.GetMethods());
    form()->setShown(m_distance, m_page.ByDistance());
    form()->setShown(m_time, !m_page.ByDistance());
}

void CPageGPSCfgAuto::OnOK()
{
    CEditEx *edit = m_page.ByDistance() ? m_distance : m_time;
    if (m_page.ByDistance() ? m_page.SetDistance(edit->text()) : m_page.SetTime(edit->text()))
        return CXGDialog::OnOK();
    CPrompt(title()).ShowMessage(CLoadStr(m_page.ByDistance() ? text::RecordDistanceWrong : text::RecordTimeWrong));
    form()->refuse(edit);
}
