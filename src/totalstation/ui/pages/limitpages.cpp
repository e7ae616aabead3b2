#include "totalstation/ui/pages/limitpages.h"

#include "foundation/text.h"
#include "text_totalstation_ui.h"
#include "text_uikit.h"
#include "totalstation/t2.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/surveyutility.h"

LimitsPage::LimitsPage(T2 &station, const CSurveyUtility &units, int title, const QString &helpPage)
    : m_station(station),
      m_units(units)
{
    SetTitle(CLoadStr(title));
    SetHelpPage(helpPage);
    SetHeaderStyle(OkOnly);
    SetOkButton(CLoadStr(text::Done));
}

void LimitsPage::addDistance(int label, CProfileT2::Tolerance kind)
{
    TypedField *field = addField<DistanceField>(*form(), CLoadStr(label), m_units, CEditEx::FromCalculator);
    field->setValue(m_units.fromMetres(m_station.GetProfile().GetTolerance(kind)));
    m_distances.emplace_back(field, kind);
}

std::optional<double> LimitsPage::readNumber(CEditEx *field)
{
    constexpr double maxValue = 1e6;
    bool isNumber = false;
    const double value = field->text().toDouble(&isNumber);
    if (isNumber && value >= 0 && value <= maxValue)
        return value;
    CPrompt(field->accessibleName()).ShowMessage(CLoadStr(text::LimitsNeedSeconds));
    form()->refuse(field);
    return std::nullopt;
}

void LimitsPage::OnOK()
{
    for (const auto &[field, kind] : m_distances) {
        double length = 0;
        if (!field->readInto(length))
            return;
        m_station.GetProfile().SetTolerance(kind, m_units.toMetres(length));
    }
    CXGDialog::OnOK();
}

// ---- EDM

CT2CfgEDMDlg::CT2CfgEDMDlg(T2 &station, const CSurveyUtility &units)
    : LimitsPage(station, units, text::EdmPageTitle, QStringLiteral("edm_settings.htm"))
{
    addDistance(text::EdmPageShortest, CProfileT2::DistMin);
    addDistance(text::EdmPageLongest, CProfileT2::DistMax);
    if (station.model().id == t2::model::Robot5600)
        addDistance(text::EdmPageDeviation, CProfileT2::DistStdDev);
    const int seconds = station.GetProfile().EDMTimeOut;
    const QString defaultSeconds = QString::number(station.model().GetMeasureTimeOut());
    m_usesDefault = form()->addSwitch(CLoadStr(text::EdmPageUsualTimeOut), seconds < 0);
    m_timeOut = form()->addNumber(
        CLoadStr(text::EdmPageTimeOut), seconds < 0 ? defaultSeconds : QString::number(seconds), "s");
    m_timeOut->setEnabled(seconds >= 0);
    connect(m_usesDefault, &SwitchBtn::toggled, this, [this, defaultSeconds](bool isOn) {
        m_timeOut->setText(defaultSeconds);
        m_timeOut->setEnabled(!isOn);
    });
    if (station.model().HasEGL())
        addGuideLight();
}

void CT2CfgEDMDlg::addGuideLight()
{
    CComboEx *levels = form()->addCombo(CLoadStr(text::EdmPageGuideLight));
    const int chosen = m_station.GetProfile().EGLLevel;
    for (int level = 1; const int caption : {text::EdmPageLow, text::EdmPageMedium, text::EdmPageHigh}) {
        if (m_station.SetEGLLevel(level))
            levels->AddItem(CLoadStr(caption), level);
        ++level;
    }
    m_station.SetEGLLevel(chosen); // refused if the model lacks this level; then the brightest one stays
    levels->SelectData(m_station.GetProfile().EGLLevel);
    connect(levels, &QComboBox::activated, this, [this, levels] { m_station.SetEGLLevel(levels->GetSelectedData()); });
}

void CT2CfgEDMDlg::OnOK()
{
    constexpr double ofTheModel = -1;
    if (const auto seconds = m_usesDefault->isChecked() ? ofTheModel : readNumber(m_timeOut)) {
        m_station.GetProfile().EDMTimeOut = int(*seconds);
        LimitsPage::OnOK();
    }
}

// ---- Tolerances

CT2CfgToleranceDlg::CT2CfgToleranceDlg(T2 &station, const CSurveyUtility &units)
    : LimitsPage(station, units, text::TolerancePageTitle, QStringLiteral("measurement_tolerance.htm"))
{
    const auto addSeconds = [this](int label, double seconds) {
        return form()->addNumber(CLoadStr(label), QString::number(seconds, 'f', 1), QStringLiteral("\""));
    };
    m_horizontal = addSeconds(text::TolerancePageHorizontal, station.GetProfile().ToleranceHorzAngle);
    m_vertical = addSeconds(text::TolerancePageVertical, station.GetProfile().ToleranceVertAngle);
    addDistance(text::TolerancePageDistance, CProfileT2::Distance);
}

void CT2CfgToleranceDlg::OnOK()
{
    for (const auto &[field, kind] :
        {std::pair{m_horizontal, CProfileT2::HorzAngle}, {m_vertical, CProfileT2::VertAngle}}) {
        const auto seconds = readNumber(field);
        if (!seconds)
            return;
        m_station.GetProfile().SetTolerance(kind, *seconds);
    }
    LimitsPage::OnOK();
}
