#include "quillmarkapp.h"

#include "mainframe.h"
#include "mapwidget.h"
#include "prompt.h"
#include "quillmarkview.h"
#include "text_foundation.h"

#include <QDir>

namespace {

QString settingsFileOf(const DeviceFolders &folders) { return QDir(folders.data).filePath("Tarvesta.ini"); }

} // namespace

CQuillmarkApp::CQuillmarkApp(const DeviceFolders &folders)
    : m_folders(folders)
{
    loadProgramSettings(settingsFileOf(folders), m_settings);
    if (m_settings.program.projectsFolder.isEmpty())
        m_settings.program.projectsFolder = folders.projects;
    m_document = std::make_unique<CQuillmarkDoc>(m_settings, settingsFileOf(folders), m_questions);
    m_document->design().setScene(&m_model.scene());

    m_frame = std::make_unique<CMainFrame>();
    m_map = std::make_unique<NDCView>(m_model, units(), m_mapHost, *m_frame);
    auto *widget = new MapWidget(*m_map, m_frame.get());
    m_view = std::make_unique<CQuillmarkView>(*m_map, *widget);
    m_frame->setMap(widget, m_view.get());
    m_frame->setWindowTitle(CLoadStr(text::ProgramName));

    connect(m_document.get(), &CQuillmarkDoc::opened, this, [this] {
        m_frame->situation().isProjectOpen = true;
        m_frame->RecalcBars();
        m_model.redrawSwitch().set(true);
        m_view->ZoomExtents();
    });
}

CQuillmarkApp::~CQuillmarkApp()
{
    m_document->OnCloseDocument();
}

bool CQuillmarkApp::SaveSettings()
{
    const auto failure = saveProgramSettings(settingsFileOf(m_folders), m_settings);
    if (failure)
        m_questions.tell(CLoadStr(text::ProgramName), failure->text);
    return !failure;
}

CQMBaseMainFrame *CQuillmarkApp::GetMainFrame() { return m_frame.get(); }
