#pragma once

#include <QMutex>
#include <QObject>
#include <QString>
#include <optional>

/// Passes the progress of a worker thread to the window that waits for it, and the surveyor's cancellation back to the
/// worker. Thread-safe. The window connects latest() with a queued connection and then reads the state with take().
class WaitQueue : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

    struct Update {
        QString text; ///< what the worker is doing now
        int done = 0; ///< finished steps out of `total`; both are 0 if the number of steps is unknown
        int total = 0;
        bool isFinished = false;
        QString errorText; ///< why the work failed; the first report counts
        QString doneText; ///< a closing message for the surveyor; the first report counts
    };

    // Called by the worker.
    void setText(const QString &text);
    void setProgress(int done, int total);
    void SetErrorText(const QString &text);
    void SetDoneText(const QString &text);
    /// Reports the end of the work; later reports are ignored.
    void finish();
    /// Returns whether the surveyor has cancelled. The worker should then stop soon and call finish().
    bool isCancelled() const;

    // Called by the window.
    void cancel();
    Update take();

signals:
    /// Emitted in the worker's thread for the first report after each take(). Further reports until the next take()
    /// emit nothing.
    void latest();

private:
    template <class Change> void report(Change change);

    mutable QMutex m_lock;
    Update m_update;
    bool m_isAnnounced = false;
    bool m_isCancelled = false;
};
