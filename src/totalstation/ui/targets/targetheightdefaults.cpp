#include "totalstation/ui/targets/targetheightdefaults.h"

#include "foundation/text.h"
#include "shell/livesettings.h"
#include "shell/ui/workbench.h"
#include "text_totalstation_ui.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/typedfields.h"
#include "units/surveyutility.h"

CTargetHeightDefaults::CTargetHeightDefaults(TotalStationTools &tools) : m_tools(tools)
{
    const CSurveyUtility &units = tools.bench().units;
    const bool isGeoCom = t2::isGeoCom(tools.station().model().id);
    SetTitle(CLoadStr(text::TargetDefaultsTitle));
    SetHelpPage(isGeoCom ? "Screen-Default-Settings-LGS.htm" : "Screen-Default-Settings.htm");
    SetOkButton(CLoadStr(text::TargetSave));
    constexpr int labels[] = {text::TargetDefaultPrism, text::TargetDefaultReflectorless, text::TargetTemporaryHeight};
    for (std::size_t i = 0; i < m_fields.size(); ++i) {
        m_fields[i] = addField<DistanceField>(*form(), CLoadStr(labels[i]), units);
        m_fields[i]->setValue(units.ConvertDistance(*heightsInMetres()[i], unit::Metre, unit::Display));
    }
    if (!isGeoCom)
        m_zeroesConstant
            = form()->addSwitch(CLoadStr(text::TargetZeroConstant), tools.station().GetProfile().PrismOffsetApply);
}

std::array<double *, 3> CTargetHeightDefaults::heightsInMetres() const
{
    ProgramSettings::Defaults &defaults = m_tools.bench().settings->defaults;
    return {&defaults.prismHeight, &defaults.reflectorlessHeight, &defaults.temporaryHeight};
}

void CTargetHeightDefaults::OnOK()
{
    std::array<double, 3> typed{};
    for (std::size_t i = 0; i < typed.size(); ++i)
        if (!m_fields[i]->readInto(typed[i]))
            return;
    for (std::size_t i = 0; i < typed.size(); ++i)
        *heightsInMetres()[i] = m_tools.bench().units.ConvertDistance(typed[i], unit::Display, unit::Metre);
    m_tools.station().GetProfile().PrismOffsetApply = m_zeroesConstant && m_zeroesConstant->isChecked();
    m_tools.bench().settings.save();
    CXGDialog::OnOK();
}
