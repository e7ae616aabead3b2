#include "uikit/waitqueue.h"

#include <QMutexLocker>

template <class Change> void WaitQueue::report(Change change)
{
    {
        QMutexLocker lock(&m_lock);
        if (m_update.isFinished)
            return;
        change(m_update);
        if (std::exchange(m_isAnnounced, true))
            return;
    }
    emit latest();
}

void WaitQueue::setText(const QString &text)
{
    report([&](Update &latest) { latest.text = text; });
}

void WaitQueue::setProgress(int done, int total)
{
    report([&](Update &latest) {
        latest.done = done;
        latest.total = total;
    });
}

void WaitQueue::SetErrorText(const QString &text)
{
    report([&](Update &latest) {
        if (latest.errorText.isEmpty())
            latest.errorText = text;
    });
}

void WaitQueue::SetDoneText(const QString &text)
{
    report([&](Update &latest) {
        if (latest.doneText.isEmpty())
            latest.doneText = text;
    });
}

void WaitQueue::finish()
{
    report([](Update &latest) { latest.isFinished = true; });
}

bool WaitQueue::isCancelled() const
{
    QMutexLocker lock(&m_lock);
    return m_isCancelled;
}

void WaitQueue::cancel()
{
    QMutexLocker lock(&m_lock);
    m_isCancelled = true;
}

WaitQueue::Update WaitQueue::take()
{
    QMutexLocker lock(&m_lock);
    m_isAnnounced = false;
    return m_update;
}
