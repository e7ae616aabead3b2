#include "project/ui/projectprogress.h"

#include "project/projectsession.h"
#include "text_app.h"
#include "uikit/ui/dialogs/progresswnd.h"

#include <QApplication>

#include <algorithm>

ProjectProgress::ProjectProgress(CQuillmarkDoc &project, QWidget &frame, int delayMs)
    : QObject(&frame),
      m_project(project),
      m_frame(frame),
      m_delayMs(delayMs)
{
    connect(&project, &CQuillmarkDoc::progressed, this, &ProjectProgress::show);
}

ProjectProgress::~ProjectProgress() = default;

bool ProjectProgress::isPainting()
{
    return std::ranges::any_of(QApplication::allWidgets(),
        [](const QWidget *widget) { return widget->testAttribute(Qt::WA_WState_InPaintEvent); });
}

void ProjectProgress::customEvent(QEvent *) { end(); }

void ProjectProgress::end()
{
    m_window.reset();
    m_sinceBegin.invalidate();
}

void ProjectProgress::show(double percent)
{
    // In an open project, one piece of work may follow another before events run again. The progress is shown until
    // then, or until a question of the program runs events.
    if (percent >= 100) {
        const bool isOfOpening = !m_project.isOpen() || (m_window && !m_window->isStill());
        if (isOfOpening)
            return end();
        return QCoreApplication::postEvent(this, new QEvent(QEvent::User), Qt::HighEventPriority); // before other work
    }
    QCoreApplication::removePostedEvents(this);
    if (!m_sinceBegin.isValid())
        m_sinceBegin.start();
    if (m_sinceBegin.elapsed() < m_delayMs && !m_project.rawFile().progress().isLong())
        return;
    if (isPainting()) // painting inside of painting could freeze the window, and the surveyor would lose his work
        return;
    // In an open project, no events may run during the work: an instrument could store a point of which the work knows
    // nothing.
    const bool isOpen = m_project.isOpen(), isNew = !m_window;
    if (isNew && isOpen) {
        if (m_frame.findChild<CProgressWnd *>()) // the caller already shows one
            return;
        m_window = std::make_unique<CProgressWnd>(&m_frame, QString(), CProgressWnd::Still);
    } else if (isNew) {
        m_window
            = std::make_unique<CProgressWnd>(&m_frame, CLoadStr(text::OpeningProject), CProgressWnd::WithoutCancel);
        m_window->SetText(m_project.place().name);
    }
    constexpr int stepsOfPercent = 10;
    if (isNew)
        m_window->SetRange(0, 100 * stepsOfPercent);
    m_window->SetPos(int(percent * stepsOfPercent)); // this also repaints the bar
    if (!isOpen)
        m_window->PeekAndPump(false);
    else if (isNew)
        m_window->repaint();
}
