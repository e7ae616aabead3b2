#include "gnss/ui/base/gpsreferencepage.h"

#include "foundation/text.h"
#include "gnss/profile/g2config.h"
#include "text_gnss.h"
#include "text_gnss_base.h"
#include "text_uikit.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "units/surveyutility.h"

CPageGPSCfgRef::CPageGPSCfgRef(CGPSConfig &config, QWidget *parent)
    : CXGDialog(parent),
      m_limits(config.Profile.Tolerances[0]),
      m_mask(form()->addNumber(CLoadStr(text::ElevationMaskLabel), {}, QStringLiteral("°"))),
      m_pdop(form()->addNumber(CLoadStr(text::BaseLimitPdop))),
      m_satellites(form()->addNumber(CLoadStr(text::BaseLimitSatellites)))
{
    SetTitle(CLoadStr(text::BaseLimitsTitle));
    SetOkButton(CLoadStr(text::Done));
    SetHelpPage(QStringLiteral("gps_reference.htm"));
    SetHeaderStyle(OkOnly);
    FillControls();
}

void CPageGPSCfgRef::FillControls()
{
    m_mask->setText(QString::number(m_limits.SVMask));
    m_pdop->setText(QString::number(m_limits.PDOP, 'f', 2));
    m_satellites->setText(QString::number(m_limits.SVs));
}

bool CPageGPSCfgRef::Validate(CEditEx *field, bool isGood, int message)
{
    if (!isGood) {
        CPrompt(title()).ShowMessage(CLoadStr(message));
        form()->refuse(field);
    }
    return isGood;
}

void CPageGPSCfgRef::OnOK()
{
    constexpr int maxSatellites = 999;
    const double mask = std::trunc(CSurveyUtility::TextToDouble(m_mask->text()));
    const double pdop = CSurveyUtility::TextToDouble(m_pdop->text());
    const double satellites = std::trunc(CSurveyUtility::TextToDouble(m_satellites->text()));
    if (!Validate(m_mask, mask >= 0 && mask <= 89, text::BaseMaskWrong)
        || !Validate(m_pdop, pdop >= 1, text::BasePdopWrong)
        || !Validate(m_satellites, satellites > 2 && satellites <= maxSatellites, text::BaseSatellitesWrong))
        return;
    m_limits.SVMask = int(mask);
    m_limits.PDOP = pdop;
    m_limits.SVs = int(satellites);
    CXGDialog::OnOK();
}
