#include "gnss/ui/services/gpsradiodlg.h"

#include "foundation/text.h"
#include "gnss/services/lbandrows.h"
#include "gnss/services/radiorows.h"
#include "gnss/ui/receiverwait.h"
#include "gnss/ui/services/settingrowsdlg.h"
#include "text_answers.h"
#include "text_gnss_radio.h"
#include "text_gnss_services.h"
#include "uikit/ui/dialogs/prompt.h"

namespace {

/// Writes the settings `radio` to the receiver. Without them, reads the receiver's settings instead.
bool runRadioTask(G2 &gnss, const QString &title, const std::optional<G2DataRadioConfig> &radio)
{
    G2Task task = g2tasks::setUpCorrectionLink({radio ? G2LinkTask::WriteRadio : G2LinkTask::ReadRadio, radio});
    task.title = title;
    task.failure = CLoadStr(radio ? text::RadioNotWritten : text::RadioNotRead);
    gnss.ProfileChanged();
    return RunReceiverTask(gnss, task);
}

bool readRadio(G2 &gnss, const QString &title, G2DataRadioConfig &radio)
{
    if (!runRadioTask(gnss, title, std::nullopt))
        return false;
    radio = gnss.DriverState().RadioConfig;
    return true;
}

G2DataLBand lBandState(const G2 &gnss) { return gnss.GetDataCopy().value_or(G2Data()).LBand; }

class CGPSDlgRadio : public SettingRowsDlg {
public:
    explicit CGPSDlgRadio(G2 &gnss) : SettingRowsDlg(gnss.Config), m_gnss(gnss)
    {
        SetTitle(radioDialogTitle(gnss.Config.Profile.Radio.RadioModel));
    }

private:
    bool read() override { return readRadio(m_gnss, title(), m_radio); }
    SettingGroups rows() override { return radioDialogRows(m_gnss.Config.Profile, m_radio); }
    bool send() override { return runRadioTask(m_gnss, title(), m_radio); }

    G2 &m_gnss;
    G2DataRadioConfig m_radio;
};

class CPageGPSCfgRad : public SettingRowsDlg {
public:
    CPageGPSCfgRad(G2 &gnss, int linkType) : SettingRowsDlg(gnss.Config), m_gnss(gnss), m_page(gnss.Config, linkType)
    {
        SetTitle(m_page.title());
        if (!m_page.isQueried()) {
            SetHeaderStyle(CancelOnly);
            SetDoneButton();
        }
    }

private:
    bool read() override
    {
        if (title().isEmpty() || (m_page.isQueried() && !readRadio(m_gnss, title(), m_page.radio)))
            return false;
        m_page.beams = lBandState(m_gnss);
        return true;
    }
    SettingGroups rows() override { return m_page.rows(); }
    bool send() override
    {
        if (m_page.isQueried())
            runRadioTask(m_gnss, title(), m_page.radio);
        return true;
    }

    G2 &m_gnss;
    RadioPage m_page;
};

class CGPSDlgLBand : public SettingRowsDlg {
public:
    explicit CGPSDlgLBand(GnssContext &context)
        : SettingRowsDlg(context.gnss.Config),
          m_gnss(context.gnss),
          m_page(context.gnss.Config.Profile, context.gnss.Config.Services, context.host.Units())
    {
        SetTitle(m_page.title());
        if (m_page.family() == LBandPage::StarFire)
            SetHelpPage(QStringLiteral("GPS_NavComStarFireSetup.htm"));
    }

private:
    bool read() override
    {
        if (m_page.family() == LBandPage::None || !RunReceiverTask(m_gnss, g2tasks::queryLBand(title())))
            return false;
        m_page.settings = m_gnss.DriverState().LBandConfig;
        m_page.state = lBandState(m_gnss);
        return true;
    }
    SettingGroups rows() override { return m_page.rows(); }
    bool send() override
    {
        const auto doubt = m_page.check();
        if (doubt
            && CPrompt(title()).confirmAction(
                CLoadStr(text::LBandCorrectQuestion).arg(doubt->text), text::AnswerCorrect, text::AnswerKeep)) {
            refuse(doubt->label);
            return false;
        }
        m_gnss.ProfileChanged();
        m_gnss.Request([settings = m_page.settings](G2Base &driver) {
            driver.SetLBandConfig(settings);
            return G2Verdict::Accepted;
        });
        return RunReceiverTask(m_gnss, g2tasks::configureLBand(title()));
    }

    G2 &m_gnss;
    LBandPage m_page;
};

} // namespace

void ShowRadioSettings(GnssContext &context, int linkType)
{
    if (linkType == LinkRadio && hasRadioDialog(context.gnss.Config.Profile))
        CGPSDlgRadio(context.gnss).DoModal();
    else
        CPageGPSCfgRad(context.gnss, linkType).DoModal();
}

void ShowLBandSettings(GnssContext &context)
{
    CGPSDlgLBand(context).DoModal();
    context.host.SaveSettings();
    context.gnss.ProfileChanged();
}
