#include "project/ui/jobpage.h"

#include "text_app_ui.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/forms/form.h"

#include <map>

CPageProjJob::CPageProjJob(const Texts &texts, bool isInFeet, QWidget *parent) : CXGDialog(parent)
{
    const std::map<int, const char *> unitNames{{text::Temperature, isInFeet ? "°F" : "°C"},
        {text::Pressure, isInFeet ? "inHg" : "hPa"}, {text::PartsPerMillion, "ppm"}};
    constexpr int labels[] = {text::CrewMembers, text::InstrumentName, text::InstrumentSerial, text::Temperature,
        text::Pressure, text::PartsPerMillion, text::FirstNote, text::SecondNote};
    SetTitle(CLoadStr(text::JobTitle));
    SetHelpPage("job_info.htm");
    SetOkButton(CLoadStr(text::SaveJob), "check-lg");
    for (std::size_t i = 0; i < texts.size(); ++i) {
        const auto unit = unitNames.find(labels[i]);
        m_fields[i] = unit == unitNames.end()
            ? form()->addText(CLoadStr(labels[i]), texts[i])
            : form()->addNumber(CLoadStr(labels[i]), texts[i], QString::fromUtf8(unit->second));
        m_fields[i]->setMaxLength(64);
    }
}

CPageProjJob::Texts CPageProjJob::texts() const
{
    Texts texts;
    for (std::size_t i = 0; i < texts.size(); ++i)
        texts[i] = m_fields[i]->text();
    return texts;
}
