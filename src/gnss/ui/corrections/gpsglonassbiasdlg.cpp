#include "gnss/ui/corrections/gpsglonassbiasdlg.h"

#include "foundation/text.h"
#include "gnss/drivers/g2tasks.h"
#include "gnss/ui/receiverwait.h"
#include "text_gnss.h"
#include "text_gnss_keyword.h"
#include "text_gnss_services.h"
#include "text_uikit.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "units/surveyutility.h"
#include <cmath>

namespace {

constexpr int manualMode = 2;

} // namespace

CGPSDlgGlonassBias::CGPSDlgGlonassBias(G2 &gnss, QWidget *parent) : CXGDialog(parent), m_gnss(gnss)
{
    SetTitle(CLoadStr(text::GlonassBias));
    SetOkButton(CLoadStr(text::Done));
    SetHelpPage(QStringLiteral("select_gps_task.htm"));
    SetHeaderStyle(OkOnly);
    m_modes = form()->addCombo(CLoadStr(text::GlonassBiasMode), CLoadStr(text::GlonassBiasModes).split(u'|'));
    m_bias = form()->addNumber(CLoadStr(text::GlonassBiasValue));
    connect(m_modes, &QComboBox::activated, this, &CGPSDlgGlonassBias::OnSelchangeMode);
    connect(m_bias, &QLineEdit::editingFinished, this, &CGPSDlgGlonassBias::OnKillfocusBias);
}

int CGPSDlgGlonassBias::DoModal()
{
    // Shared, because the task may continue after a cancelled wait.
    const auto fromReceiver = std::make_shared<std::pair<int, double>>();
    if (!RunReceiverTask(m_gnss,
            G2Task{title(), CLoadStr(text::AskingReceiver), CLoadStr(text::GlonassBiasNotRead),
                [fromReceiver](G2Base &driver) {
                    return driver.GetGlonassCompatibility(fromReceiver->first, fromReceiver->second);
                }}))
        return Cancel;
    m_mode = std::clamp(fromReceiver->first, 0, m_modes->count() - 1);
    m_value = fromReceiver->second;
    m_modes->setCurrentIndex(m_mode);
    ShowBias();
    return CXGDialog::DoModal();
}

void CGPSDlgGlonassBias::ShowBias()
{
    m_bias->setText(QString::number(m_value, 'f', 4));
    form()->setShown(m_bias, m_mode == manualMode);
}

void CGPSDlgGlonassBias::OnSelchangeMode()
{
    m_mode = m_modes->currentIndex();
    takeBias();
    ShowBias();
}

void CGPSDlgGlonassBias::OnKillfocusBias()
{
    if (takeBias())
        ShowBias();
}

/// Stores the typed bias; an empty field means 0. Returns false, and keeps the previous value, if the text is not a
/// number.
bool CGPSDlgGlonassBias::takeBias()
{
    const QString typed = m_bias->text().trimmed();
    const double value = typed.isEmpty() ? 0 : CSurveyUtility::TextToDouble(typed);
    if (std::isnan(value))
        return false;
    m_value = value;
    return true;
}

void CGPSDlgGlonassBias::OnOK()
{
    if (!takeBias()) {
        CPrompt(title()).ShowMessage(CLoadStr(text::SettingNeedsNumber).arg(m_bias->text()));
        return form()->refuse(m_bias);
    }
    RunReceiverTask(m_gnss,
        G2Task{title(), CLoadStr(text::AskingReceiver), CLoadStr(text::GlonassBiasNotSet),
            [mode = m_mode, value = m_value](G2Base &driver) { return driver.SetGlonassCompatibility(mode, value); }});
    CXGDialog::OnOK();
}
