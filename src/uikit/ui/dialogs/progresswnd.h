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

/// Shows the progress of work in the window's own thread. The loop must call PeekAndPump() regularly, so that the
/// window can repaint and react to Cancel.
///     CProgressWnd progress(this, CLoadStr(text::ReadingPoints));
///     progress.SetRange(0, count);
///     for (...) { ...; progress.StepIt(); if (progress.PeekAndPump()) break; }   // true: cancelled
/// Work in a thread of its own uses CWaitDlg. The kind Still is for work during which no events may be handled: it is
/// only repainted.
class CProgressWnd : public QWidget {
    Q_OBJECT
public:
    enum Kind { WithCancel, WithoutCancel, Still };
    explicit CProgressWnd(QWidget *parent = nullptr, const QString &title = {}, Kind kind = WithCancel);
    ~CProgressWnd() override;

    void SetRange(int lower, int upper, int step = 1);
    /// Returns the previous position. Shows the window again if it was hidden, unless the work was cancelled.
    int SetPos(int position);
    int StepIt() { return SetPos(m_position + m_step); }
    int percent() const { return m_percent; }
    void SetTitle(const QString &title);
    /// Returns the previous message.
    QString SetText(const QString &message);
    void Show();
    void Hide();
    void Clear();
    /// Returns whether the button was shown before.
    bool ShowCancelBtn(bool isShown);
    /// Handles waiting events, such as a tap on Cancel. Returns true if the work has been cancelled.
    bool PeekAndPump(bool cancelOnEscape = true);
    bool isCancelled() const { return m_isCancelled; }
    bool isStill() const { return m_kind == Still; }

signals:
    void cancelled();

protected:
    void paintEvent(QPaintEvent *) override;
    void resizeEvent(QResizeEvent *) override { arrange(); }
    void keyPressEvent(QKeyEvent *event) override;
    // Keeps the focus: Tab must not reach anything below the window.
    bool focusNextPrevChild(bool) override { return true; }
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

/// Progress with a Cancel button for work that is usually over in a moment. The window appears after 100 ms, or at once
/// if there are many items to work on.
class DelayedProgress {
public:
    DelayedProgress(const QString &title, const QString &text, int end, QWidget *parent, qsizetype items = 0);
    ~DelayedProgress();
    DelayedProgress(const DelayedProgress &) = delete;
    DelayedProgress &operator=(const DelayedProgress &) = delete;

    /// Reports the position. Returns false once the surveyor has cancelled.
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
