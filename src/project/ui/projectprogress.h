#pragma once

#include <QElapsedTimer>
#include <QObject>

#include <memory>

class CProgressWnd;
class CQuillmarkDoc;

/// Shows how far the opening of a large project is, or other long work on it. In a small one nothing is shown.
class ProjectProgress : public QObject {
public:
    static constexpr int defaultDelayMs = 60; // the next step, with which the window comes, may take a while, too

    /// Lives as long as the frame.
    ProjectProgress(CQuillmarkDoc &project, QWidget &frame, int delayMs = defaultDelayMs);
    ~ProjectProgress() override;

    /// Records must not be read while something is painted, since this would paint within that.
    static bool isPainting();

protected:
    /// Events run again.
    void customEvent(QEvent *) override;

private:
    void show(double percent);
    void end();

    CQuillmarkDoc &m_project;
    QWidget &m_frame;
    int m_delayMs;
    QElapsedTimer m_sinceBegin; // of all that is done before the window answers again
    std::unique_ptr<CProgressWnd> m_window;
};
