#pragma once

#include <QSet>
#include <QSize>
#include <QStringList>

class CMainFrame;

/// Shows each page or bar that it has not met before at the three screen sizes in both themes, and notes what
/// screencheck finds wrong. It works in small steps, so that the program's own events go on between them.
/// With QUILLMARK_REVIEW=FOLDER in the environment it saves the pictures there, and beside them a text with the
/// screen's words and findings. Screens that lie in the folder already are passed over.
class ScreenReview {
public:
    explicit ScreenReview(CMainFrame &frame) : m_frame(frame) { }

    static QString folder() { return qEnvironmentVariable("QUILLMARK_REVIEW"); }

    /// False when there is nothing to do for the screen in sight; the frame is as it was then.
    bool takeNextStep();
    const QStringList &findings() const { return m_findings; }
    int screensSeen() const { return int(m_seen.size()); }

private:
    const QWidget &screen() const;
    QString nameOfScreen() const;
    bool begin();
    void look();
    void end();

    CMainFrame &m_frame;
    QSet<QString> m_seen;
    QStringList m_findings;

    QString m_name; // of the screen in hand
    QStringList m_notes;
    int m_step = 0;
    QSize m_sizeBefore;
    bool m_wasDark = false;
};
