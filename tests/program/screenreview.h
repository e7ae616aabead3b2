#pragma once

#include <QSet>
#include <QSize>
#include <QStringList>

class CMainFrame;

/// Shows each new page or bar at the three screen sizes in both themes, and records what screencheck finds wrong. It
/// works in small steps, so that the program's own events are processed in between. If the environment variable
/// QUILLMARK_REVIEW names a folder, the pictures are saved there, with a text of the screen's words and findings.
/// Screens that are already in the folder are skipped.
class ScreenReview {
public:
    explicit ScreenReview(CMainFrame &frame) : m_frame(frame) { }

    static QString folder() { return qEnvironmentVariable("QUILLMARK_REVIEW"); }

    /// Performs the next step. Returns false if there is nothing left to do for the visible screen; the frame is then
    /// as it was before.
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

    QString m_name; // of the screen under review
    QStringList m_notes;
    int m_step = 0;
    QSize m_sizeBefore;
    bool m_wasDark = false;
};
