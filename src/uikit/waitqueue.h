#pragma once

#include <QMutex>
#include <QObject>
#include <QString>
#include <optional>

/// What a worker reports while the surveyor waits, and whether the surveyor has given up. Any thread may call it; the
/// window hears of news by latest() in its own thread and takes them as values.
class WaitQueue : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

    struct Update {
        QString text; ///< what runs now
        int done = 0; ///< steps done and to do; 0 of 0 when that is unknown
        int total = 0;
        bool isFinished = false;
        QString errorText; ///< why it failed; the first one reported
        QString doneText; ///< what to tell at the end; the first one reported
    };

    // For the worker.
    void setText(const QString &text);
    void setProgress(int done, int total);
    void SetErrorText(const QString &text);
    void SetDoneText(const QString &text);
    /// The last report; later ones change nothing.
    void finish();
    /// The surveyor has cancelled: stop soon and finish.
    bool isCancelled() const;

    // For the window.
    void cancel();
    Update take();

signals:
    /// Emitted in the worker's thread, once for any number of reports that were not taken yet.
    void latest();

private:
    template <class Change> void report(Change change);

    mutable QMutex m_lock;
    Update m_update;
    bool m_isAnnounced = false;
    bool m_isCancelled = false;
};
