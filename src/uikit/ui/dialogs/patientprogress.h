#pragma once

#include <QElapsedTimer>
#include <QString>

#include <memory>

class CProgressWnd;
class QWidget;

/// Progress with Cancel for work that is mostly over before anybody looks: the window comes after a moment, or at once
/// where there are many items to work on.
class PatientProgress {
public:
    PatientProgress(const QString &title, const QString &text, int end, QWidget *parent, qsizetype items = 0);
    ~PatientProgress();
    PatientProgress(const PatientProgress &) = delete;
    PatientProgress &operator=(const PatientProgress &) = delete;

    /// False once the surveyor cancelled.
    bool operator()(int position);
    void hide();

private:
    void show(int position);

    QString m_title;
    QString m_text;
    int m_end;
    QWidget *m_parent;
    QElapsedTimer m_time;
    std::unique_ptr<CProgressWnd> m_window;
};
