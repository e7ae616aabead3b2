#include "project/ui/projectprogress.h"

#include "project/projectsession.h"
#include "text_app.h"
#include "uikit/ui/dialogs/progresswnd.h"

ProjectProgress::ProjectProgress(CQuillmarkDoc &project, QWidget &frame, int patienceMs)
    : QObject(&frame),
      m_project(project),
      m_frame(frame),
      m_patienceMs(patienceMs)
{
    connect(&project, &CQuillmarkDoc::progressed, this, &ProjectProgress::show);
}

ProjectProgress::~ProjectProgress() = default;

void ProjectProgress::show(int percent)
{
    // The window goes with each step, since a question may follow.
    if (percent >= 100) {
        m_window.reset();
        m_sinceBegin.invalidate();
        return;
    }
    if (!m_sinceBegin.isValid())
        m_sinceBegin.start();
    if (m_sinceBegin.elapsed() < m_patienceMs && !m_project.rawFile().progress().isLong())
        return;
    // In an open project no events must run meanwhile: an instrument could store a point that the work does not know.
    const bool isOpen = m_project.isOpen();
    if (!m_window && isOpen) {
        if (m_frame.findChild<CProgressWnd *>()) // of who asked for the work
            return;
        m_window = std::make_unique<CProgressWnd>(&m_frame, QString(), CProgressWnd::Still);
    } else if (!m_window) {
        m_window
            = std::make_unique<CProgressWnd>(&m_frame, CLoadStr(text::OpeningProject), CProgressWnd::WithoutCancel);
        m_window->SetText(m_project.place().name);
    }
    m_window->SetPos(percent);
    if (isOpen)
        m_window->repaint();
    else
        m_window->PeekAndPump(false);
}
