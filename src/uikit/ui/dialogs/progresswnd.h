#pragma once

#include "uikit/ui/dialogs/sheet.h"

#include <QElapsedTimer>
#include <QString>
#include <QWidget>

#include <memory>

class ButtonBar;
class CBtn;
class CStaticEx;
class QProgressBar;
class QWidget;

/// Progress of work that runs in the window's own thread, in a loop that lets the window breathe:
///     CProgressWnd progress(this, CLoadStr(text::ReadingPoints));
///     progress.SetRange(0, count);
///     for (...) { ...; progress.StepIt(); if (progress.PeekAndPump()) break; }   // true: cancelled
/// Work in a thread of its own uses CWaitDlg. Work during which no events may run repaints a Still one.
class CProgressWnd : public QWidget {
    Q_OBJECT
public:
    enum Kind { WithCancel, WithoutCancel, Still };
    explicit CProgressWnd(QWidget *parent = nullptr, const QString &title = {}, Kind kind = WithCancel);
    ~CProgressWnd() override;

    void SetRange(int lower, int upper, int step = 1);
    /// The position before.
    int SetPos(int position);
    int StepIt() { return SetPos(m_position + m_step); }
    int percent() const { return m_percent; }
    void SetTitle(const QString &title);
    /// The message before.
    QString SetText(const QString &message);
    void Show();
    void Hide();
    void Clear();
    /// The setting before.
    bool ShowCancelBtn(bool isShown);
    /// Handles what is waiting, such as a tap on Cancel; true when the work was cancelled.
    bool PeekAndPump(bool cancelOnEscape = true);
    bool isCancelled() const { return m_isCancelled; }
    bool isStill() const { return m_kind == Still; }

signals:
    void cancelled();

protected:
    void paintEvent(QPaintEvent *) override;
    void resizeEvent(QResizeEvent *) override { arrange(); }
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool) override { return true; } // nothing below it can be reached
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void arrange();
    void cancel();

    const Kind m_kind;
    CStaticEx *m_title;
    CStaticEx *m_message;
    QProgressBar *m_bar;
    ButtonBar *m_buttons;
    CBtn *m_cancel;
    sheet::Place m_place;
    int m_lower = 0;
    int m_upper = 100;
    int m_step = 1;
    int m_position = 0;
    int m_percent = 0;
    bool m_isCancelled = false;
    bool m_cancelsOnEscape = false;
};

/// Progress with Cancel for work that is mostly over before anybody looks: the window comes after a moment, or at once
/// where there are many items to work on.
class DelayedProgress {
public:
    DelayedProgress(const QString &title, const QString &text, int end, QWidget *parent, qsizetype items = 0);
    ~DelayedProgress();
    DelayedProgress(const DelayedProgress &) = delete;
    DelayedProgress &operator=(const DelayedProgress &) = delete;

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
