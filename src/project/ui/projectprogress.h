#pragma once

#include <QElapsedTimer>
#include <QObject>

#include <memory>

class CProgressWnd;
class CQuillmarkDoc;

/// Shows the progress of opening a large project, and of other long work on it. Nothing is shown for short work.
class ProjectProgress : public QObject {
public:
    static constexpr int defaultDelayMs = 60; // the window appears with the next step, which may take a while

    /// The frame owns this object.
    ProjectProgress(CQuillmarkDoc &project, QWidget &frame, int delayMs = defaultDelayMs);
    ~ProjectProgress() override;

    /// Returns whether a window is being painted. Do not read records then: their progress would be painted in the
    /// middle of that.
    static bool isPainting();

protected:
    /// Receives the event that show() posts at the end of work: events run again, so the progress is hidden.
    void customEvent(QEvent *) override;

private:
    void show(double percent);
    void end();

    CQuillmarkDoc &m_project;
    QWidget &m_frame;
    int m_delayMs;
    QElapsedTimer m_sinceBegin; // runs from the first work until events run again
    std::unique_ptr<CProgressWnd> m_window;
};
