#include "project/ui/openingprogress.h"

#include "project/projectsession.h"
#include "text_app.h"
#include "uikit/ui/dialogs/progresswnd.h"

OpeningProgress::OpeningProgress(CQuillmarkDoc &project, QWidget &frame, int patienceMs)
    : QObject(&frame),
      m_project(project),
      m_frame(frame),
      m_patienceMs(patienceMs)
{
    connect(&project, &CQuillmarkDoc::progressed, this, &OpeningProgress::show);
}

OpeningProgress::~OpeningProgress() = default;

void OpeningProgress::show(int percent)
{
    // The window goes with each step, since a question may follow. In an open project no events must run meanwhile: an
    // instrument could store a point that the replay does not know.
    if (percent >= 100 || m_project.isOpen()) {
        m_window.reset();
        m_sinceBegin.invalidate();
        return;
    }
    if (!m_sinceBegin.isValid())
        m_sinceBegin.start();
    if (m_sinceBegin.elapsed() < m_patienceMs)
        return;
    if (!m_window) {
        m_window = std::make_unique<CProgressWnd>(&m_frame, CLoadStr(text::OpeningProject), false);
        m_window->SetText(m_project.place().name);
    }
    m_window->SetPos(percent);
    m_window->PeekAndPump(false);
}
