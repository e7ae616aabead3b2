#include "app/ui/quillmarkapp.h"

#include "project/cogohistory.h"
#include "project/ui/jobpage.h"
#include "project/ui/unitspage.h"
#include "shell/ui/mainframe.h"
#include "text_app_ui.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/textpage.h"

// The pages of the open project: job, units, results, LandXML.

void CQuillmarkApp::ShowJobInfo()
{
    auto &saved = m_document->settings().jobTexts;
    CPageProjJob page(saved, m_frame.get());
    if (page.DoModal() != CXGDialog::Ok)
        return;
    const auto texts = page.texts();
    if (texts != saved) {
        constexpr int lines[]
            = {text::JobCrewRecord, text::JobInstrumentRecord, text::JobSerialRecord, text::JobTemperatureRecord,
                text::JobPressureRecord, text::JobPpmRecord, text::JobFirstNoteRecord, text::JobSecondNoteRecord};
        CTDSRaw &raw = m_document->rawFile();
        RawRecords records = raw.records();
        for (std::size_t i = 0; i < texts.size(); ++i)
            records.WriteLine(CLoadStr(lines[i]).arg(texts[i]));
        if (const auto failure = raw.Append(records)) {
            m_questions.tell(page.title(), failure->text);
            return;
        }
    }
    saved = texts;
    m_document->job().station.jobTexts = texts;
    m_document->SaveProjectIni();
}

void CQuillmarkApp::ShowUnitSettings(bool isNewProject)
{
    if (isNewProject && !m_settings.program.showUnitSettings)
        return;
    JobState &job = m_document->job();
    UnitChoice choice = UnitChoice::of(job.units, isNewProject ? 1 : 0);
    choice.correction = isNewProject ? m_settings.defaults.correction : job.instrument.curvature;
    choice.scaleFactor = isNewProject ? m_settings.defaults.scaleFactor : job.scale.cogoCalc_getScaleFactor();
    CPageSettingsMisc page(choice, isNewProject, m_frame.get());
    if (page.DoModal() != CXGDialog::Ok)
        return;
    choice = page.choice();
    if (page.isDefault())
        keepAsDefault(choice, isNewProject);
    choice.applyTo(job.units, 0);
    job.instrument.curvature = choice.correction;
    job.scale.cogoCalc_setScaleFactor(choice.scaleFactor);
    m_document->settings().lengthUnit = choice.distanceUnit;
    m_document->settings().lengthDecimals = choice.distanceDecimals;
    m_document->settings().angleUnit = choice.angleUnit;
    m_document->settings().angleDecimals = choice.angleDecimals;
    m_document->SaveProjectIni();
    if (!isNewProject)
        PrepareProject();
    m_map->UpdateSafe();
}

void CQuillmarkApp::keepAsDefault(const UnitChoice &choice, bool isNewProject)
{
    auto &defaults = m_settings.defaults;
    defaults.lengthUnit = choice.distanceUnit;
    defaults.lengthDecimals = choice.distanceDecimals;
    defaults.angleUnit = choice.angleUnit;
    defaults.angleDecimals = choice.angleDecimals;
    defaults.directionType = choice.directionType;
    defaults.correction = choice.correction;
    defaults.scaleFactor = choice.scaleFactor;
    choice.applyTo(units(), 1);
    if (!SaveSettings())
        return;
    CPrompt notice(CLoadStr(text::DefaultsTitle));
    notice.SetHelpPage("save_as_default_settings.htm");
    notice.ShowNotice(CLoadStr(text::DefaultsSaved), isNewProject ? CLoadStr(text::DoNotAskUnits) : QString());
    if (isNewProject && notice.isChecked())
        m_settings.program.showUnitSettings = false;
}

void CQuillmarkApp::ExportLandXML()
{
    CFileBrowse browser;
    browser.SetTitle(CLoadStr(text::ExportLandXmlTitle));
    browser.SetHelpPage("LandXML_Export.htm");
    browser.SetOptions(CFileBrowse::Save | CFileBrowse::MayReplace);
    browser.SetPattern("*.xml");
    browser.SetStartFolder(m_document->place().folder);
    browser.SetFileName(m_document->place().name + ".xml");
    if (browser.DoModal() != CXGDialog::Ok)
        return;
    LXDocQM::Parts parts = LXDocQM::Parts::design();
    parts.projectPoints = parts.figures = true;
    if (const auto failure = m_document->design().SaveAsLandXML(browser.GetPathName(), parts))
        m_questions.tell(CLoadStr(text::ExportLandXmlTitle), failure->text);
    else
        browser.ShowFileWritten();
}

void CQuillmarkApp::AppendCogoHistory(const QString &report)
{
    if (const auto failure = ::AppendCogoHistory(m_document->place(), report))
        m_questions.tell(CLoadStr(text::HistoryTitle), failure->text);
}

void CQuillmarkApp::ShowCogoHistory(const QString &title)
{
    const QString history = readCogoHistory(m_document->place());
    TextPage page(title.isEmpty() ? CLoadStr(text::HistoryTitle) : title,
        history.isEmpty() ? CLoadStr(text::NoHistory) : history, m_frame.get());
    page.SetHelpPage("COGO_History.htm");
    page.DoModal();
}
