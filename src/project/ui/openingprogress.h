#pragma once

#include <QElapsedTimer>
#include <QObject>

#include <memory>

class CProgressWnd;
class CQuillmarkDoc;

/// Shows how far the opening of a large project is. A small one opens before anything is shown.
class OpeningProgress : public QObject {
public:
    /// Lives as long as the frame.
    OpeningProgress(CQuillmarkDoc &project, QWidget &frame, int patienceMs = 300);
    ~OpeningProgress() override;

private:
    void show(int percent);

    CQuillmarkDoc &m_project;
    QWidget &m_frame;
    int m_patienceMs;
    QElapsedTimer m_sinceBegin;
    std::unique_ptr<CProgressWnd> m_window;
};
